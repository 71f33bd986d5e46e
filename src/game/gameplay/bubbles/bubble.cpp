#include "game/gameplay/bubbles/bubble.h"

#include "engine/base/random.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

void BubblePool::Describe(Engine::Description<BubblePool>& d) { d.Base<ScenePool>(); }

using Engine::Listen;
using enum BubbleState;

ENGINE_REGISTER(Bubble, BubblePool);

void Bubble::Describe(Engine::Description<Bubble>& d) {
  d.Base<ScenePoolItem>()
      .Fields<&Bubble::lifeTimeOverride, &Bubble::highlightType, &Bubble::lerpingToParentHexfieldDuration,
              &Bubble::indestructibilityComponents, &Bubble::radius>()
      .FieldsFromSameObject<&Bubble::animator>();
}

Bubble::Bubble() {
  infoProviders.reserve(1);
  affectedByHazards.reserve(2);
}

/// Chooses once how long this bubble falls before it disappears.
void Bubble::Created() {
  ScenePoolItem::Created();
  bounceInfo = Object().FindInSubtree<IBounceInfo>(/*inactiveToo=*/true);
  using Settings = GlobalBubbleComponentSettings;
  const float lifeTime = lifeTimeOverride >= 0
                             ? lifeTimeOverride
                             : Engine::Random::Visuals().Float(Settings::MinLifeTimeForDroppingBubbles(),
                                                               Settings::MaxLifeTimeForDroppingBubbles());
  dropDuration.SetDurationLength(lifeTime);
  onDroppedOutOfScreen.RegisterListener(Listen<&Bubble::PlayEnergySound>(this));
}

void Bubble::Initialize(BubbleData* newData, IGameplayServiceForBubbles* service, IRackForBubbles* newRack,
                        bool initializationIsDone, RackHexField* parentIfDirectlyPlacedOnRack) {
  data = newData;
  gameplayService = service;
  rack = newRack;
  currentState = Idle;
  reasonForLeaving = ExecutedTurnAction::None;
  wasPlacedOnRackSinceStart = parentIfDirectlyPlacedOnRack != nullptr;
  parentHexField = parentIfDirectlyPlacedOnRack;
  timeUntilMatch.SetDurationLength(0);
  timeUntilMatch.Reset(/*restartDirectly=*/false);
  if (BubbleTypeExtension::IsBasicColoredOrRandomType(Type())) GetTransform().SetLocalScale(1);
  if (initializationIsDone) CompleteInitialization();
}

void Bubble::CompleteInitialization() {
  initialized = true;
  FireTrigger("Idle");
  static const BubbleComponentDataList none;
  onInitialized.CallListeners(data ? data->BubbleComponentData() : none, gameplayService, rack);
}

void Bubble::FireTrigger(std::string_view name) {
  if (animator && animator->Ready()) animator->SetTrigger(name);
}

void Bubble::SetType(BubbleType type) {
  if (data) data->SetBubbleType(type);
}

bool Bubble::IsProtected() const {
  for (auto& component : indestructibilityComponents)
    if (component && component->IsIndestructible()) return true;
  return false;
}

// ---- from the launcher to the rack

void Bubble::Launch(Engine::Vec2 direction, float power) {
  onLaunchedBubble.CallListeners(this);
  onLaunched.CallListeners(direction, power);
  if (currentState != BubbleState::Despawned) ChangeState(ShotAtRack);  // a listener may despawn it
}

void Bubble::CollidedWithRack(RackHexField* field, Engine::Vec2 flightDirection,
                              Engine::Vec2 relativeVelocity) {
  if (CurrentState() == ShotAtRack) field->HitByBubble(this, flightDirection);
  onCollisionWithRack.CallListeners({field, flightDirection, relativeVelocity});
}

