// How the player's record reaches the tutorials, which stand above it.
#pragma once
#include "game/player/records/ftue_step_save_data.h"

namespace QIV::Backend {

class ITutorialProgress {
 public:
  virtual ~ITutorialProgress() = default;
  virtual Vexo::FTUE::FTUEStepSaveData CreateFTUESaveData() const = 0;
  /// Tutorials of the levels below that index count as done.
  virtual void LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int currentLevelIndex,
                                bool acceptReloadWithLessProgress) = 0;
  virtual void ResetProgress() = 0;
  /// The step PetFeedingTap is in progress.
  virtual bool IsPetFeedingTapInProgress() const = 0;
  /// Calls the listeners for loaded progress, after a switch of account.
  virtual void OnProgressDataLoaded() = 0;
};

/// Stands in while no tutorials have joined: it keeps what was loaded, so that the next save holds it too.
class StoredTutorialProgress final : public ITutorialProgress {
 public:
  Vexo::FTUE::FTUEStepSaveData CreateFTUESaveData() const override { return stored; }
  void LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int currentLevelIndex,
                        bool acceptReloadWithLessProgress) override;
  void ResetProgress() override { stored = {}; }
  bool IsPetFeedingTapInProgress() const override { return false; }
  void OnProgressDataLoaded() override {}

 private:
  Vexo::FTUE::FTUEStepSaveData stored;
};

}  // namespace QIV::Backend
