/*
 * Moves a swarm of objects to their targets, each flight being an element of a pool.
 * AddToSwarmAndLerp spawns an element that records the start position and runs its own timer.
 * While the state is Lerping, Update places each object anew from its timer, and despawns elements
 * whose time is up, which tells the listeners. The settings are shared by all flights and read
 * during them, while the duration and the choice of a burst are fixed when a flight starts.
 */
#include "game/ui/animation/swarm_lerper.h"

#include <glm/trigonometric.hpp>

#include "engine/base/random.h"
#include "game/util/random_extension.h"

namespace Vexo {

void SwarmLerperAnimationSettings::Describe(Engine::Description<SwarmLerperAnimationSettings>& d) {
  d.Fields<&SwarmLerperAnimationSettings::lerpingAnimation,
           &SwarmLerperAnimationSettings::swarmAnimationValues,
           &SwarmLerperAnimationSettings::lerpingDuration, &SwarmLerperAnimationSettings::target,
           &SwarmLerperAnimationSettings::uiTarget, &SwarmLerperAnimationSettings::burst,
           &SwarmLerperAnimationSettings::degreesOfDeviationForDirectedBursts>();
}

void SwarmLerperAnimation::Describe(Engine::Description<SwarmLerperAnimation>& d) {
  d.Base<ScenePoolItem>().Fields<&SwarmLerperAnimation::lerperSettings>();
}

using namespace Engine;

ENGINE_REGISTER(SwarmLerperAnimation);

void SwarmLerperAnimation::Created() {
  ScenePoolItem::Created();
  InitializeIfNotYetIninialized();
}

// Can be called from several entry points, since objects may be added before Created has run. The
// state check lets the body run only once, so the despawn listener isn't registered twice.
void SwarmLerperAnimation::InitializeIfNotYetIninialized() {
  if (currentState != State::Uninitalized) return;
  lerperPool.Initialize();
  currentState = State::Idle;
  OnDespawned().RegisterListener(Listen<&SwarmLerperAnimation::StopOnDespawn>(this));
}

// Only leaves Deactivated. A swarm that is already flying keeps its state and its flights.
void SwarmLerperAnimation::Activate() {
  InitializeIfNotYetIninialized();
  if (currentState == State::Deactivated) currentState = State::Idle;
}

// A listener may end other flights, too. So the loop runs backwards, and checks the index again.
void SwarmLerperAnimation::Deactivate(bool fireReachedTargetEventForStillActiveSwarmElements) {
  InitializeIfNotYetIninialized();
  for (int i = lerperPool.ActiveItemCount(); i-- > 0;)
    if (i < lerperPool.ActiveItemCount())
      DespawnFromSwarm(i, fireReachedTargetEventForStillActiveSwarmElements);
  currentState = State::Deactivated;
}

void SwarmLerperAnimation::SwitchSettings(const SwarmLerperAnimationSettings& settings) {
  if (currentState == State::Uninitalized) return;
  // Ends the flights first, as they took their duration and burst from the old settings, but
  // MoveElement would read its curves from the new ones.
  lerperPool.DespawnAll();
  lerperSettings = settings;
}

// Starts the flight that both AddToSwarmAndLerp functions share, and returns null if there is no
// object. It leaves `burst` false, because pooled elements are reused and may still hold the value
// of an earlier flight. The callers then turn the burst on if the settings ask for it.
SwarmLerperAnimation::LerpingTransform* SwarmLerperAnimation::AddElement(SceneObject* object,
                                                                         Tracked* reference1,
                                                                         Tracked* reference2,
                                                                         SceneObject* target) {
  if (!object) {
    Log::Warning("Transform passed to swarm lerper was null");
    return nullptr;
  }
  InitializeIfNotYetIninialized();
  auto& element = lerperPool.Spawn();
  element.object = object;
  element.reference1 = reference1;
  element.reference2 = reference2;
  element.target = target;
  element.startPosition = object->GetTransform().Position();
  // Each element gets its own copy of the timer, so objects added at different times also arrive
  // at different times.
  element.duration = lerperSettings.lerpingDuration.Copy();
  element.duration.Start();
  element.burst = false;
  currentState = State::Lerping;
  return &element;
}

void SwarmLerperAnimation::AddToSwarmAndLerp(SceneObject* object, Tracked* reference1, Tracked* reference2,
                                             SceneObject* target) {
  auto* element = AddElement(object, reference1, reference2, target);
  if (element && lerperSettings.burst) StartBurst(*element, /*minDegrees=*/0, /*maxDegrees=*/360);
}

void SwarmLerperAnimation::AddToSwarmAndLerp(SceneObject* object, Tracked* reference1, Tracked* reference2,
                                             SceneObject* target, Vec2 burstDirection,
                                             float degreesOfDeviation) {
  auto* element = AddElement(object, reference1, reference2, target);
  if (!element || !lerperSettings.burst) return;
  // Any negative value selects the deviation from the settings, not just -1.
  const float deviation =
      degreesOfDeviation < 0 ? lerperSettings.degreesOfDeviationForDirectedBursts : degreesOfDeviation;
  // Mirrors downward bursts upwards, away from the launcher.
  const float centre = glm::degrees(std::atan2(std::fabs(burstDirection.y), burstDirection.x));
  // For a direction of (1, -1), the mirrored centre is 45 degrees. With a deviation of 90, the
  // burst goes anywhere from -45 to 135 degrees.
  StartBurst(*element, centre - deviation, centre + deviation);
}

void SwarmLerperAnimation::StartBurst(LerpingTransform& element, float minDegrees, float maxDegrees) const {
  element.burst = true;
  element.initialBurstTarget =
      element.startPosition + RandomExtension::OnUnitCircleXY(Random::Visuals(), minDegrees, maxDegrees) *
                                  lerperSettings.swarmAnimationValues.initialBurstStrength;
}

void SwarmLerperAnimation::DespawnFromSwarm(int index, bool fireReachedTargetEvent) {
  auto& element = lerperPool.GetActiveItemByIndex(index);
  // Without its object, an element ends silently, even if the event was requested.
  if (fireReachedTargetEvent && element.object)
    OnTransformReachedTarget.CallListeners(element.object.Get(), element.reference1.Get(),
                                           element.reference2.Get());
  element.Despawn();
}

// Places the object on its way. A burst blends two flights: one outward, and one to the target.
void SwarmLerperAnimation::MoveElement(LerpingTransform& element, Vec3 targetPosition) const {
  const float passedFraction = element.duration.PercentagePassed();
  const auto progressOn = [passedFraction](const Curve& curve) {
    // Clamped, so a curve that overshoots can't carry the object beyond either end of its path.
    return std::clamp(curve.At(passedFraction), 0.f, 1.f);
  };
  const Vec3 start = element.startPosition;
  Vec3 position;
  if (element.burst) {
    const auto& values = lerperSettings.swarmAnimationValues;
    const Vec3 outward =
        Lerp(start, element.initialBurstTarget, progressOn(values.transitionTowardsBurstTargetOverTime));
    const Vec3 homeward = Lerp(start, targetPosition, progressOn(values.transitionTowardsTargetOverTime));
    // The influence is the share of the outward flight. With the default curves it is 1 at the
    // start and 0 at the end, so the object leaves along the burst and still finishes exactly on
    // the target.
    position = Lerp(homeward, outward, progressOn(values.initialBurstInfluenceOverTime));
  } else {
    position = Lerp(start, targetPosition, progressOn(lerperSettings.lerpingAnimation));
  }
  element.object->GetTransform().SetPosition(position);
}

void SwarmLerperAnimation::Update() {
  if (currentState != State::Lerping) return;
  // A target from the settings takes precedence over the one given with the object. Positions are
  // read anew in each update, so flights follow a moving target.
  SceneObject* sharedTarget =
      lerperSettings.target ? lerperSettings.target.Get() : lerperSettings.uiTarget.Get();
  // Runs backwards, as a listener for an arrival may despawn other elements, or the whole swarm.
  for (int i = lerperPool.ActiveItemCount(); i-- > 0;) {
    // If three objects fly and the listener for index 2 clears the swarm, indices 1 and 0 no
    // longer exist and are skipped.
    if (i >= lerperPool.ActiveItemCount()) continue;
    auto& element = lerperPool.GetActiveItemByIndex(i);
    SceneObject* target = sharedTarget ? sharedTarget : element.target.Get();
    if (!target)
      Log::Error("no target specified for lerper!");
    else if (element.object)  // null if the object was destroyed during its flight
      MoveElement(element, target->GetTransform().Position());
    // Checked after the move, so listeners find the object at its final position. An element
    // without a target or object also ends here, which frees it for reuse.
    if (element.duration.Ended()) DespawnFromSwarm(i, /*fireReachedTargetEvent=*/true);
  }
  // Also reached when SwitchSettings has emptied the pool between updates.
  if (lerperPool.ActiveItemCount() == 0) currentState = State::Idle;
}

}  // namespace Vexo