void Bubble::BubbleWasPlacedInRackAfterCollision() {
  onBubbleWasPlacedInRackAfterCollision.CallListeners();
  if (CurrentState() != ShotAtRack) return;
  lerpingToParentHexfieldDuration.Start();
  positionToLerpFrom = GetTransform().LocalPosition();
  ChangeState(LerpingToParentHexField);
}

void Bubble::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent,
                                                                   RackHexField* neighbour) {
  if (parent && parent == neighbour && parent->CurrentBubbleSpawningState() == SpawningState::Spawned &&
      parent->IsVisibleOnScreen())
    FireTrigger("Spawned");
  onAfterBubbleLerpedIntoPlaceInNeighbourHood.CallListeners(parent, neighbour);
}

// ---- off the rack

/// Starts a match: the bubble pops after `delay` seconds. Returns null if the bubble can't be matched now.
IBubble* Bubble::Matched(int resolutionStepNumber, bool /*triggerMatchedParticles*/, float delay) {
  if (IsProtected() || CurrentState() != Idle) return nullptr;
  ChangeState(AboutToBeMatched);
  timeUntilMatch.SetDurationLength(delay);
  const int clusterID = parentHexField ? parentHexField->ClusterID() : -1;  // -1: in no cluster
  onPreparingForMatching.CallListeners({this, clusterID, resolutionStepNumber, delay});
  return this;
}

/// Despite its name, this function destroys the bubble. It then returns the bubble, and sets `formerField` to
/// the field that held it. Returns null if the bubble can't be destroyed now.
IBubble* Bubble::Destroyed(RackHexField*& formerField, bool /*triggerMatchedParticles*/) {
  const bool isAtRest = CurrentState() == Idle || CurrentState() == ResolvingBubbleComponents;
  if (IsProtected() || !isAtRest) return nullptr;
  // A defeated boss counts as matched.
  reasonForLeaving =
      BubbleTypeExtension::IsBossBubble(Type()) ? ExecutedTurnAction::Match : ExecutedTurnAction::Destroy;
  onAboutToBeDestroyed.CallListeners(parentHexField);
  onAboutToBeDestroyedWithReference.CallListeners(this);
  if (parentHexField) formerField = parentHexField;
  parentHexField = nullptr;
  ChangeState(BubbleState::Destroyed);
  return this;
}

/// Lets the bubble fall off the rack. Returns null if the bubble can't drop now.
IBubble* Bubble::Drop(ExecutedTurnAction action) {
  if (IsProtected() || CurrentState() != Idle) return nullptr;
  ChangeState(Dropping);
  dropDuration.Restart();
  Object().SetParent(nullptr);  // until now, it was a child of its field
  onDropped.CallListeners();
  reasonForLeaving = action;
  parentHexField = nullptr;
  return this;
}

void Bubble::StopDropping() {
  onDroppedOutOfScreen.CallListeners();
  onDroppedOutOfScreenWithReference.CallListeners(this);
  Despawn();
}

void Bubble::PlayEnergySound() {
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleGotConvertedToEnergySound);
}

void Bubble::Despawn() {
  if (CurrentState() == BubbleState::Despawned) return;
  ChangeState(BubbleState::Despawned);
  ScenePoolItem::Despawn();
}

void Bubble::Interrupt() {
  if (gameplayService) StopUpdating();
  currentState = Idle;
}

void Bubble::Despawned() {
  if (CurrentState() != Idle) onDespawnedWithReference.CallListeners(this);
  Clear();
}

/// Called when the bubble returns to its pool, and again at the end of the level.
void Bubble::Clear() {
  onLerpedToParentHexField.Clear();
  onClear.CallListeners();
  affectedByHazards.clear();
  status = BubbleStatus::Default;
  data = nullptr;
  parentHexField = nullptr;
  GetTransform().SetLocalScale(1);
  if (Object().Active()) FireTrigger("Idle");
}

// ---- components act at the end of a turn

