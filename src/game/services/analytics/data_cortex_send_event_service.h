// Keeps analytics records in a file, and posts them in batches.
#pragma once
#include <vector>

#include "engine/scene/routine.h"
#include "game/core/singleton.h"
#include "game/player/cache_file.h"
#include "game/services/analytics/data_cortex_event_vo.h"

namespace Engine {
struct HttpReply;
}

namespace com::kvib::qiv::model {

/// The queue of analytics records, as stored in the file.
struct DataCortexModel {
  static void Describe(Engine::Description<DataCortexModel>& d);
  std::int64_t EventIndexAutoIncrement = 0;
  std::vector<action::vo::impl::DataCortexEventVO> DataCortexEventsList;  // the next one to post comes first
};

}  // namespace com::kvib::qiv::model

namespace com::kvib::qiv::action::vo::impl {
struct DataCortexBundleVO;
}

namespace com::kvib::qiv::service {

class DataCortexSendEventService : public Vexo::Singleton<DataCortexSendEventService> {
 public:
  using Event = action::vo::impl::DataCortexEventVO;

  static constexpr std::size_t SEND_BATCH_MAX_EVENT_COUNT = 10;
  static constexpr float SEND_BATCH_WAIT_NORMAL_SEC = 30, SEND_BATCH_WAIT_ERROR_SEC = 45;
  static constexpr const char* SAVE_FILE_NAME = "dcactionsvc.dat";
  static constexpr std::size_t MAX_QUEUED_EVENTS = 1000;

  /// Loads the queue and starts posting. Only the first call counts.
  void Init();
  /// True while a level runs. Nothing is posted in that time.
  bool IsEventSendingPaused() const { return isEventSendingPaused; }
  void SetEventSendingPaused(bool paused) { isEventSendingPaused = paused; }
  /// Writes the queue now, so that SendBatches needn't do it later.
  void SaveIfDirty();

  /// Adds the event to the queue, from which SendBatches posts it later. If MAX_QUEUED_EVENTS are waiting,
  /// drops the oldest one. Events can pile up, as nothing is posted offline or during a level.
  void Enqueue(Event event);
  /// Posts the event immediately and separately. It stays at the head of the queue until it has arrived.
  void SendImmediate(Event event);
  /// The events that wait to be posted, the next one first.
  const std::vector<Event>& QueuedEvents() { return Model().DataCortexEventsList; }

  void OnApplicationPaused(bool isPaused);
  /// At quit: stops posting and writes the queue.
  void Destroy();

 private:
  model::DataCortexModel& Model();
  void ReadQueue();
  void CompleteOldEvents();
  void Save();
  void AssignIndex(Event& event);
  void DropOldestIfFull();
  Engine::Routine SendBatches();
  std::vector<Event> SelectNextBatch();
  void Remove(const Event& event);
  bool CanPost() const;
  void Post(const std::vector<Event>& events);
  action::vo::impl::DataCortexBundleVO MakeBundle(const std::vector<Event>& events);
  void HandleReply(const Engine::HttpReply& reply, const action::vo::impl::DataCortexBundleVO& bundle);
  void SaveAfterFailedPost();

  QIV::Backend::CacheFile queueFile{SAVE_FILE_NAME,
                                    {"analytics_queue_password", "Kv7Tq2Lm9Xs4Rb8Nw3Jh6Gd5Fz1Yc0Pe"},
                                    "DataCortexSendEventService.loadDataCortexModelFromJson deserialization"};
  std::optional<model::DataCortexModel> dcModel;
  Engine::RoutineHandle batchRoutine;
  int postsInProgress = 0;
  int responseHttpStatusCode = 200;
  bool isServiceInitialised = false, isModelDirty = false, isEventSendingPaused = false;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::DataCortexSendEventService;
}
