// Keeps the lessons on the island going, whatever interrupts them: a restart, a lost connection, a player who
// has closed the screen or has already done what the lesson asks.
#pragma once
#include <span>

#include "game/gameplay/contracts/game_mode.h"
#include "game/tutorial/ftue_service.h"

namespace QIV::Metagame {

/// Belongs on the object of the FTUEService.
class MetagameFTUE : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MetagameFTUE>& d);
  /// Whether the player sees the island, with no popup, toaster, loading screen or camera flight.
  static bool IslandIsAtRest();

  void Created() override;
  void Update() override;

 private:
  struct Lesson;
  void OnGameplayStarted(Gameplay::GameplayMode) { playedALevel = true; }
  static std::span<const Lesson> Lessons();
  const Lesson* CurrentLesson() const;
  bool HasRestedLongEnough();
  void GrantMissedTutorialReward();
  /// `mayNeedHelp` is true if the lesson won't go on by itself.
  void ContinueLesson(const Lesson& lesson, bool mayNeedHelp);
  bool MayHaveWonLevels(const Lesson& lesson, bool mayNeedHelp) const;
  bool WaitsInVainForService() const;
  bool SkipStepsOfWonLevels();
  bool ShowsArrows(const Lesson& lesson) const;
  void SkipArrows(const Lesson& lesson);
  bool IsStuck(const Lesson& lesson) const;
  bool MustPointToPlayButtonAgain(const Lesson& lesson) const;
  void Resume(const Lesson& lesson);
  static void ResumeFirstUpgrade();
  static void ResumeColorCustomization();
  void HoldButtonsBetweenSteps();
  void IntroducePetList();

  Engine::Ref<Vexo::FTUE::FTUEService> ftueService;
  float secondsAtRestBeforeRepair = 0.6f;  // longer than any gap between two screens of a lesson
  float secondsAtRest = 0;
  Vexo::GCFree::Dictionary<FTUE::FTUEStep, int> timesResumed;  // by the lesson's first step
  bool askedForReward = false, playedALevel = false, isFirstRest = true;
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
