#include "game/debug/journey/stray_taps.h"

#include "engine/render/screen.h"
#include "game/debug/journey/sight.h"
#include "game/debug/journey/thrift.h"
#include "game/gameplay/ui/gameplay_ui.h"

namespace QIV::Debug {

namespace {
constexpr float maxSecondsInBurst = 0.4f, maxSecondsBetweenBursts = 8,
                maxSecondsUntilSecondTap = 0.25f;  // seconds
constexpr float chanceOfBurst = 0.6f, chanceOfSecondTap = 0.15f;
constexpr float chanceOfStrayBackKey = 0.25f, chanceOfControl = 0.4f;
constexpr float chanceWhileShooting = 0.08f;
constexpr double maxStallForStrayTaps = 15, strayTapSeconds = 0.03;  // seconds

/// Whether a tap on this pixel could lose the account for good.
bool MayLoseAccount(Engine::Vec2 pixel) {
  if (Sight::IsAccountChangeDialogOpen()) return true;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(pixel, hits);
  for (const Engine::UIHit& hit : hits)
    for (const Engine::SceneObject* object = hit.object.Get(); object; object = object->Parent())
      if (Engine::TapTargets::Matches(*object, "FacebookConflictUI/Restore")) return true;
  return false;
}

std::optional<Engine::Vec2> PickRandomControl(Robot& robot) {
  std::vector<Engine::TapTarget> all = Engine::TapTargets::All();
  std::erase_if(all, [](const Engine::TapTarget& target) { return !Engine::Rect::Of(*target.object); });
  if (all.empty()) return {};
  return PickRandom(robot.Random(), all).pixel;
}

void TapByAccident(Robot& robot, Engine::Vec2 pixel) {
  if (MayLoseAccount(pixel)) return;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(pixel, hits);
  robot.Press(pixel, strayTapSeconds,
              "accidentally taps " + (hits.empty() ? std::string("nothing") : hits[0].object->LogName()));
}

/// Presses the back key, or taps a control or any pixel.
void PressAnything(Robot& robot) {
  if (robot.Chance(chanceOfStrayBackKey)) return robot.PressBackKey();
  std::optional<Engine::Vec2> pixel;
  if (robot.Chance(chanceOfControl)) pixel = PickRandomControl(robot);
  if (!pixel)
    pixel = {robot.Random().Float() * static_cast<float>(Engine::Screen::Width()),
             robot.Random().Float() * static_cast<float>(Engine::Screen::Height())};
  TapByAccident(robot, *pixel);
}

/// Whether a stray tap would do no harm now. In a level, it may waste a bubble, so this is rarely true.
bool MayTapNow(Robot& robot) {
  // When the robot gets no further, stray taps could cause or hide a dead end.
  if (robot.SecondsWithoutProgress() >= maxStallForStrayTaps) return false;
  const bool isShooting = dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::TopScreen());
  return !isShooting || robot.Chance(chanceWhileShooting);
}
}  // namespace

void StrayTaps::Update(Robot& robot, double seconds) {
  const std::optional<Engine::Vec2> finger = robot.FingerPosition(), fingerInLastFrame = fingerBefore;
  fingerBefore = finger;
  if (finger || !Sight::GameIsLoaded()) return;
  // If the robot has just lifted its finger, sometimes tap the same place a second time.
  if (fingerInLastFrame && robot.Chance(chanceOfSecondTap)) {
    secondTap = fingerInLastFrame;
    secondsUntilNext = double(robot.Random().Float(0, maxSecondsUntilSecondTap));
  }
  secondsUntilNext -= seconds;
  if (secondsUntilNext > 0) return;
  const float maxSeconds = robot.Chance(chanceOfBurst) ? maxSecondsInBurst : maxSecondsBetweenBursts;
  secondsUntilNext = double(robot.Random().Float(0, maxSeconds));
  if (MayTapNow(robot)) {
    robot.DeviceMemory<ThriftyMode>().makesStrayTaps = true;  // so an unplanned purchase dialog is no fault
    if (secondTap)
      TapByAccident(robot, *secondTap);
    else
      PressAnything(robot);
  }
  secondTap.reset();
}

}  // namespace QIV::Debug
