// Where things are on the rack, and which colours it shows.
#include "engine/base/random.h"
#include "engine/render/camera.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
using HexOrientation::Direction;

// ---- fields

RackHexField* Rack::Item(int column, int row) const {
  if (row < 0 || column < 0 || column >= HexMath::ColumnsOf(row)) return nullptr;
  const auto index = static_cast<std::size_t>(HexMath::FlatIndex(column, row));
  return index < hexFields.size() ? hexFields[index] : nullptr;
}

RackHexField* Rack::FindTargetHexfieldAfterBubbleCollision(Vec3 position, RackHexField& hit,
                                                           Vec2 flight) const {
  const Vec2 p(position), h(hit.GetTransform().Position());
  const float speed = glm::length(flight);
  const Vec2 ahead = p + (speed > 0 ? flight / speed : Vec2(0)) * (0.5f * hit.SideLength());
  RackHexField* target = hit.GetFreeNeighbour(p - h, HexOrientation::ToDirection(ahead - h));
  if ((target && !target->CurrentBubbleIsNotReplaceable()) || hit.Column() != 0) return target;
  // At the left wall there is no field further out.
  const bool above = p.y > h.y;
  const Direction inwards = above ? Direction::UpRight : Direction::DownRight;
  if (hit.Row() % 2 == 0) return hit.Neighbour(inwards);
  RackHexField* atWall = hit.Neighbour(above ? Direction::UpLeft : Direction::DownLeft);
  return atWall && atWall->CurrentBubbleIsNotReplaceable() ? atWall->Neighbour(inwards) : target;
}

bool Rack::CheckIfValidIndexForEmptyTopRowHexField(int column, RackHexField*& field) const {
  field = Item(column, 0);
  return field && !field->CurrentBubbleIsNotReplaceable();
}

RackHexField* Rack::FindHexFieldAfterTopCollision(Vec3 position) const {
  constexpr int columns = HexMath::evenColumns;
  const float width = FieldWidth(), left = -columns * width / 2 + width / 4;
  const float t = std::clamp(position.x - left, 0.f, columns * width) / width;
  const int nearest = std::clamp(static_cast<int>(t + 0.5f), 0, columns - 1);
  RackHexField* field = nullptr;
  if (CheckIfValidIndexForEmptyTopRowHexField(nearest, field)) return field;
  const int side = t - std::floor(t) > 0.5f ? -1 : 1;  // on which the bubble lies
  for (int i = 0; i < columns; ++i)
    for (int column : {nearest + side * i, nearest - side * i})
      if (CheckIfValidIndexForEmptyTopRowHexField(column, field)) return field;
  return Item(nearest, 0);
}

// In crowded corners the rules above find no room. Whatever touches a bubble or the top will do.
RackHexField* Rack::NearestFreeField(Vec3 position) const {
  RackHexField* nearest = nullptr;
  float least = 0;
  for (RackHexField* field : hexFields) {
    if (field->CurrentBubbleIsNotReplaceable() || (field->Row() > 0 && !field->HasNeighbourWithBubble()))
      continue;
    const float distance = glm::distance(field->GetTransform().Position(), position);
    if (nearest && distance >= least) continue;
    nearest = field;
    least = distance;
  }
  return nearest;
}

bool Rack::DestroyBubbleAtPositionIfPossible(int column, int row) {
  RackHexField* field = Item(column, row);
  if (!field || !field->CurrentBubble()) return false;
  field->DestroyBubble(false);
  return true;
}

// ---- rows

void Rack::FindLowestNotEmptyRow() {
  lowestNotEmptyRow = -1;
  for (std::size_t i = hexFields.size(); i-- > 0;)
    if (hexFields[i]->CurrentBubble()) {
      lowestNotEmptyRow = hexFields[i]->Row();
      break;
    }
  // There is always a row below for the next shot.
  if (currentState != State::Initializing && lowestNotEmptyRow == randomizer.CurrentRow())
    randomizer.AddEmptyRow();
}

int Rack::TopRowToShow() const {
  int top = lowestNotEmptyRow - maxRowsToShow + 1;
  for (const IBubble* barrier : barrierBubbles)
    if (const RackHexField* field = barrier->ParentHexField()) top = std::max(top, field->Row());
  return top;
}

bool Rack::IsVisibleOnScreen(const RackHexField& field) const {
  const int top = TopRowToShow();
  return field.Row() > top && field.Row() <= top + maxRowsToShow;
}

void Rack::RegisterBarrierBubble(IBubble* bubble) { barrierBubbles.push_back(bubble); }
void Rack::DeregisterBarrierBubble(IBubble* bubble) { std::erase(barrierBubbles, bubble); }

