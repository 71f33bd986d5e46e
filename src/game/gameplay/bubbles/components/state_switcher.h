// The state switcher: a bubble that alternates between static and hazardous.
#pragma once
#include "engine/animate/animator.h"
#include "engine/render/particle_system.h"
#include "game/collections/dictionary.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

enum class Nature : std::int32_t { None = 0, Static = 1, Hazardous = 2 };
Engine::Enum<Nature::None, Nature::Hazardous> Names(Nature);

class BubbleComponentStateSwitcherData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentStateSwitcherData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentStateSwitcherData::StartState>();
  }
  Nature StartState = Nature::Static;

 private:
  void AfterRead() override {
    Engine::Require(StartState != Nature::None, "StartState must be Static or Hazardous");
  }
};

/// Switches between Static and Hazardous at the end of each turn while on the screen. dictBubbleStates has an
/// object for each of the two, and only the current one is active.
class BubbleComponentStateSwitcher : public BubbleComponent<BubbleComponentStateSwitcherData> {
 public:
  static void Describe(Engine::Description<BubbleComponentStateSwitcher>& d);
  Nature CurrentNature() const { return currentBubbleState; }
  /// Called at the end of the clips static_exit and hazardous_exit; plays hazardous_entry or static_entry
  /// next.
  void OnStateExitAnimationCompletedCallback();
  void Created() override;

 private:
  void Initialize() override;
  void ActivateBubbleState(Nature newState);
  void ResolveBubbleComponents(RackHexField* field);
  void PlayClip(std::string_view ofStatic, std::string_view ofHazardous);

  Vexo::GCFree::Dictionary<Nature, Engine::Ref<Engine::SceneObject>> dictBubbleStates;
  Engine::Ref<Engine::Animator> stateSwitchAnimator;
  Engine::Ref<Engine::ParticleSystem> stateSwitchEffect;
  Nature currentBubbleState = Nature::None;
};

}  // namespace QIV::Gameplay::BubbleComponents
