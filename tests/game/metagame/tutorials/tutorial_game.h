// The whole game with its tutorials, and a player who does what they show.
#pragma once
#include "engine/render/screen.h"
#include "game/debug/journey/robot.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/services/services_game.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/ui_flow_element_component.h"
#include "game/util/enum_service.h"

class TutorialGame : public ServicesGame {
 public:
  using FTUEStep = QIV::FTUE::FTUEStep;
  explicit TutorialGame(std::int32_t seed = 1) : ServicesGame(seed), robot("player", seed, accounts) {
    withTutorials = true;
  }

  static Vexo::FTUE::FTUEService& Tutorials() { return *QIV::ServiceLocator::GetFTUEService(); }
  static bool Shows(FTUEStep step) {
    const auto* tutorials = QIV::ServiceLocator::GetFTUEService();
    const auto* showing = tutorials ? tutorials->ShowingComponent() : nullptr;
    return showing && showing->Step() == step;
  }
  static bool IsComplete(FTUEStep step) { return QIV::FTUE::TutorialSteps::IsComplete(step); }
  static bool InputIsFree() {
    return !QIV::ServiceLocator::GetInputService()->IsPaused() && Engine::UIEvents::Enabled();
  }

  /// Starts as a player at this level, counted from 1, who has seen no tutorial step yet.
  void StartWithoutTutorialRecord(int level) {
    withTutorials = false;
    ASSERT_TRUE(Start());
    User().ToNextLevel(level - 1);
    User().SaveUserData();
    ASSERT_TRUE(EmptyQueue());
    withTutorials = true;
    ASSERT_TRUE(Start());
  }

  /// Shows a hint as if the player had not seen it yet.
  static void ShowAgain(FTUEStep hint) {
    Tutorials().Progress().ResetFTUEStep(hint);
    Tutorials().Progress().TriggerFTUEStep(hint);
  }
  /// Also finds the button while a lesson's arrow covers it.
  static Engine::Vec2 PixelOfPlayButton() {
    const Engine::SceneObject& button =
        Tutorials().ArrowHolder(QIV::FTUE::ArrowID::MetagameUIPlayButton)->TargetButton()->Object();
    Engine::Rect& rect = *Engine::Rect::Of(button);
    return Engine::Vec2(rect.GetCanvas()->GetCamera()->WorldToScreen(
        button.GetTransform().PointToWorld(Engine::Vec3(rect.Area().Centre(), 0))));
  }
  static Engine::Vec2 MiddleOfScreen() {
    return Engine::Vec2(Engine::Screen::Width(), Engine::Screen::Height()) / 2.f;
  }

  /// Lets the journey's robot play, by touches alone.
  testing::AssertionResult PlayUntil(const std::function<bool()>& holds, double seconds = 300) {
    for (double past = 0; !holds(); past += frame) {
      if (past > seconds)
        return testing::AssertionFailure()
               << "timed out in step " << Vexo::EnumService::ToName(Tutorials().CurrentlyActiveFTUEFlowStep())
               << '\n'
               << robot.LastNotes();
      robot.RunChecks(frame);
      robot.Act(/*errands=*/true);
      Step(frame);
    }
    return testing::AssertionSuccess();
  }
  /// Plays until the player is on the island, with no popup open.
  testing::AssertionResult PlayUntilIslandIsAtRest() {
    return PlayUntil([] {
      const auto* island = QIV::ServiceLocator::GetMetagameService();
      return island && island->IsAtRest();
    });
  }
  testing::AssertionResult PlayUntilABubbleWasShot() {
    return PlayUntil([] { return QIV::Debug::Sight::Level() && Level().CurrentTurn() > 0; });
  }
  testing::AssertionResult PlayUntilShown(FTUEStep step) {
    return PlayUntil([step] { return Shows(step); });
  }

 private:
  static constexpr double frame = 1 / 20.;
  QIV::Debug::KnownAccounts accounts;
  QIV::Debug::Robot robot;
};
