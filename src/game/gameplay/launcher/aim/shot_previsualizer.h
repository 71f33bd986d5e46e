// Highlights the fields that a shot with an area effect will reach.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/pools/pool.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/rack/rack.h"
#include "game/util/math_extensions.h"

namespace QIV::Gameplay {

namespace HexFieldHighlightTypesExtension {
/// Returns the scale of a mark, which is the width of its shape in fields.
Engine::Vec3 ToScale(HexFieldHighlightTypes type);
}  // namespace HexFieldHighlightTypesExtension

/// Pools of marks in the shapes of bubbles: a filled mark for a field with a bubble, a hollow one for an
/// empty field.
class HexFieldHighlightPools : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HexFieldHighlightPools>& d);
  /// Returns null if there is no mark for `type`.
  Vexo::PoolSystem::ScenePoolItem* Spawn(HexFieldHighlightTypes type, bool filled, Engine::Vec3 position,
                                         Engine::Quat rotation = {1, 0, 0, 0},
                                         Engine::SceneObject* parent = nullptr);
  void DespawnAll();
  /// Fills the pools before the player aims for the first time.
  void Created() override;

 private:
  using Pools =
      Vexo::GCFree::Dictionary<HexFieldHighlightTypes, Engine::Ref<Vexo::PoolSystem::SimpleSceneObjectPool>>;
  Pools emptyHexFieldHighlightPools, filledHexFieldHighlightPools;
};

class ShotPrevisualizer : public Vexo::SceneBehaviour {
 public:
  struct HighlightPosition {
    RackHexField* hexfield;
    HexFieldHighlightTypes type;
    bool filled;
  };
  static void Describe(Engine::Description<ShotPrevisualizer>& d);
  ShotPrevisualizer();

  /// The number of marked fields that hold a bubble.
  int CurrentHighlightedHexfieldCount() const { return highlightedCount; }
  /// The fields that RenderLineImpact has marked. The shot hits their bubbles.
  const std::vector<IntVector2>& HexfieldsForLinearImpactWhichCouldBeHighlighted() const {
    return lineFields;
  }

  void RenderRadialImpact(Engine::Vec3 hitHexfieldPosition, int radius, Engine::Vec2 directionOfBubble,
                          Engine::Vec3 bubbleHitPoint, bool hitTop);
  /// Marks the fields between two points of the screen, up to the lowest barrier.
  void RenderLineImpact(Engine::Vec2 from, Engine::Vec2 to);
  /// Hides the marks, but remembers the target for the shot.
  void ClearAllHighlights();
  /// Hides the marks and forgets the target.
  void ClearTarget();
  void UpdateHighlights();
  /// The fields that show a mark now. After RenderRadialImpact, the shot will settle in the first one.
  const std::vector<const RackHexField*>& Marked() const { return usedHexfieldPositions; }

 private:
  bool ShowsMarkAt(const RackHexField& field) const;
  void MarkArea(RackHexField& center, int radius);
  void MarkBubblesOnLine(Engine::Vec2 from, Engine::Vec2 to);
  void AddFieldsOnLine(Engine::Vec2 start, Engine::Vec2 end);
  void AddLineField(IntVector2 position);  // unless it is there already
  void RemoveFieldsOutOfReach();
  void MarkBubble(RackHexField& field);
  void MarkAsEmpty(RackHexField& field);
  bool IsBarrier(const RackHexField& field) const;
  RackHexField* FieldAt(IntVector2 position) const { return rack->Item(position.x, position.y); }
  Engine::Vec2 ScreenToRack(Engine::Vec2 pixel) const;

  Engine::Ref<HexFieldHighlightPools> hexfieldHighlightPools;
  Engine::Ref<Rack> rack;
  Engine::Layer bubbleBarrierLayer;
  std::vector<HighlightPosition> toBeHighlighted;
  std::vector<const RackHexField*> usedHexfieldPositions;  // the fields that show a mark now
  std::vector<IntVector2> lineFields;
  int highlightedCount = 0;
};

}  // namespace QIV::Gameplay
