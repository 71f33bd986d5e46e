// Keeps the lessons on the island going, whatever comes between: a restart, a lost connection, a player who
// has done the thing already or has closed the screen.
#pragma once
#include "game/gameplay/contracts/game_mode.h"
#include "game/tutorial/ftue_service.h"

namespace QIV::Metagame {

/// Stands beside the FTUEService.
class MetagameFTUE : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MetagameFTUE>& d);
  /// The island shows, and no popup, camera flight, toaster or loading covers it.
  static bool IslandIsAtRest();

  void Created() override;
  void Update() override;

 private:
  struct Lesson;
  void OnGameplayStarted(Gameplay::GameplayMode) { playedALevel = true; }
  const Lesson* CurrentLesson() const;
  void Resume(const Lesson& lesson);
  static void ResumeFirstUpgrade();
  static void ResumeColorCustomization();
  void HoldButtonsBetweenSteps();
  void IntroducePetList();

  Engine::Ref<Vexo::FTUE::FTUEService> ftueService;
  float secondsAtRestBeforeRepair = 0.6f;  // longer than any gap between two screens of a lesson
  float secondsAtRest = 0;
  Vexo::GCFree::Dictionary<FTUE::FTUEStep, int>
      repairs;  // since the game has started, by a lesson's first step
  bool askedForReward = false, playedALevel = false, hasRested = false;
};

/// Completes when the island is at rest again.
class WaitForIslandFlowElementComponent : public Vexo::FTUE::FlowElementComponent {
 public:
  static void Describe(Engine::Description<WaitForIslandFlowElementComponent>& d) {
    d.Base<Vexo::FTUE::FlowElementComponent>();
  }
  void Update() override;

 protected:
  void Activated(bool) override { waiting = true; }
  void Completed() override { waiting = false; }
  void Canceled() override { waiting = false; }

 private:
  bool waiting = false;
};

}  // namespace QIV::Metagame
