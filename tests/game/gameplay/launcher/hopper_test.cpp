// Hopper and bubble holder: which bubbles the player gets, in which order and colour.
#include "../played_level.h"
#include "engine/physics/body.h"
#include "game/core/ids/item_type.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {
namespace {

constexpr const char* rackOfAllColours = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

/// Returns the loaded bubbles from the front: a digit is the colour of a plain bubble, "." an empty slot.
/// Other bubbles show the name of their kind.
std::string LoadedBubbles(PlayedLevel& level) {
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

/// Takes the first bubble away, as a shot does, and reloads.
void TakeFirstBubbleAndReload(LauncherComponents::LauncherBubbleHolder& holder) {
  holder.Dequeue()->Despawn();
  holder.RefillSlots();
}

float XOfSecondSlot(const PlayedLevel& level) {
  const auto& slots = level.Service().LauncherOfLevel().BubbleHolder().Slots();
  return slots[1].Anchor()->GetTransform().Position().x;
}

/// Random colours for a level with four colours. The greater a colour's weight, the more often it is drawn. A
/// drawn colour loses `reduction`, which the three others share.
struct ChancesOfFourColours {
  static constexpr int startWeight = 100 / 4, reduction = 15, gainOfOtherColours = reduction / 3;
  const std::vector<BubbleColor> allColours{BubbleColor::Red, BubbleColor::Blue, BubbleColor::Green,
                                            BubbleColor::Yellow};
  Engine::TestWorld world{{{"Chances.tree", "+HopperBubbleProbabilities probabilityReduction=15"}}};
  Engine::Asset<HopperBubbleProbabilities> chances = Engine::Load<HopperBubbleProbabilities>("Chances");
  const BubbleColorTypeConverter converter{allColours};

  ChancesOfFourColours() { chances->Initialize(converter); }
};

TEST(HopperBubbleProbabilities, MakeADrawnColourRarerAndTheOthersMoreFrequent) {
  const ChancesOfFourColours level;
  const BubbleColor drawnColour = level.converter.Convert(level.chances->AssignRandomBubbleColorToBubbleType(
      BubbleType::RandomColor, /*colorsOnRack=*/level.allColours, /*fallbackColor=*/BubbleColor::Red));
  for (const BubbleColor colour : level.allColours)
    EXPECT_EQ(level.chances->Weight(colour), colour == drawnColour
                                                 ? level.startWeight - level.reduction
                                                 : level.startWeight + level.gainOfOtherColours);
}

// Red (Color1) has left the rack, so red bubbles get another colour.
TEST(HopperBubbleProbabilities, NeverChooseAColourThatHasLeftTheRack) {
  using enum BubbleColor;
  const ChancesOfFourColours level;
  for (int i = 0; i < 50; ++i) {
    const BubbleType newType = level.chances->AssignRandomBubbleColorToBubbleType(
        BubbleType::Color1, /*colorsOnRack=*/{Blue, Green, Yellow}, /*fallbackColor=*/Red);
    EXPECT_NE(newType, BubbleType::Color1);
    EXPECT_LE(level.chances->Weight(Red), level.gainOfOtherColours)
        << "each draw must begin with a weight of 0 for red, which then gains its share like the others";
  }
}

// Only green bubbles (3) hang at the bottom.
TEST(Hopper, BeginsWithAColourThatTheFirstShotCanReach) {
  PlayedLevel level("", "1 1 1 2 2 2 4 4 4 1 1\n3 3 3 3 3 3 3 3 3 3\n3 3 3 3 3 3 3 3 3 3 3");
  for (int seed = 1; seed <= 10; ++seed) {
    level.Service().Level()->SetSeeds(1, std::vector{seed});
    level.Service().RestartLevel();
    EXPECT_EQ(level.Service().Hopper().GetBubbleDataAtIndex(0).BubbleType(), BubbleType::Color3) << seed;
  }
  EXPECT_THROW(level.Service().Hopper().GetBubbleDataAtIndex(-1), std::out_of_range);
}

TEST(Hopper, AddsExtraBubblesEvenIfItHasNoEffectForTheirFlight) {
  PlayedLevel level("shots 5", rackOfAllColours);
  Hopper& hopper = level.Service().Hopper();
  Engine::Destroy(hopper.Object().Find("Extra/Pool"));  // the flying bubbles
  for (int total : {6, 9}) {
    hopper.BoostAditionalBubbles(total - hopper.RemainingBubbles());
    level.world.Play(1);
    EXPECT_EQ(hopper.RemainingBubbles(), total);
  }
}

TEST(Hopper, ReportsBubblesThatWereAddedWithoutAFlight) {
  PlayedLevel level("shots 5", rackOfAllColours);
  Hopper& hopper = level.Service().Hopper();
  struct Listener : Engine::Tracked {
    int calls = 0;
    void Call() { ++calls; }
  } reports;
  hopper.OnLerpingIsDone().RegisterListener(Engine::Listen<&Listener::Call>(&reports));
  hopper.IncreaseHopperSize(2);
  level.world.Play(4);
  EXPECT_EQ(reports.calls, 1);
}

// The rack has only green bubbles (3).
TEST(LauncherBubbleHolder, SeldomHandsOutAColourThatHasLeftTheRack) {
  PlayedLevel level("", "3 3 3 3 3 3 3 3 3 3 3\n3 . . . . . . . . 3\n3 . . . . . . . . . 3");
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  int bubblesOfMissingColours = 0;
  for (int turn = 1; turn <= 90; ++turn) {
    TakeFirstBubbleAndReload(holder);
    bubblesOfMissingColours += holder.FirstSlot().Bubble()->Type() != BubbleType::Color3;
  }
  EXPECT_LE(bubblesOfMissingColours, 1);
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

// Whenever the holder finds a bubble whose colour has left the rack, it asks the hopper for another colour.
// Here this is so for each bubble that it checks: the rack has only green ones (3), and RedHopper returns
// only red ones. RedHopper counts the requests in `draws`. Each request draws a random number, so if there
// were more or fewer, levels would give other bubbles than before.
TEST(LauncherBubbleHolder, ChecksTheColoursOfAllItsBubblesInEachStepOfAReload) {
  RedHopper hopper;
  PlayedLevel level("", "3 3 3 3 3 3 3 3 3 3 3\n3 . . . . . . . . 3\n3 . . . . . . . . . 3");
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  holder.Inject(hopper, level.Service(), level.Service().Rack());
  TakeFirstBubbleAndReload(holder);  // now both bubbles are from RedHopper

  hopper.draws = 0;
  TakeFirstBubbleAndReload(holder);
  // The three steps: the waiting bubble moves forward, a new bubble comes, and the reload ends.
  constexpr int checksOfWaitingBubble = 3;
  constexpr int checksOfNewBubble = 2;  // it isn't there yet in the first step
  EXPECT_EQ(hopper.draws, checksOfWaitingBubble + checksOfNewBubble);
}

TEST(LauncherBubbleHolder, GivesAWaitingBubbleAnotherColourWhenItsColourHasLeftTheRack) {
  PlayedLevel level("shots 9 next 4 4 1",
                    "1 1 2 2 4 4 3 3 1 1 2\n1 . . . . . . . . 2\n1 . . . . . . . . . 2");
  ASSERT_EQ(LoadedBubbles(level), "4 4");
  level.ShootColourTo(4, {4, 1});  // pops the last yellow bubbles
  EXPECT_NE(level.Service().LauncherOfLevel().ActiveBubble()->Type(), BubbleType::Color4);
}

TEST(LauncherBubbleHolder, ReturnsABubbleToTheHopperWhileAPowerUpIsLoaded) {
  PlayedLevel level("shots 9 next 1 2 3 4", rackOfAllColours);
  const Hopper& hopper = level.Service().Hopper();
  constexpr int allShots = 9;  // in the hopper and in the launcher
  EXPECT_EQ(LoadedBubbles(level), "1 2");
  level.LoadSpecial(BubbleType::PowerupFireBall, {.allowSwapping = false, .addSlot = false});
  EXPECT_EQ(LoadedBubbles(level), "PowerupFireBall 1");
  EXPECT_EQ(hopper.RemainingBubbles(), allShots) << "bubble 2 must not be lost, but back in the hopper";
  level.Service().LauncherOfLevel().SwapButtonPressed();
  EXPECT_EQ(LoadedBubbles(level), "PowerupFireBall 1") << "a power-up must stay in the front slot";

  level.Service().LauncherOfLevel().SpecialBubbleAbort();  // the player takes the power-up back
  level.PlayUntilReady();
  EXPECT_EQ(LoadedBubbles(level), "1 2");
  EXPECT_EQ(hopper.RemainingBubbles(), allShots);
}

// The level itself has a fireball (F) among its bubbles.
TEST(LauncherBubbleHolder, LoadsNothingBehindAPowerUpOfTheLevel) {
  PlayedLevel level("def F PowerupFireBall FireBall r=2 i=1\nshots 9 next 1 F 2 3", rackOfAllColours);
  level.ShootAtAngle(20);
  EXPECT_EQ(LoadedBubbles(level), "PowerupFireBall .");
  level.ShootAtAngle(20);
  EXPECT_EQ(LoadedBubbles(level), "2 3");
}

TEST(LauncherBubbleHolder, HasAThirdSlotForOneLevelWithABoost) {
  PlayedLevel level("shots 9 next 1 2 3 4", rackOfAllColours);
  EXPECT_EQ(LoadedBubbles(level), "1 2");
  level.Service().RestartLevel();
  level.Service().Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AdditionalLauncherSlot, 1);
  level.PlayUntilReady();
  EXPECT_EQ(LoadedBubbles(level), "1 2 3");
  level.Service().LauncherOfLevel().SwapButtonPressed();
  level.PlayUntilReady();
  EXPECT_EQ(LoadedBubbles(level), "2 3 1");

  level.Start("shots 9 next 1 2", rackOfAllColours);
  EXPECT_EQ(LoadedBubbles(level), "1 2");
  level.Service().LauncherOfLevel().BubbleHolder().RefillSlots(/*startingFromSlot=*/2);
  EXPECT_EQ(LoadedBubbles(level), "1 2") << "the third slot must not be used any more";
}

TEST(LauncherBubbleHolder, ASpecialBubbleTakesAFourthSlotUntilItIsShot) {
  PlayedLevel level("shots 4 next 1 2 3 4", rackOfAllColours);
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  holder.AddBubbleSlot({.refill = true, .showVisuals = true});  // the third one, as with a boost
  EXPECT_EQ(LoadedBubbles(level), "1 2 3");
  const float xAmongThree = XOfSecondSlot(level);

  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.world.Play(0.5);
  EXPECT_EQ(LoadedBubbles(level), "SpecialPowerFireBall 1 2 3");
  EXPECT_GT(XOfSecondSlot(level), xAmongThree) << "the second bubble must make room for the fourth";
  level.ShootAtAngle(20);
  level.world.Play(0.5);
  EXPECT_EQ(LoadedBubbles(level), "1 2 3");
  EXPECT_FLOAT_EQ(XOfSecondSlot(level), xAmongThree);

  // The same with an empty slot: two shots leave only two plain bubbles for the three slots.
  level.ShootAtAngle(20);
  level.ShootAtAngle(-20);
  EXPECT_EQ(LoadedBubbles(level), "3 4 .");
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.ShootAtAngle(20);
  level.world.Play(0.5);
  EXPECT_EQ(LoadedBubbles(level), "3 4 .");
  EXPECT_FLOAT_EQ(XOfSecondSlot(level), xAmongThree) << "the last bubbles must close up again";
  const ILaunchableBubble& lastBubble = *holder.Slots()[1].Bubble();
  EXPECT_FLOAT_EQ(lastBubble.BubbleObject().GetTransform().Position().x, xAmongThree)
      << "the bubble must move with its slot";
}

TEST(LauncherBubbleHolder, LoadsAddedBubblesBehindTheSpecialBubble) {
  PlayedLevel level("shots 1", rackOfAllColours);
  auto& launcher = level.Service().LauncherOfLevel();
  const float xAtStart = XOfSecondSlot(level);

  // The only plain bubble is used up, so the three slots for plain bubbles are empty. The special bubble
  // comes with a fourth slot.
  launcher.BubbleHolder().Dequeue()->Despawn();
  launcher.BubbleHolder().AddBubbleSlot({.showVisuals = true});  // the third slot, as with a boost
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.world.Play(0.5);
  EXPECT_EQ(LoadedBubbles(level), "SpecialPowerFireBall . . .");
  EXPECT_GT(XOfSecondSlot(level), xAtStart) << "the slots must move apart even if they are empty";

  level.Service().BoostAditionalBubbles(2);
  level.world.Play(2);  // until they have arrived
  EXPECT_TRUE(launcher.AllowInput());
  EXPECT_EQ(launcher.FilledSlots(), /*special*/ 1 + /*added*/ 2);
}

// Added bubbles fly into the hopper. First come those of a boost. The player buys more while they fly, and
// once more when all have arrived.
TEST(Hopper, ReportsAPurchaseWhenAllAddedBubblesHaveArrived) {
  PlayedLevel level("shots 9", rackOfAllColours);
  GameplayService& service = level.Service();
  Hopper& hopper = service.Hopper();
  struct ArrivalListener : Engine::Tracked {
    const Hopper* hopper = nullptr;
    std::vector<int> countsOnArrival;
    void Arrived() { countsOnArrival.push_back(hopper->RemainingBubbles()); }
  } arrivals;
  arrivals.hopper = &hopper;
  constexpr int atStart = 9, fromBoost = 3, perPurchase = 5;
  const BoughtBubbles purchase{.amount = perPurchase,
                               .onArrived = Engine::Listen<&ArrivalListener::Arrived>(&arrivals)};
  const auto showsFlyingBubbles = [&] { return hopper.Object().Child("Booster")->ActiveSelf(); };

  level.host.grantedInGamePlus = fromBoost;  // the bubbles that the boost adds
  service.RestartLevel();
  service.Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AdditionalHopperBubbles, 1);
  level.PlayUntilReady();  // the banner has closed
  level.world.Play(0.3);
  EXPECT_EQ(hopper.PendingAdditionalHopperBubbles(), fromBoost);
  EXPECT_TRUE(showsFlyingBubbles()) << "the boost's bubbles must fly now";

  service.OnSuccessfulDesperateBuy().CallListeners(purchase);
  level.world.Play(2.2);  // until the bubbles of the boost and of this purchase have arrived
  EXPECT_FALSE(showsFlyingBubbles());

  // The second purchase comes while the launcher still shows how many bubbles the first one added.
  service.OnSuccessfulDesperateBuy().CallListeners(purchase);
  level.world.Play(3);  // until these have arrived, too
  constexpr int afterFirstPurchase = atStart + fromBoost + perPurchase;
  constexpr int afterSecondPurchase = afterFirstPurchase + perPurchase;
  EXPECT_EQ(arrivals.countsOnArrival, (std::vector{afterFirstPurchase, afterSecondPurchase}));
  EXPECT_EQ(hopper.PendingAdditionalHopperBubbles(), 0);
}

// Plays 20 games with random actions: shots, swaps, sacrifices for the charge bar, and power-ups that are
// loaded and taken back.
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
  const auto& shownCount = *service.Hopper().Object().Child("Count")->Get<Engine::Text>();
  // Each bubble counts until it is shot or sacrificed. A full charge bar adds one. Power-ups don't count.
  int expectedCount = 0;
  service.OnSpecialBubbleIsRequired().RegisterListener([&](Charger*) { ++expectedCount; });
  launcher.OnSacrifice().RegisterListener([&] { --expectedCount; });
  launcher.OnLaunchedWithInfo().RegisterListener(
      [&](const BubbleInformation& shot) { expectedCount -= !BubbleTypeExtension::IsPowerUp(shot.Type); });
  level.EachFrame = [&] {
    EXPECT_EQ(shownCount.Value(), std::to_string(service.Hopper().RemainingBubbles()));
  };

