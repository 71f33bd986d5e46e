#include "game/debug/journey/stray_taps.h"

#include "engine/render/screen.h"
#include "game/debug/journey/sight.h"
#include "game/debug/journey/thrift.h"
#include "game/gameplay/ui/gameplay_ui.h"

namespace QIV::Debug {

namespace {
constexpr float longestInABurst = 0.4f, longestBetweenBursts = 8, longestUntilSecondTap = 0.25f;  // seconds
constexpr float chanceOfBurst = 0.6f, chanceOfSecondTap = 0.15f;
constexpr float chanceOfStrayBackKey = 0.25f, chanceOfSomeControl = 0.4f;
constexpr float chanceWhileShooting = 0.08f;  // small, as each stray tap wastes a bubble
// After this many seconds without progress, stray taps stop, as they could cause or hide a dead end.
constexpr double stallThatStopsStrayTaps = 15;
constexpr double secondsOfAStrayTap = 0.03;

/// Whether a tap on this pixel could lose the account for good.
bool LeavesTheAccount(Engine::Vec2 pixel) {
  if (Sight::AsksWhetherToStartOver()) return true;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(pixel, hits);
  for (const Engine::UIHit& hit : hits)
    for (const Engine::SceneObject* object = hit.object.Get(); object; object = object->Parent())
      if (Engine::TapTargets::Matches(*object, "FacebookConflictUI/Restore")) return true;
  return false;
}

std::optional<Engine::Vec2> PixelOfSomeControl(Robot& robot) {
  std::vector<Engine::TapTarget> all = Engine::TapTargets::All();
  std::erase_if(all, [](const Engine::TapTarget& target) { return !Engine::Rect::Of(*target.object); });
  if (all.empty()) return {};
  return all[static_cast<std::size_t>(robot.Random().Int(0, static_cast<int>(all.size())))].pixel;
}
}  // namespace

void StrayTaps::Step(Robot& robot, double seconds) {
  const auto lifted = std::exchange(lastFinger, robot.Finger());
  if (robot.Finger() || !Sight::GameIsLoaded()) return;
  if (lifted && robot.Chance(chanceOfSecondTap)) {
    again = lifted;
    untilNext = double(robot.Random().Float(0, longestUntilSecondTap));
  }
  if ((untilNext -= seconds) > 0) return;
  untilNext =
      double(robot.Random().Float(0, robot.Chance(chanceOfBurst) ? longestInABurst : longestBetweenBursts));
  const bool shooting = dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::OpenTopScreen());
  if (robot.SecondsWithoutProgress() < stallThatStopsStrayTaps &&
      (!shooting || robot.Chance(chanceWhileShooting)))
    MakeStrayTap(robot);
  again.reset();
}

void StrayTaps::MakeStrayTap(Robot& robot) {
  robot.Memory<Thrift>().slips = true;
  if (!again && robot.Chance(chanceOfStrayBackKey)) return robot.PressBackKey();
  std::optional<Engine::Vec2> pixel = again;
  if (!pixel && robot.Chance(chanceOfSomeControl)) pixel = PixelOfSomeControl(robot);
  if (!pixel)
    pixel = {robot.Random().Float() * static_cast<float>(Engine::Screen::Width()),
             robot.Random().Float() * static_cast<float>(Engine::Screen::Height())};
  if (LeavesTheAccount(*pixel)) return;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(*pixel, hits);
  robot.Press(*pixel, secondsOfAStrayTap,
              "accidentally taps " + (hits.empty() ? std::string("nothing") : hits[0].object->Where()));
}

}  // namespace QIV::Debug
