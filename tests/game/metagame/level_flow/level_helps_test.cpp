// Boosts, power-ups, the pet and the continue offer, in the whole game and by their real buttons.
#include <array>
#include <map>

#include "engine/audio/audio.h"
#include "engine/base/memory.h"
#include "engine/input/input.h"
#include "engine/scene/builder.h"
#include "game/account_game.h"
#include "game/core/time/date_utilities.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"
#include "game/metagame/level_flow/gameplay_pet.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "platform/ads/embedded_ads.h"
#include "platform/faults.h"
#include "platform/prompt.h"
#include "platform/store/embedded_store.h"

namespace QIV {
namespace {

using FTUE::FTUEStep;
using LevelState = Gameplay::IGameplayService::States;

// Supplies one fixed level for both event modes, so that event levels can be played without a live
// event. The tests declare it before the game, so it is destroyed after the game that uses it.
struct LevelsOfAnEvent : Engine::Tracked, IEventLevels {
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode) override {
    return {.level = Engine::Load<Gameplay::LevelData>("Levels/2001")};
  }
  // With no pumpkins left to collect, the level has no extra goal from the event.
  int RemaingPumpkinsInLevel() const override { return 0; }
};

// One item of each kind with its button, for tests of purchases. The two kinds are bought in
// different places: power-ups during the level, boosts on the screen between two tries.
constexpr std::pair<ItemType, const char*> aPowerUpAndABoost[] = {
    {ItemType::PowerUpFireball, "Fireball/Button"}, {ItemType::AimLineExtension, "Boost1/Button"}};

// Adds the moves of a player in a level to the account game: entering, shooting, losing, retrying
// and buying. Most helpers return an AssertionResult and stop at the first step that fails, so the
// test's message names that step.
class PowerUpGame : public AccountGame {
 public:
  // An answer delayed by 25 seconds is still missing after 21 seconds of play. That leaves about 4
  // seconds in which the spinner is gone but the purchase is open.
  static constexpr double untilTheSpinnerGivesUp = 21, laterThanTheSpinner = 25;  // seconds
  static constexpr int usesInABundle = 3;  // power-ups and boosts are only sold in bundles
  static constexpr int bubblesOfContinueOffer = 5;

  // Runs at the end of each test, or of each round of a loop that creates its own game, and fails
  // it if the game has logged any error.
  ~PowerUpGame() override { EXPECT_EQ(Errors(), std::vector<std::string>()); }

  /// Launches at this level, and plays until the pet has brought its gifts.
  testing::AssertionResult StartAtLevel(int level) {
    Launch();
    // The level has to be chosen after the launch and before loading, since loading leads straight
    // towards it.
    LevelPlay::BeginWith(level);
    if (auto loaded = Load(); !loaded) return loaded;
    return EnterLevelAndAwaitGifts();
  }
  testing::AssertionResult EnterLevelAndAwaitGifts() {
    if (auto entered = EnterLevel(); !entered) return entered;
    // The launcher can be ready before the pet starts to bring its bubbles. Without these seconds,
    // the wait below could end too early and BubblesLeft would still change.
    Play(3);
    return AwaitReadyLauncher();
  }
  /// After a continue offer: plays until the level goes on with the new bubbles.
  testing::AssertionResult AwaitNewBubbles() { return EnterLevelAndAwaitGifts(); }
  // Waits until a shot is possible and nothing is on its way to the hopper, so that BubblesLeft is
  // final when this returns.
  testing::AssertionResult AwaitReadyLauncher() {
    return Until([] {
      return Level().LauncherOfLevel().AllowInput() && Level().Rack().IsReadyForNextMove() &&
             !Level().RackIsMoving() && Level().Hopper().PendingAdditionalHopperBubbles() == 0;
    });
  }
  // Fires one bubble by touch, as a player does, and counts it as fired only when the turn number
  // has gone up.
  testing::AssertionResult Shoot() {
    if (auto ready = AwaitReadyLauncher(); !ready) return ready;
    const int turn = Level().CurrentTurn().Value();
    // Alternates between the two sides: turn 4 aims at x = -1 and turn 5 at x = 1, so that
    // consecutive shots do not follow the same line.
    const float side = turn % 2 ? 1 : -1;  // a rainbow needs something on its line
    const Engine::Vec2 pixel(Level().GameplayCamera()->WorldToScreen({side, -2, 0}));
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    // The finger stays down for a moment to aim, and the shot is fired when it lifts.
    Play(0.3);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
    if (auto shot = Until([&] { return Level().CurrentTurn().Value() > turn; }, 10); !shot)
      return shot << "no shot was fired";
    // Time for the bubble to land and for its effects to play out before the caller looks at the
    // result.
    Play(1.5);
    return testing::AssertionSuccess();
  }
  // Ends with the banner closed. From level 6 on, the pre-game screen with its Retry button
  // follows; up to level 5 the level restarts by itself.
  testing::AssertionResult LoseLevel() {
    Level().InstantLose();
    return Tap("ConfirmLevelFailUI/Anywhere");
  }
  testing::AssertionResult LoseLevelAndRetry() {
    if (auto lost = LoseLevel(); !lost) return lost;
    if (auto tapped = Tap("PreGameUI/Retry"); !tapped) return tapped;
    return EnterLevelAndAwaitGifts();
  }
  /// Loses the level, and watches the ad that gives a fireball for the next try.
  testing::AssertionResult LoseLevelAndGetFireballOfAd() {
    if (auto lost = LoseLevel(); !lost) return lost;
    Platform::Prompts::SetViewer(nullptr);  // the ad is watched to its end without the test
    if (auto tapped = Tap("PreGameUI/WatchAd"); !tapped) return tapped;
    // The fireball is armed only in the new try, so this also waits until that try is under way.
    return Until([] { return PowerUpIsArmed(); });
  }
  /// Taps twice before the game has reacted to the first tap.
  void DoubleTap(std::string_view name) {
    ASSERT_TRUE(Until([&] { return CanTap(name); }));
    Play(0.5);
    // The position is looked up once. The second tap goes to the same pixel even if the button has
    // moved or vanished, like that of an impatient finger.
    const Engine::Vec2 pixel = Engine::TapTargets::Find(name)->pixel;
    for (int i = 0; i < 2; ++i) Engine::TapTargets::Tap(pixel), Step(), Step();
  }
  // Empties the queue so that the backend knows of the items too. Tests compare both sides later.
  void Give(ItemType item, int amount) {
    User().GrantItem({.itemType = item, .amount = amount});
    ASSERT_TRUE(EmptyQueue());
  }

  /// In a level, opens the dialog that sells a power-up or a boost.
  void OpenPurchaseDialog(ItemType item, const char* button) {
    if (!ItemTypeStringExtension::IsPowerUp(item)) {  // boosts are sold between two tries
      ASSERT_TRUE(LoseLevel());
    }
    ASSERT_TRUE(Tap(button));
    // Returns only when the dialog can be confirmed, so that a fault set by the caller afterwards
    // hits the purchase and not the way to it.
    ASSERT_TRUE(Until([] { return CanTap("PurchaseConfirmUI/Confirm"); }));
  }
  static int PriceInDialog() {
    return static_cast<int>(ServiceLocator::GetUIService()->GetUIContainer<PurchaseConfirmUI>().Price());
  }
  /// Compares the game and the backend with these values.
  void ExpectOwnedAndGems(ItemType item, int owned, int gems) {
    // Fetches from the backend as well as reading the game's own state, because a purchase can go
    // wrong on one side only.
    EXPECT_EQ(OwnedOnBackend(item), owned);
    EXPECT_EQ(Owned(item), owned);
    EXPECT_EQ(GemsOnBackend(), gems);
    EXPECT_EQ(User().Gems.Value(), gems);
  }
  /// Buys more bubbles, but kills the game before it hears that they are paid.
  void KillDuringPaymentOfContinueOffer() {
    OpenContinueOffer();
    // Set after the offer is open, so that the answer to the payment is the one that gets lost.
    // The backend has then taken the gems, but the game does not know it.
    Platform::Faults::Of(Platform::Service::Backend).LoseNextAnswers(1);
    ASSERT_TRUE(Tap("PurchaseConfirmUI/Continue"));
    Kill();
  }

