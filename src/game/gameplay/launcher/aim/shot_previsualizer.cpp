#include "game/gameplay/launcher/aim/shot_previsualizer.h"

#include "engine/render/camera.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/hex_circle.h"

namespace QIV::Gameplay {

void HexFieldHighlightPools::Describe(Engine::Description<HexFieldHighlightPools>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&HexFieldHighlightPools::emptyHexFieldHighlightPools,
              &HexFieldHighlightPools::filledHexFieldHighlightPools>();
}

void ShotPrevisualizer::Describe(Engine::Description<ShotPrevisualizer>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&ShotPrevisualizer::hexfieldHighlightPools, &ShotPrevisualizer::rack,
              &ShotPrevisualizer::bubbleBarrierLayer>();
}

using Engine::Vec2, Engine::Vec3;
ENGINE_REGISTER(HexFieldHighlightPools, ShotPrevisualizer);

Vec3 HexFieldHighlightTypesExtension::ToScale(HexFieldHighlightTypes type) {
  switch (type) {
    case HexFieldHighlightTypes::R2: return Vec3(3);
    case HexFieldHighlightTypes::R3: return Vec3(5);
    case HexFieldHighlightTypes::TrianglePointyTop:
    case HexFieldHighlightTypes::TriangleFlatTop: return Vec3(2);
    default: return Vec3(1);
  }
}

Vexo::PoolSystem::ScenePoolItem* HexFieldHighlightPools::Spawn(HexFieldHighlightTypes type, bool filled,
                                                               Vec3 position, Engine::Quat rotation,
                                                               Engine::SceneObject* parent) {
  const auto* pool = (filled ? filledHexFieldHighlightPools : emptyHexFieldHighlightPools).Find(type);
  return pool && *pool ? &(*pool)->Spawn(parent, position, rotation) : nullptr;
}

void HexFieldHighlightPools::Created() {
  for (const Pools* pools : {&emptyHexFieldHighlightPools, &filledHexFieldHighlightPools})
    for (const auto& pool : pools->Values())
      if (pool && !pool->Initialized()) pool->Initialize();
}

void HexFieldHighlightPools::DespawnAll() {
  for (const Pools* pools : {&emptyHexFieldHighlightPools, &filledHexFieldHighlightPools})
    for (const auto& pool : pools->Values())
      if (pool) pool->DespawnAll();
}

ShotPrevisualizer::ShotPrevisualizer() {
  toBeHighlighted.reserve(64);
  usedHexfieldPositions.reserve(64);
}

void ShotPrevisualizer::ClearAllHighlights() {
  usedHexfieldPositions.clear();
  if (hexfieldHighlightPools) hexfieldHighlightPools->DespawnAll();
}

void ShotPrevisualizer::ClearTarget() {
  ClearAllHighlights();
  toBeHighlighted.clear();
  lineFields.clear();
  highlightedCount = 0;
}

bool ShotPrevisualizer::ShowsMarkAt(const RackHexField& field) const {
  return std::ranges::find(usedHexfieldPositions, &field) != usedHexfieldPositions.end();
}

/// Replaces the shown marks by those of the current target.
void ShotPrevisualizer::UpdateHighlights() {
  ClearAllHighlights();  // from now on, ShowsMarkAt is false for all fields
  for (const HighlightPosition& mark : toBeHighlighted) {
    // A larger bubble covers several fields, and all of them have added the same mark. One is enough.
    if (ShowsMarkAt(*mark.hexfield)) continue;
    usedHexfieldPositions.push_back(mark.hexfield);
    if (hexfieldHighlightPools)
      hexfieldHighlightPools->Spawn(mark.type, mark.filled, mark.hexfield->GetTransform().Position());
  }
}

bool ShotPrevisualizer::IsBarrier(const RackHexField& field) const {
  return field.CurrentBubble()->BubbleObject().Layer() == bubbleBarrierLayer.number;
}

/// Adds a mark for the bubble in this field. For a part of a larger bubble, marks the field that holds the
/// whole bubble.
void ShotPrevisualizer::MarkBubble(RackHexField& field) {
  ++highlightedCount;
  const IBubble& bubble = *field.CurrentBubble();
  const bool isPartOfLargerBubble = bubble.IsProxy() && bubble.ParentHexField();
  RackHexField* holder = isPartOfLargerBubble ? bubble.ParentHexField() : &field;
  toBeHighlighted.push_back({.hexfield = holder, .type = bubble.HighlightType(), .filled = true});
}

/// Adds a hollow mark of the size of one field.
void ShotPrevisualizer::MarkAsEmpty(RackHexField& field) {
  toBeHighlighted.push_back({.hexfield = &field, .type = HexFieldHighlightTypes::R1, .filled = false});
}

// ---- an area

/// Marks the field where the shot will settle, and those around it. Depends on whether the shot hits a bubble
/// or the top of the rack.
void ShotPrevisualizer::RenderRadialImpact(Vec3 hitHexfieldPosition, int radius, Vec2 directionOfBubble,
                                           Vec3 bubbleHitPoint, bool hitTop) {
  if (radius < 1) return;
  RackHexField* target = nullptr;
  if (hitTop) {
    target = rack->FindHexFieldAfterTopCollision(bubbleHitPoint);
  } else {
    const Vec2 pixel = ScreenToRack(Vec2(rack->GameplayCamera()->WorldToScreen(hitHexfieldPosition)));
    const float fieldSize = rack->Item(0, 0)->SizeInPixels();
    RackHexField* hitField = FieldAt(HexMath::PixelToOffset(pixel.x, pixel.y, fieldSize));
    if (!hitField) return;
    target = rack->FindTargetHexfieldAfterBubbleCollision(bubbleHitPoint, *hitField, directionOfBubble);
  }
  if (!target) return;
  MarkArea(*target, radius);
  UpdateHighlights();
}

/// Marks all fields around the center, since the shot reaches them even if they are empty.
void ShotPrevisualizer::MarkArea(RackHexField& center, int radius) {
  toBeHighlighted.clear();
  highlightedCount = 0;
  for (RackHexField& field : HexCircle::Filled(center, radius)) {
    const bool hitsBubble = field.CurrentBubble() && !IsBarrier(field);  // shots don't harm barriers
    if (hitsBubble)
      MarkBubble(field);
    else
      MarkAsEmpty(field);
  }
}

// ---- a line

/// Converts a position on the screen to pixels from the centre of field (0, 0), with y downwards.
Vec2 ShotPrevisualizer::ScreenToRack(Vec2 pixel) const {
  const Engine::Camera& camera = *rack->GameplayCamera();
  const float width = HexMath::GetWidth(rack->Item(0, 0)->SizeInPixels());
  const float top = camera.WorldToScreen(rack->GetTransform().Position()).y;
  const float rackWidth = std::abs(rack->RackPixelDimensionInPixel().x);
  return {pixel.x - (float(camera.Width()) - rackWidth) / 2, std::abs(pixel.y - (top - width))};
}

/// Begins at the far end, because a shot destroys its bubbles in the order of the fields.
void ShotPrevisualizer::RenderLineImpact(Vec2 from, Vec2 to) {
  MarkBubblesOnLine(to, from);
  UpdateHighlights();
}

void ShotPrevisualizer::AddLineField(IntVector2 position) {
  if (std::find(lineFields.begin(), lineFields.end(), position) == lineFields.end())
    lineFields.push_back(position);
}

/// Finds the bubbles on the line, and marks them. `from` and `to` are on the screen.
void ShotPrevisualizer::MarkBubblesOnLine(Vec2 from, Vec2 to) {
  lineFields.clear();
  toBeHighlighted.clear();
  highlightedCount = 0;
  AddFieldsOnLine(ScreenToRack(from), ScreenToRack(to));
  RemoveFieldsOutOfReach();
  for (IntVector2 position : lineFields) MarkBubble(*FieldAt(position));
}

/// Adds the fields that the line crosses. Then adds the left or right neighbour of each, whichever is nearer
/// to the line.
void ShotPrevisualizer::AddFieldsOnLine(Vec2 start, Vec2 end) {
  const float fieldSize = rack->Item(0, 0)->SizeInPixels();
  for (IntVector2 position :
       HexMath::OffsetLineDrawByPixelPosition(IntVector2(start), IntVector2(end), fieldSize))
    AddLineField(position);
  const std::size_t crossedFields = lineFields.size();
  for (std::size_t i = 0; i < crossedFields; ++i) {
    const Vec2 middle = HexMath::OffsetToPixel(lineFields[i], fieldSize);
    // Where the line crosses the height of the field's middle. Shots fly upwards, so the line isn't
    // horizontal.
    const float lineX = start.x + (end.x - start.x) * (middle.y - start.y) / (end.y - start.y);
    AddLineField(lineFields[i] + IntVector2(lineX < middle.x ? -1 : 1, 0));
  }
}

/// Removes fields without a bubble. Also removes the row of the lowest barrier and all above it, which the
/// shot can't reach.
void ShotPrevisualizer::RemoveFieldsOutOfReach() {
  int lowestBarrierRow = -1;  // row 0 is at the top
  for (IntVector2 position : lineFields)
    if (const RackHexField* field = FieldAt(position); field && field->CurrentBubble() && IsBarrier(*field))
      lowestBarrierRow = std::max(lowestBarrierRow, position.y);
  std::erase_if(lineFields, [&](IntVector2 position) {
    const RackHexField* field = FieldAt(position);
    return !field || !field->CurrentBubble() || position.y <= lowestBarrierRow;
  });
}

}  // namespace QIV::Gameplay
