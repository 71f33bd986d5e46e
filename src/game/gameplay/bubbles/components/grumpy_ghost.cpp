/*
 * Steers the plain bubbles beside a ghost by the ghost's own state. The ghost collects them when
 * the rack is complete and when a bubble is placed beside it, and sends them a command at each
 * change. A bubble keeps one command per ghost and applies the newest to its alpha, status and
 * collisions. Both sides hold plain pointers: a ghost is in a bubble's ghostCommands exactly while
 * that bubble is in the ghost's surroundingBubbles. So whichever is cleared first must remove
 * itself from the other.
 */
#include "game/gameplay/bubbles/components/grumpy_ghost.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentGrumpyGhost, BubbleComponentDynamicEthereal);

void BubbleComponentGrumpyGhost::Describe(Engine::Description<BubbleComponentGrumpyGhost>& d) {
  using Self = BubbleComponentGrumpyGhost;
  d.Base<BubbleComponentEthereal>()
      .Fields<&Self::targetAlphaValueOpaqueOfSurroundingGhost,
              &Self::targetAlphaValueTransparentOfSurroundingGhost, &Self::delayBeforeStateChange,
              &Self::transitionToOpaqueAnimations, &Self::transitionToTransparentAnimations,
              &Self::transitionAnimationName>();
}

void BubbleComponentGrumpyGhost::Created() {
  BubbleComponentEthereal::Created();
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentGrumpyGhost::BubbleWasPlacedInNeighbourHood>(this));
}

void BubbleComponentGrumpyGhost::Initialize() {
  BubbleComponentEthereal::Initialize();
  // Clear removes this listener, so it has to be registered again here and not just once in
  // Created.
  rack->OnRackHasBeenCostructed().RegisterListener(
      Listen<&BubbleComponentGrumpyGhost::RackWasConstructed>(this));
}

/// Called when the ghost returns to its pool. Its neighbours no longer follow it.
void BubbleComponentGrumpyGhost::Clear() {
  // Otherwise a picture change that is still waiting could reach a ghost already back in its pool.
  StopRoutine(visualChange);
  BubbleComponentEthereal::Clear();
  if (rack)
    rack->OnRackHasBeenCostructed().DeregisterListener(
        Listen<&BubbleComponentGrumpyGhost::RackWasConstructed>(this));
  // StopFollowing can make the rack check its clusters. Taking each neighbour off the end first
  // means that no iterator is held during that call.
  while (!surroundingBubbles.empty()) {
    BubbleComponentDynamicEthereal* neighbour = surroundingBubbles.back();
    surroundingBubbles.pop_back();
    neighbour->StopFollowing(*this);
  }
}

// Only drops the pointer. It must not call StopFollowing, because the neighbour is looping over
// its ghostCommands at that moment.
void BubbleComponentGrumpyGhost::RemoveNeighbour(const BubbleComponentDynamicEthereal& neighbour) {
  if (!std::erase(surroundingBubbles, &neighbour))
    Engine::Log::Warning("wanted to remove a reference which wasnt there: " + neighbour.LogName());
}

void BubbleComponentGrumpyGhost::RackWasConstructed() {
  RackHexField* ownField = bubble->ParentHexField();
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = ownField->Neighbour(d)) BubbleWasPlacedInNeighbourHood(ownField, neighbour);
}

/// Neighbours are solid while the ghost is transparent, and the other way round. But a new neighbour first
/// gets the state that fits the ghost's state at the start of the level. It follows the ghost's later
/// changes.
void BubbleComponentGrumpyGhost::BubbleWasPlacedInNeighbourHood(RackHexField*, RackHexField* neighbour) {
  IBubble* newcomer = neighbour->CurrentBubble();
  if (!newcomer || !BubbleTypeExtension::IsBasicColoredOrRandomType(newcomer->Type())) return;
  auto* follower = newcomer->GetBubbleComponent<BubbleComponentDynamicEthereal>();
  // A bubble that already follows would be listed twice, and would fall back to the state for the
  // start of the level.
  if (!follower || follower->Follows(*this)) return;
  surroundingBubbles.push_back(follower);
  const bool ghostWasTransparentAtStart = Data().FadeAtStart();
  // With the default alphas, a ghost that starts faded gives alpha 1, status Default and
  // collisions. One that starts solid gives alpha 0.5, FadedOut and no collisions.
  follower->Follow(*this, /*solid=*/ghostWasTransparentAtStart);
}

// Passes `transparent` on as `solid`, which makes the states opposite. Each Follow also moves this
// ghost's command to the end, so it overrules other ghosts beside the same bubble.
void BubbleComponentGrumpyGhost::ChangeFadeStatus(bool transparent, bool onInit) {
  BubbleComponentEthereal::ChangeFadeStatus(transparent, onInit);
  for (BubbleComponentDynamicEthereal* neighbour : surroundingBubbles)
    neighbour->Follow(*this, /*solid=*/transparent);
}

