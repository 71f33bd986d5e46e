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
      .Own<&Bubble::animator>();
}

Bubble::Bubble() {
  infoProviders.reserve(1);
  affectedByHazards.reserve(2);
}

void Bubble::Created() {
  ScenePoolItem::Created();
  bounceInfo = Object().FindInSubtree<IBounceInfo>(true);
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
  reason = ExecutedTurnAction::None;
  wasPlacedOnRackSinceStart = parentIfDirectlyPlacedOnRack != nullptr;
  parentHexField = parentIfDirectlyPlacedOnRack;
  timeUntilMatch.SetDurationLength(0);
  timeUntilMatch.Reset(false);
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

IBubble* Bubble::Matched(int resolutionStepNumber, bool, float delay) {
  if (IsProtected() || CurrentState() != Idle) return nullptr;
  ChangeState(AboutToBeMatched);
  timeUntilMatch.SetDurationLength(delay);
  const int cluster = parentHexField ? parentHexField->ClusterID() : -1;
  onPreparingForMatching.CallListeners({this, cluster, resolutionStepNumber, delay});
  return this;
}

IBubble* Bubble::Destroyed(RackHexField*& parent, bool) {
  if (IsProtected() || (CurrentState() != Idle && CurrentState() != ResolvingBubbleComponents))
    return nullptr;
  reason =
      BubbleTypeExtension::IsBossBubble(Type()) ? ExecutedTurnAction::Match : ExecutedTurnAction::Destroy;
  onAboutToBeDestroyed.CallListeners(parentHexField);
  onAboutToBeDestroyedWithReference.CallListeners(this);
  if (parentHexField) parent = parentHexField;
  parentHexField = nullptr;
  ChangeState(BubbleState::Destroyed);
  return this;
}

IBubble* Bubble::Drop(ExecutedTurnAction action) {
  if (IsProtected() || CurrentState() != Idle) return nullptr;
  ChangeState(Dropping);
  dropDuration.Restart();
  Object().SetParent(nullptr);
  onDropped.CallListeners();
  reason = action;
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
  if (onResolveBubbleComponents.PropagationHalted()) return false;
  if (CurrentState() == ResolvingBubbleComponents) ChangeState(Idle);
  return true;
}

// ---- the states

namespace {
constexpr unsigned OneOf(std::initializer_list<BubbleState> states) {
  unsigned bits = 0;
  for (const BubbleState state : states) bits |= 1u << static_cast<int>(state);
  return bits;
}
}  // namespace

struct Bubble::StateRules {
  unsigned from;  // allowed previous states
  const char* wrongEntry;
  unsigned to = ~0u;  // allowed next states
  const char* wrongExit = "";
  EventList<> BubbleManager::*updates = nullptr;  // this list calls `update` while the state lasts
  Engine::Listener<> (*update)(Bubble*) = nullptr;
};

const Bubble::StateRules& Bubble::RulesOf(BubbleState state) {
  static constexpr StateRules rules[] = {
      // One row for each BubbleState, in the order of the enum.
      {.from = OneOf({ResolvingBubbleComponents, LerpingToParentHexField}),
       .wrongEntry = "ChangeState only allows ResolvingBubbleComponents/LerpingToParentHexField -> _Idle_"},
      {.from = OneOf({Idle}), .wrongEntry = "ChangeState only allows Idle -> _ShotAtRack_"},
      {.from = OneOf({ShotAtRack}),
       .wrongEntry = "ChangeState only allows ShotAtRack -> _LerpingToParentHexField_",
       .to = OneOf({Idle}),
       .wrongExit = "ChangeState only allows _LerpingToParentHexField_ -> Idle",
       .updates = &BubbleManager::OnUpdateLerpingBubbles,
       .update = &Listen<&Bubble::UpdateLerping>},
      {.from = OneOf({Idle}),
       .wrongEntry = "ChangeState only allows Idle -> AboutToBeMatched",
       .to = OneOf({WaitForMatching}),
       .wrongExit = "ChangeState only allows _AboutToBeMatched_ -> WaitForMatching",
       .updates = &BubbleManager::OnUpdateAboutToBeMatchedBubbles,
       .update = &Listen<&Bubble::UpdateAboutToBeMatched>},
      {.from = OneOf({AboutToBeMatched}),
       .wrongEntry = "ChangeState only allows AboutToBeMatched -> WaitForDestroyed",
       .to = OneOf({BubbleState::Destroyed}),
       .wrongExit = "ChangeState only allows _WaitForMatching_ -> Destroyed",
       .updates = &BubbleManager::OnUpdateAboutToBeDestroyedBubbles,
       .update = &Listen<&Bubble::UpdateWaitForMatching>},
      {.from = OneOf({WaitForMatching, Idle, ResolvingBubbleComponents}),
       .wrongEntry = "ChangeState only allows WaitForDestroyed/Idle -> _Destroyed_",
       .to = OneOf({BubbleState::Despawned}),
       .wrongExit = "ChangeState only allows _Destroyed_ -> Despawned",
       .updates = &BubbleManager::OnUpdateDestroyedBubbles,
       .update = &Listen<&Bubble::UpdateDestroyed>},
      {.from = OneOf({BubbleState::Destroyed, Dropping, Idle, ShotAtRack}),
       .wrongEntry = "ChangeState only allows Destroyed/Dropping -> _Despawned_"},
      {.from = OneOf({Idle}),
       .wrongEntry = "ChangeState only allows Idle -> _Dropping_",
       .to = OneOf({BubbleState::Despawned}),
       .wrongExit = "ChangeState only allows _Dropping_ -> Despawned",
       .updates = &BubbleManager::OnUpdateDroppingBubbles,
       .update = &Listen<&Bubble::UpdateDropping>},
      {.from = OneOf({Idle}), .wrongEntry = "ChangeState only allows Idle -> _ResolvingBubbleComponents_"},
  };
  return rules[static_cast<std::size_t>(state)];
}

void Bubble::StopUpdating() {
  const StateRules& now = RulesOf(CurrentState());
  if (now.updates) (gameplayService->BubbleManager().*now.updates).DeregisterListener(now.update(this));
}

void Bubble::ChangeState(BubbleState next) {
  if (gameplayService) {  // null when a bubble that was never used returns to its pool
    const StateRules &before = RulesOf(CurrentState()), &after = RulesOf(next);
    if (!(before.to & OneOf({next}))) Engine::Log::Error(before.wrongExit);
    if (!(after.from & OneOf({CurrentState()}))) Engine::Log::Error(after.wrongEntry);
    StopUpdating();
    if (after.updates) (gameplayService->BubbleManager().*after.updates).RegisterListener(after.update(this));
  }
  currentState = next;
}

void Bubble::UpdateLerping() {
  if (CurrentState() != LerpingToParentHexField) return;
  const float passed = lerpingToParentHexfieldDuration.PercentagePassed();
  GetTransform().SetLocalPosition(Engine::Lerp(positionToLerpFrom, Engine::Vec3(0), passed));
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
  reason = ExecutedTurnAction::Match;
  onMatched.CallListeners(this);
  parentHexField = nullptr;
  ChangeState(BubbleState::Destroyed);
}

void Bubble::UpdateDestroyed() {
  if (CurrentState() == BubbleState::Destroyed) Despawn();
}

void Bubble::UpdateDropping() {
  if (CurrentState() != Dropping) return;
  const bool below = GetTransform().Position().y < gameplayService->MinHeightForDroppingBubbles();
  if (!dropDuration.JustEnded() && !below) return;
  dropDuration.Reset(false);
  StopDropping();
}

}  // namespace QIV::Gameplay