  /// Sets up tutorials without scripts: all steps are saved but these, which have not started.
  static Vexo::FTUE::Progress& CompleteTutorialsExcept(std::initializer_list<FTUEStep> steps) {
    // The smallest tree that the tutorial service accepts here: a flow that holds just the end
    // step, and an empty branch for contextual steps.
    const std::string script =
        "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n"
        "  Flow\n    FTUEEndFTUE +FlowElement\n  Contextual";
    auto& tutorials = *Engine::World::Current()
                           .Place(Engine::BuildTemplate({"Steps.tree", script}))
                           .Get<FTUE::FTUEService>();
    // Replaces the tutorial service of the running game, so that locks and free items follow the
    // progress set up below.
    ServiceLocator::SetFTUEService(&tutorials);
    tutorials.Progress().LoadProgress(Vexo::FTUE::Progress::Factory::CreateFTUEStepDictionary(true, steps));
    return tutorials.Progress();
  }
  /// Goes to the island, and back to the pre-game screen.
  testing::AssertionResult LeaveAndOpenPreGame() {
    ServiceLocator::GetGameService()->StartMetagame(false);
    // Each poll closes an offer that has opened by itself or taps Play, whichever is possible. The
    // results of these taps are ignored, since only the open pre-game screen counts.
    return Until([this] {
      for (const char* name : {"PromotionUI/Close", "MetagameUI/Play"})
        if (CanTap(name)) Tap(name, 1);
      return CanTap("PreGameUI/Play");
    });
  }

  /// Closes the pre-game screen with the back key, and opens it again.
  testing::AssertionResult ClosePreGameWithBackKeyAndReopenIt() {
    ServiceLocator::GetUIService()->BackButtonPressed();
    if (auto closed = Until([] { return CanTap("MetagameUI/Play"); }, 2); !closed) return closed;
    // The closing screen holds the input for a while after Play is visible again, and a tap during
    // that time would be lost.
    if (auto isFree = Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 2); !isFree)
      return isFree;
    if (auto tapped = Tap("MetagameUI/Play"); !tapped) return tapped;
    return Until([] { return CanTap("PreGameUI/Play"); }, 2);
  }
  /// Enters a level of an event, as the event's own screen does.
  testing::AssertionResult EnterEventLevel(Gameplay::GameplayMode event) {
    // Skips the island's own way into the event, which needs a live event. The level is then
    // entered like any other.
    OpenPreGameOfEvent(event);
    return EnterLevelAndAwaitGifts();
  }
  void OpenPreGameOfEvent(Gameplay::GameplayMode event) {
    using Gameplay::UI::PreGameUI;
    auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
    // The screen may still be open in the state for standard levels, and must be closed before it
    // is shown in another one.
    if (screen.Open()) screen.InstantClose();
    screen.Show(*ServiceLocator::GetGameService(),
                event == Gameplay::GameplayMode::CollectionEvent
                    ? PreGameUI::PreGameUIState::CollectionEventStandard
                    : PreGameUI::PreGameUIState::DailyChallengeStandard,
                event);
  }

  /// Returns what analytics has heard about power-ups, boosts and the inventory.
  static std::vector<std::string> InventoryReports() {
    // Turns the queued events into readable lines, in the order in which they were sent, so that a
    // test can compare them with plain text.
    std::vector<std::string> reports;
    // An absent value becomes "no" and not 0, because analytics leaves out items that the player
    // does not own.
    const auto amount = [](std::optional<float> value) {
      return value ? std::to_string(static_cast<int>(*value)) : std::string("no");
    };
    // The position in each list says which number of the event belongs to which item: the first
    // goes with float1, the second with float2 and the third with float3.
    const std::map<std::string, std::array<const char*, 3>> inventory = {
        {"currencies", {"gems", "coins", "lives"}},
        {"boosters", {"AdditionalHopperBubbles", "AimLineExtension", "AdditionalLauncherSlot"}},
        {"powerups", {"PowerUpFireball", "PowerUpClusterBomb", "PowerUpRainbowBlast"}}};
    for (const auto& e : DataCortexSendEventService::Instance().QueuedEvents()) {
      // Consumption events are left out, as they have no entry in the map and at() would throw.
      if (e.kingdom == "inventory" && e.phylum != "consumption") {
        const auto& [first, second, third] = inventory.at(e.phylum);
        reports.push_back("inventory: " + amount(e.float1) + ' ' + first + ", " + amount(e.float2) + ' ' +
                          second + ", " + amount(e.float3) + ' ' + third);
      } else if (e.kingdom == "powerup_used" || e.kingdom == "boosters_used") {
        // In these events, float4 holds the amount used and float2 the amount left.
        reports.push_back(e.kingdom + ": " + e.phylum + ", " + amount(e.float4) + " used, " +
                          amount(e.float2) + " left");
      }
    }
    return reports;
  }
  static int Owned(ItemType item) { return LevelPlay::Current().PreGameBoost().GetCount(item); }
  // Asks the backend anew at each call, so it shows what has really been stored. An item without
  // an entry, or without a number of uses, counts as 0.
  int OwnedOnBackend(ItemType item) {
    for (const auto& instance : FetchFromBackend().UserInventory)
      if (instance.ItemId == ItemTypeStringExtension::ToPlayfabString(item))
        return instance.RemainingUses.value_or(0);
    return 0;
  }
  static int BubblesLeft() { return Level().Hopper().RemainingBubbles(); }
  static bool PowerUpIsArmed() { return LevelPlay::Current().PowerUpUI().HasActivePowerup(); }
};

// First arms the power-up and puts it back, which must change nothing, and then fires it twice. Of
// three, one must be left in the game and on the backend.
TEST(PowerUps, CostOneUseWhenFiredAndNothingWhenTakenBack) {
  const struct {
    ItemType item;
    const char* button;
  } cases[] = {{ItemType::PowerUpFireball, "Fireball/Button"},
               {ItemType::PowerUpClusterBomb, "ClusterBomb/Button"},
               {ItemType::PowerUpRainbowBlast, "Rainbow/Button"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.button);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(30));
    game.Give(c.item, 3);
    const int bubbles = game.BubblesLeft();

    // The second tap must neither put the power-up back nor arm another one.
    game.DoubleTap(c.button);
    ASSERT_TRUE(game.PowerUpIsArmed());
    ASSERT_TRUE(game.Tap("PutBack"));
    LevelPlay::Current().PowerUpUI().Abort();               // must do nothing, as nothing is armed
    game.Level().OnPowerUpPutBack().CallListeners(c.item);  // nor must this
    ASSERT_TRUE(game.AwaitReadyLauncher());
    EXPECT_FALSE(game.PowerUpIsArmed());
    EXPECT_EQ(game.Owned(c.item), 3);
    EXPECT_EQ(game.BubblesLeft(), bubbles);

    for (const int left : {2, 1}) {  // after the first and the second shot
      ASSERT_TRUE(game.AwaitReadyLauncher());
      game.Level().DrainCharger(100);  // a full bar would load its special bubble
      ASSERT_TRUE(game.Tap(c.button));
      ASSERT_TRUE(game.PowerUpIsArmed());
      ASSERT_TRUE(game.Shoot());
      // The power-up stays armed until its shot is over, so the number of uses is read only after
      // that.
      ASSERT_TRUE(game.Until([&] { return !game.PowerUpIsArmed(); }, 5));
      EXPECT_EQ(game.Owned(c.item), left);
    }
    EXPECT_GE(game.BubblesLeft(), bubbles)  // more if a full charge bar has added some
        << "a power-up must not use up a bubble";
    EXPECT_EQ(game.OwnedOnBackend(c.item), 1);
  }
}

