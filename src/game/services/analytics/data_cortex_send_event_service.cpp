#include "game/services/analytics/data_cortex_send_event_service.h"

#include <algorithm>
#include <cstdlib>

#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_bundle_vo.h"
#include "game/util/log_helper.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

using Sender = DataCortexSendEventService;

namespace {
constexpr int statusDelivered = 200;
constexpr const char* lastVersionWithUnversionedEvents = "1.4.1";

std::string WithQueueFilePath(const std::string& message) {
  return message + " | Path: '" + Engine::Files::DataFolder() + '/' + Sender::SAVE_FILE_NAME +
         "' | Is Encrypted: True ";
}

void ReportQueueFileError(std::string_view step, const std::string& message) {
  Platform::ReportCrash("DataCortexSendEventService." + std::string(step), WithQueueFilePath(message));
}

/// If the JSON can't be read, throws an exception that names the queue file.
model::DataCortexModel ParseQueue(std::string_view json) {
  model::DataCortexModel queue;
  try {
    Engine::FromJsonText(queue, json);
  } catch (const std::exception&) {
    throw std::runtime_error(WithQueueFilePath("Unable to deserialize data cortex model"));
  }
  return queue;
}
}  // namespace

void Sender::Init() {
  if (isServiceInitialised) return;
  isServiceInitialised = true;
  Model();  // reads the queue file
  batchRoutine = QIV::ServiceLocator::GetRoutineService()->StartRoutine(SendBatches());
}

void Sender::Enqueue(Event event) {
  auto& queue = Model().DataCortexEventsList;
  const bool wasFull = queue.size() >= MAX_QUEUED_EVENTS;
  DropOldestIfFull();
  AssignIndex(event);
  queue.push_back(std::move(event));
  isModelDirty = true;
  // Warn when the queue becomes full, not at each event after that.
  if (!wasFull && queue.size() == MAX_QUEUED_EVENTS)
    Engine::Log::Warning("the queue of analytics events is full: the oldest events are dropped");
}

void Sender::SendImmediate(Event event) {
  DropOldestIfFull();
  AssignIndex(event);
  auto& queue = Model().DataCortexEventsList;
  queue.insert(queue.begin(), event);
  isModelDirty = true;
  Post({std::move(event)});
}

void Sender::OnApplicationPaused(bool isPaused) {
  if (isServiceInitialised && isPaused) Save();
}

void Sender::Destroy() {
  if (auto* routines = QIV::ServiceLocator::GetRoutineService())
    routines->StopRoutine(std::exchange(batchRoutine, {}));
  if (dcModel) Save();
}

// ---- the queue

/// Returns the queue. The first call reads it from its file.
model::DataCortexModel& Sender::Model() {
  if (!dcModel) ReadQueue();
  return *dcModel;
}

void Sender::AssignIndex(Event& event) {
  event.event_index = std::to_string(Model().EventIndexAutoIncrement);
  ++Model().EventIndexAutoIncrement;
}

/// Reads the queue from its file. If that is missing or unreadable, replaces it with an empty queue.
void Sender::ReadQueue() {
  using ReadResult = QIV::Backend::CacheFile::ReadResult;
  dcModel.emplace();
  const bool fileExists = Engine::Files::Exists(queueFile.Path());
  const ReadResult result = queueFile.Read([this](std::string_view json) { dcModel = ParseQueue(json); });
  switch (result) {
    case ReadResult::Loaded: return CompleteOldEvents();
    case ReadResult::Damaged: break;  // Read has already reported this
    case ReadResult::Nothing:         // the file is missing, or can't even be decoded
      if (fileExists)
        ReportQueueFileError("loadDataCortexModelFromJson load", "Unable to Read file from disk");
      break;
  }
  Save();  // writes the empty queue
}

/// Adds what the queued events of older versions of the game lack.
void Sender::CompleteOldEvents() {
  for (Event& event : dcModel->DataCortexEventsList) {
    if (event.GetAppVersion().empty()) event.SetAppVersion(lastVersionWithUnversionedEvents);
    if (event.event_index.empty()) AssignIndex(event);
  }
}

void Sender::Save() {
  isModelDirty = !queueFile.Write(Engine::ToJsonText(*dcModel));
  if (isModelDirty)
    ReportQueueFileError("saveDataCortexModelAsJson", "Unable to Save Encrypted file to disk");
}

void Sender::SaveIfDirty() {
  if (isModelDirty) Save();
}

/// Removes the oldest events when the queue is full. These have the lowest event_index. They may be anywhere
/// in the queue, because SendImmediate adds new events at the front.
void Sender::DropOldestIfFull() {
  const auto indexOf = [](const Event& event) { return std::atoll(event.event_index.c_str()); };
  auto& queue = Model().DataCortexEventsList;
  while (queue.size() >= MAX_QUEUED_EVENTS) queue.erase(std::ranges::min_element(queue, {}, indexOf));
}

