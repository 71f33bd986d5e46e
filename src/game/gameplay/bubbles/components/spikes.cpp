#include "game/gameplay/bubbles/components/spikes.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen, Engine::Vec3;

ENGINE_REGISTER(BubbleComponentSpikesData, BubbleComponentSpikes);

void BubbleComponentSpikes::Describe(Engine::Description<BubbleComponentSpikes>& d) {
  using Self = BubbleComponentSpikes;
  d.Base<BubbleComponent>()
      .Fields<&Self::pfxOnOtherBubble, &Self::pfxOnThisBubble, &Self::animator,
              &Self::animationTriggerOnPoppingAnotherBubble, &Self::destroyOtherBubbleRightOnContact,
              &Self::suckInOtherBubble, &Self::suckingInDistanceToCenterOverTime,
              &Self::suckingInRotationSpeedFactor, &Self::suckingInSizeOverTime, &Self::rotateClockwise,
              &Self::rotationSpeed, &Self::suckingInDuration>();
}

void BubbleComponentSpikes::Created() {
  BubbleComponent::Created();
  if (destroyOtherBubbleRightOnContact && suckInOtherBubble)
    Engine::Log::Error("destroyOtherBubbleRightOnContact and suckInOtherBubble can not both be true");
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentSpikes::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentSpikes::Clear>(this));
}

void BubbleComponentSpikes::Initialize() {
  turnWaits = false;
  currentState = States::Initialized;
}

/// Also despawns a bubble that is being sucked in.
void BubbleComponentSpikes::Clear() {
  if (currentState == States::WaitingToSuckIn || currentState == States::SuckingIn)
    bubbleSuckingInValues.bubbleToSuckIn->Despawn();
  Initialize();
}

void BubbleComponentSpikes::NeighbourPlaced(RackHexField* own, RackHexField* newcomers) {
  if (!IsComponentActive() || !newcomers || newcomers->CurrentBubbleJustSpawned()) return;
  if (IBubble* newcomer = newcomers->CurrentBubble(); newcomer && bubble->Type() == BubbleType::BadBubble) {
    auto& hazards = newcomer->AffectedByHazards();
    if (std::find(hazards.begin(), hazards.end(), BubbleType::BadBubble) == hazards.end())
      hazards.push_back(BubbleType::BadBubble);
  }
  parent = own;
  neighbour = newcomers;
  if (destroyOtherBubbleRightOnContact) return ExecuteEffect();
  currentState = States::WaitingForDelayedExecution;
  // If several bubbles arrive together, ExecuteEffect runs only once, for the last of them.
  if (!std::exchange(turnWaits, true)) own->HitByEffectBubble([this] { return ReactiveAnimationFinished(); });
}

void BubbleComponentSpikes::ExecuteEffect() {
  IBubble* newcomer = neighbour->CurrentBubble();
  const bool gone = suckInOtherBubble ? neighbour->TakeCurrentBubbleOutAndTreatAsDestruction() != nullptr
                                      : neighbour->DestroyBubble(false);
  if (gone) {
    BubbleTemplatesPool& effects = gameplayService->BubblePool();
    effects.GetSpecialPFX(pfxOnOtherBubble, *neighbour);
    effects.GetSpecialPFX(pfxOnThisBubble, *parent);
    if (animator && animator->Ready()) animator->SetTrigger(animationTriggerOnPoppingAnotherBubble);
    // Doesn't suck in special powers and power-ups, because they would explode inside this bubble.
    if (suckInOtherBubble && !BubbleTypeExtension::IsSpecialOrPowerUp(newcomer->Type())) {
      StartSuckingIn(*newcomer);
    } else {
      newcomer->Despawn();
      Audio::PlaySound(Audio::AudioActionNames::PlaySpikesPrickSound);
    }
  }
  onAttemptedToDestroyNewNeigbour.CallListeners(gone);
}

void BubbleComponentSpikes::StartSuckingIn(IBubble& newcomer) {
  newcomer.BubbleObject().SetParent(&parent->Object());
  newcomer.OnBubbleNeedsToAbortImpactAnimation().CallListeners();
  const Engine::Transform& transform = newcomer.BubbleObject().GetTransform();
  bubbleSuckingInValues = {&newcomer, transform.LocalScale(), glm::length(transform.LocalPosition())};
  currentState = States::WaitingToSuckIn;
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleIsSwallowedSound);
}

bool BubbleComponentSpikes::ReactiveAnimationFinished() {
  if (currentState == States::WaitingForDelayedExecution) ExecuteEffect();
  if (currentState == States::WaitingToSuckIn) {
    suckingInDuration.Restart();
    currentState = States::SuckingIn;
  }
  if (currentState == States::SuckingIn) {
    if (!suckingInDuration.Ended()) {
      SuckIn();
      return false;
    }
    IBubble& swallowed = *bubbleSuckingInValues.bubbleToSuckIn;
    swallowed.BubbleObject().GetTransform().SetLocalScale(bubbleSuckingInValues.initialLocalBubbleScale);
    currentState = States::Initialized;
    swallowed.Despawn();
  }
  currentState = States::Initialized;
  turnWaits = false;
  onSuicideDelayNoLongerNeeded.CallListeners(true, parent, this);
  return true;
}

/// Moves the sucked-in bubble one frame further along its spiral around this bubble.
void BubbleComponentSpikes::SuckIn() {
  const float passed = suckingInDuration.PercentagePassed();
  Engine::Transform& transform = bubbleSuckingInValues.bubbleToSuckIn->BubbleObject().GetTransform();
  transform.SetLocalScale(bubbleSuckingInValues.initialLocalBubbleScale * suckingInSizeOverTime.At(passed));
  const Vec3 from = transform.LocalPosition();
  const Vec3 tangent = rotateClockwise ? Vec3(from.y, -from.x, 0) : Vec3(-from.y, from.x, 0);
  const Vec3 to = from + tangent * (rotationSpeed * suckingInRotationSpeedFactor.At(passed) *
                                    Vexo::Time::Animation::DeltaTime());
  const float distance = bubbleSuckingInValues.initialLocalBubbleDistanceToCenter *
                         std::clamp(suckingInDistanceToCenterOverTime.At(passed), 0.f, 1.f);
  if (const float length = glm::length(to); length > 0) transform.SetLocalPosition(to / length * distance);
}

}  // namespace QIV::Gameplay::BubbleComponents