/// Plays the ghost's transition, and changes its picture a little later.
void BubbleComponentGrumpyGhost::ExecuteVisualChange(bool transparent) {
  const auto* animator = AnimatorsForChange(/*toTransparent=*/transparent).Find(coloredBubble->Color());
  if (animator && *animator && (*animator)->Ready()) (*animator)->SetTrigger(transitionAnimationName);
  // If a second change comes 0.1 s after the first, with a delay of 0.3 s, the first is dropped
  // and the picture changes once, 0.3 s after the second.
  StopRoutine(visualChange);
  visualChange = StartRoutine(DelayVisualChange(transparent));
}

/// Returns the animators for a change of the ghost, by colour. The two lists are named after the ghost's
/// neighbours, which become opaque when the ghost becomes transparent.
BubbleComponentGrumpyGhost::BubbleColorAnimationDictionary& BubbleComponentGrumpyGhost::AnimatorsForChange(
    bool toTransparent) {
  return toTransparent ? transitionToOpaqueAnimations : transitionToTransparentAnimations;
}

Engine::Routine BubbleComponentGrumpyGhost::DelayVisualChange(bool transparent) {
  co_await Engine::Seconds(delayBeforeStateChange);
  // Names the base class, as a virtual call would run the override above and start this routine
  // again without end.
  BubbleComponentEthereal::ExecuteVisualChange(transparent);
}

void BubbleComponentGrumpyGhost::PlayChangeSound() const {
  Audio::PlaySound(Transparent() ? Audio::AudioActionNames::PlayGrumpyGhostNodsOffSound
                                 : Audio::AudioActionNames::PlayGrumpyGhostGrumblesSound);
}

// ---- its neighbours

void BubbleComponentDynamicEthereal::Created() {
  sprites = Object().FindInSubtree<Vexo::SwitchSortingLayer>(/*inactiveToo=*/true);
  // SetSolid uses all three without checking them.
  Engine::Require(
      bubble && bubblePhysics && sprites,
      "BubbleComponentDynamicEthereal needs a bubble with physics, and a child with SwitchSortingLayer");
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentDynamicEthereal::Clear>(this));
}

bool BubbleComponentDynamicEthereal::Follows(const BubbleComponentGrumpyGhost& ghost) const {
  return std::any_of(ghostCommands.begin(), ghostCommands.end(),
                     [&](const GhostCommand& command) { return command.ghost == &ghost; });
}

// Replaces this ghost's older command and puts the new one last. If A says faded and then B says
// solid, the bubble is solid; when B leaves, A's command counts again and the bubble fades.
void BubbleComponentDynamicEthereal::Follow(BubbleComponentGrumpyGhost& ghost, bool solid) {
  std::erase_if(ghostCommands, [&](const GhostCommand& command) { return command.ghost == &ghost; });
  ghostCommands.push_back({&ghost, solid});
  ApplyLastCommand();
}

void BubbleComponentDynamicEthereal::StopFollowing(const BubbleComponentGrumpyGhost& ghost) {
  std::erase_if(ghostCommands, [&](const GhostCommand& command) { return command.ghost == &ghost; });
  ApplyLastCommand();
}

void BubbleComponentDynamicEthereal::ApplyLastCommand() {
  // With no ghost left, the default arguments apply: solid, with alpha 1.
  if (ghostCommands.empty()) return SetupComponent(/*isFadedOnStart=*/false);
  const auto [ghost, solid] = ghostCommands.back();
  SetupComponent(!solid, ghost->AlphaOf(/*solid=*/true), ghost->AlphaOf(/*solid=*/false));
}

void BubbleComponentDynamicEthereal::SetupComponent(bool isFadedOnStart, float solidAlpha, float fadedAlpha) {
  // Must come before ChangeState, which reads the alphas through SetSolid.
  alphaWhileSolid = solidAlpha;
  alphaWhileFaded = fadedAlpha;
  ChangeState(!isFadedOnStart, /*updateRack=*/true);
}

void BubbleComponentDynamicEthereal::ChangeState(bool solid, bool updateRack) {
  // Default or FadedOut would overwrite the status Frozen.
  if (bubble->Status() == BubbleStatus::Frozen) return;
  SetSolid(solid);
  // Comes after SetSolid, so that the rack sees the new status. Skipped if the field doesn't hold
  // this bubble as its current one.
  if (RackHexField* field = bubble->ParentHexField();
      updateRack && field && field->CurrentBubble() == bubble.Get())
    field->CheckNeighbours();
}

void BubbleComponentDynamicEthereal::SetSolid(bool solid) {
  mustBeRestored = true;
  sprites->SetTransparency(solid ? alphaWhileSolid : alphaWhileFaded);
  bubble->SetStatus(solid ? BubbleStatus::Default : BubbleStatus::FadedOut);
  bubblePhysics->SetCollidable(solid);
}

/// Called when the bubble returns to its pool. Makes it solid again, if a ghost has changed it.
void BubbleComponentDynamicEthereal::Clear() {
  for (const GhostCommand& command : ghostCommands) command.ghost->RemoveNeighbour(*this);
  ghostCommands.clear();
  if (!mustBeRestored) return;
  // A ghost may have set another alpha for solid bubbles. SetSolid is called directly, as
  // ChangeState would skip a frozen bubble.
  alphaWhileSolid = 1;
  SetSolid(/*solid=*/true);
  // Must follow SetSolid, which sets it to true.
  mustBeRestored = false;
}

}  // namespace QIV::Gameplay::BubbleComponents