  for (int game = 1; game <= 20; ++game) {
    Engine::Random dice;
    dice.Seed(game);
    expectedCount = 12;
    level.Start("shots 12", full);
    const bool hasBoost = game % 2 == 1;  // loads a third bubble, which still counts as left
    if (hasBoost) launcher.BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
    for (std::string loadedSoFar; !level.Over() && !HasFailure();) {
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
      loadedSoFar += '[' + LoadedBubbles(level) + "] ";
      EXPECT_EQ(shownCount.Value(), std::to_string(expectedCount)) << loadedSoFar;
    }
  }
}

// Three bubbles (S) are shot at once: to the left, straight up and to the right.
TEST(Launcher, ShootsThreeBubblesInAFanAsOneTurn) {
  PlayedLevel level("def S BlockerBubble\nshots 9 next 1 2 3", rackOfAllColours);
  level.LoadSpecial(BubbleType::BlockerBubble, {.shootThree = true});
  level.ShootAtAngle(0);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . S . . . . 2
    1 S . . . . . . . S 2)"));
  EXPECT_EQ(level.Service().CurrentTurn(), 1);
}

/// Shoots a bubble that flies from wall to wall and never arrives.
void ShootBubbleThatNeverArrives(PlayedLevel& level) {
  Engine::Body& body = *level.Service().LauncherOfLevel().ActiveBubble()->BubbleObject().Get<Engine::Body>();
  bool turned = false;
  level.EachFrame = [&] {
    if (!std::exchange(turned, true)) body.SetVelocity({20, 0});
  };
  level.ShootAtAngle(0);
  level.EachFrame = nullptr;
}

