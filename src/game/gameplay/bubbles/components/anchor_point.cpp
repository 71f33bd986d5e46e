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

/// Whenever a bubble is destroyed, the rack forgets which bubbles are held, and finds it out again. So this
/// reports `bubble` as destroyed, although it is still there.
void ForgetWhatIsHeld(RackHexField& field, IBubble& bubble) {
  field.Rack()->BubbleWasDestroyed(field.Row(), bubble, field, /*changeScoreAndObjective=*/false);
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

/// Lets the anchor hold all bubbles that are connected to it.
void BubbleComponentAnchorPoint::ThisBubbleWasPlacedInFullyConstructedRack() {
  RackHexField* ownField = bubble->ParentHexField();
  if (!ownField) return;
  ownField->OnBubbleWasRemoved.RegisterListener(
      Listen<&BubbleComponentAnchorPoint::ThisBubbleWasJustRemovedFromItsParentHexField>(this));
  InformAllConnectedBubblesAboutThisAnchor(/*start=*/*ownField, /*anchor=*/*ownField);
  UpdateVisuals();
  ListenToDirectNeighbours(*ownField);
}

void BubbleComponentAnchorPoint::NotificationAfterBubbleWasPlaced(RackHexField*) {
  ThisBubbleWasPlacedInFullyConstructedRack();
}

/// Adds `anchor` to the anchors of the field `start` and, recursively, of all fields with bubbles that are
/// connected to it.
void BubbleComponentAnchorPoint::InformAllConnectedBubblesAboutThisAnchor(RackHexField& start,
                                                                          RackHexField& anchor) {
  using Self = BubbleComponentAnchorPoint;
  if (!start.CurrentBubble() || IsAnchoredBy(start, anchor)) return;
  start.Anchors().push_back(&anchor);
  anchoredFields.push_back(&start);
  start.OnBubbleWasRemoved.RegisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
  if (&start != &anchor)
    start.CurrentBubble()
        ->WholeBubble()
        .OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood()
        .RegisterListener(Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* next = start.Neighbour(d)) InformAllConnectedBubblesAboutThisAnchor(*next, anchor);
}

/// Called when a bubble has settled in the field `neighbour`, beside a bubble in the field `parent` that this
/// anchor holds. From now on, the anchor also holds the new bubble.
void BubbleComponentAnchorPoint::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(
    RackHexField* parent, RackHexField* neighbour) {
  RackHexField* ownField = bubble->ParentHexField();
  const bool isParentHeld = ownField && (parent == ownField || IsAnchoredBy(*parent, *ownField));
  if (!isParentHeld) {
    StopListeningToArrivalsBeside(parent->CurrentBubble());
    return;
  }
  if (parent == ownField) UpdateVisuals();
  const bool isAnchorItself = neighbour == ownField;  // it has settled beside a bubble
  if (isAnchorItself)
    ThisBubbleWasPlacedInFullyConstructedRack();
  else
    InformAllConnectedBubblesAboutThisAnchor(*neighbour, *ownField);
}

/// Called when a bubble that this anchor holds leaves its field.
void BubbleComponentAnchorPoint::BubbleOnAnchoredFieldWasRemoved(RackHexField* field, IBubble* formerBubble) {
  using Self = BubbleComponentAnchorPoint;
  StopListeningToArrivalsBeside(formerBubble);
  field->OnBubbleWasRemoved.DeregisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
  std::erase(anchoredFields, field);
  UpdateVisuals();
}

/// Called when the anchor leaves its field. From now on, it no longer holds any field.
void BubbleComponentAnchorPoint::ThisBubbleWasJustRemovedFromItsParentHexField(RackHexField* ownField,
                                                                               IBubble*) {
  using Self = BubbleComponentAnchorPoint;
  for (RackHexField* field : anchoredFields) {
    StopListeningToArrivalsBeside(field->CurrentBubble());
    field->OnBubbleWasRemoved.DeregisterListener(Listen<&Self::BubbleOnAnchoredFieldWasRemoved>(this));
    std::erase(field->Anchors(), ownField);
  }
  ownField->OnBubbleWasRemoved.DeregisterListener(
      Listen<&Self::ThisBubbleWasJustRemovedFromItsParentHexField>(this));
  anchoredFields.clear();
}

/// The anchor listens for new neighbours of each bubble that it holds. This ends it for one of them.
void BubbleComponentAnchorPoint::StopListeningToArrivalsBeside(IBubble* heldBubble) {
  if (heldBubble)
    heldBubble->WholeBubble().OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().DeregisterListener(
        Listen<&BubbleComponentAnchorPoint::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
}

// ---- direct neighbours

/// An anchor can be a big bubble, which also covers fields in the rings around its centre. Its neighbours are
/// in these rings, and in the first ring that it doesn't cover at all.
void BubbleComponentAnchorPoint::ListenToDirectNeighbours(RackHexField& ownField) {
  constexpr int firstRing = 2, lastRing = 5;  // around the centre field, which is ring 1
  for (int ring = firstRing; ring <= lastRing; ++ring) {
    ListenToNeighboursInRing(ownField, ring);
    if (!ReachesRing(ownField, ring)) return;
  }
}

void BubbleComponentAnchorPoint::ListenToNeighboursInRing(RackHexField& ownField, int ring) {
  for (RackHexField& field : HexCircle::Ring(ownField, ring))
    if (field.CurrentBubble() && !IsCoveredByAnchor(field)) ListenToNeighbour(*field.CurrentBubble());
}

/// Whether the anchor covers at least one field of the ring.
bool BubbleComponentAnchorPoint::ReachesRing(RackHexField& ownField, int ring) const {
  for (const RackHexField& field : HexCircle::Ring(ownField, ring))
    if (IsCoveredByAnchor(field)) return true;
  return false;
}

bool BubbleComponentAnchorPoint::IsCoveredByAnchor(const RackHexField& field) const {
  return field.CurrentBubble() && &field.CurrentBubble()->WholeBubble() == bubble.Get();
}

/// Shows an effect when the neighbour leaves. If it is only a part of a big bubble, listens to the whole one.
void BubbleComponentAnchorPoint::ListenToNeighbour(IBubble& neighbour) {
  using Self = BubbleComponentAnchorPoint;
  IBubble& whole = neighbour.WholeBubble();
  const bool isAlreadyKnown = std::ranges::find(directNeighbours, &whole) != directNeighbours.end();
  if (isAlreadyKnown) return;
  directNeighbours.push_back(&whole);
  whole.OnMatched().RegisterListener(Listen<&Self::DirectNeighbourMatched>(this));
  whole.OnAboutToBeDestroyed().RegisterListener(Listen<&Self::DirectNeighbourAboutToBeDestroyed>(this));
  whole.OnDespawnedWithReference().RegisterListener(Listen<&Self::StopListeningToNeighbour>(this));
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
    // Also shows the effect.
    gameplayService->BubblePool().GetSpecialPFX(pfxOnNewNeighbours, neighbour->GetTransform().Position());
    Audio::PlaySound(Audio::AudioActionNames::PlayAnchorTakesHoldSound);
  }
  ListenToNeighbour(*newcomer);
}

void BubbleComponentAnchorPoint::DirectNeighbourMatched(IBubble* neighbour) {
  if (neighbour) ReleaseNeighbour(*neighbour, /*showEffect=*/true);
}

void BubbleComponentAnchorPoint::DirectNeighbourAboutToBeDestroyed(RackHexField* field) {
  if (field && field->CurrentBubble())
    ReleaseNeighbour(*field->CurrentBubble(),
                     showPFXWhenNeighbourSpawned || !field->CurrentBubbleJustSpawned());
}

void BubbleComponentAnchorPoint::ReleaseNeighbour(IBubble& neighbour, bool showEffect) {
  StopListeningToNeighbour(&neighbour);
  // Shows no effect if the anchor itself has already left the rack.
  if (showEffect && bubble->ParentHexField() && pfxOnRemovedNeighbours != SpecialPFX::None)
    gameplayService->BubblePool().GetSpecialPFX(pfxOnRemovedNeighbours,
                                                neighbour.BubbleObject().GetTransform().Position());
}

/// Shows the graphics on those sides where the anchor has a neighbour.
void BubbleComponentAnchorPoint::UpdateVisuals() {
  const RackHexField* ownField = bubble->ParentHexField();
  if (!ownField) return;
  // The list has one entry for each of AllDirections, in the same order.
  for (std::size_t i = 0; i < graphicsOverlappingOccupiedFields.size(); ++i) {
    const RackHexField* neighbour = ownField->Neighbour(HexOrientation::WrapDirection(static_cast<int>(i)));
    if (auto& graphics = graphicsOverlappingOccupiedFields[i])
      graphics->SetActive(neighbour && neighbour->CurrentBubble());
  }
}

// ---- the end of a turn

/// Called at the end of a turn. If dropIfAlone is set, an anchor without neighbours drops.
void BubbleComponentAnchorPoint::ResolveBubbleComponents(RackHexField* ownField) {
  UpdateVisuals();
  const bool isAlone = !ownField->HasNeighbourWithBubble();
  if (dropIfAlone && isAlone) StopHoldingItself(*ownField);
}

/// Makes the anchor an ordinary bubble, which something else must hold. As it is alone, the rack then drops
/// it with all other loose bubbles.
void BubbleComponentAnchorPoint::StopHoldingItself(RackHexField& ownField) {
  ownField.Anchors().clear();
  ForgetWhatIsHeld(ownField, *bubble);
  const int rowAbove = ownField.Row() - 1;
  ownField.CheckConnectionToAnchor(rowAbove, RackHexField::onlyThisField);  // marks the anchor as loose
}

}  // namespace QIV::Gameplay::BubbleComponents
