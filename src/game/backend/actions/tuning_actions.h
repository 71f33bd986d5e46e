// Lets a server tune the levels' difficulty: downloads seeds and hopper sizes, and reports how levels end.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/level_records.h"

namespace com::kvib::qiv::action {

/// Downloads new seeds, gives them to the levels, and replaces those in the player's record. Executed without
/// the queue. While one download runs, a second one does nothing.
class LevelSeedUpdateAction : public QIV::Backend::ActionBase<> {
 public:
  /// `start` is an index into the list of levels. If the range contains no level, nothing is sent.
  void SetLevels(int start, int amount);
  bool IsForLevelServer() const override { return true; }

 private:
  void Send() override;
  void OnClear() override { urlParameter.clear(); }
  QIV::LevelSeedsListVO ReadSeeds(std::string_view answer);
  std::string urlParameter;
};

/// Tries three times at most. A file without a version or without entries counts as failed.
class PlayFabFetchTuningAction : public QIV::Backend::ActionBase<std::vector<QIV::Backend::TunedHopperData>> {
 public:
  explicit PlayFabFetchTuningAction(vo::PlayFabFetchTuningVO record = {}) : fetchTuningVO(std::move(record)) {
    retry = 3;
    timeout = 3;
  }
  bool Prioritize() const override { return true; }
  bool IsReadOnly() const override { return true; }
  bool IsForLevelServer() const override { return true; }

 private:
  void Send() override;
  vo::PlayFabFetchTuningVO fetchTuningVO;
};

/// Sent three times at most, each with a new time and hash.
class TuningSystemLevelEndAction : public QIV::Backend::PersistedAction<vo::TuningSystemLevelEndVO> {
 public:
  explicit TuningSystemLevelEndAction(vo::TuningSystemLevelEndVO record) : PersistedAction(record) {
    retry = 3;
  }
  bool IsForLevelServer() const override { return true; }

 private:
  void Send() override;
};

}  // namespace com::kvib::qiv::action