void Sender::Remove(const Event& event) {
  const auto isSameEvent = [&](const Event& queued) { return queued.event_index == event.event_index; };
  if (std::erase_if(Model().DataCortexEventsList, isSameEvent) > 0) isModelDirty = true;
}

// ---- posting

/// Posts a batch at regular intervals, which are longer after a failure.
Engine::Routine Sender::SendBatches() {
  for (;;) {
    co_await Engine::Seconds(responseHttpStatusCode == statusDelivered ? SEND_BATCH_WAIT_NORMAL_SEC
                                                                       : SEND_BATCH_WAIT_ERROR_SEC);
    if (postsInProgress == 0 && !isEventSendingPaused && !QueuedEvents().empty()) {
      Post(SelectNextBatch());
      co_await Engine::Until([this] { return postsInProgress == 0; });
    }
    SaveIfDirty();
  }
}

/// Returns events with the same app version and the same player, as a bundle can't mix them.
std::vector<Sender::Event> Sender::SelectNextBatch() {
  const auto playerOf = [](const Event& event) {
    return event.userTag.empty() ? QIV::Backend::UserService::Instance().PlayFabUserId() : event.userTag;
  };
  const Event& first = QueuedEvents().front();
  std::vector<Event> batch;
  for (const Event& event : QueuedEvents()) {
    if (event.GetAppVersion() == first.GetAppVersion() && playerOf(event) == playerOf(first))
      batch.push_back(event);
    if (batch.size() == SEND_BATCH_MAX_EVENT_COUNT) break;
  }
  return batch;
}

bool Sender::CanPost() const {
  return isServiceInitialised && !isEventSendingPaused &&
         Engine::Device::Network() != Engine::Reachability::None &&
         QIV::Backend::UserService::Instance().IsUserServiceInitialized();
}

/// Sends the events to the server, and removes those from the queue that it has received.
void Sender::Post(const std::vector<Event>& events) {
  if (!CanPost()) return SaveAfterFailedPost();
  const action::vo::impl::DataCortexBundleVO bundle = MakeBundle(events);
  if (!bundle.ContainsEvents()) return;
  auto json = bundle.ToJson();
  if (!json) {
    Platform::ReportCrash("[Error] DataCortexSendEventService : No Json",
                          "The bundle could not be sent because it is Null. There is NO Json.");
    return SaveAfterFailedPost();
  }
  ++postsInProgress;
  Engine::HttpRequest::Start(
      bundle.MakeTrackingCall(std::move(*json)),
      {this, [this, bundle](const Engine::HttpReply& reply) { HandleReply(reply, bundle); }});
}

/// Leaves out malformed events, and removes them from the queue.
action::vo::impl::DataCortexBundleVO Sender::MakeBundle(const std::vector<Event>& events) {
  const QIV::Backend::UserService& user = QIV::Backend::UserService::Instance();
  auto bundle = action::vo::impl::DataCortexBundleVO::CreateFor(user);
  bundle.AddEvents(events);
  bundle.LastChanceToSetMissingData(&user);  // fills empty fields about the device and the player
  for (const Event& malformed : bundle.RemoveMalformedEvents()) {
    lib::util::LogHelper::Log("Remove a malformed from bundle prior to sending to DC",
                              "Malformed event in bundle: " + malformed.ToString(), Engine::LogKind::Warning);
    Remove(malformed);
  }
  return bundle;
}

void Sender::HandleReply(const Engine::HttpReply& reply, const action::vo::impl::DataCortexBundleVO& bundle) {
  --postsInProgress;
  responseHttpStatusCode = reply.Status();  // after a failure, SendBatches waits longer
  if (responseHttpStatusCode == statusDelivered) {
    for (const Event& event : bundle.events) Remove(event);
    return;
  }
  Platform::ReportCrash("[Error] DataCortexSendEventService : HTTP Error",
                        "HTTP status code: '" + std::to_string(responseHttpStatusCode) + "' | error msg: '" +
                            reply.error + "'\n" + bundle.ToJsonWithoutKey());
  SaveAfterFailedPost();
}

void Sender::SaveAfterFailedPost() {
  if (!isEventSendingPaused) SaveIfDirty();  // during a level, SendBatches saves the queue later
}

}  // namespace com::kvib::qiv::service

namespace com::kvib::qiv::model {

void DataCortexModel::Describe(Engine::Description<DataCortexModel>& d) {
  d.Fields<&DataCortexModel::EventIndexAutoIncrement, &DataCortexModel::DataCortexEventsList>();
}

}  // namespace com::kvib::qiv::model