// Taps on the field shortly after the power-up was armed. One that the player owned is fired,
// while one that was just bought must stay in the launcher.
TEST(PowerUps, AQuickTapFiresAnOwnedOneButNotOneThatWasJustBought) {
  for (const bool isBought : {false, true}) {
    SCOPED_TRACE(isBought ? "just bought" : "owned before");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(30));
    if (!isBought) game.Give(ItemType::PowerUpFireball, 1);
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    if (isBought) {
      // Delays the purchase alone: the delay is removed as soon as the power-up is armed.
      Platform::Faults::Of(Platform::Service::Backend).SetDelay(3);
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }));
      Platform::Faults::Clear();
    }
    game.Play(0.3);
    ASSERT_TRUE(game.Level().LauncherOfLevel().AllowInput());
    // A bare tap at a fixed pixel. Shoot would first wait for the launcher and hold the finger,
    // and the moment to be tested would be over.
    Engine::TapTargets::Tap({540, 1200});  // above the launcher, where a tap shoots
    game.Play(0.1);
    const bool isStillInLauncher = game.Level().LauncherOfLevel().ContainsSpecialBubble();
    EXPECT_EQ(isStillInLauncher, isBought) << "a tap so soon after a purchase may be meant for the dialog";
  }
}

// An armed power-up is loaded, and the next shot uses it up. Only one can be armed at a time.
TEST(PowerUps, ABoughtOneIsArmedAtOnceAndAPetsGiftAfterIt) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  const int gems = game.User().Gems.Value();
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");  // must buy only once
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
  // The bundle of 3 is complete at this point, since arming does not cost a use. Only the shot
  // below brings it down to 2.
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), game.usesInABundle);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("FireballBundle"));

  // The fireball just bought is still armed, so the gift has to wait for its turn.
  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);  // the pet's gift
  game.Play(1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), game.usesInABundle - 1);

  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5)) << "now the gift must be armed";
  game.Play(1);
  EXPECT_FALSE(game.CanTap("PutBack")) << "a gift can't be put back";
  ASSERT_TRUE(game.Shoot());
  // Still 2 after the second shot, because that one fired the gift.
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), game.usesInABundle - 1) << "a gift costs nothing";
}

TEST(PowerUps, WhenALevelEndsAnArmedOneIsUsedUpAndAGiftThatWaitsIsLost) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  // Two are needed to tell the cases apart: one is lost with the level, and the other must survive
  // the normal shot of the next try.
  game.Give(ItemType::PowerUpFireball, 2);
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpClusterBomb);  // the pet's gift
  ASSERT_TRUE(game.LoseLevelAndRetry());
  EXPECT_FALSE(game.PowerUpIsArmed()) << "neither the fireball nor the gift may be left for the next try";
  ASSERT_TRUE(game.Shoot());  // must not use up the second fireball
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
}

TEST(PowerUps, AreNotFiredByAFingerThatWasDownBeforeTheyWereArmed) {
  using Kind = Engine::InputEvent::Kind;
  constexpr Engine::Vec2 pixel{400, 1200};
  // In both cases the finger comes down before the fireball is armed, once very soon after the
  // shot and once a little later, when the bubble has travelled further.
  for (const double secondsAfterShot : {0.05, 0.4}) {
    SCOPED_TRACE(secondsAfterShot);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(30));
    Engine::TapTargets::Tap(pixel);
    // Fewer than two filled slots means that the bubble has left the launcher, so the gift arrives
    // during a shot.
    ASSERT_TRUE(
        game.Until([&] { return game.Level().Launcher()->FilledSlots() < 2; }, 1));  // the shot has begun
    // The pet brings a fireball, which is armed once the shot bubble has arrived. Before that, a finger comes
    // down.
    game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);
    game.Play(secondsAfterShot);
    Engine::Input::Take({Kind::TouchDown, 0, pixel});
    ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
    // The finger is still down while the fireball is already armed, and is lifted only after this
    // second.
    game.Play(1);
    Engine::Input::Take({Kind::TouchUp, 0, pixel});
    game.Play(2);
    EXPECT_TRUE(game.PowerUpIsArmed()) << "lifting that finger must not fire it";
    // A new touch that begins after the arming must fire it, so the block does not outlast the old
    // finger.
    ASSERT_TRUE(game.Shoot());
    EXPECT_TRUE(game.Until([&] { return !game.PowerUpIsArmed(); }, 5));
  }
}

// The player is in the middle of two tutorials, which give the fireball and boost 1 for free. The tutorials
// of the cluster bomb and of boost 2 are still to come, so these two are locked.
TEST(BoostsAndPowerUps, AreLockedBeforeTheirTutorialAndFreeDuringIt) {
  // A step left out of the completed ones puts the player before or inside its tutorial. The names
  // say which of the two is meant.
  constexpr FTUEStep duringFireballTutorial =
                         FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot,
                     beforeClusterBombTutorial = FTUEStep::PowerupIntroClusterBombPowerupStep1Level20Finished,
                     duringTutorialOfBoost1 = FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3,
                     beforeTutorialOfBoost2 = FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  // The player owns one of each, so any use that is wrongly charged shows up as 0 at the end.
  game.Give(ItemType::PowerUpFireball, 1);
  game.Give(ItemType::AimLineExtension, 1);  // boost 1
  // The service is put in place during a level, so the test then leaves it and enters anew to let
  // the buttons follow the new progress.
  game.CompleteTutorialsExcept(
          {duringFireballTutorial, beforeClusterBombTutorial, duringTutorialOfBoost1, beforeTutorialOfBoost2})
      .TriggerFTUEStep(duringTutorialOfBoost1);

  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  EXPECT_FALSE(game.CanTap("Boost2/Button")) << "boost 2 must be locked";
  ASSERT_TRUE(game.Tap("Boost1/Button"));
  EXPECT_FALSE(game.CanTap("Boost1/Button")) << "the player must not be able to remove a tutorial's boost";

  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.CanTap("ClusterBomb/Button")) << "the cluster bomb must be locked";
  // In the level of its tutorial, a power-up stays free even after the shot that ends the tutorial.
  for (const bool isFirstUse : {true, false}) {
    ASSERT_TRUE(game.AwaitReadyLauncher());
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    game.Play(1);
    ASSERT_TRUE(game.PowerUpIsArmed());
    // The first fireball can't be put back, because the tutorial's step ends only with its shot.
    // The second can, though it is free as well.
    EXPECT_EQ(game.CanTap("PutBack"), !isFirstUse) << "the tutorial waits until the first fireball is shot";
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1) << "both fireballs must be free";
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AimLineExtension), 1) << "the boost must be free";
}

// Fires all free ones and then one more. The button has to show before each shot where the next
// fireball comes from.
TEST(PowerUps, TheFreeOnesOfATutorialAreUsedBeforeThePlayersOwn) {
  using Supply = Gameplay::UI::PowerUpItemUI::Supply;
  constexpr int owned = 2;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  game.Give(ItemType::PowerUpFireball, owned);
  game.CompleteTutorialsExcept({FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot});
  auto& bar = LevelPlay::Current().PowerUpUI();
  bar.grantInfinitAmountofFreePowerupsForFTUE = false;  // only amountOfFreeFTUEItemsToGrant are free
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());

  const auto& button = *bar.FindPowerUpDataByItemType(ItemType::PowerUpFireball);
  // Runs once more than there are free ones. With 1 free fireball, for example, shot 0 is free and
  // shot 1 is paid from the inventory.
  for (int shots = 0; shots <= bar.amountOfFreeFTUEItemsToGrant; ++shots) {
    ASSERT_TRUE(game.AwaitReadyLauncher());
    const bool isFree = shots < bar.amountOfFreeFTUEItemsToGrant;
    EXPECT_EQ(button.CurrentSupply(), isFree ? Supply::Tutorial : Supply::Inventory);
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 2));
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), owned - 1) << "only the last shot must cost one";

  ASSERT_TRUE(game.AwaitReadyLauncher());
  // Not the player's own choice but a gift, which is armed on request and must leave the inventory
  // alone.
  game.Level().OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball, /*canBePutBack=*/false});
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), owned - 1) << "a gift must cost nothing";

  // With restart set to false the bar is set up for a new level, which fills up the free ones
  // again.
  bar.Initialize(*ServiceLocator::GetGameService(), LevelPlay::Current().Session(), /*restart=*/false);
  EXPECT_EQ(button.CurrentSupply(), Supply::Tutorial) << "the next level must give new free ones";
}

