#include "game/gameplay/bubbles/components/anchor_point.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentAnchorPointData, BubbleComponentAnchorPoint);

namespace {
bool IsAnchoredBy(RackHexField& field, const RackHexField& anchor) {
  const auto& anchors = field.Anchors();
  return std::find(anchors.begin(), anchors.end(), &anchor) != anchors.end();
}
}  // namespace

void BubbleComponentAnchorPoint::Describe(Engine::Description<BubbleComponentAnchorPoint>& d) {
  using Self = BubbleComponentAnchorPoint;
  d.Base<BubbleComponent>()
      .Fields<&Self::dropIfAlone, &Self::graphicsOverlappingOccupiedFields, &Self::pfxOnNewNeighbours,
              &Self::pfxOnRemovedNeighbours, &Self::showPFXWhenNeighbourSpawned>();
}

BubbleComponentAnchorPoint::BubbleComponentAnchorPoint() {
  anchoredFields.reserve(200);
  directNeighbours.reserve(12);
}

void BubbleComponentAnchorPoint::Created() {
  using Self = BubbleComponentAnchorPoint;
  BubbleComponent::Created();
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
      Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&Self::NotificationAfterBubbleWasPlacedInNeighbourHood>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this));
  bubble->OnNotificationAfterBubbleWasPlaced().RegisterListener(
      Listen<&Self::NotificationAfterBubbleWasPlaced>(this));
}

// ---- connected bubbles

void BubbleComponentAnchorPoint::ThisBubbleWasPlacedInFullyConstructedRack() {
  RackHexField* own = bubble->ParentHexField();
  if (!own) return;
  own->OnBubbleWasRemoved.RegisterListener(
      Listen<&BubbleComponentAnchorPoint::ThisBubbleWasJustRemovedFromItsParentHexField>(this));
  InformAllConnectedBubblesAboutThisAnchor(*own, *own);
  UpdateVisuals();
  ListenToDirectNeighbours(*own);
}

void BubbleComponentAnchorPoint::NotificationAfterBubbleWasPlaced(RackHexField*) {
  ThisBubbleWasPlacedInFullyConstructedRack();
}

void BubbleComponentAnchorPoint::InformAllConnectedBubblesAboutThisAnchor(RackHexField& start,
                                                                          RackHexField& anchor) {
  using Self = BubbleComponentAnchorPoint;
  if (!start.CurrentBubble() || IsAnchoredBy(start, anchor)) return;
  start.Anchors().push_back(&anchor);
  anchoredFields.push_back(&start);
  start.OnBubbleWasRemoved.RegisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
  if (&start != &anchor)
    start.CurrentBubble()->Whole().OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
        Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* next = start.Neighbour(d)) InformAllConnectedBubblesAboutThisAnchor(*next, anchor);
}

