// What a full charge bar gives, in a level as it is played.
#include "game/gameplay/powers/special_power.h"

#include "../played_level.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {
namespace {

TEST(SpecialPower, LoadsASpecialBubbleForEachFullBarAndReleasesTheLauncherWhenTheLevelIsLost) {
  PlayedLevel level(
      "", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1)",
      {{"gameplay/ChargerSettings.tree", "+ChargerSettings chargePerSecond=60 fullChargeAmount=3"},
       {"gameplay/SpecialPowers.tree", R"(+AllSpecialPowers
  allSpecialPowers
    +SpecialPowerBubble
      specialBallBubbleData bt=SpecialPowerFireBall
    +ExplosiveLineDrawing
    +RainbowBlast
)"}});
  const Launcher& launcher = level.Service().LauncherOfLevel();
  auto& charger = dynamic_cast<Charger&>(*level.Service().UI()->Charger());
  level.ShootColourTo(3, {5, 4});  // pops enough bubbles to fill the charge bar
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(launcher.ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall) << level.DrawRack();
    EXPECT_EQ(launcher.FilledSlots(), 3);  // two plain bubbles, and the special one in a slot of its own
    EXPECT_EQ(charger.State(), Charger::States::FullAndSpecialBubbleTriggered);
    level.ShootAtAngle(round ? 25 : -25);  // destroys enough bubbles to fill the bar again
  }
  level.Service().InstantLose();
  EXPECT_EQ(launcher.CurrentState(), Launcher::LauncherState::Disabled)
      << "a lost level must disable the launcher after a special bubble, too";

  // After the last shot, the special bubble is the only one that is left.
  level.Start("shots 1", "1 1 2 2 3 3 4 4 1 1 2\n1 1 2 2 3 3 4 4 1 1\n1 1 2 2 3 3 4 4 1 1 2");
  level.ShootColourTo(3, {4, 3});
  ASSERT_EQ(launcher.ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall);
  EXPECT_EQ(level.Service().Hopper().Object().Child("Count")->Get<Engine::Text>()->Value(), "1");

  // The other special powers load no bubble, but use up the charge.
  for (int power : {1, 2}) {
    SCOPED_TRACE(power);
    level.Service().SwitchSpecialPower(power);
    level.Start("", "1 1 2 2 3 3 4 4 1 1 2\n1 1 2 2 3 3 4 4 1 1\n1 1 2 2 3 3 4 4 1 1 2");
    level.ShootColourTo(3, {4, 3});
    level.world.Play(2);
    EXPECT_TRUE(launcher.AllowInput());
    EXPECT_EQ(launcher.FilledSlots(), 2);
    EXPECT_FALSE(charger.Charged());
  }
}

}  // namespace
}  // namespace QIV::Gameplay
