// Hopper and bubble holder: which bubbles the player gets, in which order and colour.
#include "../played_level.h"
#include "engine/physics/body.h"
#include "game/core/ids/item_type.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {
namespace {

constexpr const char* allColors = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

/// Returns the loaded bubbles from the front: a digit is the colour of a plain bubble, "." an empty slot.
/// Other bubbles show the name of their kind.
std::string Loaded(PlayedLevel& level) {
  std::string text;
  for (const auto& slot : level.Service().LauncherOfLevel().BubbleHolder().Slots()) {
    if (!text.empty()) text += ' ';
    if (!slot.Bubble())
      text += '.';
    else if (const BubbleType type = slot.Bubble()->Type(); BubbleTypeExtension::IsBasicColoredType(type))
      text += std::to_string(static_cast<int>(type));
    else
      text += Engine::NamesOf<BubbleType>::Name(type);
  }
  return text;
}

TEST(HopperBubbleProbabilities, MakeADrawnColourRarerAndDropOneThatHasLeftTheRack) {
  using enum BubbleColor;
  Engine::TestWorld world({{"Chances.tree", "+HopperBubbleProbabilities probabilityReduction=15"}});
  const auto chances = Engine::Load<HopperBubbleProbabilities>("Chances");
  const std::vector all{Red, Blue, Green, Yellow};
  const BubbleColorTypeConverter converter(all);
  chances->Initialize(converter);
  const BubbleColor drawn =
      converter.Convert(chances->AssignRandomBubbleColorToBubbleType(BubbleType::RandomColor, all, Red));
  for (BubbleColor color : all) EXPECT_EQ(chances->Weight(color), color == drawn ? 10 : 30);

  for (int i = 0; i < 50; ++i) {
    EXPECT_NE(chances->AssignRandomBubbleColorToBubbleType(BubbleType::Color1, {Blue, Green, Yellow}, Red),
              BubbleType::Color1);
    EXPECT_LE(chances->Weight(Red), 5)
        << "a colour that is not on the rack may only gain its share of one draw";
  }
}

TEST(Hopper, BeginsWithColoursThatTheFirstShotsCanUse) {
  PlayedLevel level("", "1 1 1 2 2 2 4 4 4 1 1\n3 3 3 3 3 3 3 3 3 3\n3 3 3 3 3 3 3 3 3 3 3");
  for (int seed = 1; seed <= 10; ++seed) {
    level.Service().Level()->SetSeeds(1, std::vector{seed});
    level.Service().RestartLevel();
    EXPECT_EQ(level.Service().Hopper().GetBubbleDataAtIndex(0).BubbleType(), BubbleType::Color3) << seed;
  }
  EXPECT_THROW(level.Service().Hopper().GetBubbleDataAtIndex(-1), std::out_of_range);
}

TEST(Hopper, TakesExtraBubblesAtOnceWhenNothingShowsTheirFlight) {
  PlayedLevel level("shots 5", allColors);
  Hopper& hopper = level.Service().Hopper();
  Engine::Destroy(hopper.Object().Find("Extra/Pool"));
  for (int total : {6, 9}) {
    hopper.BoostAditionalBubbles(total - hopper.RemainingBubbles());
    level.world.Play(1);
    EXPECT_EQ(hopper.RemainingBubbles(), total);
  }
}

TEST(LauncherBubbleHolder, SeldomHandsOutAColourThatHasLeftTheRack) {
  PlayedLevel level("", "3 3 3 3 3 3 3 3 3 3 3\n3 . . . . . . . . 3\n3 . . . . . . . . . 3");
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  int dead = 0;
  for (int turn = 1; turn <= 90; ++turn) {
    holder.Dequeue()->Despawn();
    holder.RefillSlots(0);
    dead += holder.FirstSlot().Bubble()->Type() != BubbleType::Color3;
  }
  EXPECT_LE(dead, 1);
}

/// All its bubbles are red, however often it is asked for another colour.
struct RedHopper : IHopperForLauncher {
  bool IsEmpty() const override { return false; }
  BubbleData* GetNextBubbleData() override { return &red; }
  void ReaddBubbleData(BubbleData*) override {}
  BubbleData& MakeBubbleData(BubbleType) override { return red; }
  void UpdateHopperCount() override {}
  BubbleType AssignRandomBubbleColorToBubbleType(BubbleType type) override { return ++draws, type; }
  void ReduceBubbleColorProbabilityToNothingDueToSacrifice(BubbleType) override {}
  void CountDownHopperCountForLevelEnd() override {}
  BubbleData red{BubbleType::Color1};
  int draws = 0;
};

TEST(LauncherBubbleHolder, ChecksTheColoursAfterEachStepOfAReload) {
  RedHopper hopper;
  PlayedLevel level("", "3 3 3 3 3 3 3 3 3 3 3\n3 . . . . . . . . 3\n3 . . . . . . . . . 3");
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  holder.Inject(hopper, level.Service(), level.Service().Rack());
  for (int reload = 0; reload < 2; ++reload) {
    hopper.draws = 0;
    holder.Dequeue()->Despawn();
    holder.RefillSlots(0);
  }
  EXPECT_EQ(hopper.draws, 3 + 2) << "a reload must check the bubble that moves forward and the new one";
}

TEST(LauncherBubbleHolder, RecoloursAWaitingBubbleWhenItsColourGoes) {
  PlayedLevel level("shots 9 next 4 4 1",
                    "1 1 2 2 4 4 3 3 1 1 2\n1 . . . . . . . . 2\n1 . . . . . . . . . 2");
  ASSERT_EQ(Loaded(level), "4 4");
  level.ShootColourTo(4, {4, 1});
  EXPECT_NE(level.Service().LauncherOfLevel().ActiveBubble()->Type(), BubbleType::Color4);
}

TEST(LauncherBubbleHolder, GivesABubbleBackForAPowerUpAndGetsItAgain) {
  PlayedLevel level("shots 9 next 1 2 3 4", allColors);
  const Hopper& hopper = level.Service().Hopper();
  level.LoadSpecial(BubbleType::PowerupFireBall, {.showOnlyFirstSlot = true});
  EXPECT_EQ(Loaded(level), "PowerupFireBall 1");
  EXPECT_EQ(hopper.RemainingBubbles(), 9);
  level.Service().LauncherOfLevel().SwapButtonPressed();
  EXPECT_EQ(Loaded(level), "PowerupFireBall 1") << "a power-up must stay in the front slot";
  level.Service().LauncherOfLevel().SpecialBubbleAbort();
  level.PlayUntilReady();
  EXPECT_EQ(Loaded(level), "1 2");
  EXPECT_EQ(hopper.RemainingBubbles(), 9);

  level.Start("def k PowerupFireBall FireBall r=2 i=1\nshots 9 next 1 k 2 3", allColors);
  level.ShootAtAngle(20);
  EXPECT_EQ(Loaded(level), "PowerupFireBall .") << "a power-up planned by the level must be loaded, too";
  level.ShootAtAngle(20);
  EXPECT_EQ(Loaded(level), "2 3");
}

TEST(LauncherBubbleHolder, HasAThirdSlotByABoostAndAnotherLayoutForAFourth) {
  PlayedLevel level("shots 9 next 1 2 3 4", allColors);
  GameplayService& service = level.Service();
  const auto second = [&] {
    return service.LauncherOfLevel().BubbleHolder().Slots()[1].Anchor()->GetTransform().Position().x;
  };
  service.RestartLevel();
  service.Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AdditionalLauncherSlot, 1);
  level.PlayUntilReady();
  EXPECT_EQ(Loaded(level), "1 2 3");
  service.LauncherOfLevel().SwapButtonPressed();
  level.PlayUntilReady();
  EXPECT_EQ(Loaded(level), "2 3 1");