TEST(PowerUps, CannotBeArmedWhileTheirBarIsPaused) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpFireball, 1);
  auto& bar = LevelPlay::Current().PowerUpUI();
  for (const bool isPaused : {true, false}) {
    // The paused round comes first. The same tap must work right afterwards, which proves that
    // only the pause has stopped it.
    isPaused ? bar.Pause() : bar.UnPause();
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    game.Play(1);
    EXPECT_EQ(game.PowerUpIsArmed(), !isPaused);
  }
}

// In standard levels, the tutorials of the cluster bomb and of boost 2 would now give both for free. The
// player owns boosts, but no cluster bomb.
TEST(BoostsAndPowerUps, AreNotFreeInEventLevelsEvenDuringTheirTutorial) {
  // Both steps are still open, so in a standard level the items would be free. Only the event mode
  // makes the difference here.
  constexpr FTUEStep tutorialOfClusterBomb =
                         FTUEStep::PowerupIntroClusterBombPowerupStep3Level21WaitForPowerupShot,
                     tutorialOfBoost2 = FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1;
  constexpr ItemType boost2 = ItemType::AdditionalLauncherSlot;
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or a dialog asks about this
  // One boost for each of the two modes in the loop.
  game.Give(boost2, 2);
  game.CompleteTutorialsExcept({tutorialOfClusterBomb, tutorialOfBoost2}).TriggerFTUEStep(tutorialOfBoost2);
  // Without this, the event modes would have no level to play.
  LevelPlay::Current().SetEventLevels(&event);

  for (const auto mode : {Gameplay::GameplayMode::CollectionEvent, Gameplay::GameplayMode::DailyChallenge}) {
    SCOPED_TRACE(Engine::NamesOf<Gameplay::GameplayMode>::Name(mode));
    // Read in each round, as the round before has used one: 2 in the first round and 1 in the
    // second.
    const int owned = game.Owned(boost2);
    ASSERT_TRUE(game.LeaveAndOpenPreGame());
    game.OpenPreGameOfEvent(mode);
    ASSERT_TRUE(game.Tap("Boost2/Button"));
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    EXPECT_FALSE(game.CanTap("ClusterBomb/Button"))
        << "there must be no free cluster bomb, and none can be bought before its tutorial is over";
    // A boost is charged with the first shot of the level, not when it is selected.
    ASSERT_TRUE(game.Shoot());
    EXPECT_EQ(game.Owned(boost2), owned - 1) << "the level must use up the player's own boost";
  }
}

TEST(PowerUps, ArmingAndPuttingBackAllocatesNoMemory) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpFireball, 1);
  Gameplay::UI::PowerUpUI& bar = LevelPlay::Current().PowerUpUI();
  std::uint64_t allocations = 0;
  for (int round = 0; round < 3; ++round) {  // only the last round is judged: the others fill the pools
    // The counter only grows, so the difference is what this round has allocated. Each round
    // overwrites the result of the one before.
    const std::uint64_t before = Engine::Memory::Allocations();
    // Arms through the button's own handler instead of a tap, which leaves the work of the input
    // system out of the count.
    bar.FindPowerUpDataByItemType(ItemType::PowerUpFireball)->Clicked();
    game.Play(1);
    ASSERT_TRUE(game.PowerUpIsArmed());
    bar.Abort();
    game.Play(1);
    allocations = Engine::Memory::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u);
}

// The power-ups here are gifts. Using up owned ones or boosts writes an action and an analytics record.
TEST(BoostsAndPowerUps, AllocateNoMemoryInALevelOnceItsPoolsHaveGrown) {
  constexpr int tries = 4;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Level().Level()->SetSeeds(30, std::vector{7});  // the same bubbles in each try
  // Each try uses up one boost of each kind, so the player needs as many as there are tries.
  // Otherwise a tap would open the purchase dialog.
  for (const ItemType item :
       {ItemType::AimLineExtension, ItemType::AdditionalLauncherSlot, ItemType::AdditionalHopperBubbles})
    game.Give(item, tries);
  game.User().exhaustedPets.noticeShown = true;  // so that no banner covers the level
  std::uint64_t allocations = 0;
  for (int i = 0; i < tries; ++i) {  // only the last try is judged: the others fill the pools
    ASSERT_TRUE(game.LoseLevel());
    for (const char* button : {"Boost1/Button", "Boost2/Button", "Boost3/Button", "PreGameUI/Retry"})
      ASSERT_TRUE(game.Tap(button));
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    // The pet takes part in the level, so its work is included in what is measured.
    ASSERT_NE(LevelPlay::Current().Pet().CurrentPet(), Gameplay::GameplayPet::PetId::None);
    ASSERT_TRUE(game.Shoot());  // uses up the boosts
    // This and the next two lines finish what earlier steps have left to do: requests, analytics
    // and sounds. Done later, it would allocate during the measurement.
    ASSERT_TRUE(game.EmptyQueue());
    DataCortexSendEventService::Instance().SaveIfDirty();
    Engine::Audio::FinishUnpacking();

    const std::uint64_t before = Engine::Memory::Allocations();
    for (const ItemType item :
         {ItemType::PowerUpFireball, ItemType::PowerUpClusterBomb, ItemType::PowerUpRainbowBlast}) {
      // Each gift is armed and shot before the next one is requested, so the three kinds are
      // measured one after another.
      game.Level().OnPetPowerUpIsRequired().CallListeners(item);
      ASSERT_TRUE(game.Until([] { return PowerUpGame::PowerUpIsArmed(); }));
      ASSERT_TRUE(game.Shoot());
    }
    // Ends with an ordinary bubble, so that normal play is measured too.
    ASSERT_TRUE(game.Shoot());
    allocations = Engine::Memory::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u);
}

TEST(PowerUps, OneFromAContinueOfferIsFreeAndComesAfterTheBoughtBubbles) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  // Owns the same kind as the offer contains. If the shot took the player's own, the count at the
  // end would be 0.
  game.Give(ItemType::PowerUpClusterBomb, 1);
  const int bubbles = game.BubblesLeft();
  // As if the player had bought a continue offer that contains a cluster bomb.
  game.Level().DesperateAction(game.bubblesOfContinueOffer, ItemType::PowerUpClusterBomb);
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 10));
  // The bubbles must have arrived by the time the power-up is armed, which proves the order.
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpClusterBomb), 1) << "the player's own must be left";
}

TEST(PowerUps, AMythicPetBringsAFreeFireballIntoEachLevel) {
  constexpr Gameplay::GameplayPet::PetId mythicPet{172};
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  // The store has to know its outcome before the purchase begins, as no one answers a payment
  // dialog here.
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  Backend::InAppPurchaseService::Instance().BuyProduct("KingCrumbleOffer");  // contains the pet
  ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
  ASSERT_TRUE(game.User().InventoryContainsPet(mythicPet));
  game.Give(ItemType::PowerUpFireball, 1);
  // Read instead of assumed to be 1, so that it does not matter what else the bought offer
  // contains.
  const int owned = game.Owned(ItemType::PowerUpFireball);

  // The pet was bought during a level and brings its gift at the start of one, so a new try is
  // needed.
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 20));
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), owned) << "the player's own must be left";
}

