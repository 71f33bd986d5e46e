// The interface through which a field uses its rack.
#pragma once
#include "game/gameplay/contracts/i_rack.h"

namespace Engine {
class Camera;
}

namespace QIV::Gameplay {

class IRackForFields : public virtual IRackForPathfinding {
 public:
  /// Returns a row whose bubbles are all connected to the top. So bubbles connected to this row don't fall.
  virtual int RowConnectedToTop() const = 0;
  virtual bool IsVisibleOnScreen(const RackHexField& field) const = 0;
  virtual RackHexField* Item(int column, int row) const = 0;  // null outside the rack
  virtual Engine::SceneObject& RackObject() const = 0;
  virtual Engine::Camera* GameplayCamera() const = 0;
  /// Where this turn's shot hit the rack. The further a bubble is from there, the later it pops.
  virtual Engine::Vec3 PositionOfLastHit() const = 0;

  virtual void ClusterMatched(int clusterID, RackHexField& field) = 0;
  virtual void BubbleMatched(int clusterID, IBubble& bubble, RackHexField& formerField) = 0;
  /// Returns the new ResolutionStepNumber.
  virtual int BubbleWasDestroyed(int row, IBubble& bubble, RackHexField& formerField,
                                 bool changeScoreAndObjective) = 0;
  /// Called before bubbles move on the rack, with the topmost row that changes.
  virtual void BubblesAreAboutToMove(int fromRow) = 0;
  virtual void BubbleDropped(IBubble& bubble, RackHexField& formerField) = 0;
  virtual int ReportTemporarilyGhostingBubble(int row) = 0;  // returns the new ResolutionStepNumber

  // These functions only remember what the rack must do when it next drops loose bubbles.
  /// At the end of the turn, the field's ghosting bubble falls if nothing holds it.
  virtual void FieldWithGhostingBubbleNeedsCheckingAfterDropping(const RackHexField& field) = 0;
  /// After the drops, the field joins the cluster that it matches.
  virtual void FieldNeedsCheckupAfterDropping(const RackHexField& field) = 0;
  /// Before the drops, the rack checks whether something still holds the field's bubble.
  virtual void FieldNeedsToCheckConnectionToAnchorBeforeDropping(const RackHexField& field) = 0;
  /// Before the drops, the rack checks all loose bubbles again, as some may have been reconnected.
  virtual void BubblesAboutToDropNeedARecheckFirst() = 0;
};

}  // namespace QIV::Gameplay
