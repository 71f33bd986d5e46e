// The anchor: a bubble that holds all bubbles connected to it, even without a connection to the top.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentAnchorPointData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentAnchorPointData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentAnchorPointData::s>();
  }
  /// Part of the level format, but without effect: the template's dropIfAlone decides.
  bool StaysOnTheRackIfItHasNoNeighbours() const { return s; }

 private:
  bool s = false;
};

/// Adds the anchor's field to the Anchors() of every field that is connected to it. RackNode uses these lists
/// to find out whether something holds a bubble. When the anchor leaves the rack, its field is removed from
/// all lists.
class BubbleComponentAnchorPoint : public BubbleComponent<BubbleComponentAnchorPointData>,
                                   public IAnchorPoint {
 public:
  static void Describe(Engine::Description<BubbleComponentAnchorPoint>& d);
  BubbleComponentAnchorPoint();

  void Created() override;
  void RackHasBeenConstructed() override { ThisBubbleWasPlacedInFullyConstructedRack(); }

 private:
  void Initialize() override { anchoredFields.clear(); }
  void ThisBubbleWasPlacedInFullyConstructedRack();
  void InformAllConnectedBubblesAboutThisAnchor(RackHexField& start, RackHexField& anchor);
  void ListenToDirectNeighbours(RackHexField& ownField);
  void ListenToNeighboursInRing(RackHexField& ownField, int ring);
  bool ReachesRing(RackHexField& ownField, int ring) const;
  bool IsCoveredByAnchor(const RackHexField& field) const;
  void UpdateVisuals();

  void NotificationAfterBubbleWasPlaced(RackHexField* field);
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void ResolveBubbleComponents(RackHexField* parent);
  void StopHoldingItself(RackHexField& ownField);
  void ThisBubbleWasJustRemovedFromItsParentHexField(RackHexField* field, IBubble* anchorBubble);
  void BubbleOnAnchoredFieldWasRemoved(RackHexField* field, IBubble* formerBubble);
  void DirectNeighbourMatched(IBubble* neighbour);
  void DirectNeighbourAboutToBeDestroyed(RackHexField* field);
  void StopListeningToArrivalsBeside(IBubble* heldBubble);
  void ListenToNeighbour(IBubble& neighbour);
  void StopListeningToNeighbour(IBubble* neighbour);
  void Clear();
  void ReleaseNeighbour(IBubble& neighbour, bool showEffect);

  bool dropIfAlone = false;
  /// One object for each neighbouring field, clockwise from the left. An object is shown while its field has
  /// a bubble.
  std::vector<Engine::Ref<Engine::SceneObject>> graphicsOverlappingOccupiedFields;
  SpecialPFX pfxOnNewNeighbours = SpecialPFX::AnchorBubbleSplashAdding;
  SpecialPFX pfxOnRemovedNeighbours = SpecialPFX::AnchorBubbleSplashRemoval;
  bool showPFXWhenNeighbourSpawned = true;
  std::vector<RackHexField*> anchoredFields;  // including the anchor's field
  std::vector<IBubble*> directNeighbours;     // the anchor listens to their events
};

}  // namespace QIV::Gameplay::BubbleComponents
