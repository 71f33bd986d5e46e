// Updates the bubbles whose state takes time: lerping, matching, dropping.
#pragma once
#include "game/core/i_gameplay_component.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// Bubbles neither pop nor drop while an object of this class is registered with PauseMatching.
class IAmPausingTheBubbleManager {
 public:
  virtual ~IAmPausingTheBubbleManager() = default;
  virtual bool StillValidAndPausing() const = 0;
};

/// Has a list of listeners for each state in which bubbles need updates. A bubble joins the list when the
/// state begins. All levels share one BubbleManager.
class BubbleManager : public Vexo::SceneBehaviour, public IGameplayComponent {
 public:
  static void Describe(Engine::Description<BubbleManager>& d) { d.Base<Vexo::SceneBehaviour>(); }

  // Called in the order of these lines. The numbers are initial capacities.
  EventList<> OnUpdateDestroyedBubbles{20};
  EventList<> OnUpdateLerpingBubbles{10};
  EventList<> OnUpdateAboutToBeMatchedBubbles{15};
  EventList<> OnUpdateAboutToBeDestroyedBubbles{15};
  EventList<> OnUpdateDroppingBubbles{15};

  void PauseMatching(IAmPausingTheBubbleManager* pauser, bool pause = true);
  void Clear() override;
  void Enabled() override;

 private:
  Engine::Routine Run();
  bool UpdateIsPaused();
  std::vector<Engine::Ref<IAmPausingTheBubbleManager>> behavioursPausingMatching;
  Engine::RoutineHandle routine;
};

}  // namespace QIV::Gameplay
