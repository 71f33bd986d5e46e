// What a full charge bar gives, in a level as it is played.
#include "game/gameplay/powers/special_power.h"

#include "../played_level.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {
namespace {

constexpr const char* stripes = R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1)";
constexpr PlayedLevel::Place belowTheThrees{5, 4};

/// Three popped bubbles fill the charge bar.
const std::map<std::string, std::string> threeBubblesFillTheBar = {
    {"gameplay/ChargerSettings.tree", "+ChargerSettings chargePerSecond=60 fullChargeAmount=3"},
    {"gameplay/SpecialPowers.tree", R"(+AllSpecialPowers
  allSpecialPowers
    +SpecialPowerBubble
      specialBallBubbleData bt=SpecialPowerFireBall
    +ExplosiveLineDrawing
    +RainbowBlast
)"}};

TEST(SpecialPower, LoadsASpecialBubbleForEachFullChargeBar) {
  PlayedLevel level("", stripes, threeBubblesFillTheBar);
  const Launcher& launcher = level.Service().LauncherOfLevel();
  const auto& charger = dynamic_cast<Charger&>(*level.Service().UI()->Charger());
  level.ShootColourTo(3, belowTheThrees);  // pops enough bubbles to fill the bar
  for (const float angleOfSpecialBubble : {-25.f, 25.f}) {
    ASSERT_EQ(launcher.ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall) << level.DrawRack();
    EXPECT_EQ(launcher.FilledSlots(), 3);  // two plain bubbles, and the special one in a slot of its own
    EXPECT_EQ(charger.State(), Charger::States::FullAndSpecialBubbleTriggered);
    level.ShootAtAngle(angleOfSpecialBubble);  // destroys enough bubbles to fill the bar again
  }
}

TEST(SpecialPower, ALostLevelDisablesTheLauncherEvenIfASpecialBubbleIsLoaded) {
  PlayedLevel level("", stripes, threeBubblesFillTheBar);
  const Launcher& launcher = level.Service().LauncherOfLevel();
  level.ShootColourTo(3, belowTheThrees);  // pops enough bubbles to fill the charge bar
  ASSERT_EQ(launcher.ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall);
  level.Service().InstantLose();
  EXPECT_EQ(launcher.CurrentState(), Launcher::LauncherState::Disabled);
}

TEST(SpecialPower, TheSpecialBubbleCountsAsARemainingShot) {
  PlayedLevel level("shots 1", stripes, threeBubblesFillTheBar);
  level.ShootColourTo(3, belowTheThrees);  // the only shot; it fills the bar
  ASSERT_EQ(level.Service().LauncherOfLevel().ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall);
  const auto& shownCount = *level.Service().Hopper().Object().Child("Count")->Get<Engine::Text>();
  EXPECT_EQ(shownCount.Value(), "1");
}

// A full charge bar starts the special power of the level. Most powers load a special bubble, but these two
// take effect at once.
TEST(SpecialPower, PowersWithoutABubbleUseUpTheChargeAndLeaveTheLauncherReady) {
  const struct {
    const char* name;
    int indexInContent;  // in gameplay/SpecialPowers.tree
  } powers[] = {{"ExplosiveLineDrawing", 1}, {"RainbowBlast", 2}};
  for (const auto& power : powers) {
    SCOPED_TRACE(power.name);
    PlayedLevel level("", stripes, threeBubblesFillTheBar);
    const Launcher& launcher = level.Service().LauncherOfLevel();
    level.Service().SwitchSpecialPower(power.indexInContent);
    level.Start("", stripes);
    level.ShootColourTo(3, belowTheThrees);  // pops enough bubbles to fill the bar, which starts the power
    level.world.Play(2);
    EXPECT_TRUE(launcher.AllowInput());
    EXPECT_EQ(launcher.FilledSlots(), 2) << "only the two plain bubbles must be loaded";
    EXPECT_FALSE(dynamic_cast<Charger&>(*level.Service().UI()->Charger()).Charged())
        << "the power must have used up the charge";
  }
}

}  // namespace
}  // namespace QIV::Gameplay
