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
constexpr float chanceWhileShooting = 0.08f;  // small, as each stray tap wastes a bubble
// After this many seconds without progress, stray taps stop, as they could cause or hide a dead end.
constexpr double maxStallForStrayTaps = 15;
constexpr double strayTapSeconds = 0.03;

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
  return all[static_cast<std::size_t>(robot.Random().Int(0, static_cast<int>(all.size())))].pixel;
}
}  // namespace

void StrayTaps::Update(Robot& robot, double seconds) {
  const auto fingerInLastFrame = std::exchange(fingerBefore, robot.FingerPosition());
  const bool isFingerDown = robot.FingerPosition().has_value();
  if (isFingerDown || !Sight::GameIsLoaded()) return;
  // If the robot has just lifted its finger, sometimes tap the same place a second time.
  if (fingerInLastFrame && robot.Chance(chanceOfSecondTap)) {
    secondTap = fingerInLastFrame;
    secondsUntilNext = double(robot.Random().Float(0, maxSecondsUntilSecondTap));
  }
  secondsUntilNext -= seconds;
  if (secondsUntilNext > 0) return;
  const float maxSeconds = robot.Chance(chanceOfBurst) ? maxSecondsInBurst : maxSecondsBetweenBursts;
  secondsUntilNext = double(robot.Random().Float(0, maxSeconds));
  const bool isShooting = dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::TopScreen());
  // When the robot gets no further, stray taps could cause or hide a dead end.
  const bool isStalled = robot.SecondsWithoutProgress() >= maxStallForStrayTaps;
  if (!isStalled && (!isShooting || robot.Chance(chanceWhileShooting))) MakeStrayTap(robot);
  secondTap.reset();
}

/// Taps a second time if this is planned. Otherwise presses the back key, or taps a control or any pixel.
void StrayTaps::MakeStrayTap(Robot& robot) {
  robot.Memory<Thrift>().makesStrayTaps = true;  // so an unplanned purchase dialog is no fault
  if (!secondTap && robot.Chance(chanceOfStrayBackKey)) return robot.PressBackKey();
  std::optional<Engine::Vec2> pixel = secondTap;
  if (!pixel && robot.Chance(chanceOfControl)) pixel = PickRandomControl(robot);
  if (!pixel)
    pixel = {robot.Random().Float() * static_cast<float>(Engine::Screen::Width()),
             robot.Random().Float() * static_cast<float>(Engine::Screen::Height())};
  if (MayLoseAccount(*pixel)) return;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(*pixel, hits);
  robot.Press(*pixel, strayTapSeconds,
              "accidentally taps " + (hits.empty() ? std::string("nothing") : hits[0].object->LogName()));
}

}  // namespace QIV::Debug
