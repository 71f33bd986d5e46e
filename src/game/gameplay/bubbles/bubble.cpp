#include "game/gameplay/bubbles/bubble.h"

#include "engine/base/random.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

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
  bounceInfo = Object().GetBelow<IBounceInfo>(true);
  using Settings = GlobalBubbleComponentSettings;
  const float lifeTime = lifeTimeOverride >= 0
                             ? lifeTimeOverride
                             : Engine::Random::Looks().Float(Settings::MinLifeTimeForDroppingBubbles(),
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
  if (animator && animator->Ready()) animator->Fire(name);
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
  if (currentState != BubbleState::Despawned) ChangeState(ShotAtRack);  // a listener may have used it up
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

void Bubble::StopUpdating() {
  BubbleManager& manager = gameplayService->BubbleManager();
  switch (CurrentState()) {
    case LerpingToParentHexField:
      return manager.OnUpdateLerpingBubbles.DeregisterListener(Listen<&Bubble::UpdateLerping>(this));
    case AboutToBeMatched:
      return manager.OnUpdateAboutToBeMatchedBubbles.DeregisterListener(
          Listen<&Bubble::UpdateAboutToBeMatched>(this));
    case WaitForMatching:
      return manager.OnUpdateAboutToBeDestroyedBubbles.DeregisterListener(
          Listen<&Bubble::UpdateWaitForMatching>(this));
    case BubbleState::Destroyed:
      return manager.OnUpdateDestroyedBubbles.DeregisterListener(Listen<&Bubble::UpdateDestroyed>(this));
    case Dropping:
      return manager.OnUpdateDroppingBubbles.DeregisterListener(Listen<&Bubble::UpdateDropping>(this));
    case Idle:
    case ShotAtRack:
    case BubbleState::Despawned:
    case ResolvingBubbleComponents: return;
  }
}

void Bubble::Leave(BubbleState next) {
  StopUpdating();
  auto only = [next](BubbleState allowed, const char* otherwise) {
    if (next != allowed) Engine::Log::Error(otherwise);
  };
  switch (CurrentState()) {
    case LerpingToParentHexField:
      return only(Idle, "ChangeState only allows _LerpingToParentHexField_ -> Idle");
    case AboutToBeMatched:
      return only(WaitForMatching, "ChangeState only allows _AboutToBeMatched_ -> WaitForMatching");
    case WaitForMatching:
      return only(BubbleState::Destroyed, "ChangeState only allows _WaitForMatching_ -> Destroyed");
    case BubbleState::Destroyed:
      return only(BubbleState::Despawned, "ChangeState only allows _Destroyed_ -> Despawned");
    case Dropping: return only(BubbleState::Despawned, "ChangeState only allows _Dropping_ -> Despawned");
    case Idle:
    case ShotAtRack:
    case BubbleState::Despawned:
    case ResolvingBubbleComponents: return;
  }
}

void Bubble::ChangeState(BubbleState next) {
  if (!gameplayService) {  // never used: it only goes back to its pool
    currentState = next;
    return;
  }
  Leave(next);
  BubbleManager& manager = gameplayService->BubbleManager();
  const BubbleState from = CurrentState();
  auto need = [](bool allowed, const char* otherwise) {
    if (!allowed) Engine::Log::Error(otherwise);
  };
  switch (next) {
    case Idle:
      need(from == ResolvingBubbleComponents || from == LerpingToParentHexField,
           "ChangeState only allows ResolvingBubbleComponents/LerpingToParentHexField -> _Idle_");
      break;
    case ShotAtRack: need(from == Idle, "ChangeState only allows Idle -> _ShotAtRack_"); break;
    case LerpingToParentHexField:
      need(from == ShotAtRack, "ChangeState only allows ShotAtRack -> _LerpingToParentHexField_");
      manager.OnUpdateLerpingBubbles.RegisterListener(Listen<&Bubble::UpdateLerping>(this));
      break;
    case AboutToBeMatched:
      need(from == Idle, "ChangeState only allows Idle -> AboutToBeMatched");
      manager.OnUpdateAboutToBeMatchedBubbles.RegisterListener(Listen<&Bubble::UpdateAboutToBeMatched>(this));
      break;
    case WaitForMatching:
      need(from == AboutToBeMatched, "ChangeState only allows AboutToBeMatched -> WaitForDestroyed");
      manager.OnUpdateAboutToBeDestroyedBubbles.RegisterListener(
          Listen<&Bubble::UpdateWaitForMatching>(this));
      break;
    case BubbleState::Destroyed:
      need(from == WaitForMatching || from == Idle || from == ResolvingBubbleComponents,
           "ChangeState only allows WaitForDestroyed/Idle -> _Destroyed_");
      manager.OnUpdateDestroyedBubbles.RegisterListener(Listen<&Bubble::UpdateDestroyed>(this));
      break;
    case BubbleState::Despawned:
      // Shots, too: they get lost, and a level may be left while one flies.
      need(from == BubbleState::Destroyed || from == Dropping || from == Idle || from == ShotAtRack,
           "ChangeState only allows Destroyed/Dropping -> _Despawned_");
      break;
    case Dropping:
      need(from == Idle, "ChangeState only allows Idle -> _Dropping_");
      manager.OnUpdateDroppingBubbles.RegisterListener(Listen<&Bubble::UpdateDropping>(this));
      break;
    case ResolvingBubbleComponents:
      need(from == Idle, "ChangeState only allows Idle -> _ResolvingBubbleComponents_");
      break;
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
