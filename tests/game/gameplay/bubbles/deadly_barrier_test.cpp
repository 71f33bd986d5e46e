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

/// Fills row 3 with barrier bubbles.
void BuildWall(PlayedLevel& level, BubbleData& piece) {
  Rack& rack = level.Service().Rack();
  for (int column = 0; column < HexMath::ColumnsOf(3); ++column) {
    RackHexField& field = level.Field(column, 3);
    rack.AssignNewBubble(&field, rack.BubblePool().GetBubble(&piece, {0, 0, 0}, &field).bubble,
                         SpawningState::Spawned);
  }
  level.PlayUntilReady();
}

// Each bubble of the wall (W) has a health of 3 at first. Each shot touches the two in columns 3 and 4.
TEST(DeadlyBarrier, PopsShotsThatTouchItAndBreaksThereAtTheThird) {
  PlayedLevel level("def W DeadlyBarrierBubble", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . 4 .
    . . . . 1 . . . 3 . .
     . . . . . . . . . .
    . . . . . . . . . . .)");
  BubbleData barrierBubble(BubbleType::DeadlyBarrierBubble);
  BuildWall(level, barrierBubble);
  auto health = [&level](int column) {
    return level.Field(column, 3)
        .CurrentBubble()
        ->GetBubbleComponent<BubbleComponentFragileNeighbour>()
        ->CurrentHealth();
  };
  const std::string above = "2 2 4 4 3 3 2 4 2 2 1\n. . . . 1 . . . 4 .\n. . . . 1 . . . 3 . .\n";
  for (int healthLeft = 2; healthLeft > 0; --healthLeft) {
    level.ShootColourTo(1, {4, 4});
    EXPECT_EQ(level.DrawRack(), Rows(above + "W W W W W W W W W W"));
    EXPECT_EQ(health(3), healthLeft);
    EXPECT_EQ(health(4), healthLeft);
    EXPECT_EQ(health(5), 3) << "the shot hasn't touched this one";
  }
  level.ShootColourTo(1, {4, 4});
  EXPECT_EQ(level.DrawRack(), Rows(above + ". . . . . W W W W W"))
      << "bubbles that nothing holds must have fallen";
}

// The charge bar is full at 100. The first shot charges it, as it pops five bubbles. The second one touches
// two bubbles of the wall.
TEST(DeadlyBarrier, DrainsAFifthOfTheChargeBarForEachBubbleThatAShotTouchesButSparesAFullBar) {
  constexpr int poppedBubbles = 5, touchedBubbles = 2, drainPerTouchedBubble = 20;
  const struct {
    int chargePerPoppedBubble, afterMatch, afterTouchingWall;
  } cases[] = {{14, poppedBubbles * 14, poppedBubbles * 14 - touchedBubbles * drainPerTouchedBubble},
               {20, /*full*/ 100, 100}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.afterMatch);
    const std::string charge = std::to_string(c.chargePerPoppedBubble);
    PlayedLevel level(
        "", R"(
      2 2 4 4 3 3 2 4 2 2 1
       . . . . 1 . . . 4 .
      . . . . 1 . . . 3 . .
       . . . . . . . . . .
      . . . . . . . . . . .)",
        {{"gameplay/ChargerSettings.tree",
          "+ChargerSettings chargePerSecond=400 chargeAmountForDestruction=0 chargeAmountForMatch=" + charge +
              " chargeAmountForDroppingByMatch=" + charge}});
    auto& charger = dynamic_cast<Charger&>(*level.Service().UI()->Charger());
    level.ShootColourTo(3, {5, 1});
    EXPECT_EQ(charger.ChargeAmount(), c.afterMatch);
    BubbleData barrierBubble(BubbleType::DeadlyBarrierBubble);
    BuildWall(level, barrierBubble);
    if (charger.Charged()) {  // the launcher has got a special bubble, so swap it for a plain one
      level.Service().LauncherOfLevel().SwapButtonPressed();
      level.PlayUntilReady();
    }
    level.ShootColourTo(1, {4, 4});
    EXPECT_EQ(charger.ChargeAmount(), c.afterTouchingWall);
  }
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
