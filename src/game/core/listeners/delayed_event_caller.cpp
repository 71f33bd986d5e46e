#include "game/core/listeners/delayed_event_caller.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Vexo {

ENGINE_REGISTER(DelayedEventCaller);

void DelayedEventCaller::CallMeDelayed(const Engine::Listener<>& action, std::uint32_t frameDelay,
                                       bool inLatePhase) {
  const bool runsInLateUpdate = inLatePhase || frameDelay == 0;
  Engine::State::Get<Calls>().list.push_back(
      {action, Engine::Frame::Number() + frameDelay, runsInLateUpdate});
}

// Runs twice in each frame: in Update and, with `latePhase`, in LateUpdate.
void DelayedEventCaller::CallDueActions(bool latePhase) {
  auto& list = Engine::State::Get<Calls>().list;
  for (std::size_t i = 0; i < list.size();) {
    const DelayedAction delayed = list[i];  // a copy, as the action leaves the list before it runs
    if (delayed.inLatePhase != latePhase || delayed.frame > Engine::Frame::Number()) {
      ++i;
      continue;
    }
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(i));
    // If the action throws, logs the error and goes on with the others.
    Engine::CatchAndLog(delayed.action.Target(), [&] { delayed.action(); });
  }
}

}  // namespace Vexo
