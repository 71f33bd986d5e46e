// Calls that wait for a number of frames.
#pragma once
#include <vector>

#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Stands in the first scene that the game loads.
class DelayedEventCaller : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<DelayedEventCaller>& d) { d.Base<SceneBehaviour>().Order(-200); }

  /// So many frames after this one, in the update or at the end of the frame. 0 is the end of this frame.
  static void CallMeDelayed(const Engine::Listener<>& action, std::uint32_t frameDelay,
                            bool inLatePhase = false);

  void Update() override { Run(false); }
  void LateUpdate() override { Run(true); }

 private:
  struct DelayedAction {
    Engine::Listener<> action;
    std::uint32_t frame;
    bool inLatePhase;
  };
  struct Calls {
    std::vector<DelayedAction> list;
  };
  static void Run(bool latePhase);
};

}  // namespace Vexo