TEST(PowerUps, TheirButtonsHideWhileTheSpecialPowerIsExplained) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  // Called directly, as the explanation normally belongs to a moment in the level that is hard to
  // reach in a test.
  LevelPlay::Current().PowerUpUI().ShowPowerUpInfo(/*isSpecialPower=*/true);
  game.Play(0.5);
  EXPECT_FALSE(game.CanTap("Fireball/Button"));
  LevelPlay::Current().PowerUpUI().HidePowerUpInfo();
  game.Play(0.5);
  EXPECT_TRUE(game.CanTap("Fireball/Button"));
  // Showing and hiding the explanation must not arm anything by the way.
  EXPECT_FALSE(game.PowerUpIsArmed());
}

TEST(BoostsAndPowerUps, ArePaidOnceEvenIfTheAnswerIsLostOrLate) {
  // Returns a reference, since a copy would take the settings without any effect on the backend.
  // It is looked up at each use, because the list of mishaps outlives the single games.
  const auto faults = []() -> auto& { return Platform::Faults::Of(Platform::Service::Backend); };
  const std::pair<const char*, std::function<void()>> mishaps[] = {
      {"the answer is lost", [&] { faults().LoseNextAnswers(1); }},
      {"two requests fail", [&] { faults().FailNext(2); }},
      {"the answer is late", [&] { faults().SetDelay(PowerUpGame::laterThanTheSpinner); }}};
  // Six games in all, two items with three mishaps each, so that no mishap influences the next.
  for (const auto& [item, button] : aPowerUpAndABoost)
    for (const auto& [name, mishap] : mishaps) {
      SCOPED_TRACE(std::string(button) + ", " + name);
      PowerUpGame game;
      ASSERT_TRUE(game.StartAtLevel(18));
      game.OpenPurchaseDialog(item, button);
      const int gems = game.GemsOnBackend(), price = game.PriceInDialog();

      // Set when the dialog is already open, so that the fault meets the purchase itself.
      mishap();
      game.DoubleTap("PurchaseConfirmUI/Confirm");
      // Longer frames of 0.1 seconds make this 210 steps, as nothing here depends on a smooth
      // picture.
      game.Play(PowerUpGame::untilTheSpinnerGivesUp, /*frame=*/0.1);
      // An empty queue means that the purchase was answered in time. With the answer delayed by 25
      // seconds, it is still waiting.
      const bool isAnswered = game.Queue().ActionQueueCount() == 0;
      if (!isAnswered) {  // the player tries again, which must not cost more
        // Opens the dialog again if it has closed. The result is ignored, because the dialog may
        // as well still be open.
        game.Tap(button, 1);
        ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      }
      // Must come before the comparison, which itself fetches from the backend and would be
      // delayed too.
      Platform::Faults::Clear();

      // Exactly one bundle and one price, however often the player tapped or the game repeated its
      // request.
      game.ExpectOwnedAndGems(item, PowerUpGame::usesInABundle, gems - price);
      EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
    }
}

TEST(BoostsAndPowerUps, CostNothingIfTheBackendRefusesThePurchase) {
  for (const auto& [item, button] : aPowerUpAndABoost) {
    SCOPED_TRACE(button);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(18));
    game.OpenPurchaseDialog(item, button);
    const int gems = game.GemsOnBackend();

    // The backend refuses as long as this object exists, which is until the end of the round.
    const Engine::HttpRoute refusal = game.Refusing("PurchaseItem");
    game.DoubleTap("PurchaseConfirmUI/Confirm");
    game.Play(PowerUpGame::untilTheSpinnerGivesUp, /*frame=*/0.1);

    // The game may show the item early, but after the refusal both sides must be back at 0 items
    // and the old number of gems.
    game.ExpectOwnedAndGems(item, /*owned=*/0, gems);
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  }
}

// An armed power-up would prevent the offer. So this tap must no longer arm one.
TEST(ContinueOffer, OpensEvenIfAPowerUpIsTappedAfterTheLastBubble) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpFireball, 1);
  // Shoots until one bubble is left. Draining the bar each time also keeps it from adding bubbles,
  // which would prolong the loop.
  do {
    ASSERT_TRUE(game.Shoot());
    ASSERT_TRUE(game.AwaitReadyLauncher());
    game.Level().DrainCharger(100);  // a full bar would load its special bubble
  } while (game.BubblesLeft() > 1);

  ASSERT_TRUE(game.Tap("ChargeBar/Touch"));  // gives the last bubble to the bar
  // A short moment in which the last bubble is spent but the offer has not opened yet. The tap on
  // the fireball has to fall into it.
  game.Play(0.3);
  ASSERT_TRUE(game.Tap("Fireball/Button"));

  EXPECT_TRUE(game.Until([&] { return game.CanTap("PurchaseConfirmUI/Continue"); }, 7));
}

// The backend's settings can give the offer a countdown. By default, as here, it has none.
TEST(ContinueOffer, WithoutACountdownShowsAtOnceHowMuchOfTheGoalIsMissing) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  // The offer is made up by hand, so that its numbers do not depend on how the level was played.
  const Gameplay::ContinueOffer offer{.level = *game.Level().Level(),
                                      .mode = Gameplay::GameplayMode::Standard,
                                      .objectiveValue = 9,
                                      .objectiveTarget = 11,  // so 2 are missing
                                      .cheated = false,
                                      .waitingLevel = game.Level()};
  LevelPlay::Current().DesperateBuy().Show(offer, /*collectiblesLeft=*/0);
  auto& screen = ServiceLocator::GetUIService()->GetCachedUIContainer<PurchaseConfirmUI>().Object();
  const std::string whatIsMissing = Gameplay::DesperateBuyOffer::ObjectiveText(offer, /*collectiblesLeft=*/0);
  // No time passes between Show and these checks. A text that is only filled in by an animation
  // would fail here.
  EXPECT_EQ(screen.Find("Panel/Description")->Get<Engine::Text>()->Value(), whatIsMissing);
  EXPECT_FALSE(screen.Find("Panel/Timer")->ActiveSelf());
}

// After the spinner has given up, the payment is still open. A second tap must bring a notice
// instead of a second payment.
TEST(ContinueOffer, AsksThePlayerToWaitForALateAnswerAndIsPaidOnce) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  const int gems = game.GemsOnBackend(), bubbles = game.BubblesLeft();
  game.OpenContinueOffer();
  Platform::Faults::Of(Platform::Service::Backend).SetDelay(PowerUpGame::laterThanTheSpinner);
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  game.Play(PowerUpGame::untilTheSpinnerGivesUp, /*frame=*/0.1);
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  // Falls into the few seconds between the end of the spinner at 21 and the answer at 25.
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  EXPECT_TRUE(game.Until([&] { return game.CanTap("Dialog/Confirm"); }, 2))
      << "a notice must ask the player to wait";

  Platform::Faults::Clear();
  // Now the late answer arrives, and it alone has to close both screens and hand out the bubbles.
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.AwaitNewBubbles());
  EXPECT_EQ(ServiceLocator::GetUIService()->PopupCount(), 0)
      << "the answer must close the offer and the notice";
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
}