/// Lets the components act at the end of a turn. Returns false while they need more time: then the rack calls
/// this function again in the next frame.
bool Bubble::ResolveBubbleComponents(RackHexField* field) {
  if (onResolveBubbleComponents.ListenerCount() == 0) return true;
  const BubbleState state = CurrentState();
  if (state == BubbleState::Destroyed) return true;
  if (state == Idle)
    ChangeState(ResolvingBubbleComponents);
  else if (state != ResolvingBubbleComponents)
    throw std::logic_error("You can't resolve a bubble component when the bubble is in this state: " +
                           std::string(Engine::NamesOf<BubbleState>::Name(state)));
  onResolveBubbleComponents.CallListeners(field);
  if (onResolveBubbleComponents.PropagationHalted()) return false;  // a component needs more time
  if (CurrentState() == ResolvingBubbleComponents) ChangeState(Idle);
  return true;
}

// ---- the states

namespace {
constexpr unsigned SetOf(std::initializer_list<BubbleState> states) {
  unsigned bits = 0;
  for (const BubbleState state : states) bits |= 1u << static_cast<int>(state);
  return bits;
}
}  // namespace

/// Which changes of state are allowed, and how the BubbleManager updates the bubble in this state.
struct Bubble::StateRules {
  unsigned previousStates;  // from which this state may begin; a set made by SetOf
  const char* wrongEntry;
  unsigned nextStates = ~0u;  // to which this state may change
  const char* wrongExit = "";
  EventList<> BubbleManager::*updateList = nullptr;  // has a listener while the state lasts
  Engine::Listener<> (*makeUpdateListener)(Bubble*) = nullptr;
};

const Bubble::StateRules& Bubble::RulesOf(BubbleState state) {
  static constexpr StateRules rules[] = {
      // One row for each BubbleState, in the order of the enum.
      {.previousStates = SetOf({ResolvingBubbleComponents, LerpingToParentHexField}),
       .wrongEntry = "ChangeState only allows ResolvingBubbleComponents/LerpingToParentHexField -> _Idle_"},
      {.previousStates = SetOf({Idle}), .wrongEntry = "ChangeState only allows Idle -> _ShotAtRack_"},
      {.previousStates = SetOf({ShotAtRack}),
       .wrongEntry = "ChangeState only allows ShotAtRack -> _LerpingToParentHexField_",
       .nextStates = SetOf({Idle}),
       .wrongExit = "ChangeState only allows _LerpingToParentHexField_ -> Idle",
       .updateList = &BubbleManager::OnUpdateLerpingBubbles,
       .makeUpdateListener = &Listen<&Bubble::UpdateLerping>},
      {.previousStates = SetOf({Idle}),
       .wrongEntry = "ChangeState only allows Idle -> AboutToBeMatched",
       .nextStates = SetOf({WaitForMatching}),
       .wrongExit = "ChangeState only allows _AboutToBeMatched_ -> WaitForMatching",
       .updateList = &BubbleManager::OnUpdateAboutToBeMatchedBubbles,
       .makeUpdateListener = &Listen<&Bubble::UpdateAboutToBeMatched>},
      {.previousStates = SetOf({AboutToBeMatched}),
       .wrongEntry = "ChangeState only allows AboutToBeMatched -> WaitForDestroyed",
       .nextStates = SetOf({BubbleState::Destroyed}),
       .wrongExit = "ChangeState only allows _WaitForMatching_ -> Destroyed",
       .updateList = &BubbleManager::OnUpdateAboutToBeDestroyedBubbles,
       .makeUpdateListener = &Listen<&Bubble::UpdateWaitForMatching>},
      {.previousStates = SetOf({WaitForMatching, Idle, ResolvingBubbleComponents}),
       .wrongEntry = "ChangeState only allows WaitForDestroyed/Idle -> _Destroyed_",
       .nextStates = SetOf({BubbleState::Despawned}),
       .wrongExit = "ChangeState only allows _Destroyed_ -> Despawned",
       .updateList = &BubbleManager::OnUpdateDestroyedBubbles,
       .makeUpdateListener = &Listen<&Bubble::UpdateDestroyed>},
      {.previousStates = SetOf({BubbleState::Destroyed, Dropping, Idle, ShotAtRack}),
       .wrongEntry = "ChangeState only allows Destroyed/Dropping -> _Despawned_"},
      {.previousStates = SetOf({Idle}),
       .wrongEntry = "ChangeState only allows Idle -> _Dropping_",
       .nextStates = SetOf({BubbleState::Despawned}),
       .wrongExit = "ChangeState only allows _Dropping_ -> Despawned",
       .updateList = &BubbleManager::OnUpdateDroppingBubbles,
       .makeUpdateListener = &Listen<&Bubble::UpdateDropping>},
      {.previousStates = SetOf({Idle}),
       .wrongEntry = "ChangeState only allows Idle -> _ResolvingBubbleComponents_"},
  };
  return rules[static_cast<std::size_t>(state)];
}