  const float ofThree = second();
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.world.Play(0.5);
  EXPECT_EQ(Loaded(level), "SpecialPowerFireBall 2 3 1");
  EXPECT_GT(second(), ofThree) << "the second bubble must make room for the fourth";
  level.ShootAtAngle(20);
  level.world.Play(0.5);
  EXPECT_EQ(service.LauncherOfLevel().BubbleHolder().Slots().size(), 3u);
  EXPECT_FLOAT_EQ(second(), ofThree);

  level.Start("shots 1", allColors);
  service.LauncherOfLevel().BubbleHolder().Dequeue()->Despawn();
  service.LauncherOfLevel().BubbleHolder().AddBubbleSlot({.showVisuals = true});
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.world.Play(0.5);
  EXPECT_EQ(Loaded(level), "SpecialPowerFireBall . . .") << "only the special bubble must be loaded";
  EXPECT_GT(second(), ofThree) << "an empty second slot must make room, too";
  service.BoostAditionalBubbles(2);
  level.world.Play(2);
  EXPECT_TRUE(service.LauncherOfLevel().AllowInput())
      << "the launcher must allow input after more bubbles have come";
  EXPECT_EQ(service.LauncherOfLevel().FilledSlots(), 3);

  level.Start("shots 3 next 1 2 3", allColors);
  service.LauncherOfLevel().BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
  service.LauncherOfLevel().BubbleHolder().Dequeue()->Despawn();
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.ShootAtAngle(20);
  level.world.Play(0.5);
  EXPECT_EQ(Loaded(level), "2 3 .");
  EXPECT_FLOAT_EQ(second(), ofThree) << "the last bubbles must close up again";
  const ILaunchableBubble& last = *service.LauncherOfLevel().BubbleHolder().Slots()[1].Bubble();
  EXPECT_FLOAT_EQ(last.BubbleObject().GetTransform().Position().x, ofThree);

  level.Start("shots 9 next 1 2", allColors);
  EXPECT_EQ(Loaded(level), "1 2");
}