// The gems are taken although the player has given up waiting. The game has to remember this, in
// memory as well as across a kill.
TEST(ContinueOffer, IfItsPaymentSucceedsAfterItWasDeclinedTheNextOfferIsFree) {
  for (const bool isKilled : {false, true}) {
    SCOPED_TRACE(isKilled ? "the game is killed before the next offer" : "the game goes on");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(18));
    const int gems = game.GemsOnBackend();
    game.OpenContinueOffer();
    Platform::Faults::Of(Platform::Service::Backend).SetDelay(PowerUpGame::laterThanTheSpinner);
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    // The limit of 24 seconds lies after the spinner gives up and before the answer at 25, so the
    // offer is declined while its payment is open.
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel", 24));  // as soon as the spinner gives up
    Platform::Faults::Clear();
    // The payment succeeds here, when the level is already lost.
    ASSERT_TRUE(game.EmptyQueue());

    if (isKilled) {
      game.Kill();
      ASSERT_TRUE(game.StartAtLevel(18));
    } else {
      ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
      ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    }
    const int bubbles = game.BubblesLeft();
    game.OpenContinueOffer();  // already paid for, so the bubbles come without a tap
    ASSERT_TRUE(game.AwaitNewBubbles());
    EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
    // The price was paid once, for the declined offer, and the bubbles of the next one were free.
    EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));

    // The credit must be gone after one use, so this offer has to ask for gems again.
    game.OpenContinueOffer();
    EXPECT_TRUE(game.Until([] { return AccountGame::CanTap("PurchaseConfirmUI/Continue"); }, 5))
        << "the late answer must pay for only one offer";
  }
}

TEST(ContinueOffer, IfTheGameIsKilledDuringItsPaymentTheNextOfferIsFree) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  const int gems = game.GemsOnBackend();
  game.KillDuringPaymentOfContinueOffer();

  ASSERT_TRUE(game.StartAtLevel(18));  // meanwhile, the backend answers
  const int bubbles = game.BubblesLeft();
  game.OpenContinueOffer();  // already paid for, so the bubbles come without a tap
  ASSERT_TRUE(game.AwaitNewBubbles());
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
  // After the restart the game must have learnt of the payment, too. Its balance is compared with
  // the backend's to prove it.
  EXPECT_EQ(game.User().Gems.Value(), game.GemsOnBackend());
}

TEST(ContinueOffer, CannotBePaidAgainWhileAPaymentBeforeAKillHasNoAnswer) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  const int gems = game.GemsOnBackend();
  game.KillDuringPaymentOfContinueOffer();

  // Does the steps of StartAtLevel by hand, because the route has to be in place after the launch
  // and before loading, when the old payment is sent again.
  game.Launch();
  // Held by a pointer, so that the test can end the failure in the middle by destroying it.
  std::unique_ptr<Engine::HttpRoute> failure(new Engine::HttpRoute(game.Answering("PurchaseItem", 503)));
  LevelPlay::BeginWith(18);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  // Counted before the offer opens. No bubbles may come from the old payment while it has no
  // answer.
  const int bubbles = game.BubblesLeft();
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  ASSERT_TRUE(game.Tap("Dialog/Confirm")) << "the player must be told to wait";

  failure.reset();
  ASSERT_TRUE(game.EmptyQueue());  // now the first payment is confirmed, and the next tap is free
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  ASSERT_TRUE(game.AwaitNewBubbles());
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
  // One price for two taps in two runs of the game: the first payment also covers the second tap.
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
  EXPECT_EQ(game.User().Gems.Value(), game.GemsOnBackend());
}

TEST(GameplayUI, TheBackKeyDoesNotOfferToGiveUpAWonLevel) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.Shoot());
  Vexo::UIService& screens = *ServiceLocator::GetUIService();
  game.Level().InstantWin();
  // Waits for the banner to open and then to close, which leads into the short gap before the
  // result. In that gap no popup is open that could take the back key.
  ASSERT_TRUE(game.Until([&] { return screens.PopupCount() == 1; }));
  ASSERT_TRUE(game.Until([&] { return screens.PopupCount() == 0; }))
      << "the banner must close before the result opens";
  screens.BackButtonPressed();
  EXPECT_EQ(screens.PopupCount(), 0) << "the back key must not ask whether to give up";
}

TEST(PreGameUI, RetryNeedsALifeAndContinuesAfterARefill) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  LivesService::Instance().SetLives(0);
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Close"));
  game.Play(1);
  // Without a life, the tap on Retry must leave the level lost. Closing the shop for lives must
  // not start it either.
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Refill"));
  // The refill may ask for a confirmation, which is given as soon as it appears. The level must
  // then start without another tap on Retry.
  ASSERT_TRUE(game.Until([&] {
    if (game.CanTap("PurchaseConfirmUI/Confirm")) game.Tap("PurchaseConfirmUI/Confirm");
    return game.Level().State() == LevelState::Playing;
  }));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.Lives(), game.allLives - 1) << "the refill gives all lives, and the next try takes one";
  EXPECT_EQ(game.LivesOnBackend(), game.allLives - 1);
}

TEST(PreGameUI, ClosesWithTheBackKeyAndReopeningItLeaksNoListeners) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  // The pre-game screen listens to the inventory while it is open, so this count shows whether it
  // removes its listener on closing.
  const auto listeners = [] { return InventoryService::Instance().OnInventoryUpdated.ListenerCount(); };
  const int before = listeners();
  // Many rounds make even a small leak plain: one listener left behind each time would raise the
  // count by 100.
  for (int i = 0; i < 100; ++i) ASSERT_TRUE(game.ClosePreGameWithBackKeyAndReopenIt());
  EXPECT_EQ(listeners(), before);
}

TEST(PreGameUI, ADoubleTapOnPlayOrRetryTakesOnlyOneLife) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  // A second listener left on the Play button by reopening would cost a second life below.
  ASSERT_TRUE(game.ClosePreGameWithBackKeyAndReopenIt());  // must not make Play start the level twice, either
  const int lives = game.Lives();

  game.DoubleTap("PreGameUI/Play");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.Lives(), lives - 1);

  ASSERT_TRUE(game.LoseLevel());
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  // One life for Play and one for Retry, in spite of four taps.
  EXPECT_EQ(game.Lives(), lives - 2);
}

TEST(PreGameUI, StartsItsLevelEvenIfANoticeOpensAfterTheTapOnPlay) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  // The notice opens after the tap and before the level has started, and must not stop the start.
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show("Sorry", "The picture can't be saved.");
  EXPECT_TRUE(game.EnterLevelAndAwaitGifts());
}

TEST(PreGameBoosts, WorkFromTheStartOfOneLevelAndCostOneUseAtItsFirstShot) {
  constexpr int bubblesOfBoost = 5;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  const int gems = game.User().Gems.Value();
  // Spends the first try, in which the pet adds its own bubbles. What is counted afterwards can be
  // compared with the later tries.
  ASSERT_TRUE(game.LoseLevelAndRetry());
  const int bubbles = game.BubblesLeft();  // of the level alone, as the pet helps only in the first try

  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("Boost3/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");  // buys a bundle, and selects one of its boosts
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.BubblesLeft(), bubbles + bubblesOfBoost);
  // The boost already works, but still all 3 are owned, as it is charged only with the first shot.
  EXPECT_EQ(game.Owned(ItemType::AdditionalHopperBubbles), game.usesInABundle);

  // Two shots, to show that only the first one is charged: 3 owned become 2, not 1.
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AdditionalHopperBubbles), game.usesInABundle - 1);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("AdditionalHopperBubblesBundle"));

  ASSERT_TRUE(game.LoseLevelAndRetry());
  EXPECT_EQ(game.BubblesLeft(), bubbles) << "a boost must last for one level";
}

