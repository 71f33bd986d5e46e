#include "game/gameplay/level/hanging_rack.h"

#include "engine/scene/template.h"
#include "game/gameplay/bubbles/components/anchor_point.h"
#include "game/gameplay/bubbles/components/boss.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

namespace {
std::size_t IndexOf(IntVector2 field) {
  return static_cast<std::size_t>(HexMath::FlatIndex(field.x, field.y));
}
/// Returns how many rows above itself a boss builds its wall, the barrier.
int DistanceToBarrier(const BubbleData& boss) {
  int rows = BubbleComponents::BubbleComponentStagingData().DistanceToBarrier();  // the default
  for (const auto& component : boss.BubbleComponentData())
    if (const auto* staging =
            dynamic_cast<const BubbleComponents::BubbleComponentStagingData*>(component.Get()))
      rows = staging->DistanceToBarrier();
  return rows;
}
/// Whether bubbles of this type are anchors. This is slow, as it loads the template of the type.
bool IsAnchorByItsTemplate(BubbleType type) {
  if (type == BubbleType::None) return false;
  const auto bubble = Engine::Template<Engine::SceneObject>::Load(TemplatePathOf(type));
  return bubble && bubble->Get<BubbleComponents::BubbleComponentAnchorPoint>();
}
}  // namespace

std::string TemplatePathOf(BubbleType type) {
  const BubbleType family = BubbleTypeExtension::GetTemplateBubbleType(type);
  return std::string("gameplay/bubbles/").append(Engine::NamesOf<BubbleType>::Name(family));
}

HangingRack::HangingRack(const RackData& data)
    : content(data.Content()), rows(data.Rows()), isCovered(content.size()) {
  for (IntVector2 field : AllFields()) {
    if (const auto coveredFields = OtherFieldsCoveredBy(field))
      for (IntVector2 coveredField : *coveredFields) isCovered[IndexOf(coveredField)] = true;
    if (BubbleTypeExtension::IsBossBubble(BubbleAt(field)))
      walls.push_back({.boss = field, .row = field.y - DistanceToBarrier(content[IndexOf(field)])});
  }
  for (const Wall& wall : walls)
    for (int column = 0; wall.row >= 0 && column < HexMath::ColumnsOf(wall.row); ++column)
      isCovered[IndexOf({column, wall.row})] = true;
}

bool HangingRack::IsOnRack(IntVector2 field) const {
  return field.y >= 0 && field.y < rows && field.x >= 0 && field.x < HexMath::ColumnsOf(field.y);
}
BubbleType HangingRack::BubbleAt(IntVector2 field) const {
  return IsOnRack(field) ? content[IndexOf(field)].BubbleType() : BubbleType::None;
}
bool HangingRack::IsOccupied(IntVector2 field) const {
  return IsOnRack(field) && (isCovered[IndexOf(field)] || BubbleAt(field) != BubbleType::None);
}

/// Returns the up to six fields that touch this one, without those beyond the rack's edge.
std::vector<IntVector2> HangingRack::Neighbours(IntVector2 field) const {
  // The column of the upper left and the lower left neighbour.
  const int leftColumn = field.y % 2 ? field.x : field.x - 1;
  std::vector<IntVector2> neighbours{{field.x - 1, field.y},        {leftColumn, field.y - 1},
                                     {leftColumn + 1, field.y - 1}, {field.x + 1, field.y},
                                     {leftColumn + 1, field.y + 1}, {leftColumn, field.y + 1}};
  std::erase_if(neighbours, [this](IntVector2 neighbour) { return !IsOnRack(neighbour); });
  return neighbours;
}

/// Returns the other fields that the bubble covers, or nullopt if they don't all fit on the rack.
std::optional<std::vector<IntVector2>> HangingRack::OtherFieldsCoveredBy(IntVector2 center) const {
  using enum HexFieldHighlightTypes;
  const auto shape = BubbleTypeExtension::GetFootprint(BubbleAt(center));
  std::vector<IntVector2> fields;
  auto addOnce = [&](IntVector2 field) {
    if (field != center && std::find(fields.begin(), fields.end(), field) == fields.end())
      fields.push_back(field);
  };
  std::size_t neededFields = 0;
  if (shape == R2 || shape == R3) {  // a hexagon: the centre with one or two rings around it
    neededFields = shape == R2 ? 6 : 18;
    const std::vector<IntVector2> innerRing = Neighbours(center);
    fields = innerRing;
    if (shape == R3)
      for (IntVector2 inner : innerRing)
        for (IntVector2 outer : Neighbours(inner)) addOnce(outer);
  } else if (shape == TrianglePointyTop || shape == TriangleFlatTop) {
    neededFields = 2;  // in the row above or below
    const int otherRow = center.y + (shape == TriangleFlatTop ? -1 : 1);
    for (IntVector2 field : Neighbours(center))
      if (field.y == otherRow) addOnce(field);
  }
  return fields.size() == neededFields ? std::optional(std::move(fields)) : std::nullopt;
}

