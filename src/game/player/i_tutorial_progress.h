// Lets the services in game/player talk to the tutorials, which are in a higher layer.
#pragma once
#include "game/player/records/ftue_step_save_data.h"

namespace QIV::Backend {

class ITutorialProgress {
 public:
  virtual ~ITutorialProgress() = default;
  virtual Vexo::FTUE::FTUEStepSaveData CreateFTUESaveData() const = 0;
  /// Counts the tutorials of levels below `currentLevelIndex` as done.
  virtual void LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int currentLevelIndex,
                                bool acceptReloadWithLessProgress) = 0;
  virtual void ResetProgress() = 0;
  virtual bool IsPetFeedingTapInProgress() const = 0;
  /// Tells the tutorials' own listeners that the progress was loaded.
  virtual void OnProgressDataLoaded() = 0;
};

/// Used until UserService::SetTutorialProgress is called. Keeps the loaded progress, so that the next save
/// includes it.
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