TEST(BoostsAndPowerUps, AnalyticsHearsAtALevelsEndWhatWasUsedAndWhatIsLeft) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  // The amounts differ, so that mixed-up reports are noticed: 3 boosts become 2, and 2 fireballs
  // become 1.
  game.Give(ItemType::AdditionalHopperBubbles, 3);
  game.Give(ItemType::PowerUpFireball, 2);
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("Boost3/Button"));
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  ASSERT_TRUE(game.Shoot());

  // Remembers how many reports there were, in order to cut them off below. The signed type is what
  // the iterator arithmetic expects.
  const auto reportsBefore = static_cast<std::ptrdiff_t>(game.InventoryReports().size());
  ASSERT_TRUE(game.LoseLevel());
  const std::vector<std::string> all = game.InventoryReports(),
                                 atTheEnd(all.begin() + reportsBefore, all.end());
  // Read after the loss, as the report is written then and losing may change the number of lives.
  const std::string gems = std::to_string(game.User().Gems), coins = std::to_string(game.User().Coins),
                    lives = std::to_string(game.Lives());
  EXPECT_EQ(atTheEnd,
            (std::vector<std::string>{
                "powerup_used: PowerUpFireball, 1 used, 1 left",
                "boosters_used: AdditionalHopperBubbles, 1 used, 2 left",
                "inventory: " + gems + " gems, " + coins + " coins, " + lives + " lives",
                "inventory: 2 AdditionalHopperBubbles, no AimLineExtension, no AdditionalLauncherSlot",
                "inventory: 1 PowerUpFireball, no PowerUpClusterBomb, no PowerUpRainbowBlast"}));
}

// The fireball from the ad has to survive leaving the level, and is spent only by a shot.
TEST(PreGameUI, WatchingAnAdGivesAFireballForTheNextTry) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  ASSERT_TRUE(game.LoseLevelAndGetFireballOfAd());
  EXPECT_EQ(game.Level().State(), LevelState::Playing) << "the next try must begin right after the ad";

  // The player leaves that try without a shot, and comes back.
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.Tap("PromotionUI/Close"));  // an offer opens by itself on the island
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }))
      << "a fireball that was not shot must be kept";

  // Given only now, when the ad's fireball is already armed, to see which of the two the shot
  // takes.
  game.Give(ItemType::PowerUpFireball, 1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1)
      << "the shot must use up the ad's fireball, not the player's own";
}

TEST(PreGameUI, HidesTheAdButtonWhenNoAdIsAvailable) {
  PowerUpGame game;
  game.Launch();
  // Neither of the two ad networks has an ad, which the game finds out when the button is tapped.
  Platform::EmbeddedAds::Instance().idsWithoutAds = {"zone_level_failed", "video_level_failed"};
  LevelPlay::BeginWith(30);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());

  using Gameplay::UI::PreGameUI;
  auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
  // Opens the screen in a retry state without a lost level before it. Retry is offered, but no ad.
  screen.Show(*ServiceLocator::GetGameService(), PreGameUI::PreGameUIState::DailyChallengeRetry,
              Gameplay::GameplayMode::Standard);
  game.Play(1);
  EXPECT_TRUE(game.CanTap("PreGameUI/Retry"));
  EXPECT_FALSE(game.CanTap("PreGameUI/WatchAd")) << "only a lost level earns an ad";
  screen.InstantClose();

  ASSERT_TRUE(game.LoseLevel());
  // The button is still there at first. Only the failed attempt to get an ad makes it disappear.
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("PreGameUI/WatchAd"));
  EXPECT_TRUE(game.CanTap("PreGameUI/Retry"));
}

// Follows one fireball through three levels: the event level must ignore it, the next standard
// level must arm it, and the one after that must not have it any more.
TEST(PreGameUI, KeepsTheFireballOfAnAdWhileAnEventLevelIsPlayed) {
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or a dialog asks about this
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.LoseLevelAndGetFireballOfAd());

  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterEventLevel(Gameplay::GameplayMode::CollectionEvent));
  EXPECT_FALSE(game.PowerUpIsArmed()) << "the fireball is not for levels of an event";
  // Even a shot in the event level must not use up the fireball that is kept for later.
  ASSERT_TRUE(game.Shoot());

  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5)) << "the next standard level must get it";
  ASSERT_TRUE(game.Shoot());

  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.PowerUpIsArmed()) << "a fireball that was shot must be gone";
}

TEST(PreGameUI, KeepsTheFireballOfAnAdIfTheNextLevelIsLeftDuringItsBanner) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or a dialog asks about this
  ASSERT_TRUE(game.LoseLevelAndGetFireballOfAd());
  ASSERT_TRUE(game.LeaveAndOpenPreGame());

  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  // The level counts as playing while the banner with its goal is still open. Leaving at this
  // point is earlier than the fireball can be armed.
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());  // the banner with the level's goal is still open

  // Enters the level a second time, where the fireball must still be available.
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
}

TEST(PreGameUI, KeepsTheFireballOfAnAdIfNoLifeIsLeftForTheNextTry) {
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or a dialog asks about this
  // For the daily challenge at the end of this test.
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.LoseLevel());
  // Taps the button itself instead of using the helper, because the ad has to stay open while the
  // lives are taken away.
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));  // gives a fireball for the next try
  ASSERT_TRUE(game.Until([] { return Platform::Prompts::Current() != nullptr; }));
  LivesService::Instance().SetLives(0);  // as if unlimited lives ended during the ad
  // Ends the ad by hand. The reward is earned, but the next try can't begin without a life.
  Platform::Prompts::Choose("finish");

  // The player can't go on, and returns to the island, where an offer opens by itself.
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Close"));
  game.Play(1);
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));
  ASSERT_TRUE(game.Tap("PromotionUI/Close"));

  // A daily challenge needs no life.
  ASSERT_TRUE(game.EnterEventLevel(Gameplay::GameplayMode::DailyChallenge));
  EXPECT_FALSE(game.PowerUpIsArmed()) << "the fireball is not for levels of an event";

  // A standard level costs a life, so some are needed before the fireball can be collected.
  LivesService::Instance().SetLives(3);
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5)) << "the next standard level must get it";
}

TEST(PreGameUI, ReportsOnceWhatThePlayerChoseAfterALoss) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  ASSERT_TRUE(game.LoseLevel());
  // Two quick taps must leave a single "retry" in the reports.
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.LoseLevelAndGetFireballOfAd());
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));

  std::vector<std::string> choices;
  // Three losses with three different choices must give exactly three entries, in the order in
  // which they were made.
  for (const auto& event : DataCortexSendEventService::Instance().QueuedEvents())
    if (event.phylum == "level_fail") choices.push_back(event.order);
  EXPECT_EQ(choices, (std::vector<std::string>{"retry", "ad_view", "cancel"}));
}

TEST(PreGameUI, RestartsALostLevelAtOnceUpToTheFifthLevel) {
  // The two levels on either side of the limit: 5 restarts without a tap, while 6 waits for the
  // player's choice.
  for (const int level : {5, 6}) {
    SCOPED_TRACE(level);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(level));
    ASSERT_TRUE(game.LoseLevel());
    game.Play(2);
    EXPECT_EQ(game.Level().State(), level == 5 ? LevelState::Playing : LevelState::Lost);
  }
}

TEST(PreGameUI, ClosingItAfterALostLevelLeavesTheLevel) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(6));
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));
  // Waits until the level's data are gone and the loading screen has closed, which means that the
  // player is back on the island.
  ASSERT_TRUE(game.Until([] { return !AccountGame::Level().Level() && !Vexo::LoadingScreen::IsActive(); }));
  // Input was paused for the popup and must be free again, or the island could not be used.
  EXPECT_TRUE(game.Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 5));
}

