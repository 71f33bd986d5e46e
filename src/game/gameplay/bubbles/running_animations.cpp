#include "game/gameplay/bubbles/running_animations.h"

#include <algorithm>
#include <array>

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace QIV::Gameplay {

namespace {
constexpr double maxSecondsSinceStart = 1;  // if none has started for longer, all count as finished
struct Count {
  int running = 0;
  double lastBegan = 0;
};
struct Counts {
  std::array<Count, 2> countOfKind;
};
Count& CountOf(RunningAnimations::Kind kind) {
  return Engine::State::Get<Counts>().countOfKind[static_cast<std::size_t>(kind)];
}
}  // namespace

void RunningAnimations::Began(Kind kind) {
  ++CountOf(kind).running;
  CountOf(kind).lastBegan = Engine::Frame::Time();
}
void RunningAnimations::Ended(Kind kind) { CountOf(kind).running = std::max(0, CountOf(kind).running - 1); }

bool RunningAnimations::Any() {
  bool isAnyRunning = false;
  for (Count& count : Engine::State::Get<Counts>().countOfKind) {
    // An animation that never reports its end must not block the next shot for ever.
    const bool shouldAllHaveEnded = Engine::Frame::Time() - count.lastBegan >= maxSecondsSinceStart;
    if (shouldAllHaveEnded) count.running = 0;
    isAnyRunning |= count.running > 0;
  }
  return isAnyRunning;
}

void RunningAnimations::Clear() { Engine::State::Get<Counts>() = {}; }

}  // namespace QIV::Gameplay
