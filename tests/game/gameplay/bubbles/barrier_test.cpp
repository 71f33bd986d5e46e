#include "game/gameplay/bubbles/components/barrier.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Fills a row with barrier bubbles, as a boss does.
void BuildWall(PlayedLevel& level, BubbleData& piece, int row) {
  Rack& rack = level.Service().Rack();
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
    RackHexField& field = level.Field(column, row);
    rack.AssignNewBubble(&field, rack.BubblePool().GetBubble(&piece, {0, 0, 0}, &field).bubble,
                         SpawningState::Spawned);
  }
}

TEST(Barrier, StopsShotsAndCantBeDestroyedUntilItIsRemoved) {
  PlayedLevel level("def W BouncyBarrierBubble", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . . .
    . . . . 1 . . . . . .
     . . . . . . . . . .
    . . . . . . . . . . .)");
  BubbleData barrierBubble(BubbleType::BouncyBarrierBubble);
  BuildWall(level, barrierBubble, /*row=*/3);
  level.PlayUntilReady();
  auto barrier = [&level](int column) {
    return level.Field(column, 3).CurrentBubble()->GetBubbleComponent<BubbleComponentBarrier>();
  };
  EXPECT_EQ(barrier(0)->CurrentPlacement(), BubbleComponentBarrier::Placements::LeftHandBorder);
  EXPECT_EQ(barrier(4)->CurrentPlacement(), BubbleComponentBarrier::Placements::InTheField);
  EXPECT_EQ(barrier(9)->CurrentPlacement(), BubbleComponentBarrier::Placements::RightHandBorder);
  EXPECT_EQ(level.Service().Rack().TopRowToShow(), 3) << "rows above the barrier must stay out of view";

  // Attempts to destroy it are refused, and shots settle below it.
  struct Refusals : Engine::Tracked {
    int count = 0;
    void Refused() { ++count; }
  } refusals;
  auto* protection = barrier(4)->Get<BubbleComponentIndestructibility>();
  protection->OnPreventingDestruction.RegisterListener(Engine::Listen<&Refusals::Refused>(&refusals));
  EXPECT_FALSE(level.Field(4, 3).DestroyBubble(/*triggerMatchedParticles=*/false));
  EXPECT_EQ(refusals.count, 1);
  const std::string standing = R"(
    2 2 4 4 3 3 2 4 2 2 1
    . . . . 1 . . . . .
    . . . . 1 . . . . . .
    W W W W W W W W W W)";
  EXPECT_EQ(level.DrawRack(), Rows(standing));
  level.ShootColourTo(1, {4, 4});
  EXPECT_EQ(level.DrawRack(), Rows(standing + "\n. . . . 1 . . . . . ."));

  // Removing each of its bubbles removes the wall.
  const int layer = level.Field(4, 3).CurrentBubble()->BubbleObject().Layer();
  for (int column = 0; column < 10; ++column) barrier(column)->RemoveBarrier();
  EXPECT_EQ(level.CountEffects(SpecialPFX::WoodSplinters), 10);
  level.Service().Rack().EndTurnAfterSacrifice();
  level.PlayUntilReady();
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 3 3 2 4 2 2 1
    . . . . 1 . . . . .
    . . . . 1 . . . . . .)"));
  EXPECT_LT(level.Service().Rack().TopRowToShow(), 0) << "the view must have room for the whole rack again";

  BuildWall(level, barrierBubble, /*row=*/3);
  EXPECT_EQ(level.Field(4, 3).CurrentBubble()->BubbleObject().Layer(), layer)
      << "a reused barrier must still stop shots and aim lines";
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
