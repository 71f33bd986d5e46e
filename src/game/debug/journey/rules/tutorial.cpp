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
constexpr double tutorialTapSeconds = 0.05;

/// Both coordinates are fractions of the screen's size.
Engine::Vec2 PixelAt(float x, float y) {
  return {x * static_cast<float>(Engine::Screen::Width()), y * static_cast<float>(Engine::Screen::Height())};
}

/// Taps where the tutorial's arrow points, shoots where its finger points, or else taps to read on.
bool FollowTutorial(Robot& robot) {
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  const Vexo::FTUE::UIFlowElementComponent* showing = tutorials ? tutorials->ShowingComponent() : nullptr;
  const bool isCovered = !Sight::TopScreen();  // by the loading screen, for example
  if (!showing || isCovered) return false;
  const Vexo::FTUE::UIArrowHolder* arrowHolder = tutorials->ArrowHolder(showing->Arrow());
  if (arrowHolder && arrowHolder->TargetButton()) {
    robot.Tap("CoverButton");  // it lies over the button to which the arrow points
    return true;
  }
  const auto& flowElement = *showing->Object().FindInSelfOrAncestors<Vexo::FTUE::FlowElement>();
  const auto* finger = flowElement.Object().FindInSubtree<FTUE::AimLineTutorialFinger>();
  if (finger) {
    if (finger->IsShowing())  // until then, the robot waits
      robot.Press(finger->CurrentFingerTipUIPosition(), tutorialTapSeconds,
                  "shoots where the tutorial's finger points");
  } else {
    const std::string step(Vexo::EnumService::ToName(showing->Step()));
    robot.Press(PixelAt(0.5f, 0.55f), tutorialTapSeconds, "has read " + step);
  }
  return true;
}

const Rule tutorialRule(Rule::Rank::Tutorial, "tutorial", FollowTutorial);
}  // namespace

}  // namespace QIV::Debug