void Rack::CountTopRow() {
  topRowClearCount = 0;
  for (int column = 0; column < HexMath::evenColumns; ++column)
    topRowClearCount += !Item(column, 0)->CurrentBubble();
  objectiveTracker->TopRowClearedValueChanged(topRowClearCount);
}

IBubble* Rack::GetLowestBossBubble() const {
  for (int row = lowestNotEmptyRow; row >= std::max(0, TopRowToShow()); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const RackHexField* field = Item(column, row);
      const BubbleType type = field ? field->CurrentBubbleType() : BubbleType::None;
      if (type == BubbleType::BossSpawnerBubbleR1 || type == BubbleType::BossSpawnerBubbleR2 ||
          type == BubbleType::BossSpawnerBubbleR3)
        return field->CurrentBubble();
    }
  return nullptr;
}

// ---- on the screen

Vec2 Rack::TopLeftHexfieldPixelCenterPoint() const {
  return Vec2(GameplayCamera()->WorldToScreen(Item(0, 0)->GetTransform().Position()));
}
Vec2 Rack::BottomRightHexfieldPixelCenterPoint() const {
  const RackHexField& last = *hexFields.back();
  Vec2 point(GameplayCamera()->WorldToScreen(last.GetTransform().Position()));
  // An odd row does not reach the right edge.
  if (last.Row() % 2) point.x = GameplayCamera()->WorldToScreen(Item(10, 0)->GetTransform().Position()).x;
  return point;
}
Vec2 Rack::RackPixelDimensionInPixel() const {
  return TopLeftHexfieldPixelCenterPoint() - BottomRightHexfieldPixelCenterPoint();
}

// ---- colours

namespace {
void AddOnce(std::vector<BubbleColor>& to, BubbleColor color) {
  if (BubbleColorExtension::IsColor(color) && std::find(to.begin(), to.end(), color) == to.end())
    to.push_back(color);
}
}  // namespace

const std::vector<BubbleColor>& Rack::GetAvailableBubbleColors() const {
  availableColors.clear();
  if (gameplayService->ObjectiveTracker().GameMode() == GameMode::BeatTheBoss) {
    for (BubbleColor color : converter->AvailableBubbleColorsInThisLevel()) AddOnce(availableColors, color);
    return availableColors;
  }
  for (const RackHexField* field : hexFields)
    if (field->CurrentBubble() && !field->CurrentBubble()->IsProxy() &&
        BubbleTypeExtension::IsColored(field->CurrentBubbleType()))
      AddOnce(availableColors, converter->Convert(field->CurrentBubbleType()));
  return availableColors;
}

void Rack::FindVisibleColors() {
  visibleColors.clear();
  for (int row = lowestNotEmptyRow; row >= std::max(0, TopRowToShow()); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (const RackHexField* field = Item(column, row))
        AddOnce(visibleColors, converter->Convert(field->CurrentBubbleType()));
}

bool Rack::BubbleColorStillAvailable(BubbleType type) const {
  if (!converter->CheckIfBubbleTypeIsAColor(type, true)) return true;
  const auto& colors = GetAvailableBubbleColors();
  return std::find(colors.begin(), colors.end(), converter->Convert(type)) != colors.end();
}

/// One draw among those that are not excluded; None without any.
BubbleColor Rack::Draw(const std::vector<BubbleColor>& from, BubbleColor exclude) const {
  const int count =
      static_cast<int>(from.size() - static_cast<std::size_t>(std::count(from.begin(), from.end(), exclude)));
  if (count == 0) return BubbleColor::None;
  int pick = Engine::Random::Rules().Int(0, count);
  for (BubbleColor color : from)
    if (color != exclude && pick-- == 0) return color;
  return BubbleColor::None;
}

BubbleColor Rack::GetRandomVisibleBubbleColor(BubbleColor exclude) {
  const BubbleColor color = Draw(visibleColors, exclude);
  return color != BubbleColor::None ? color : GetRandomAvailableBubbleColor(exclude);
}

BubbleColor Rack::GetRandomAvailableBubbleColor(BubbleColor exclude) {
  BubbleColor color = Draw(GetAvailableBubbleColors(), exclude);
  if (color == BubbleColor::None) color = Draw(converter->AvailableBubbleColorsInThisLevel(), exclude);
  return color != BubbleColor::None ? color : exclude;  // a level of one colour
}

BubbleType Rack::GetRandomVisibleBubbleType(BubbleColor exclude) {
  return converter->Convert(GetRandomVisibleBubbleColor(exclude));
}
BubbleType Rack::GetRandomAvailableBubbleType(BubbleColor exclude) {
  return converter->Convert(GetRandomAvailableBubbleColor(exclude));
}

}  // namespace QIV::Gameplay
