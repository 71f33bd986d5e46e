// Calls that wait for a number of frames.
#pragma once
#include <vector>

#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Makes the delayed calls. At least one instance must be in the world. In the game, Main.tree contains one.
class DelayedEventCaller : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<DelayedEventCaller>& d) { d.Base<SceneBehaviour>().Order(-200); }

  /// Calls `action` after `frameDelay` frames, in Update or LateUpdate. 0 means this frame's LateUpdate.
  static void CallMeDelayed(const Engine::Listener<>& action, std::uint32_t frameDelay,
                            bool inLatePhase = false);

  void Update() override { CallDueActions(/*latePhase=*/false); }
  void LateUpdate() override { CallDueActions(/*latePhase=*/true); }

 private:
  struct DelayedAction {
    Engine::Listener<> action;
    std::uint32_t frame;
    bool inLatePhase;
  };
  struct Calls {
    std::vector<DelayedAction> list;
  };
  static void CallDueActions(bool latePhase);
};

}  // namespace Vexo
