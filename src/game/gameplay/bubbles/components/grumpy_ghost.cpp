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
              &Self::targetAlphaValueTransparentOfSurroundingGhost, &Self::delayBeforeStateChange>();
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

void BubbleComponentGrumpyGhost::RackWasConstructed() {
  RackHexField* own = bubble->ParentHexField();
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = own->Neighbour(d)) BubbleWasPlacedInNeighbourHood(own, neighbour);
}

// A newcomer begins as the first ones did, whatever the ghost does by now, and goes along from its next
// change on.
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
  sprites = Object().GetBelow<Vexo::SwitchSortingLayer>(true);
  Engine::Require(bubble && bubblePhysics && sprites, "only a bubble with its physics and pictures can fade");
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentDynamicEthereal::Clear>(this));
}

bool BubbleComponentDynamicEthereal::Follows(const BubbleComponentGrumpyGhost& ghost) const {
  return std::any_of(ghosts.begin(), ghosts.end(), [&](const Word& word) { return word.ghost == &ghost; });
}

void BubbleComponentDynamicEthereal::Follow(BubbleComponentGrumpyGhost& ghost, bool solid) {
  std::erase_if(ghosts, [&](const Word& word) { return word.ghost == &ghost; });
  ghosts.push_back({&ghost, solid});
  ObeyTheLast();
}

void BubbleComponentDynamicEthereal::Leave(const BubbleComponentGrumpyGhost& ghost) {
  std::erase_if(ghosts, [&](const Word& word) { return word.ghost == &ghost; });
  ObeyTheLast();
}

void BubbleComponentDynamicEthereal::ObeyTheLast() {
  if (bubble->Status() == BubbleStatus::Frozen) return;  // ice is stronger
  const bool solid = ghosts.empty() || ghosts.back().solid;
  ChangeState(solid, ghosts.empty() ? 1 : ghosts.back().ghost->AlphaOf(solid));
  if (RackHexField* field = bubble->ParentHexField(); field && field->CurrentBubble() == bubble.Get())
    field->CheckNeighbours();
}

void BubbleComponentDynamicEthereal::ChangeState(bool solid, float alpha) {
  sprites->SetTransparency(alpha);
  bubble->SetStatus(solid ? BubbleStatus::Default : BubbleStatus::FadedOut);
  bubblePhysics->SetCollidable(solid);
}

void BubbleComponentDynamicEthereal::Clear() {
  if (ghosts.empty()) return;
  for (const Word& word : ghosts) word.ghost->Forget(*this);
  ghosts.clear();
  ChangeState(true, 1);
}

}  // namespace QIV::Gameplay::BubbleComponents
