/*
 * Counts the resolved turns of a freezer and, when enough have passed, covers random bubbles
 * around it with ice. The ice grows outwards, because each search for a bubble also passes through
 * the ice that is already connected to the freezer. A frozen bubble keeps a pointer to the
 * freezer's settings, which also tells whether it has ice. When a neighbour is placed, it waits
 * until the bubble components are resolved, and then thaws together with all ice connected to it.
 * Status guides the searches, so it has to change before they spread or clusters are updated.
 */
#include "game/gameplay/bubbles/components/freezer.h"

#include "engine/base/random.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/time/time.h"
#include "game/gameplay/bubbles/components/obscured.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentFreezerData, BubbleComponentFreezer, BubbleComponentFrozenBubble);

void BubbleComponentFreezerData::Describe(Engine::Description<BubbleComponentFreezerData>& d) {
  using Self = BubbleComponentFreezerData;
  d.Base<BubbleComponentData>()
      .Fields<&Self::turnAmount, &Self::bubbleAmount, &Self::frozenBubbleFadeSpeed, &Self::shatteringPFX,
              &Self::freezeEffect, &Self::freezeAnimationName, &Self::freezingAnimationCurve,
              &Self::timeDelayForFreezingEffect>();
}

// ---- the freezer

BubbleComponentFreezer::BubbleComponentFreezer() {
  // Both lists are emptied and refilled for each bubble to freeze, so the memory is reserved once
  // and reused.
  possibleFrozenBubbles.reserve(64);
  alreadyFrozenBubbles.reserve(64);
}

void BubbleComponentFreezer::Created() {
  BubbleComponent::Created();
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentFreezer::Clear>(this));
}

void BubbleComponentFreezer::Initialize() {
  turnsPassed = 0;
  // Registered for each use of the bubble, and removed again in Clear, so that a cleared freezer
  // no longer counts turns.
  rack->OnCompletelyResoloved().RegisterListener(Listen<&BubbleComponentFreezer::TurnResolved>(this));
}

void BubbleComponentFreezer::Clear() {
  if (rack)
    rack->OnCompletelyResoloved().DeregisterListener(Listen<&BubbleComponentFreezer::TurnResolved>(this));
}

void BubbleComponentFreezer::TurnResolved(TurnVariables) {
  const RackHexField* field = bubble->ParentHexField();
  // The count is raised last, so turns in which the freezer has no field or is off screen don't
  // count. With a TurnAmount of 3, the first two visible turns return here, and the third freezes
  // and starts again from 0.
  if (!field || !field->IsVisibleOnScreen() || ++turnsPassed != Data().TurnAmount()) return;
  // Each call searches anew, so the second bubble may be one that only touches the ice of the
  // first.
  for (int i = 0; i < Data().BubbleAmount(); ++i) FreezeOne();
  turnsPassed = 0;
}

/// Freezes a random bubble beside the freezer, or beside the ice that is connected to it.
void BubbleComponentFreezer::FreezeOne() {
  possibleFrozenBubbles.clear();
  alreadyFrozenBubbles.clear();
  CollectFrozenBubblesAndPotentialFrozenBubbles(*bubble->ParentHexField());
  // With nothing to freeze, there is no animation or sound, but TurnResolved still starts a new
  // count.
  if (possibleFrozenBubbles.empty()) return;
  // Picks an entry, not a bubble: one that is listed twice beside another that is listed once is
  // chosen in 2 of 3 cases.
  const int chosenIndex = Engine::Random::Gameplay().Int(0, static_cast<int>(possibleFrozenBubbles.size()));
  // SetupComponent covers the bubble with ice.
  possibleFrozenBubbles[static_cast<std::size_t>(chosenIndex)]
      ->GetBubbleComponent<BubbleComponentFrozenBubble>()
      ->SetupComponent(frozenBubbleVisuals, Data(), this);
  if (freezerAnimator && freezerAnimator->Ready()) freezerAnimator->Play(Data().FreezeAnimationName());
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleFreezesSound);
}

