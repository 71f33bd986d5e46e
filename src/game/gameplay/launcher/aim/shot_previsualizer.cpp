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
  line.clear();
  highlightedCount = 0;
}

/// A bubble that covers several fields gets one mark.
void ShotPrevisualizer::UpdateHighlights() {
  ClearAllHighlights();
  for (const HighlightPosition& mark : toBeHighlighted) {
    if (std::find(usedHexfieldPositions.begin(), usedHexfieldPositions.end(), mark.hexfield) !=
        usedHexfieldPositions.end())
      continue;
    usedHexfieldPositions.push_back(mark.hexfield);
    if (hexfieldHighlightPools)
      hexfieldHighlightPools->Spawn(mark.type, mark.filled, mark.hexfield->GetTransform().Position());
  }
}

bool ShotPrevisualizer::IsBarrier(const RackHexField& field) const {
  return field.CurrentBubble()->BubbleObject().Layer() == bubbleBarrierLayer.number;
}

/// For a part of a larger bubble, marks the field that holds the whole bubble.
void ShotPrevisualizer::Mark(RackHexField& field) {
  ++highlightedCount;
  const IBubble& bubble = *field.CurrentBubble();
  RackHexField* holder = bubble.IsProxy() && bubble.ParentHexField() ? bubble.ParentHexField() : &field;
  toBeHighlighted.push_back({holder, bubble.HighlightType(), true});
}

// ---- an area

void ShotPrevisualizer::RenderRadialImpact(Vec3 hitHexfieldPosition, int radius, Vec2 directionOfBubble,
                                           Vec3 bubbleHitPoint, bool hitTop) {
  if (radius < 1) return;
  RackHexField* target = nullptr;
  if (hitTop) {
    target = rack->FindHexFieldAfterTopCollision(bubbleHitPoint);
  } else {
    const Vec2 pixel = ScreenToRack(Vec2(rack->GameplayCamera()->WorldToScreen(hitHexfieldPosition)));
    RackHexField* hit = FieldAt(HexMath::PixelToOffset(pixel.x, pixel.y, rack->Item(0, 0)->SizeInPixels()));
    if (!hit) return;
    target = rack->FindTargetHexfieldAfterBubbleCollision(bubbleHitPoint, *hit, directionOfBubble);
  }
  if (!target) return;
  FindRadialPositions(*target, radius);
  UpdateHighlights();
}

void ShotPrevisualizer::FindRadialPositions(RackHexField& center, int radius) {
  toBeHighlighted.clear();
  highlightedCount = 0;
  for (RackHexField& field : HexCircle::Filled(center, radius))
    if (field.CurrentBubble() && !IsBarrier(field))
      Mark(field);
    else
      toBeHighlighted.push_back({&field, HexFieldHighlightTypes::R1, false});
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

void ShotPrevisualizer::RenderLineImpact(Vec2 from, Vec2 to) {
  FindLinePositions(to, from);
  UpdateHighlights();
}

void ShotPrevisualizer::AddLine(Vec2 from, Vec2 to, float pixelSize) {
  for (IntVector2 position :
       HexMath::OffsetLineDrawByPixelPosition(IntVector2(from), IntVector2(to), pixelSize))
    if (std::find(line.begin(), line.end(), position) == line.end()) line.push_back(position);
}

/// Finds the fields that the line crosses. Adds the left or right neighbour of each, whichever is nearer to
/// the line.
void ShotPrevisualizer::FindLinePositions(Vec2 from, Vec2 to) {
  line.clear();
  toBeHighlighted.clear();
  highlightedCount = 0;
  const float size = rack->Item(0, 0)->SizeInPixels();
  const Vec2 start = ScreenToRack(from), end = ScreenToRack(to);
  AddLine(start, end, size);
  for (std::size_t i = 0, passed = line.size(); i < passed; ++i) {
    const Vec2 middle = HexMath::OffsetToPixel(line[i], size);
    const float crossing = start.x + (end.x - start.x) * (middle.y - start.y) / (end.y - start.y);
    const IntVector2 beside = line[i] + IntVector2(crossing < middle.x ? -1 : 1, 0);
    if (std::find(line.begin(), line.end(), beside) == line.end()) line.push_back(beside);
  }

  int deepestBarrier = -1;
  for (IntVector2 position : line)
    if (const RackHexField* field = FieldAt(position); field && field->CurrentBubble() && IsBarrier(*field))
      deepestBarrier = std::max(deepestBarrier, position.y);
  std::erase_if(line, [&](IntVector2 position) {
    const RackHexField* field = FieldAt(position);
    return !field || !field->CurrentBubble() || position.y <= deepestBarrier;
  });
  for (IntVector2 position : line) Mark(*FieldAt(position));
}

}  // namespace QIV::Gameplay
