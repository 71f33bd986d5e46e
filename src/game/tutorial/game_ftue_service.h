// Connects the tutorials with the player's record and the levels.
#pragma once
#include <functional>

#include "game/core/i_game_service.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/player/i_tutorial_progress.h"
#include "game/tutorial/ftue_service.h"

namespace QIV::FTUE {

class FTUEService : public Vexo::FTUE::FTUEService, public Gameplay::ITutorialsInLevel {
 public:
  static void Describe(Engine::Description<FTUEService>& d);
  /// Null in a game without tutorials.
  static FTUEService* Current();
  /// Runs the game without tutorials, for tests and trials of a level. Call this before GameService is
  /// created. The steps in the player's record stay as they are.
  static void SwitchOff();
  static bool IsSwitchedOff();
  /// A function that returns the text of a live event for a key. LiveEvents sets it.
  static std::function<std::string(std::string_view key)>& EventText();

  /// Loads the progress from the player's record, and keeps the record up to date.
  void ConnectToGame(IGameService& game);

  bool IsInEventLevel() const override;
  bool IsOnIsland() const override { return game && game->IsMetagameActive(); }
  bool IsOnline() const override;

  // ---- ITutorialsInLevel
  bool IsAnimatedStepInProgress() const override { return Progress().IsAnimatedStepInProgress; }
  bool BlocksTouches() const override { return IsCurrentlyActiveFlowElementAnimatedAndActive(); }
  bool ContextualStepsAreQueued() const override { return !CurrentAndNextContextuals().empty(); }
  bool ObjectiveBannerIsKnown() const override {
    return Progress().HasFTUEStepCompleted(FTUEStep::StartLevel1Step6);
  }
  bool ChargeBarIsKnown() const override;
  void ExplainFullChargeBar() override;
  bool SwappingIsHeldBack() const override;
  bool MayQuitLevel() const override;
  void TriggerStep(FTUEStep step) override { Progress().TriggerFTUEStep(step); }
  void RackScrolledIn() override { FireForCurrentLevel(Vexo::FTUE::LevelEvent::LevelStarted); }

 private:
  /// Lets the player's record save and load the progress. A class of its own, as some of its names clash with
  /// the service's members.
  struct RecordAdapter : Engine::Tracked, Backend::ITutorialProgress {
    explicit RecordAdapter(FTUEService& service) : service(service) {}
    Vexo::FTUE::FTUEStepSaveData CreateFTUESaveData() const override { return service.CreateFTUESaveData(); }
    void LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int currentLevelIndex,
                          bool acceptReloadWithLessProgress) override {
      service.LoadFTUESaveData(data, currentLevelIndex, acceptReloadWithLessProgress);
    }
    void ResetProgress() override { service.ResetProgress(); }
    bool IsPetFeedingTapInProgress() const override;
    void OnProgressDataLoaded() override { service.OnProgressDataLoaded.CallListeners(&service); }
    FTUEService& service;
  };

  void FTUENeedsSaving(Vexo::FTUE::FTUEService*);
  void FireForCurrentLevel(Vexo::FTUE::LevelEvent event);
  void FireLevelStartedIfPlaying();
  void LevelEnded(bool won);

  RecordAdapter recordAdapter{*this};
  Engine::Ref<IGameService> game;
};

/// Skips the lesson about buying the first pet if the player already owns this pet.
class ReconstructFirstPetPurchaseFlow : public Vexo::FTUE::FlowStepGameStateReconstructor {
 public:
  static void Describe(Engine::Description<ReconstructFirstPetPurchaseFlow>& d) {
    d.Base<Vexo::FTUE::FlowStepGameStateReconstructor>();
  }

 protected:
  void ReconstructState() override;
};

}  // namespace QIV::FTUE