/// Plain bubbles can freeze, and so can bubbles that were hidden under oil, once the oil is gone.
static bool IsBubbleWhichCanBeFrozen(const RackHexField& field) {
  // The caller has already checked that the field holds a bubble.
  const IBubble& bubble = *field.CurrentBubble();
  if (bubble.Status() != BubbleStatus::Default || !field.IsVisibleOnScreen()) return false;
  const auto* oil = BubbleTypeExtension::IsOilBubble(bubble)
                        ? bubble.GetBubbleComponent<BubbleComponentObscured>()
                        : nullptr;
  // For a bubble with an oil component, only the state of the oil counts. For others, the type
  // decides.
  return oil ? oil->CurrentState() == BubbleComponentObscured::States::Revealed
             : BubbleTypeExtension::IsBasicColoredOrRandomType(bubble.Type());
}

/// Searches around the field for bubbles that can freeze. Where a neighbour is already frozen, also searches
/// around that one.
void BubbleComponentFreezer::CollectFrozenBubblesAndPotentialFrozenBubbles(const RackHexField& field) {
  for (HexOrientation::Direction d : HexOrientation::AllDirections) {
    const RackHexField* neighbour = field.Neighbour(d);
    if (!neighbour || !neighbour->CurrentBubble()) continue;
    IBubble* other = neighbour->CurrentBubble();
    if (other->Status() == BubbleStatus::Frozen) {
      const bool hasSearchedAroundIt =
          std::ranges::find(alreadyFrozenBubbles, other) != alreadyFrozenBubbles.end();
      if (hasSearchedAroundIt) continue;
      // Must be noted before the search goes on from there. Otherwise, two frozen bubbles side by
      // side would send the search back and forth without end.
      alreadyFrozenBubbles.push_back(other);
      CollectFrozenBubblesAndPotentialFrozenBubbles(*neighbour);
    } else if (IsBubbleWhichCanBeFrozen(*neighbour)) {
      // A bubble is added again for each side that touches ice. This makes it more likely to be chosen.
      possibleFrozenBubbles.push_back(other);
    }
  }
}

// ---- a frozen bubble

void BubbleComponentFrozenBubble::Created() {
  using Self = BubbleComponentFrozenBubble;
  BubbleComponent::Created();
  bubble->OnDropped().RegisterListener(Listen<&Self::BreakIce>(this));
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&Self::NeighbourAdded>(this));
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
}

int BubbleComponentFrozenBubble::SetupComponent(const Engine::Asset<Engine::Sprite>& visuals,
                                                const BubbleComponentFreezerData& newSettings,
                                                BubbleComponentFreezer* freezer) {
  freezerBubbleReference = freezer;
  // Only the address is kept, so the freezer's data must stay alive until Clear resets the
  // pointer.
  settings = &newSettings;
  bubble->SetStatus(BubbleStatus::Frozen);
  ice->SetSprite(visuals);
  ice->Object().SetActive(true);
  // A fade from earlier ice would otherwise go on setting the colour along with the new one.
  StopRoutine(fading);
  fading = StartRoutine(FadeIn());
  RackHexField* field = bubble->ParentHexField();
  if (field) field->CheckNeighbours();  // updates the clusters, as ice only matches ice
  // Read after CheckNeighbours, which can change the cluster. Without a field, the ID is -1.
  return clusterID = field ? field->ClusterID() : -1;
}

