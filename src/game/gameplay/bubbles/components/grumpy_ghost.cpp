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
  rack->OnRackHasBeenCostructed().RegisterListener(
      Listen<&BubbleComponentGrumpyGhost::RackWasConstructed>(this));
}

void BubbleComponentGrumpyGhost::Clear() {
  StopRoutine(visualChange);
  BubbleComponentEthereal::Clear();
  if (rack)
    rack->OnRackHasBeenCostructed().DeregisterListener(
        Listen<&BubbleComponentGrumpyGhost::RackWasConstructed>(this));
  while (!surroundingBubbles.empty()) {
    BubbleComponentDynamicEthereal* released = surroundingBubbles.back();
    surroundingBubbles.pop_back();
    released->Leave(*this);
  }
}

void BubbleComponentGrumpyGhost::Forget(const BubbleComponentDynamicEthereal& neighbour) {
  if (!std::erase(surroundingBubbles, &neighbour))
    Engine::Log::Warning("wanted to remove a reference which wasnt there: " + neighbour.LogName());
}

void BubbleComponentGrumpyGhost::RackWasConstructed() {
  RackHexField* own = bubble->ParentHexField();
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = own->Neighbour(d)) BubbleWasPlacedInNeighbourHood(own, neighbour);
}

// A new neighbour gets the state that all neighbours had at the start of the level. It keeps this state until
// the ghost changes.
void BubbleComponentGrumpyGhost::BubbleWasPlacedInNeighbourHood(RackHexField*, RackHexField* neighbour) {
  IBubble* newcomer = neighbour->CurrentBubble();
  if (!newcomer || !BubbleTypeExtension::IsBasicColoredOrRandomType(newcomer->Type())) return;
  auto* component = newcomer->GetBubbleComponent<BubbleComponentDynamicEthereal>();
  if (!component || component->Follows(*this)) return;
  surroundingBubbles.push_back(component);
  component->Follow(*this, Data().FadeAtStart());
}

void BubbleComponentGrumpyGhost::ChangeFadeStatus(bool transparent, bool onInit) {
  BubbleComponentEthereal::ChangeFadeStatus(transparent, onInit);
  for (BubbleComponentDynamicEthereal* neighbour : surroundingBubbles) neighbour->Follow(*this, transparent);
}

void BubbleComponentGrumpyGhost::ExecuteVisualChange(bool transparent) {
  auto& animations = transparent ? transitionToOpaqueAnimations : transitionToTransparentAnimations;
  if (const auto* animator = animations.Find(coloredBubble->Color());
      animator && *animator && (*animator)->Ready())
    (*animator)->SetTrigger(transitionAnimationName);
  StopRoutine(visualChange);
  visualChange = StartRoutine(DelayVisualChange(transparent));
}

Engine::Routine BubbleComponentGrumpyGhost::DelayVisualChange(bool transparent) {
  co_await Engine::Seconds(delayBeforeStateChange);
  BubbleComponentEthereal::ExecuteVisualChange(transparent);
}

void BubbleComponentGrumpyGhost::PlayChangeSound() const {
  Audio::PlaySound(Transparent() ? Audio::AudioActionNames::PlayGrumpyGhostNodsOffSound
                                 : Audio::AudioActionNames::PlayGrumpyGhostGrumblesSound);
}

// ---- its neighbours

void BubbleComponentDynamicEthereal::Created() {
  sprites = Object().FindInSubtree<Vexo::SwitchSortingLayer>(true);
  Engine::Require(
      bubble && bubblePhysics && sprites,
      "BubbleComponentDynamicEthereal needs a bubble with physics, and a child with SwitchSortingLayer");
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentDynamicEthereal::Clear>(this));
}

bool BubbleComponentDynamicEthereal::Follows(const BubbleComponentGrumpyGhost& ghost) const {
  return std::any_of(ghosts.begin(), ghosts.end(),
                     [&](const GhostOrder& order) { return order.ghost == &ghost; });
}

void BubbleComponentDynamicEthereal::Follow(BubbleComponentGrumpyGhost& ghost, bool solid) {
  std::erase_if(ghosts, [&](const GhostOrder& order) { return order.ghost == &ghost; });
  ghosts.push_back({&ghost, solid});
  ApplyLastOrder();
}

void BubbleComponentDynamicEthereal::Leave(const BubbleComponentGrumpyGhost& ghost) {
  std::erase_if(ghosts, [&](const GhostOrder& order) { return order.ghost == &ghost; });
  ApplyLastOrder();
}

void BubbleComponentDynamicEthereal::ApplyLastOrder() {
  if (ghosts.empty()) return SetupComponent(false);
  const auto [ghost, solid] = ghosts.back();
  SetupComponent(!solid, ghost->AlphaOf(true), ghost->AlphaOf(false));
}

void BubbleComponentDynamicEthereal::SetupComponent(bool isFadedOnStart, float solidAlpha, float fadedAlpha) {
  alphaWhileSolid = solidAlpha;
  alphaWhileFaded = fadedAlpha;
  ChangeState(!isFadedOnStart, true);
}

void BubbleComponentDynamicEthereal::ChangeState(bool solid, bool updateRack) {
  if (bubble->Status() == BubbleStatus::Frozen) return;
  Show(solid);
  if (RackHexField* field = bubble->ParentHexField();
      updateRack && field && field->CurrentBubble() == bubble.Get())
    field->CheckNeighbours();
}

void BubbleComponentDynamicEthereal::Show(bool solid) {
  changed = true;
  sprites->SetTransparency(solid ? alphaWhileSolid : alphaWhileFaded);
  bubble->SetStatus(solid ? BubbleStatus::Default : BubbleStatus::FadedOut);
  bubblePhysics->SetCollidable(solid);
}

void BubbleComponentDynamicEthereal::Clear() {
  for (const GhostOrder& order : ghosts) order.ghost->Forget(*this);
  ghosts.clear();
  if (!changed) return;
  alphaWhileSolid = 1;
  Show(true);
  changed = false;
}

}  // namespace QIV::Gameplay::BubbleComponents