void BubbleComponentAnchorPoint::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(
    RackHexField* parent, RackHexField* neighbour) {
  using Self = BubbleComponentAnchorPoint;
  RackHexField* own = bubble->ParentHexField();
  if (!own || (parent != own && !IsAnchoredBy(*parent, *own))) {
    if (parent->CurrentBubble())
      parent->CurrentBubble()
          ->Whole()
          .OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood()
          .DeregisterListener(Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
    return;
  }
  if (parent == own) UpdateVisuals();
  if (neighbour != own)
    InformAllConnectedBubblesAboutThisAnchor(*neighbour, *own);
  else
    ThisBubbleWasPlacedInFullyConstructedRack();
}

void BubbleComponentAnchorPoint::BubbleOnAnchoredFieldWasRemoved(RackHexField* field, IBubble* formerBubble) {
  using Self = BubbleComponentAnchorPoint;
  if (formerBubble)
    formerBubble->Whole().OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().DeregisterListener(
        Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  field->OnBubbleWasRemoved.DeregisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
  std::erase(anchoredFields, field);
  UpdateVisuals();
}

void BubbleComponentAnchorPoint::ThisBubbleWasJustRemovedFromItsParentHexField(RackHexField* own, IBubble*) {
  using Self = BubbleComponentAnchorPoint;
  for (RackHexField* field : anchoredFields) {
    if (field->CurrentBubble())
      field->CurrentBubble()
          ->Whole()
          .OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood()
          .DeregisterListener(Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
    field->OnBubbleWasRemoved.DeregisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
    std::erase(field->Anchors(), own);
  }
  own->OnBubbleWasRemoved.DeregisterListener(
      Listen<&Self::ThisBubbleWasJustRemovedFromItsParentHexField>(this));
  anchoredFields.clear();
}

// ---- direct neighbours

void BubbleComponentAnchorPoint::ListenToDirectNeighbours(RackHexField& own) {
  constexpr int widestBubble = 4;
  bool ownParts = true;  // whether the last ring contained a part of this bubble
  for (int radius = 2; ownParts && radius <= widestBubble + 1; ++radius) {
    ownParts = false;
    for (RackHexField& field : HexCircle::Ring(own, radius)) {
      IBubble* neighbour = field.CurrentBubble();
      if (!neighbour) continue;
      if (&neighbour->Whole() == bubble.Get())
        ownParts = true;
      else
        ListenToNeighbour(*neighbour);
    }
  }
}

void BubbleComponentAnchorPoint::ListenToNeighbour(IBubble& neighbour) {
  using Self = BubbleComponentAnchorPoint;
  IBubble& whole = neighbour.Whole();
  whole.OnMatched().RegisterListener(Listen<&Self::DirectNeighbourMatched>(this));
  whole.OnAboutToBeDestroyed().RegisterListener(Listen<&Self::DirectNeighbourAboutToBeDestroyed>(this));
  whole.OnDespawnedWithReference().RegisterListener(Listen<&Self::StopListeningToNeighbour>(this));
  if (std::ranges::find(directNeighbours, &whole) == directNeighbours.end())
    directNeighbours.push_back(&whole);
}

void BubbleComponentAnchorPoint::StopListeningToNeighbour(IBubble* neighbour) {
  using Self = BubbleComponentAnchorPoint;
  neighbour->OnMatched().DeregisterListener(Listen<&Self::DirectNeighbourMatched>(this));
  neighbour->OnAboutToBeDestroyed().DeregisterListener(
      Listen<&Self::DirectNeighbourAboutToBeDestroyed>(this));
  neighbour->OnDespawnedWithReference().DeregisterListener(Listen<&Self::StopListeningToNeighbour>(this));
  std::erase(directNeighbours, neighbour);
}

void BubbleComponentAnchorPoint::Clear() {
  while (!directNeighbours.empty()) StopListeningToNeighbour(directNeighbours.back());
}

void BubbleComponentAnchorPoint::NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent,
                                                                                 RackHexField* neighbour) {
  IBubble* newcomer = neighbour->CurrentBubble();
  if (!newcomer || neighbour == parent) return;
  if (!neighbour->CurrentBubbleJustSpawned() && pfxOnNewNeighbours != SpecialPFX::None) {
    gameplayService->BubblePool().GetSpecialPFX(pfxOnNewNeighbours, neighbour->GetTransform().Position());
    Audio::PlaySound(Audio::AudioActionNames::PlayAnchorTakesHoldSound);
  }
  ListenToNeighbour(*newcomer);
}

void BubbleComponentAnchorPoint::DirectNeighbourMatched(IBubble* neighbour) {
  if (neighbour) NeighbourLeaves(*neighbour, true);
}

void BubbleComponentAnchorPoint::DirectNeighbourAboutToBeDestroyed(RackHexField* field) {
  if (field && field->CurrentBubble())
    NeighbourLeaves(*field->CurrentBubble(),
                    showPFXWhenNeighbourSpawned || !field->CurrentBubbleJustSpawned());
}

void BubbleComponentAnchorPoint::NeighbourLeaves(IBubble& neighbour, bool showEffect) {
  StopListeningToNeighbour(&neighbour);
  // Shows no effect if the anchor itself has already left the rack.
  if (showEffect && bubble->ParentHexField() && pfxOnRemovedNeighbours != SpecialPFX::None)
    gameplayService->BubblePool().GetSpecialPFX(pfxOnRemovedNeighbours,
                                                neighbour.BubbleObject().GetTransform().Position());
}

void BubbleComponentAnchorPoint::UpdateVisuals() {
  const RackHexField* own = bubble->ParentHexField();
  if (!own) return;
  for (std::size_t i = 0; i < graphicsOverlappingOccupiedFields.size(); ++i) {
    const RackHexField* neighbour = own->Neighbour(HexOrientation::WrapDirection(static_cast<int>(i)));
    if (auto& graphics = graphicsOverlappingOccupiedFields[i])
      graphics->SetActive(neighbour && neighbour->CurrentBubble());
  }
}

// ---- the end of a turn

void BubbleComponentAnchorPoint::ResolveBubbleComponents(RackHexField* parent) {
  UpdateVisuals();
  if (!dropIfAlone || parent->HasNeighbourWithBubble()) return;
  parent->Anchors().clear();
  IRackForFields& fields = *parent->Rack();
  fields.BubbleWasDestroyed(parent->Row(), *bubble, *parent, false);
  parent->CheckConnectionToAnchor(std::min(fields.AnchorProxyRow(), parent->Row() - 1), 1);
}

}  // namespace QIV::Gameplay::BubbleComponents
