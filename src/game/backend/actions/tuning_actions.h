// How hard levels are is tuned from outside: seeds and hopper sizes come in, the ends of levels go out.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/level_records.h"

namespace com::kvib::qiv::action {

/// Gives the levels new seeds, and stores them in the player's record in place of the former ones. Executed
/// past the queue; while one download runs, a second one does nothing.
class LevelSeedUpdateAction : public QIV::Backend::ActionBase<> {
 public:
  /// By their places in the list of levels. Where there are none, nothing is asked.
  void SetLevels(int start, int amount);
  bool IsForLevelServer() const override { return true; }

 private:
  bool Send() override;
  void OnClear() override { urlParameter.clear(); }
  void TakeSeeds(std::string_view answer);
  std::string urlParameter;
};

/// Asks three times at most. A file without a version or without entries counts as failed.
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
  bool Send() override;
  vo::PlayFabFetchTuningVO fetchTuningVO;
};

/// Sent three times at most, each with a new time and digest.
class TuningSystemLevelEndAction : public QIV::Backend::PersistedAction<vo::TuningSystemLevelEndVO> {
 public:
  explicit TuningSystemLevelEndAction(vo::TuningSystemLevelEndVO record) : PersistedAction(record) {
    retry = 3;
  }
  bool IsForLevelServer() const override { return true; }

 private:
  bool Send() override;
};

}  // namespace com::kvib::qiv::action
