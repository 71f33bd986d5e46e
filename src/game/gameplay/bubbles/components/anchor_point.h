// The anchor: a bubble that holds whatever is connected to it, without a way to the top.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentAnchorPointData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentAnchorPointData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentAnchorPointData::s>();
  }
  /// Part of the level format. Whether a lone anchor falls is a matter of its template.
  bool StaysOnTheRackIfItHasNoNeighbours() const { return s; }

 private:
  bool s = false;
};

/// Writes its field into the anchors of every field that it is connected to; the search for a hold looks
/// there first. Newcomers join, and all are told when the anchor leaves. A field that loses its way to the
/// anchor keeps the entry until the search finds out.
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
  void ListenToDirectNeighbours(RackHexField& own);
  void UpdateVisuals();

  void NotificationAfterBubbleWasPlaced(RackHexField* field);
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void ResolveBubbleComponents(RackHexField* parent);
  void ThisBubbleWasJustRemovedFromItsParentHexField(RackHexField* field, IBubble* anchorBubble);
  void BubbleOnAnchoredFieldWasRemoved(RackHexField* field, IBubble* formerBubble);
  void DirectNeighbourMatched(IBubble* neighbour);
  void DirectNeighbourAboutToBeDestroyed(RackHexField* field);
  void ListenToNeighbour(IBubble& neighbour);
  void StopListeningToNeighbour(IBubble* neighbour);
  void Clear();
  void NeighbourLeaves(IBubble& neighbour, bool showEffect);

  bool dropIfAlone = false;
  /// One for each direction, clockwise from the left, or none at all: shown while a bubble lies there.
  std::vector<Engine::Ref<Engine::SceneObject>> graphicsOverlappingOccupiedFields;
  SpecialPFX pfxOnNewNeighbours = SpecialPFX::AnchorBubbleSplashAdding;
  SpecialPFX pfxOnRemovedNeighbours = SpecialPFX::AnchorBubbleSplashRemoval;
  bool showPFXWhenNeighbourSpawned = true;
  std::vector<RackHexField*> anchoredFields;  // its own among them
  std::vector<IBubble*> directNeighbours;     // that it listens to
};

}  // namespace QIV::Gameplay::BubbleComponents