TEST(Hopper, AddsBoostedAndBoughtBubblesAndTellsWhenTheLastHasArrived) {
  PlayedLevel level("shots 9", allColors);
  GameplayService& service = level.Service();
  Hopper& hopper = service.Hopper();
  struct Heard : Engine::Tracked {
    const Hopper* hopper = nullptr;
    std::vector<int> counts;
    void Done() { counts.push_back(hopper->RemainingBubbles()); }
  } heard;
  heard.hopper = &hopper;
  const BoughtBubbles five{.amount = 5, .onArrived = Engine::Listen<&Heard::Done>(&heard)};

  level.host.grantedInGamePlus = 3;
  service.RestartLevel();
  service.Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AdditionalHopperBubbles, 1);
  level.PlayUntilReady();  // the banner has closed
  level.world.Play(0.3);
  EXPECT_EQ(hopper.PendingAdditionalHopperBubbles(), 3);
  EXPECT_TRUE(hopper.Object().Child("Booster")->ActiveSelf());
  service.OnSuccessfulDesperateBuy().CallListeners(five);  // while the others fly
  level.world.Play(2.2);
  EXPECT_FALSE(hopper.Object().Child("Booster")->ActiveSelf());
  service.OnSuccessfulDesperateBuy().CallListeners(five);  // while their number still shows
  level.world.Play(3);
  EXPECT_EQ(heard.counts, (std::vector{17, 22}));
  EXPECT_EQ(hopper.PendingAdditionalHopperBubbles(), 0);
}

/// Special bubbles come to full and to empty slots here, and power-ups are armed and taken back.
TEST(Hopper, ShowsHowManyBubblesAreLeftWhateverThePlayerDoes) {
  constexpr const char* full = R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1)";
  PlayedLevel level(
      "", full,
      {{"gameplay/ChargerSettings.tree",
        "+ChargerSettings chargePerSecond=60 fullChargeAmount=6 chargeAmountForSacrificeInPercent=25"}});
  GameplayService& service = level.Service();
  Launcher& launcher = service.LauncherOfLevel();
  auto& charger = dynamic_cast<Charger&>(*service.UI()->Charger());
  const auto& count = *service.Hopper().Object().Child("Count")->Get<Engine::Text>();
  int left = 0;
  service.OnSpecialBubbleIsRequired().RegisterListener([&](Charger*) { ++left; });
  launcher.OnSacrifice().RegisterListener([&] { --left; });
  launcher.OnLaunchedWithInfo().RegisterListener(
      [&](const BubbleInformation& shot) { left -= !BubbleTypeExtension::IsPowerUp(shot.Type); });
  level.EachFrame = [&] { EXPECT_EQ(count.Value(), std::to_string(service.Hopper().RemainingBubbles())); };

  for (int game = 1; game <= 20; ++game) {
    Engine::Random dice;
    dice.Seed(game);
    left = 12;
    level.Start("shots 12", full);
    if (game % 2) launcher.BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
    for (std::string played; !level.Over() && !HasFailure();) {
      const int action = dice.Int(0, 8);
      if (action == 0) {
        launcher.SwapButtonPressed();
      } else if (action == 1 && launcher.ContainsSpecialBubble()) {
        service.OnPowerUpPutBack().CallListeners(ItemType::PowerUpFireball);
      } else if (action == 1) {
        service.OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball});
      } else if (action == 2) {
        charger.ChargeBarTapped();
      } else {
        level.ShootAtAngle(static_cast<float>(dice.Int(-40, 40)));
      }
      level.PlayUntilReady();
      if (level.Over()) break;
      played += '[' + Loaded(level) + "] ";
      EXPECT_EQ(count.Value(), std::to_string(left)) << played;
    }
  }
}

TEST(Launcher, ShootsThreeInAFan) {
  PlayedLevel level("def S BlockerBubble\nshots 9 next 1 2 3", allColors);
  level.LoadSpecial(BubbleType::BlockerBubble, {.shootThree = true});
  level.ShootAtAngle(0);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . S . . . . 2
    1 S . . . . . . . S 2)"));
  EXPECT_EQ(level.Service().CurrentTurn(), 1);
}

/// Shoots a bubble that flies from wall to wall and never arrives.
void ShootAstray(PlayedLevel& level) {
  Engine::Body& body = *level.Service().LauncherOfLevel().ActiveBubble()->BubbleObject().Get<Engine::Body>();
  bool turned = false;
  level.EachFrame = [&] {
    if (!std::exchange(turned, true)) body.SetVelocity({20, 0});
  };
  level.ShootAtAngle(0);
  level.EachFrame = nullptr;
}

TEST(Launcher, TakesBackAShotThatNeverArrives) {
  PlayedLevel level("shots 9 next 1 2 3", allColors);
  ShootAstray(level);
  EXPECT_EQ(level.DrawRack(), Rows(allColors));
  EXPECT_EQ(Loaded(level), "2 1");
  EXPECT_EQ(level.Service().Hopper().RemainingBubbles(), 9);
}

TEST(Launcher, EndsTheTurnWhenOneOfThreeNeverArrives) {
  PlayedLevel level("def S BlockerBubble\nshots 9 next 1 2 3", allColors);
  level.LoadSpecial(BubbleType::BlockerBubble, {.shootThree = true});
  ShootAstray(level);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . 2
    1 S . . . . . . . S 2)"));
  EXPECT_EQ(level.Service().CurrentTurn(), 1);
}

}  // namespace
}  // namespace QIV::Gameplay