std::vector<IntVector2> HangingRack::AllFields() const {
  std::vector<IntVector2> fields;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) fields.push_back({column, row});
  return fields;
}

/// Marks the field and all fields that are connected to it in `isHeld`. Skips those that are marked already.
void HangingRack::MarkConnectedAsHeld(IntVector2 start, std::vector<bool>& isHeld) const {
  std::vector<IntVector2> toVisit{start};
  while (!toVisit.empty()) {
    const IntVector2 field = toVisit.back();
    toVisit.pop_back();
    if (!IsOccupied(field) || isHeld[IndexOf(field)]) continue;
    isHeld[IndexOf(field)] = true;
    for (IntVector2 neighbour : Neighbours(field)) toVisit.push_back(neighbour);
  }
}

int HangingRack::CountLooseBubbles() const {
  const std::vector<IntVector2> fields = AllFields();
  std::vector<bool> isHeld(content.size());  // for each field
  for (IntVector2 field : fields) {
    const bool isInTopRow = field.y == 0;
    if (isInTopRow || BubbleTypeExtension::IsAnchor(BubbleAt(field))) MarkConnectedAsHeld(field, isHeld);
  }
  // Other kinds of anchors need a slow check. So it is only made for bubbles that nothing holds yet.
  for (IntVector2 field : fields)
    if (!isHeld[IndexOf(field)] && IsAnchorByItsTemplate(BubbleAt(field))) MarkConnectedAsHeld(field, isHeld);
  int looseBubbles = 0;
  for (IntVector2 field : fields)
    if (BubbleAt(field) != BubbleType::None && !isHeld[IndexOf(field)]) ++looseBubbles;
  return looseBubbles;
}

std::string HangingRack::NameOf(IntVector2 field) const {
  return std::string(Engine::NamesOf<BubbleType>::Name(BubbleAt(field))) + " at column " +
         std::to_string(field.x) + ", row " + std::to_string(field.y);
}

std::vector<std::string> HangingRack::MisplacedBubbles() const {
  std::vector<std::string> mistakes;
  std::vector<bool> isTaken(content.size());  // by a larger bubble in another field
  auto isFree = [&](IntVector2 field) {
    return BubbleAt(field) == BubbleType::None && !isTaken[IndexOf(field)];
  };
  for (IntVector2 center : AllFields()) {
    const auto coveredFields = OtherFieldsCoveredBy(center);
    if (!coveredFields) {
      mistakes.push_back(NameOf(center) + " reaches beyond the rack");
      continue;
    }
    for (IntVector2 field : *coveredFields) {
      if (!isFree(field))
        mistakes.push_back(NameOf(center) + " overlaps another bubble at column " + std::to_string(field.x) +
                           ", row " + std::to_string(field.y));
      isTaken[IndexOf(field)] = true;
    }
    if (BubbleAt(center) == BubbleType::Wheel && !CanTurn(center))
      mistakes.push_back(NameOf(center) + " can't turn: a bubble around it is large or fixed");
  }
  for (const Wall& wall : walls) {
    bool isRowFree = wall.row >= 0;
    for (int column = 0; isRowFree && column < HexMath::ColumnsOf(wall.row); ++column)
      isRowFree = isFree({column, wall.row});
    if (!isRowFree)
      mistakes.push_back(NameOf(wall.boss) + " needs row " + std::to_string(wall.row) +
                         " empty for its wall");
  }
  return mistakes;
}

/// A wheel turns the bubbles around it, which must be small and movable.
bool HangingRack::CanTurn(IntVector2 wheel) const {
  return std::ranges::none_of(Neighbours(wheel), [this](IntVector2 field) {
    return isCovered[IndexOf(field)] || BubbleTypeExtension::IsFixedInPlace(BubbleAt(field));
  });
}

}  // namespace QIV::Gameplay
