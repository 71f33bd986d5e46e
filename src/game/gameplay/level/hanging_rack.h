// A level's rack before the first shot, as far as its data tells.
#pragma once
#include "game/gameplay/contracts/rack_data.h"
#include "game/util/math_extensions.h"

namespace QIV::Gameplay {

/// Where content has the bubble of this kind.
std::string TemplateOf(BubbleType type);

/// Knows which fields big bubbles cover, where bosses will build their walls, and what holds what.
class HangingRack {
 public:
  explicit HangingRack(const RackData& data);

  int Rows() const { return rows; }
  BubbleType At(IntVector2 field) const;
  /// "Wheel at column 4, row 2"
  std::string NameOf(IntVector2 field) const;
  /// A bubble lies there, or part of one, or of a wall.
  bool Occupied(IntVector2 field) const;
  /// Bubbles that hang neither on the top row nor on an anchor, be it over other bubbles.
  int CountLoose() const;
  /// Where big bubbles and walls lack room, and wheels stand beside what they can't turn.
  std::vector<std::string> MisplacedBubbles() const;

 private:
  bool OnRack(IntVector2 field) const;
  std::vector<IntVector2> Around(IntVector2 field) const;  // without those beyond the rack's edge
  /// What it takes beside its own field; none when it doesn't fit.
  std::optional<std::vector<IntVector2>> CoveredBy(IntVector2 center) const;

  struct Wall {
    IntVector2 boss;
    int row;
  };

  const std::vector<BubbleData>& content;
  int rows = 0;
  std::vector<bool> covered;
  std::vector<Wall> walls;
};

}  // namespace QIV::Gameplay