TEST(Launcher, TakesBackAShotThatNeverReachesTheRack) {
  PlayedLevel level("shots 9 next 1 2 3", rackOfAllColours);
  ShootBubbleThatNeverArrives(level);
  EXPECT_EQ(level.DrawRack(), Rows(rackOfAllColours));
  EXPECT_EQ(LoadedBubbles(level), "2 1")
      << "the shot (1) must be loaded again, behind the waiting bubble (2)";
  EXPECT_EQ(level.Service().Hopper().RemainingBubbles(), 9) << "the shot must not be used up";
}

// The player swaps the special bubble of the full charge bar to the back, and loads a power-up. This pushes
// the special bubble into the hopper. The power-up never reaches the rack, so it returns to the hopper, too,
// and comes out first. The special bubble has to wait until the power-up has been shot again.
TEST(Launcher, LoadsTheSpecialBubbleBehindAPowerUpThatWasTakenBack) {
  PlayedLevel level(
      "shots 9 next 1 2 3 4", rackOfAllColours,
      {{"gameplay/ChargerSettings.tree", "+ChargerSettings chargePerSecond=60 fullChargeAmount=1"}});
  GameplayService& service = level.Service();
  dynamic_cast<Charger&>(*service.UI()->Charger()).ChargeBarTapped();  // gives it bubble 1, which fills it
  level.PlayUntilReady();
  ASSERT_EQ(LoadedBubbles(level), "SpecialPowerFireBall 2 3");
  service.LauncherOfLevel().SwapButtonPressed();
  level.PlayUntilReady();
  service.OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball});
  level.PlayUntilReady();
  ASSERT_EQ(LoadedBubbles(level), "PowerupFireBall 2 3");

  ShootBubbleThatNeverArrives(level);
  ASSERT_EQ(LoadedBubbles(level), "2 3 PowerupFireBall");
  for (int shot = 1; shot <= 3; ++shot) level.ShootAtAngle(20);  // 2, 3 and the power-up
  EXPECT_EQ(service.LauncherOfLevel().ActiveBubble()->Type(), BubbleType::SpecialPowerFireBall);
}

// Three bubbles (S) are shot in a fan. The middle one is turned aside in flight, and only the others arrive.
TEST(Launcher, EndsTheTurnEvenWhenOneOfThreeShotsNeverReachesTheRack) {
  PlayedLevel level("def S BlockerBubble\nshots 9 next 1 2 3", rackOfAllColours);
  level.LoadSpecial(BubbleType::BlockerBubble, {.shootThree = true});
  ShootBubbleThatNeverArrives(level);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . 2
    1 S . . . . . . . S 2)"));
  EXPECT_EQ(level.Service().CurrentTurn(), 1);
}

}  // namespace
}  // namespace QIV::Gameplay