/// From now on, the BubbleManager calls the update function of the new state in each frame, if it has one.
void Bubble::StartUpdating(BubbleState newState) {
  const StateRules& rules = RulesOf(newState);
  if (rules.updateList)
    (gameplayService->BubbleManager().*rules.updateList).RegisterListener(rules.makeUpdateListener(this));
}

void Bubble::StopUpdating() {
  const StateRules& rules = RulesOf(CurrentState());
  if (rules.updateList)
    (gameplayService->BubbleManager().*rules.updateList).DeregisterListener(rules.makeUpdateListener(this));
}

void Bubble::LogIfForbidden(BubbleState next) const {
  const StateRules &currentRules = RulesOf(CurrentState()), &nextRules = RulesOf(next);
  const bool mayLeaveState = currentRules.nextStates & SetOf({next});
  const bool mayEnterState = nextRules.previousStates & SetOf({CurrentState()});
  if (!mayLeaveState) Engine::Log::Error(currentRules.wrongExit);
  if (!mayEnterState) Engine::Log::Error(nextRules.wrongEntry);
}

/// Changes the state even if the StateRules forbid this. Such a change is only logged as an error.
void Bubble::ChangeState(BubbleState next) {
  if (gameplayService) {  // null when a bubble that was never used returns to its pool
    LogIfForbidden(next);
    StopUpdating();
    StartUpdating(next);
  }
  currentState = next;
}

void Bubble::UpdateLerping() {
  if (CurrentState() != LerpingToParentHexField) return;
  const float progress = lerpingToParentHexfieldDuration.PercentagePassed();
  GetTransform().SetLocalPosition(Engine::Lerp(positionToLerpFrom, Engine::Vec3(0), progress));
  if (!lerpingToParentHexfieldDuration.JustEnded()) return;
  ChangeState(Idle);
  onLerpedToParentHexField.CallListeners(this);
}

void Bubble::UpdateAboutToBeMatched() {
  if (CurrentState() != AboutToBeMatched) return;
  onAboutToBeMatched.CallListeners(this);
  timeUntilMatch.Start();
  ChangeState(WaitForMatching);
}

void Bubble::UpdateWaitForMatching() {
  if (CurrentState() != WaitForMatching || !timeUntilMatch.JustEnded()) return;
  reasonForLeaving = ExecutedTurnAction::Match;
  onMatched.CallListeners(this);
  parentHexField = nullptr;
  ChangeState(BubbleState::Destroyed);
}

void Bubble::UpdateDestroyed() {
  if (CurrentState() == BubbleState::Destroyed) Despawn();
}

void Bubble::UpdateDropping() {
  if (CurrentState() != Dropping) return;
  const bool isBelowMinHeight = GetTransform().Position().y < gameplayService->MinHeightForDroppingBubbles();
  if (!dropDuration.JustEnded() && !isBelowMinHeight) return;
  dropDuration.Reset(/*restartDirectly=*/false);
  StopDropping();
}

}  // namespace QIV::Gameplay
