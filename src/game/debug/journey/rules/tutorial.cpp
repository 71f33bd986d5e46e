// The robot does what a tutorial shows: it taps where the arrow points, and reads what is said.
#include "engine/render/screen.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/tutorials/aim_line_tutorial_finger.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"
#include "game/util/enum_service.h"

namespace QIV::Debug {

namespace {
constexpr double secondsOfATutorialTap = 0.05;

Engine::Vec2 OnScreen(float x, float y) {
  return {x * static_cast<float>(Engine::Screen::Width()), y * static_cast<float>(Engine::Screen::Height())};
}

bool FollowTutorial(Robot& robot) {
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  const Vexo::FTUE::UIFlowElementComponent* showing = tutorials ? tutorials->ShowingComponent() : nullptr;
  if (!showing || !Sight::OpenTopScreen()) return false;
  const std::string step(Vexo::EnumService::ToName(showing->Step()));
  const Vexo::FTUE::UIArrowHolder* holder = tutorials->ArrowHolder(showing->Arrow());
  if (holder && holder->TargetButton()) {
    robot.Tap("CoverButton");
  } else if (const auto* finger = showing->Object()
                                      .GetAbove<Vexo::FTUE::FlowElement>()
                                      ->Object()
                                      .GetBelow<FTUE::AimLineTutorialFinger>()) {
    if (finger->IsShowing())
      robot.Press(finger->CurrentFingerTipUIPosition(), secondsOfATutorialTap,
                  "shoots where the tutorial's finger points");
  } else {
    robot.Press(OnScreen(0.5f, 0.55f), secondsOfATutorialTap, "has read " + step);
  }
  return true;
}

const Rule tutorialRule(Rule::Rank::Tutorial, "tutorial", FollowTutorial);
}  // namespace

}  // namespace QIV::Debug
