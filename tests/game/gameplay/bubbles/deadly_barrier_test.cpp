// Four components on one bubble: the wall stops shots, pops them, drains charge and breaks.
#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/charge_drainer.h"
#include "game/gameplay/bubbles/components/fragile_neighbour.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/powers/charger.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

void BuildWall(PlayedLevel& level, BubbleData& piece) {
  Rack& rack = level.Service().Rack();
  for (int column = 0; column < HexMath::ColumnsOf(3); ++column) {
    RackHexField& field = level.Field(column, 3);
    rack.AssignNewBubble(&field, rack.BubblePool().GetBubble(&piece, {0, 0, 0}, &field).bubble,
                         SpawningState::Spawned);
  }
  level.PlayUntilReady();
}

TEST(DeadlyBarrier, AnswersEachTouchAndBreaksAtLast) {
  PlayedLevel level("def W DeadlyBarrierBubble", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . 4 .
    . . . . 1 . . . 3 . .
     . . . . . . . . . .
    . . . . . . . . . . .)");
  BubbleData piece(BubbleType::DeadlyBarrierBubble);
  BuildWall(level, piece);
  auto health = [&level](int column) {
    return level.Field(column, 3)
        .CurrentBubble()
        ->GetBubbleComponent<BubbleComponentFragileNeighbour>()
        ->CurrentHealth();
  };
  const std::string above = "2 2 4 4 3 3 2 4 2 2 1\n. . . . 1 . . . 4 .\n. . . . 1 . . . 3 . .\n";
  for (int left = 2; left > 0; --left) {
    level.ShootColourTo(1, {4, 4});
    EXPECT_EQ(level.DrawRack(), Rows(above + "W W W W W W W W W W"));
    EXPECT_EQ(health(3), left);
    EXPECT_EQ(health(4), left);
    EXPECT_EQ(health(5), 3);
  }
  level.ShootColourTo(1, {4, 4});
  EXPECT_EQ(level.DrawRack(), Rows(above + ". . . . . W W W W W"))
      << "bubbles that nothing holds must have fallen";
}

TEST(DeadlyBarrier, DrainsAFifthOfTheBarForEachPieceButSparesAFullBar) {
  const struct {
    // Charge: for one bubble, after a shot that pops five, and after one that touches two pieces of wall.
    int worthOfABubble, before, after;
  } cases[] = {{14, 70, 30}, {20, 100, 100}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.before);
    const std::string worth = std::to_string(c.worthOfABubble);
    PlayedLevel level(
        "", R"(
      2 2 4 4 3 3 2 4 2 2 1
       . . . . 1 . . . 4 .
      . . . . 1 . . . 3 . .
       . . . . . . . . . .
      . . . . . . . . . . .)",
        {{"gameplay/ChargerSettings.tree",
          "+ChargerSettings chargePerSecond=400 chargeAmountForDestruction=0 chargeAmountForMatch=" + worth +
              " chargeAmountForDroppingByMatch=" + worth}});
    auto& charger = dynamic_cast<Charger&>(*level.Service().UI()->Charger());
    level.ShootColourTo(3, {5, 1});
    EXPECT_EQ(charger.ChargeAmount(), c.before);
    BubbleData piece(BubbleType::DeadlyBarrierBubble);
    BuildWall(level, piece);
    if (charger.Charged()) {  // swaps the special bubble for a plain one
      level.Service().LauncherOfLevel().SwapButtonPressed();
      level.PlayUntilReady();
    }
    level.ShootColourTo(1, {4, 4});
    EXPECT_EQ(charger.ChargeAmount(), c.after);
  }
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
