/*
 * Decides whether a bubble resists destruction, and runs the life of barrier pieces on the rack.
 * Both components attach their listeners in Created() and set their state afresh in Initialize().
 * A barrier piece works out its place in the row, registers with the rack, and is deregistered
 * when it despawns. To break a piece, RemoveBarrier() first lifts the protection by the
 * indestructibility component, if the bubble has one.
 */
#include "game/gameplay/bubbles/components/barrier.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentIndestructibilityData, BubbleComponentIndestructibility,
                BubbleComponentBarrierData, BubbleComponentBarrier);

// ---- indestructibility

void BubbleComponentIndestructibility::Created() {
  using Self = BubbleComponentIndestructibility;
  BubbleComponent::Created();
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::BubbleIsDestroyed>(this));
  Get<Vexo::PoolSystem::IPoolItem>()->OnDespawned().RegisterListener(Listen<&Self::MarkAsDestroyed>(this));
}

void BubbleComponentIndestructibility::Initialize() {
  // Sets the state directly, as SwitchDestructibility() ignores calls while it is Uninitialized
  // or, after an earlier use, Destroyed.
  currentState = startIndestructible ? States::Indestructible : States::Destructible;
}

bool BubbleComponentIndestructibility::IsIndestructible() const {
  if (currentState != States::Indestructible) return false;
  // Asking has side effects: the boss, for example, listens to this event and changes his colour.
  OnPreventingDestruction.CallListeners();
  return true;
}

void BubbleComponentIndestructibility::SwitchDestructibility(bool indestructible) {
  if (currentState != States::Uninitialized && currentState != States::Destroyed)
    currentState = indestructible ? States::Indestructible : States::Destructible;
}

// ---- barrier

void BubbleComponentBarrier::Created() {
  BubbleComponent::Created();
  barrierIndestructibility = Get<BubbleComponentIndestructibility>();
  Get<Vexo::PoolSystem::IPoolItem>()->OnDespawned().RegisterListener(
      Listen<&BubbleComponentBarrier::BubbleDespawned>(this));
}

void BubbleComponentBarrier::Initialize() {
  // Without a field, the piece counts as InTheField, so both extensions are off. In a row of 10
  // columns, column 0 is the left end and column 9 the right end.
  const RackHexField* field = bubble->ParentHexField();
  // Doesn't look for neighbours, because the right one doesn't exist yet while the rack is being built.
  currentPlacement = !field                                                    ? Placements::InTheField
                     : field->Column() == 0                                    ? Placements::LeftHandBorder
                     : field->Column() == HexMath::ColumnsOf(field->Row()) - 1 ? Placements::RightHandBorder
                                                                               : Placements::InTheField;
  // At the ends of the row, an extension closes the gap to the side wall.
  if (leftExtension) leftExtension->SetEnabled(currentPlacement == Placements::LeftHandBorder);
  if (rightExtension) rightExtension->SetEnabled(currentPlacement == Placements::RightHandBorder);
  rack->RegisterBarrierBubble(bubble.Get());
  currentState = States::Initialized;
}

void BubbleComponentBarrier::BubbleDespawned() {
  if (currentState != States::Destroyed && rack) rack->DeregisterBarrierBubble(bubble.Get());
}

void BubbleComponentBarrier::RemoveBarrier() {
  if (RackHexField* field = bubble->ParentHexField()) {
    if (barrierIndestructibility) barrierIndestructibility->SwitchDestructibility(/*indestructible=*/false);
    ShowEffect(breakingPFX);
    // Despawn() has to come before the state becomes Destroyed, because BubbleDespawned() doesn't
    // deregister a piece in that state.
    field->TakeCurrentBubbleOutAndTreatAsDestruction()->Despawn();
    // Only the leftmost piece of the row plays the sound.
    if (currentPlacement == Placements::LeftHandBorder)
      Audio::PlaySound(Audio::AudioActionNames::PlayBarrierBreaksSound);
  }
  currentState = States::Destroyed;
}

}  // namespace QIV::Gameplay::BubbleComponents
