/*
 * Plays small levels in which a whole row of barrier bubbles forms a wall, and checks what this
 * wall does to shots, to the visible part of the rack and to attempts to destroy it. BuildWall
 * fills the row from the rack's bubble pool, and BarrierAt then reaches the component of a single
 * piece. Before a test reads the view or shoots, it lets the level play on after a change to the
 * wall.
 */
#include "game/gameplay/bubbles/components/barrier.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Fills a row with barrier bubbles, as a boss does.
void BuildWall(const PlayedLevel& level, int row) {
  Rack& rack = level.Service().Rack();
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
    RackHexField& field = level.Field(column, row);
    const auto piece = rack.BubblePool().GetBubble(BubbleType::BouncyBarrierBubble, {0, 0, 0}, &field);
    rack.AssignNewBubble(&field, piece.bubble, SpawningState::Spawned);
  }
}

// The field must already hold a piece of a wall, because the results of both lookups are
// dereferenced without a check. Call this only for a row that BuildWall has filled.
BubbleComponentBarrier& BarrierAt(const PlayedLevel& level, int column, int row) {
  return *level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentBarrier>();
}

TEST(Barrier, StopsShotsAndHidesTheRowsAboveIt) {
  PlayedLevel level("def W BouncyBarrierBubble", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . . .
    . . . . 1 . . . . . .
     . . . . . . . . . .
    . . . . . . . . . . .)");
  BuildWall(level, /*row=*/3);
  level.PlayUntilReady();
  EXPECT_EQ(level.Service().Rack().TopRowToShow(), 3);

  // Two bubbles of colour 1 lie in column 4, in rows 1 and 2. The shot settles in row 4, below the
  // wall in row 3, so the three never touch and none of them pops.
  level.ShootColourTo(1, {4, 4});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 3 3 2 4 2 2 1
    . . . . 1 . . . . .
    . . . . 1 . . . . . .
    W W W W W W W W W W
    . . . . 1 . . . . . .)"));
}

TEST(Barrier, OnlyItsOuterPiecesExtendToTheSideWalls) {
  using enum BubbleComponentBarrier::Placements;
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . .
    1 . . . . . . . . . .)");
  BuildWall(level, /*row=*/3);
  EXPECT_EQ(BarrierAt(level, 0, 3).CurrentPlacement(), LeftHandBorder);
  // Row 3 has ten columns, so 0 and 9 are its ends and 1 to 8 lie between them.
  for (int column = 1; column < 9; ++column)
    EXPECT_EQ(BarrierAt(level, column, 3).CurrentPlacement(), InTheField);
  EXPECT_EQ(BarrierAt(level, 9, 3).CurrentPlacement(), RightHandBorder);
}

TEST(Barrier, RefusesToBeDestroyed) {
  // Declared before the level, so that it outlives the listener that holds a reference to it.
  int refusals = 0;
  PlayedLevel level("def W BouncyBarrierBubble", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . . .
    . . . . 1 . . . . . .)");
  BuildWall(level, /*row=*/3);
  level.PlayUntilReady();
  BarrierAt(level, 4, 3)
      .Get<BubbleComponentIndestructibility>()
      ->OnPreventingDestruction.RegisterListener([&] { ++refusals; });
  EXPECT_FALSE(level.Field(4, 3).DestroyBubble(/*triggerMatchedParticles=*/false));
  EXPECT_EQ(refusals, 1);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 3 3 2 4 2 2 1
    . . . . 1 . . . . .
    . . . . 1 . . . . . .
    W W W W W W W W W W)"));
}

// A wall hides the rows above it, until its boss is defeated. Then RemoveBarrier is called for each piece.
// The pieces return to their pool, and the next wall uses them again.
TEST(Barrier, CanBeRemovedAndBuiltAgain) {
  PlayedLevel level("", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . . .
    . . . . 1 . . . . . .)");
  BuildWall(level, /*row=*/3);
  level.PlayUntilReady();
  EXPECT_EQ(level.Service().Rack().TopRowToShow(), 3);
  // Read before the removal, to compare it with the layer of the piece that stands here in the
  // second wall.
  const int layer = BarrierAt(level, 4, 3).Object().Layer();

  for (int column = 0; column < 10; ++column) BarrierAt(level, column, 3).RemoveBarrier();
  EXPECT_EQ(level.CountEffects(SpecialPFX::WoodSplinters), 10);
  level.EndTurnWithoutShot();
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 3 3 2 4 2 2 1
    . . . . 1 . . . . .
    . . . . 1 . . . . . .)"));
  EXPECT_LT(level.Service().Rack().TopRowToShow(), 0)
      << "without the wall, the view must begin above row 0, and show the whole rack";

  BuildWall(level, /*row=*/3);
  EXPECT_EQ(BarrierAt(level, 4, 3).Object().Layer(), layer)
      << "only in its old layer, the piece stops shots and aim lines";
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
