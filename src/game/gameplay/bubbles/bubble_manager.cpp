#include "game/gameplay/bubbles/bubble_manager.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(BubbleManager);

// Updates the bubbles in a routine, because routines run after the rack's update in each frame.
void BubbleManager::Enabled() {
  if (!Engine::Routines::Current().IsRunning(routine)) routine = StartRoutine(Run());
}

/// Updates all bubbles once in each frame.
Engine::Routine BubbleManager::Run() {
  for (;;) {
    OnUpdateDestroyedBubbles.CallListeners();
    OnUpdateLerpingBubbles.CallListeners();
    // Checks for a pause only now, because a bubble that has just arrived may have started one. The whole
    // loop then waits until the pause ends.
    while (UpdateIsPaused()) co_await Engine::NextFrame();
    OnUpdateAboutToBeMatchedBubbles.CallListeners();
    OnUpdateAboutToBeDestroyedBubbles.CallListeners();
    OnUpdateDroppingBubbles.CallListeners();
    co_await Engine::NextFrame();
  }
}

// Also removes the objects that no longer pause the bubbles. If this removes the last one, the bubbles
// continue in the next frame.
bool BubbleManager::UpdateIsPaused() {
  const bool paused = !behavioursPausingMatching.empty();
  std::erase_if(behavioursPausingMatching, [](auto& p) { return !p || !p->StillValidAndPausing(); });
  return paused;
}

void BubbleManager::PauseMatching(IAmPausingTheBubbleManager* pauser, bool pause) {
  const auto entry = std::find(behavioursPausingMatching.begin(), behavioursPausingMatching.end(),
                               Engine::Ref<IAmPausingTheBubbleManager>(pauser));
  const bool isPausing = entry != behavioursPausingMatching.end();
  if (pause && !isPausing) behavioursPausingMatching.emplace_back(pauser);
  if (!pause && isPausing) behavioursPausingMatching.erase(entry);
}

void BubbleManager::Clear() {
  OnUpdateDestroyedBubbles.Clear();
  OnUpdateLerpingBubbles.Clear();
  OnUpdateAboutToBeMatchedBubbles.Clear();
  OnUpdateDroppingBubbles.Clear();
  behavioursPausingMatching.clear();
}

}  // namespace QIV::Gameplay