// All four mishaps happen in the same game, one after another. Each round therefore starts from
// the bubbles and gems that the previous one has left.
TEST(ContinueOffer, IsPaidOnceEvenIfTheAnswerIsLostOrLate) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  auto& faults = Platform::Faults::Of(Platform::Service::Backend);
  const std::pair<const char*, std::function<void()>> mishaps[] = {
      {"none", [] {}},
      {"the answer is lost", [&] { faults.LoseNextAnswers(1); }},
      {"two requests fail", [&] { faults.FailNext(2); }},
      {"the answer is late", [&] { faults.SetDelay(PowerUpGame::laterThanTheSpinner); }}};
  for (const auto& [name, mishap] : mishaps) {
    SCOPED_TRACE(name);
    const int bubbles = game.BubblesLeft(), gems = game.GemsOnBackend();
    game.OpenContinueOffer();
    mishap();
    game.DoubleTap("PurchaseConfirmUI/Continue");
    game.Play(PowerUpGame::untilTheSpinnerGivesUp);
    // The offer is still open only if no answer has come yet. After a success it has closed, and
    // there is nothing to repeat.
    if (game.CanTap("PurchaseConfirmUI/Continue")) {  // the player tries again
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    }
    Platform::Faults::Clear();

    // Waits for the new bubbles first, and then for the level to settle. Bubbles that were added
    // twice would show in the second check.
    ASSERT_TRUE(game.Until([&] { return game.BubblesLeft() == bubbles + game.bubblesOfContinueOffer; }));
    ASSERT_TRUE(game.AwaitNewBubbles());
    EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer) << "no more bubbles may follow";
    EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
    EXPECT_EQ(game.User().Gems.Value(), gems - game.Price("DesperateBuy"));
  }
}

TEST(ContinueOffer, DecliningItLosesTheLevel) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel"));
  // The level must count as lost at once, before the pre-game screen has opened.
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  EXPECT_TRUE(game.Until([] { return AccountGame::CanTap("PreGameUI/Retry"); }));
}

// Compares the first try, with the pet, to the second one without it. The difference must be
// exactly the pet's bonus from the catalogue.
TEST(GameplayPet, BringsItsBubblesOnceAndIsThenExhaustedUntilMidnight) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  const auto pet = LevelPlay::Current().Pet().CurrentPet();
  ASSERT_NE(pet, Gameplay::GameplayPet::PetId::None);
  const int withPet = game.BubblesLeft();
  ASSERT_TRUE(game.LoseLevel());
  const std::int64_t timeOfRecovery = game.User().exhaustedPets.nextRefresh;
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  // This banner tells the player that the pet is exhausted, and has to be closed before the level
  // goes on.
  ASSERT_TRUE(game.Tap("UsedPetsInfoUI/Anywhere"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  namespace Catalog = CatalogHelper;
  const int brought = Catalog::GetAdditionalBubblesAmount(Catalog::GetPetBonusItem(pet).itemType);
  EXPECT_GT(brought, 0);
  EXPECT_EQ(game.BubblesLeft(), withPet - brought);

  namespace Dates = Vexo::DateUtilities;
  // Pets wait until the next midnight, which is more than 0 and at most 86400 seconds away.
  const std::int64_t left = timeOfRecovery - Dates::GetCurrentTimestamp(), day = 24 * 3600;  // seconds
  EXPECT_GT(left, 0);
  EXPECT_LE(left, day);
  EXPECT_EQ(Metagame::UI::SecondsUntilPetsWake(), left) << "the pet shop must show the same time";
  // The local time plus the wait must be a whole number of days. At 6:00, for example, 21600 +
  // 64800 = 86400, and the remainder is 0.
  EXPECT_EQ((Dates::GetCurrentLocalTimestamp() + left) % day, 0) << "pets must recover at midnight";
}

TEST(GameplayPet, IsNotExhaustedInTheFirstLevels) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(3));
  ASSERT_NE(LevelPlay::Current().Pet().CurrentPet(), Gameplay::GameplayPet::PetId::None);
  ASSERT_TRUE(game.LoseLevel());
  // Losing level 3 must not put the pet on the list, so that it helps a beginner again in the next
  // try.
  EXPECT_TRUE(game.User().exhaustedPets.pets.empty());
}

// One of the player's pets comes along into the level, and brings additional bubbles. BubblesLeft counts
// them, too.
TEST(GameplayPet, BringsItsBubblesAgainIfTheLevelWasLeftBeforeAShot) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(7));
  const int withPet = game.BubblesLeft();
  // Leaves without a shot, so the pet's bubbles were not used and must come again.
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.BubblesLeft(), withPet);
  // The same must hold after the game was closed and started anew.
  game.Quit();
  ASSERT_TRUE(game.StartAtLevel(7));
  EXPECT_EQ(game.BubblesLeft(), withPet);
}

TEST(GameplayPet, IsExhaustedOnlyForTheDayOnWhichItBroughtItsBubbles) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  // The rest of the day is the day's length minus the seconds that have passed in it. At 22:00,
  // that is 86400 - 79200 = 7200 seconds to skip.
  constexpr std::int64_t day = 24 * 3600;
  // The pet has brought its bubbles before midnight, and the first shot comes after it.
  Engine::Clock::Skip(static_cast<double>(day - Vexo::DateUtilities::GetCurrentLocalTimestamp() % day));
  ASSERT_TRUE(game.Shoot());
  EXPECT_FALSE(game.User().exhaustedPets.pets.empty()) << "the first shot must exhaust the pet, even now";
  game.User().CheckPetRefresh();  // as before the next level
  EXPECT_TRUE(game.User().exhaustedPets.pets.empty()) << "the pet must recover, as its day is over";
}

TEST(GameplayPet, StaysExhaustedIfTheNextLevelIsLeftAtOnce) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.LoseLevel());
  // A copy, since the list in the user's data is what may change below.
  const auto exhausted = game.User().exhaustedPets.pets;
  ASSERT_FALSE(exhausted.empty());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  // Leaves as soon as the level runs, before the pet or a shot could have changed anything.
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  // The list must be exactly the same. Leaving early gives back only what this level has used, not
  // what an earlier one did.
  EXPECT_EQ(game.User().exhaustedPets.pets, exhausted);
}

// A late login may open a dialog about an account conflict at any time. If a banner closed below it, the game
// would log an error.
TEST(LevelBanners, StayOpenUntilADialogAboveThemIsClosed) {
  for (const bool tapped : {false, true}) {  // the banner, just before the dialog opens
    SCOPED_TRACE(tapped ? "the banner is tapped" : "nothing is tapped");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(21));
    Vexo::UIService& screens = *ServiceLocator::GetUIService();
    // Waits for the named banner, covers it with a dialog for longer than it would stay, and
    // checks that it closes only after the dialog was answered.
    const auto coverUntilAnswered = [&](const std::string& name, bool isTapped) {
      ASSERT_TRUE(game.Until([&] { return AccountGame::CanTap(name + "/Anywhere"); }));
      // Taken before the dialog opens, because afterwards the dialog is the top container.
      const Vexo::UIContainer& banner = *screens.GetTopUIContainer();
      if (isTapped) {
        ASSERT_TRUE(game.Tap(name + "/Anywhere"));
      }
      auto& question = screens.GetUIContainer<FacebookConflictUI>();
      question.Show([] {}, [] {});
      game.Play(6);  // longer than any banner stays
      // The dialog must still be on top, so the banner's own timer has neither closed it nor
      // opened the next screen above it.
      EXPECT_EQ(screens.GetTopUIContainer(), &question);
      EXPECT_TRUE(banner.Active()) << name;
      ASSERT_TRUE(game.Tap("FacebookConflictUI/Continue"));
      game.Play(0.5);
      // Half a second after the answer, the banner must have made up for the closing that it had
      // put off.
      EXPECT_FALSE(banner.Active()) << name;
    };
    game.Level().InstantLose();
    coverUntilAnswered("ConfirmLevelFailUI", /*isTapped=*/false);  // a tap closes it at once
    ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    coverUntilAnswered("LevelObjectiveUI", tapped);
    coverUntilAnswered("UsedPetsInfoUI", tapped);
    ASSERT_TRUE(game.Shoot());
    // Announces a win directly, so that the banner for a won level appears without the level being
    // played to its end.
    game.Level().OnLevelEnded().CallListeners(/*won=*/true);
    coverUntilAnswered("LevelObjectiveUI", tapped);
    ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
  }
}

}  // namespace
}  // namespace QIV
