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
int DistanceToBarrier(const BubbleData& boss) {
  int rows = BubbleComponents::BubbleComponentStagingData().DistanceToBarrier();
  for (const auto& record : boss.BubbleComponentData())
    if (const auto* staging = dynamic_cast<const BubbleComponents::BubbleComponentStagingData*>(record.Get()))
      rows = staging->DistanceToBarrier();
  return rows;
}
/// Whether bubbles of this type are anchors. This is slow, as it loads the template of the type.
bool IsAnchorByItsTemplate(BubbleType type) {
  if (type == BubbleType::None) return false;
  const auto bubble = Engine::Template<Engine::SceneObject>::Load(TemplateOf(type));
  return bubble && bubble->Get<BubbleComponents::BubbleComponentAnchorPoint>();
}
}  // namespace

std::string TemplateOf(BubbleType type) {
  const BubbleType family = BubbleTypeExtension::GetTemplateBubbleType(type);
  return std::string("gameplay/bubbles/").append(Engine::NamesOf<BubbleType>::Name(family));
}

HangingRack::HangingRack(const RackData& data)
    : content(data.Content()), rows(data.Rows()), covered(content.size()) {
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (const auto fields = CoveredBy({column, row}))
        for (IntVector2 field : *fields) covered[IndexOf(field)] = true;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (const IntVector2 at{column, row}; BubbleTypeExtension::IsBossBubble(At(at)))
        walls.push_back({at, row - DistanceToBarrier(content[IndexOf(at)])});
  for (const Wall& wall : walls)
    for (int column = 0; wall.row >= 0 && column < HexMath::ColumnsOf(wall.row); ++column)
      covered[IndexOf({column, wall.row})] = true;
}

bool HangingRack::OnRack(IntVector2 field) const {
  return field.y >= 0 && field.y < rows && field.x >= 0 && field.x < HexMath::ColumnsOf(field.y);
}
BubbleType HangingRack::At(IntVector2 field) const {
  return OnRack(field) ? content[IndexOf(field)].BubbleType() : BubbleType::None;
}
bool HangingRack::Occupied(IntVector2 field) const {
  return OnRack(field) && (covered[IndexOf(field)] || At(field) != BubbleType::None);
}

std::vector<IntVector2> HangingRack::Around(IntVector2 field) const {
  // The column of the upper left and the lower left neighbour.
  const int left = field.y % 2 ? field.x : field.x - 1;
  std::vector<IntVector2> around{{field.x - 1, field.y}, {left, field.y - 1},     {left + 1, field.y - 1},
                                 {field.x + 1, field.y}, {left + 1, field.y + 1}, {left, field.y + 1}};
  std::erase_if(around, [this](IntVector2 f) { return !OnRack(f); });
  return around;
}

std::optional<std::vector<IntVector2>> HangingRack::CoveredBy(IntVector2 center) const {
  using enum HexFieldHighlightTypes;
  const auto shape = BubbleTypeExtension::GetFootprint(At(center));
  std::vector<IntVector2> fields;
  auto add = [&](IntVector2 field) {
    if (field != center && std::find(fields.begin(), fields.end(), field) == fields.end())
      fields.push_back(field);
  };
  std::size_t whole = 0;
  if (shape == R2 || shape == R3) {
    whole = shape == R2 ? 6 : 18;
    fields = Around(center);
    if (shape == R3)
      for (IntVector2 inner : std::vector(fields))
        for (IntVector2 outer : Around(inner)) add(outer);
  } else if (shape == TrianglePointyTop || shape == TriangleFlatTop) {
    whole = 2;
    const int row = center.y + (shape == TriangleFlatTop ? -1 : 1);
    for (IntVector2 field : Around(center))
      if (field.y == row) add(field);
  }
  return fields.size() == whole ? std::optional(std::move(fields)) : std::nullopt;
}

int HangingRack::CountLoose() const {
  std::vector<bool> held(content.size());
  std::vector<IntVector2> open;
  auto reach = [&](IntVector2 field) {
    if (!Occupied(field) || held[IndexOf(field)]) return;
    held[IndexOf(field)] = true;
    open.push_back(field);
  };
  auto reachFrom = [&](auto&& holds) {
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
        if (const IntVector2 field{column, row}; !held[IndexOf(field)] && holds(field)) reach(field);
    while (!open.empty()) {
      const IntVector2 field = open.back();
      open.pop_back();
      for (IntVector2 next : Around(field)) reach(next);
    }
  };
  reachFrom([this](IntVector2 field) { return field.y == 0 || BubbleTypeExtension::IsAnchor(At(field)); });
  reachFrom([this](IntVector2 field) { return IsAnchorByItsTemplate(At(field)); });
  int loose = 0;
  for (std::size_t i = 0; i < IndexOf({0, rows}); ++i)
    loose += content[i].BubbleType() != BubbleType::None && !held[i];
  return loose;
}

std::string HangingRack::NameOf(IntVector2 field) const {
  return std::string(Engine::NamesOf<BubbleType>::Name(At(field))) + " at column " + std::to_string(field.x) +
         ", row " + std::to_string(field.y);
}

std::vector<std::string> HangingRack::MisplacedBubbles() const {
  std::vector<std::string> mistakes;
  std::vector<bool> taken(content.size());
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const IntVector2 at{column, row};
      const BubbleType type = At(at);
      const auto fields = CoveredBy(at);
      if (!fields) {
        mistakes.push_back(NameOf(at) + " reaches beyond the rack");
        continue;
      }
      for (IntVector2 field : *fields) {
        if (At(field) != BubbleType::None || taken[IndexOf(field)])
          mistakes.push_back(NameOf(at) + " overlaps another bubble at column " + std::to_string(field.x) +
                             ", row " + std::to_string(field.y));
        taken[IndexOf(field)] = true;
      }
      if (type != BubbleType::Wheel) continue;
      for (IntVector2 field : Around(at))
        if (covered[IndexOf(field)] || BubbleTypeExtension::IsFixedInPlace(At(field))) {
          mistakes.push_back(NameOf(at) + " can't turn: a bubble around it is large or fixed");
          break;
        }
    }
  for (const Wall& wall : walls) {
    bool fits = wall.row >= 0;
    for (int column = 0; fits && column < HexMath::ColumnsOf(wall.row); ++column)
      fits = At({column, wall.row}) == BubbleType::None && !taken[IndexOf({column, wall.row})];
    if (!fits)
      mistakes.push_back(NameOf(wall.boss) + " needs row " + std::to_string(wall.row) +
                         " empty for its wall");
  }
  return mistakes;
}

}  // namespace QIV::Gameplay
