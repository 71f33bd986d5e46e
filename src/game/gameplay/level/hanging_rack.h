// A level's rack before the first shot, worked out from the level's data alone.
#pragma once
#include "game/gameplay/contracts/rack_data.h"
#include "game/util/math_extensions.h"

namespace QIV::Gameplay {

/// Returns the path of the bubble's template in the content.
std::string TemplatePathOf(BubbleType type);

/// Finds the fields that big bubbles cover, the walls ("barriers") that bosses will build, and bubbles that
/// hang on nothing.
class HangingRack {
 public:
  explicit HangingRack(const RackData& data);

  int Rows() const { return rows; }
  BubbleType BubbleAt(IntVector2 field) const;
  /// "Wheel at column 4, row 2"
  std::string NameOf(IntVector2 field) const;
  /// Whether a bubble, a part of a large bubble or a wall covers the field.
  bool IsOccupied(IntVector2 field) const;
  /// Counts the bubbles that aren't connected to the top row or an anchor.
  int CountLooseBubbles() const;
  /// Describes big bubbles and walls that lack room, and wheels next to bubbles that they can't turn.
  std::vector<std::string> MisplacedBubbles() const;

 private:
  std::vector<IntVector2> AllFields() const;  // row after row
  bool IsOnRack(IntVector2 field) const;
  std::vector<IntVector2> Neighbours(IntVector2 field) const;
  std::optional<std::vector<IntVector2>> OtherFieldsCoveredBy(IntVector2 center) const;
  void MarkConnectedAsHeld(IntVector2 start, std::vector<bool>& isHeld) const;
  bool CanTurn(IntVector2 wheel) const;

  struct Wall {
    IntVector2 boss;
    int row;
  };

  const std::vector<BubbleData>& content;
  int rows = 0;
  std::vector<bool> isCovered;  // fields with a part of a larger bubble, or with a wall
  std::vector<Wall> walls;
};

}  // namespace QIV::Gameplay