/// Fades the ice in, and shows the freezing effect once, after its delay.
Engine::Routine BubbleComponentFrozenBubble::FadeIn() {
  const Engine::Curve& curve = settings->FreezingAnimationCurve();
  bool effectShown = false;
  // Runs until the curve has ended and the effect was shown, whichever is later. With a curve of
  // length 1, a speed of 2 and a delay of 0.8 seconds, the fade takes 0.5 seconds, but the loop
  // goes on for the effect.
  for (float timeOnCurve = 0, secondsPassed = 0; !effectShown || timeOnCurve < curve.Length();) {
    ice->SetColour({1, 1, 1, std::clamp(curve.At(timeOnCurve), 0.f, 1.f)});
    if (!effectShown && secondsPassed >= settings->TimeDelayForFreezingEffect()) {
      ShowEffect(settings->FreezeEffect());
      effectShown = true;
    }
    co_await Engine::NextFrame();
    // The delay is in plain game time, while the fade speed only stretches or shortens the curve.
    secondsPassed += Vexo::Time::GamePlay::DeltaTime();
    timeOnCurve += Vexo::Time::GamePlay::DeltaTime() * settings->FrozenBubbleFadeSpeed();
  }
  // The last frame rarely falls on the end of the curve, so the final opacity is set here.
  ice->SetColour({1, 1, 1, std::clamp(curve.At(curve.Length()), 0.f, 1.f)});
}

/// Removes the ice without an effect.
void BubbleComponentFrozenBubble::Clear() {
  // Clear also runs for bubbles without ice, for which listeners of OnRevealed must hear nothing.
  const bool wasFrozen = IsFrozen();
  settings = nullptr;  // from now on, IsFrozen() is false
  if (wasFrozen) OnRevealed.CallListeners(this, clusterID, bubble.Get());
  // FadeIn reads settings in each frame, so it must not resume now that the pointer is null.
  StopRoutine(fading);
  ice->Object().SetActive(false);
  bubble->OnResolveBubbleComponents().DeregisterListener(
      Listen<&BubbleComponentFrozenBubble::ResolveBubbleComponents>(this));
}

void BubbleComponentFrozenBubble::NeighbourAdded(RackHexField* ownField, RackHexField* newcomerField) {
  // Only notes the hit. The ice stays until the bubble components are resolved.
  if (settings && ownField != newcomerField)
    bubble->OnResolveBubbleComponents().RegisterListener(
        Listen<&BubbleComponentFrozenBubble::ResolveBubbleComponents>(this));
}

void BubbleComponentFrozenBubble::ResolveBubbleComponents(RackHexField* ownField) {
  // Removed first, so that one placement leads to one thaw and later resolves don't repeat it.
  bubble->OnResolveBubbleComponents().DeregisterListener(
      Listen<&BubbleComponentFrozenBubble::ResolveBubbleComponents>(this));
  if (settings) Thaw(*ownField);
}

/// Thaws the bubble in this field, and all frozen bubbles that are connected to it.
void BubbleComponentFrozenBubble::Thaw(RackHexField& field) {
  IBubble& frozen = *field.CurrentBubble();
  // Also marks the bubble as visited: the neighbours' calls no longer see it as frozen, so the
  // recursion ends.
  frozen.SetStatus(BubbleStatus::Default);
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = field.Neighbour(d);
        neighbour && neighbour->CurrentBubbleStatus() == BubbleStatus::Frozen)
      Thaw(*neighbour);
  // Comes after the recursion, so in a row A, B, C that thaws from A, the ice breaks in the order
  // C, B, A.
  frozen.GetBubbleComponent<BubbleComponentFrozenBubble>()->BreakIce();
  field.CheckNeighbours();  // the bubble can match again, so it joins a cluster
}

void BubbleComponentFrozenBubble::Reveal(bool revealOnDespawn) {
  if (!settings) return;
  // On despawn, the ice goes without effect or sound, and the clusters aren't updated.
  if (revealOnDespawn) return Clear();
  if (RackHexField* field = bubble->ParentHexField()) field->CheckNeighbours();
  BreakIce();
}

void BubbleComponentFrozenBubble::BreakIce() {
  // Makes a second call harmless, for example when a bubble has thawed and then drops.
  if (!settings) return;
  ShowEffect(settings->ShatteringPFX());
  Audio::PlaySound(Audio::AudioActionNames::PlayIceBreaksSound);
  // Must come last, as it resets the settings that the effect is read from.
  Clear();
}

}  // namespace QIV::Gameplay::BubbleComponents
