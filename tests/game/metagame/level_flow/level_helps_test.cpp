// Boosts, power-ups, the pet and the continue offer, in the whole game and by their real buttons.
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

struct LevelsOfAnEvent : Engine::Tracked, IEventLevels {
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode) override {
    return {.level = Engine::Load<Gameplay::LevelData>("Levels/2001")};
  }
  int RemaingPumpkinsInLevel() const override { return 0; }
};

class PowerUpGame : public AccountGame {
 public:
  static constexpr double untilTheSpinnerGivesUp = 21, laterThanTheSpinner = 25;  // seconds
  static constexpr int boughtAtOnce = 3;  // power-ups or boosts in a bundle
  static constexpr int bubblesOfContinueOffer = 5;

  ~PowerUpGame() override { EXPECT_EQ(Errors(), std::vector<std::string>()); }

  /// Launches at this level, and plays until the pet has brought its gifts.
  testing::AssertionResult StartAtLevel(int level) {
    Launch();
    LevelPlay::BeginWith(level);
    if (auto loaded = Load(); !loaded) return loaded;
    return EnterLevelAndAwaitGifts();
  }
  testing::AssertionResult EnterLevelAndAwaitGifts() {
    if (auto entered = EnterLevel(); !entered) return entered;
    Play(3);
    return AwaitReadyLauncher();
  }
  testing::AssertionResult AwaitReadyLauncher() {
    return Until([] {
      return Level().LauncherOfLevel().AllowInput() && Level().Rack().IsReadyForNextMove() &&
             !Level().RackIsMoving() && Level().Hopper().PendingAdditionalHopperBubbles() == 0;
    });
  }
  testing::AssertionResult Shoot() {
    if (auto ready = AwaitReadyLauncher(); !ready) return ready;
    const int turn = Level().CurrentTurn().Value();
    const float side = turn % 2 ? 1 : -1;  // a rainbow needs something on its line
    const Engine::Vec2 pixel(Level().GameplayCamera()->WorldToScreen({side, -2, 0}));
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    Play(0.3);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
    if (auto shot = Until([&] { return Level().CurrentTurn().Value() > turn; }, 10); !shot)
      return shot << "no shot was fired";
    Play(1.5);
    return testing::AssertionSuccess();
  }
  testing::AssertionResult LoseLevel() {
    Level().InstantLose();
    return Tap("ConfirmLevelFailUI/Anywhere");
  }
  /// Taps twice before the game has reacted to the first tap.
  void DoubleTap(std::string_view name) {
    ASSERT_TRUE(Until([&] { return CanTap(name); }));
    Play(0.5);
    const Engine::Vec2 pixel = Engine::TapTargets::Find(name)->pixel;
    for (int i = 0; i < 2; ++i) Engine::TapTargets::Tap(pixel), Step(), Step();
  }
  void Give(ItemType item, int amount) {
    User().GrantItem({.itemType = item, .amount = amount});
    ASSERT_TRUE(EmptyQueue());
  }

  /// Sets up tutorials without scripts: all steps are saved but these, which have not started.
  static Vexo::FTUE::Progress& CompleteTutorialsExcept(std::initializer_list<FTUEStep> steps) {
    const std::string script =
        "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n"
        "  Flow\n    FTUEEndFTUE +FlowElement\n  Contextual";
    auto& tutorials = *Engine::World::Current()
                           .Place(Engine::BuildTemplate({"Steps.tree", script}))
                           .Get<FTUE::FTUEService>();
    ServiceLocator::SetFTUEService(&tutorials);
    tutorials.Progress().LoadProgress(Vexo::FTUE::Progress::Factory::CreateFTUEStepDictionary(true, steps));
    return tutorials.Progress();
  }
  /// Goes to the island, and back to the pre-game screen.
  testing::AssertionResult LeaveAndOpenPreGame() {
    ServiceLocator::GetGameService()->StartMetagame(false);
    return Until([this] {
      for (const char* name : {"PromotionUI/Close", "MetagameUI/Play"})
        if (CanTap(name)) Tap(name, 1);
      return CanTap("PreGameUI/Play");
    });
  }

  /// Returns what analytics has heard about power-ups, boosts and the inventory.
  static std::vector<std::string> InventoryReports() {
    std::vector<std::string> reports;
    const auto number = [](std::optional<float> value) {
      return value ? std::to_string(static_cast<int>(*value)) : std::string("-");
    };
    for (const auto& e : DataCortexSendEventService::Instance().QueuedEvents())
      if (e.kingdom == "inventory" && e.phylum != "consumption")
        reports.push_back("inventory " + e.phylum + ": " + number(e.float1) + ' ' + number(e.float2) + ' ' +
                          number(e.float3));
      else if (e.kingdom == "powerup_used" || e.kingdom == "boosters_used")
        reports.push_back(e.kingdom + ' ' + e.phylum + ": " + number(e.float2) + " left, " +
                          number(e.float4) + " used");
    return reports;
  }
  static int Owned(ItemType item) { return LevelPlay::Current().PreGameBoost().GetCount(item); }
  int OwnedOnBackend(ItemType item) {
    for (const auto& instance : FetchFromBackend().UserInventory)
      if (instance.ItemId == ItemTypeStringExtension::ToPlayfabString(item))
        return instance.RemainingUses.value_or(0);
    return 0;
  }
  static int BubblesLeft() { return Level().Hopper().RemainingBubbles(); }
  static bool PowerUpIsArmed() { return LevelPlay::Current().PowerUpUI().HasActivePowerup(); }
};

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
      ASSERT_TRUE(game.Until([&] { return !game.PowerUpIsArmed(); }, 5));
      EXPECT_EQ(game.Owned(c.item), left);
    }
    EXPECT_GE(game.BubblesLeft(), bubbles)  // more if a full charge bar has added some
        << "a power-up must not use up a bubble";
    EXPECT_EQ(game.OwnedOnBackend(c.item), 1);
  }
}

TEST(PowerUps, AQuickTapFiresAnOwnedOneButNotOneThatWasJustBought) {
  for (const bool isBought : {false, true}) {
    SCOPED_TRACE(isBought ? "just bought" : "owned before");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(30));
    if (!isBought) game.Give(ItemType::PowerUpFireball, 1);
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    if (isBought) {
      Platform::Faults::Of(Platform::Service::Backend).SetDelay(3);
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }));
      Platform::Faults::Clear();
    }
    game.Play(0.3);
    ASSERT_TRUE(game.Level().LauncherOfLevel().AllowInput());
    Engine::TapTargets::Tap({540, 1200});  // above the launcher, where a tap shoots
    game.Play(0.1);
    const bool isStillInLauncher = game.Level().LauncherOfLevel().ContainsSpecialBubble();
    EXPECT_EQ(isStillInLauncher, isBought) << "a tap so soon after a purchase may be meant for the dialog";
  }
}

TEST(PowerUps, AreArmedOnceBoughtAndAGiftWaitsUntilTheyAreShot) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  const int gems = game.User().Gems.Value();
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), game.boughtAtOnce);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("FireballBundle"));

  // A pet's fireball is armed once the bought one is shot. It costs nothing, and can't be put back.
  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);
  game.Play(1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), game.boughtAtOnce - 1);
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("PutBack"));
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), game.boughtAtOnce - 1);

  // An armed power-up is spent when its level ends. A gift that waits does not reach the next level.
  ASSERT_TRUE(game.AwaitReadyLauncher());
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpClusterBomb);
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.PowerUpIsArmed());
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), game.boughtAtOnce - 2);
}

TEST(PowerUps, AreNotFiredByAFingerThatWasDownBeforeTheyWereArmed) {
  using Kind = Engine::InputEvent::Kind;
  constexpr Engine::Vec2 pixel{400, 1200};
  for (const double secondsAfterShot : {0.05, 0.4}) {
    SCOPED_TRACE(secondsAfterShot);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(30));
    Engine::TapTargets::Tap(pixel);
    ASSERT_TRUE(
        game.Until([&] { return game.Level().Launcher()->FilledSlots() < 2; }, 1));  // the shot has begun
    // The pet brings a fireball, which is armed once the shot bubble has arrived. Before that, a finger comes
    // down.
    game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);
    game.Play(secondsAfterShot);
    Engine::Input::Take({Kind::TouchDown, 0, pixel});
    ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
    game.Play(1);
    Engine::Input::Take({Kind::TouchUp, 0, pixel});
    game.Play(2);
    EXPECT_TRUE(game.PowerUpIsArmed()) << "lifting that finger must not fire it";
    ASSERT_TRUE(game.Shoot());
    EXPECT_TRUE(game.Until([&] { return !game.PowerUpIsArmed(); }, 5));
  }
}

TEST(BoostsAndPowerUps, AreLockedBeforeTheirTutorialAndFreeDuringIt) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  game.Give(ItemType::PowerUpFireball, 1);
  game.Give(ItemType::AimLineExtension, 1);
  // The tutorials of the fireball and of the first boost are running. Those of the cluster bomb and of the
  // second boost are still to come.
  game.CompleteTutorialsExcept({FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot,
                                FTUEStep::PowerupIntroClusterBombPowerupStep1Level20Finished,
                                FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3,
                                FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1})
      .TriggerFTUEStep(FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3);
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  EXPECT_FALSE(game.CanTap("Boost2/Button"));
  ASSERT_TRUE(game.Tap("Boost1/Button"));
  EXPECT_FALSE(game.CanTap("Boost1/Button")) << "the player must not be able to remove a tutorial's boost";
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());

  EXPECT_FALSE(game.CanTap("ClusterBomb/Button"));
  for (const bool isTutorials : {true, false}) {
    ASSERT_TRUE(game.AwaitReadyLauncher());
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    game.Play(1);
    ASSERT_TRUE(game.PowerUpIsArmed());
    EXPECT_EQ(game.CanTap("PutBack"), !isTutorials) << "only the player's own may be put back";
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AimLineExtension), 1);
}

TEST(BoostsAndPowerUps, AFreeOneOfATutorialIsUsedBeforeThePlayersOwn) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  constexpr int owned = 2;
  game.Give(ItemType::PowerUpFireball, owned);
  game.CompleteTutorialsExcept({FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot});
  auto& bar = LevelPlay::Current().PowerUpUI();
  bar.grantInfinitAmountofFreePowerupsForFTUE = false;  // only amountOfFreeFTUEItemsToGrant are free
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  using Supply = Gameplay::UI::PowerUpItemUI::Supply;
  const auto& button = *bar.FindPowerUpDataByItemType(ItemType::PowerUpFireball);
  for (int use = 0; use <= bar.amountOfFreeFTUEItemsToGrant; ++use) {
    ASSERT_TRUE(game.AwaitReadyLauncher());
    EXPECT_EQ(button.CurrentSupply(),
              use < bar.amountOfFreeFTUEItemsToGrant ? Supply::Tutorial : Supply::Inventory);
    if (use == 0) {  // a paused bar must ignore the tap
      bar.Pause();
      ASSERT_TRUE(game.Tap("Fireball/Button"));
      game.Play(1);
      EXPECT_FALSE(game.PowerUpIsArmed());
      bar.UnPause();
    }
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 2));
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), owned - 1);
  bar.Initialize(*ServiceLocator::GetGameService(), LevelPlay::Current().Session(), /*restart=*/false);
  EXPECT_EQ(button.CurrentSupply(), Supply::Tutorial) << "the next level must show the new free uses at once";
}

TEST(BoostsAndPowerUps, AreNotFreeInEventLevelsEvenDuringTheirTutorial) {
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or the game asks in between
  game.Give(ItemType::AdditionalLauncherSlot, 2);
  constexpr FTUEStep slot = FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1;
  game.CompleteTutorialsExcept({FTUEStep::PowerupIntroClusterBombPowerupStep3Level21WaitForPowerupShot, slot})
      .TriggerFTUEStep(slot);
  LevelPlay::Current().SetEventLevels(&event);
  using Gameplay::UI::PreGameUI, Gameplay::GameplayMode;
  const std::pair<PreGameUI::PreGameUIState, GameplayMode> events[] = {
      {PreGameUI::PreGameUIState::CollectionEventStandard, GameplayMode::CollectionEvent},
      {PreGameUI::PreGameUIState::DailyChallengeStandard, GameplayMode::DailyChallenge}};
  int owned = 2;  // one is used in each event
  for (const auto& [state, mode] : events) {
    SCOPED_TRACE(owned);
    ASSERT_TRUE(game.LeaveAndOpenPreGame());
    auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
    screen.InstantClose();
    screen.Show(*ServiceLocator::GetGameService(), state, mode);
    ASSERT_TRUE(game.Tap("Boost2/Button"));
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    EXPECT_FALSE(game.CanTap("ClusterBomb/Button")) << "a power-up must be locked until its tutorial";
    ASSERT_TRUE(game.Shoot());
    EXPECT_EQ(game.Owned(ItemType::AdditionalLauncherSlot), --owned);
  }
}

TEST(PowerUps, ArmingAndPuttingBackAllocatesNoMemory) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpFireball, 1);
  Gameplay::UI::PowerUpUI& bar = LevelPlay::Current().PowerUpUI();
  std::uint64_t allocations = 0;
  for (int round = 0; round < 3; ++round) {  // only the last round is judged: the others fill the pools
    const std::uint64_t before = Engine::Memory::Allocations();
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
    ASSERT_NE(LevelPlay::Current().Pet().CurrentPet(), Gameplay::GameplayPet::PetId::None);
    ASSERT_TRUE(game.Shoot());  // uses up the boosts
    ASSERT_TRUE(game.EmptyQueue());
    DataCortexSendEventService::Instance().SaveIfDirty();
    Engine::Audio::FinishUnpacking();

    const std::uint64_t before = Engine::Memory::Allocations();
    for (const ItemType item :
         {ItemType::PowerUpFireball, ItemType::PowerUpClusterBomb, ItemType::PowerUpRainbowBlast}) {
      game.Level().OnPetPowerUpIsRequired().CallListeners(item);
      ASSERT_TRUE(game.Until([] { return PowerUpGame::PowerUpIsArmed(); }));
      ASSERT_TRUE(game.Shoot());
    }
    ASSERT_TRUE(game.Shoot());
    allocations = Engine::Memory::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u);
}

TEST(PowerUps, GiftsOfTheContinueOfferAndOfAPetCostNothing) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpClusterBomb, 1);
  const int bubbles = game.BubblesLeft();
  // The player buys a continue offer that contains a cluster bomb.
  game.Level().DesperateAction(game.bubblesOfContinueOffer, ItemType::PowerUpClusterBomb);
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 10));
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer)
      << "the power-up must wait for the bought bubbles";
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpClusterBomb), 1);

  // The mythic pet brings a fireball into the next level.
  constexpr Gameplay::GameplayPet::PetId mythicPet{172};
  constexpr ItemType gift = ItemType::PowerUpFireball;
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  Backend::InAppPurchaseService::Instance().BuyProduct("KingCrumbleOffer");
  ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
  ASSERT_TRUE(game.User().InventoryContainsPet(mythicPet));
  game.Give(gift, 1);
  const int owned = game.Owned(gift);
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 20));
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(gift), owned);
}

TEST(PowerUps, TheirButtonsHideWhileTheSpecialPowerIsExplained) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  LevelPlay::Current().PowerUpUI().ShowPowerUpInfo(/*isSpecialPower=*/true);
  game.Play(0.5);
  EXPECT_FALSE(game.CanTap("Fireball/Button"));
  LevelPlay::Current().PowerUpUI().HidePowerUpInfo();
  game.Play(0.5);
  EXPECT_TRUE(game.CanTap("Fireball/Button"));
  EXPECT_FALSE(game.PowerUpIsArmed());
}

TEST(BoostsAndPowerUps, ArePaidOnceEvenIfTheAnswerIsLostOrLate) {
  const auto faults = []() -> auto& { return Platform::Faults::Of(Platform::Service::Backend); };
  std::unique_ptr<Engine::HttpRoute> refusal;
  const struct {
    const char* name;
    std::function<void()> arrange;
    int bundlesBought;
  } answers[] = {
      {"lost", [&] { faults().LoseNextAnswers(1); }, 1},
      {"after failures", [&] { faults().FailNext(2); }, 1},
      {"refused", [&] { refusal.reset(new Engine::HttpRoute(AccountGame::Refusing("PurchaseItem"))); }, 0},
      {"late", [&] { faults().SetDelay(PowerUpGame::laterThanTheSpinner); }, 1}};
  for (const auto& [item, button] : {std::pair(ItemType::PowerUpFireball, "Fireball/Button"),
                                     std::pair(ItemType::AimLineExtension, "Boost1/Button")})
    for (const auto& answer : answers) {
      SCOPED_TRACE(std::string(button) + ", " + answer.name);
      PowerUpGame game;
      ASSERT_TRUE(game.StartAtLevel(18));
      if (item == ItemType::AimLineExtension) {
        ASSERT_TRUE(game.LoseLevel());
      }
      ASSERT_TRUE(game.Tap(button));
      const int gems = game.GemsOnBackend();
      const auto price =
          static_cast<int>(ServiceLocator::GetUIService()->GetUIContainer<PurchaseConfirmUI>().Price());
      answer.arrange();
      game.DoubleTap("PurchaseConfirmUI/Confirm");
      game.Play(PowerUpGame::untilTheSpinnerGivesUp, 0.1);
      if (game.Queue().ActionQueueCount() > 0) {  // the spinner has given up, and the player tries again
        game.Tap(button, 1);
        ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      }
      Platform::Faults::Clear();
      refusal.reset();
      EXPECT_EQ(game.GemsOnBackend(), gems - price * answer.bundlesBought);
      EXPECT_EQ(game.User().Gems.Value(), gems - price * answer.bundlesBought);
      EXPECT_EQ(game.OwnedOnBackend(item), game.boughtAtOnce * answer.bundlesBought);
      EXPECT_EQ(game.Owned(item), game.boughtAtOnce * answer.bundlesBought);
      EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
    }
}

TEST(ContinueOffer, OpensAlsoWhenAPowerUpIsTappedAfterTheLastBubbleWasGivenToTheChargeBar) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.Give(ItemType::PowerUpFireball, 1);
  do {
    ASSERT_TRUE(game.Shoot());
    ASSERT_TRUE(game.AwaitReadyLauncher());
    game.Level().DrainCharger(100);  // a full bar would load its special bubble
  } while (game.BubblesLeft() > 1);
  ASSERT_TRUE(game.Tap("ChargeBar/Touch"));
  game.Play(0.3);
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.Play(2);
  if (game.CanTap("PutBack")) game.Tap("PutBack");
  EXPECT_TRUE(game.Until([&] { return game.CanTap("PurchaseConfirmUI/Continue"); }, 5))
      << "the offer must open when no bubble is left";
}

TEST(ContinueOffer, ShowsAtOnceWhatIsMissing) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  const Gameplay::ContinueOffer offer{.level = *game.Level().Level(),
                                      .mode = Gameplay::GameplayMode::Standard,
                                      .objectiveValue = 9,
                                      .objectiveTarget = 11,  // so 2 are missing
                                      .cheated = true,        // a purchase would not be reported
                                      .waitingLevel = game.Level()};
  LevelPlay::Current().DesperateBuy().Show(offer, /*collectiblesLeft=*/0);
  auto& screen = ServiceLocator::GetUIService()->GetCachedUIContainer<PurchaseConfirmUI>().Object();
  // With a countdown, this text would come only at its end.
  EXPECT_EQ(screen.Find("Panel/Description")->Get<Engine::Text>()->Value(),
            Gameplay::DesperateBuyOffer::ObjectiveText(offer, 0));
  EXPECT_FALSE(screen.Find("Panel/Timer")->ActiveSelf());
}

TEST(ContinueOffer, AsksThePlayerToWaitForALateAnswerAndIsPaidOnce) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  const int gems = game.GemsOnBackend(), bubbles = game.BubblesLeft();
  game.OpenContinueOffer();
  Platform::Faults::Of(Platform::Service::Backend).SetDelay(PowerUpGame::laterThanTheSpinner);
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  game.Play(PowerUpGame::untilTheSpinnerGivesUp, 0.1);
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  EXPECT_TRUE(game.Until([&] { return game.CanTap("Dialog/Confirm"); }, 2))
      << "a notice must ask the player to wait";
  Platform::Faults::Clear();
  ASSERT_TRUE(game.EmptyQueue());
  // Waits until the same level goes on with the bought bubbles.
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(ServiceLocator::GetUIService()->PopupCount(), 0)
      << "the answer must close the offer and the notice";
  EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
}

TEST(ContinueOffer, IfItsPaymentSucceedsAfterItWasDeclinedTheNextOfferIsFree) {
  for (const bool isKilled : {false, true}) {
    SCOPED_TRACE(isKilled ? "the game is killed before the next offer" : "the game goes on");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(18));
    const int gems = game.GemsOnBackend();
    game.OpenContinueOffer();
    Platform::Faults::Of(Platform::Service::Backend).SetDelay(PowerUpGame::laterThanTheSpinner);
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel", 24));  // as soon as the spinner gives up
    Platform::Faults::Clear();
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
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
    EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
    game.OpenContinueOffer();
    EXPECT_TRUE(game.Until([] { return AccountGame::CanTap("PurchaseConfirmUI/Continue"); }, 5))
        << "the late answer must pay for only one offer";
  }
}

TEST(ContinueOffer, IfTheGameIsKilledDuringItsPaymentTheNextOfferIsFree) {
  for (const bool isAnswerStillLate : {false, true}) {
    SCOPED_TRACE(isAnswerStillLate ? "the backend still fails after the restart"
                                   : "the backend works after the restart");
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(18));
    const int gems = game.GemsOnBackend();
    game.OpenContinueOffer();
    Platform::Faults::Of(Platform::Service::Backend).LoseNextAnswers(1);
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    game.Kill();
    std::unique_ptr<Engine::HttpRoute> failure;
    game.Launch();
    if (isAnswerStillLate) failure.reset(new Engine::HttpRoute(AccountGame::Answering("PurchaseItem", 503)));
    LevelPlay::BeginWith(18);
    ASSERT_TRUE(game.Load());
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    const int bubbles = game.BubblesLeft();
    game.OpenContinueOffer();
    if (isAnswerStillLate) {
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
      ASSERT_TRUE(game.Tap("Dialog/Confirm")) << "the player must be told to wait";
      failure.reset();
      ASSERT_TRUE(game.EmptyQueue());
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    }
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
    EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("DesperateBuy"));
    EXPECT_EQ(game.User().Gems.Value(), game.GemsOnBackend());
  }
}

TEST(GameplayUI, TheBackKeyDoesNotOfferToGiveUpAWonLevel) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.Shoot());
  Vexo::UIService& screens = *ServiceLocator::GetUIService();
  game.Level().InstantWin();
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
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Refill"));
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
  const auto listeners = [] { return InventoryService::Instance().OnInventoryUpdated.ListenerCount(); };
  const int before = listeners();
  for (int i = 0; i < 100; ++i) {
    ServiceLocator::GetUIService()->BackButtonPressed();
    ASSERT_TRUE(game.Until([] { return AccountGame::CanTap("MetagameUI/Play"); }, 2));
    ASSERT_TRUE(game.Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 2));
    ASSERT_TRUE(game.Tap("MetagameUI/Play"));
    ASSERT_TRUE(game.Until([] { return AccountGame::CanTap("PreGameUI/Play"); }, 2));
  }
  EXPECT_EQ(listeners(), before);
  const int lives = game.Lives();
  game.DoubleTap("PreGameUI/Play");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.Lives(), lives - 1);
}

TEST(PreGameUI, StartsItsLevelEvenIfANoticeOpensAfterTheTapOnPlay) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(18));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show("Sorry", "The picture can't be saved.");
  EXPECT_TRUE(game.EnterLevelAndAwaitGifts());
}

TEST(PreGameBoosts, WorkFromTheStartAndCostOneUseAtTheFirstShot) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  const int gems = game.User().Gems.Value();
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  const int withoutPet = game.BubblesLeft();  // after the first try, the pet rests and brings no reward

  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("Boost3/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");
  const int lives = game.Lives();
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.Lives(), lives - 1);
  constexpr int bubblesOfBoost = 5;
  EXPECT_EQ(game.BubblesLeft(), withoutPet + bubblesOfBoost);
  EXPECT_EQ(game.Owned(ItemType::AdditionalHopperBubbles), game.boughtAtOnce);
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AdditionalHopperBubbles), game.boughtAtOnce - 1);
  EXPECT_EQ(game.GemsOnBackend(), gems - game.Price("AdditionalHopperBubblesBundle"));

  // At the level's end, analytics hears what was used and what is left.
  game.Give(ItemType::PowerUpFireball, 2);
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  ASSERT_TRUE(game.Shoot());
  const std::size_t reported = game.InventoryReports().size();
  ASSERT_TRUE(game.LoseLevel());
  auto reports = game.InventoryReports();
  reports.erase(reports.begin(), reports.begin() + static_cast<std::ptrdiff_t>(reported));
  const std::string balances = std::to_string(game.User().Gems.Value()) + ' ' +
                               std::to_string(game.User().Coins.Value()) + ' ' + std::to_string(game.Lives());
  // The last two lines count the kinds that the player has. "-" stands for one that the player lacks.
  EXPECT_EQ(reports, (std::vector<std::string>{"powerup_used PowerUpFireball: 1 left, 1 used",
                                               "boosters_used AdditionalHopperBubbles: 2 left, 1 used",
                                               "inventory currencies: " + balances,
                                               "inventory boosters: 2 - -", "inventory powerups: 1 - -"}));
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.BubblesLeft(), withoutPet) << "a boost must last for one level";
}

TEST(PreGameUI, WatchingAnAdGivesAFireballForTheNextTry) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  ASSERT_TRUE(game.LoseLevel());
  Platform::Prompts::SetViewer(nullptr);  // the ad is watched to its end without the test
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }));
  EXPECT_EQ(game.Level().State(), LevelState::Playing);
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.Tap("PromotionUI/Close"));
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }))
      << "a fireball that was not shot must be kept";
  game.Give(ItemType::PowerUpFireball, 1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1)
      << "the shot must use up the ad's fireball, not the player's own";
}

TEST(PreGameUI, HidesTheAdButtonWhenNoAdIsAvailable) {
  PowerUpGame game;
  game.Launch();
  // Neither of the two ad networks has an ad, which the game finds out when the button is tapped.
  Platform::EmbeddedAds::Instance().withoutAds = {"zone_level_failed", "video_level_failed"};
  LevelPlay::BeginWith(30);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("PreGameUI/WatchAd"));
  EXPECT_TRUE(game.CanTap("PreGameUI/Retry"));
}

TEST(PreGameUI, KeepsTheFireballOfAnAdWhileAnEventLevelIsPlayed) {
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or the game asks in between
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.LoseLevel());
  Platform::Prompts::SetViewer(nullptr);  // the ad is watched to its end without the test
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }));
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  ASSERT_TRUE(game.LeaveAndOpenPreGame()) << "leaving must work before the banner has closed";

  using Gameplay::UI::PreGameUI, Gameplay::GameplayMode;
  auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
  screen.InstantClose();
  screen.Show(*ServiceLocator::GetGameService(), PreGameUI::PreGameUIState::CollectionEventStandard,
              GameplayMode::CollectionEvent);
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.PowerUpIsArmed()) << "the fireball is not for levels of an event";
  ASSERT_TRUE(game.Shoot());

  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5));
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.PowerUpIsArmed()) << "a fireball that was shot must be gone";
}

TEST(PreGameUI, KeepsTheFireballOfAnAdIfNoLifeIsLeftForTheNextTry) {
  LevelsOfAnEvent event;
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;  // or the game asks in between
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([] { return Platform::Prompts::Current() != nullptr; }));
  LivesService::Instance().SetLives(0);  // as if unlimited lives ended during the ad
  Platform::Prompts::Choose("finish");
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Close"));
  game.Play(1);
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));
  ASSERT_TRUE(game.Tap("PromotionUI/Close"));

  using Gameplay::UI::PreGameUI, Gameplay::GameplayMode;
  auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
  screen.Show(*ServiceLocator::GetGameService(), PreGameUI::PreGameUIState::DailyChallengeStandard,
              GameplayMode::DailyChallenge);  // needs no life
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_FALSE(game.PowerUpIsArmed()) << "the fireball is not for levels of an event";

  LivesService::Instance().SetLives(3);
  ASSERT_TRUE(game.LeaveAndOpenPreGame());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }, 5)) << "the next standard level must get it";
}

TEST(PreGameUI, ReportsOnceWhatThePlayerChoseAfterALoss) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  ASSERT_TRUE(game.LoseLevel());
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  ASSERT_TRUE(game.LoseLevel());
  Platform::Prompts::SetViewer(nullptr);  // the ad is watched to its end without the test
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.PowerUpIsArmed(); }));
  ASSERT_TRUE(game.LoseLevel());
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));

  std::vector<std::string> choices;
  for (const auto& event : DataCortexSendEventService::Instance().QueuedEvents())
    if (event.phylum == "level_fail") choices.push_back(event.order);
  EXPECT_EQ(choices, (std::vector<std::string>{"retry", "ad_view", "cancel"}));
}

TEST(PreGameUI, RestartsTheFirstFiveLevelsAtOnceAndWaitsFromTheSixth) {
  for (const int level : {5, 6}) {
    SCOPED_TRACE(level);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(level));
    ASSERT_TRUE(game.LoseLevel());
    game.Play(2);
    EXPECT_EQ(game.Level().State(), level == 5 ? LevelState::Playing : LevelState::Lost);
    if (level == 5) continue;
    // From level 6, the player can leave instead.
    ASSERT_TRUE(game.Tap("PreGameUI/Close"));
    ASSERT_TRUE(game.Until([] { return !AccountGame::Level().Level() && !Vexo::LoadingScreen::IsActive(); }));
    EXPECT_TRUE(game.Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 5));
  }
}

TEST(ContinueOffer, IsPaidOnceEvenIfTheAnswerIsLateAndDecliningItLosesTheLevel) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(30));
  int gems = game.GemsOnBackend();
  auto& faults = Platform::Faults::Of(Platform::Service::Backend);
  const std::pair<const char*, std::function<void()>> answers[] = {
      {"at once", [] {}},
      {"lost", [&] { faults.LoseNextAnswers(1); }},
      {"after failures", [&] { faults.FailNext(2); }},
      {"late", [&] { faults.SetDelay(PowerUpGame::laterThanTheSpinner); }}};
  for (const auto& [name, arrange] : answers) {
    SCOPED_TRACE(name);
    const int bubbles = game.BubblesLeft();
    game.OpenContinueOffer();
    arrange();
    game.DoubleTap("PurchaseConfirmUI/Continue");
    game.Play(PowerUpGame::untilTheSpinnerGivesUp);
    if (game.CanTap("PurchaseConfirmUI/Continue")) {  // the player tries again
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    }
    Platform::Faults::Clear();
    ASSERT_TRUE(game.Until([&] { return game.BubblesLeft() == bubbles + game.bubblesOfContinueOffer; }));
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    EXPECT_EQ(game.BubblesLeft(), bubbles + game.bubblesOfContinueOffer);
    EXPECT_EQ(game.GemsOnBackend(), gems -= game.Price("DesperateBuy"));
    EXPECT_EQ(game.User().Gems.Value(), gems);
  }

  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel"));
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  EXPECT_TRUE(game.Until([] { return AccountGame::CanTap("PreGameUI/Retry"); }));
}

TEST(GameplayPet, BringsItsBubblesOnceAndIsThenExhaustedUntilMidnight) {
  constexpr int levelWithoutExhaustion = 3;
  for (const int level : {levelWithoutExhaustion, 21}) {
    SCOPED_TRACE(level);
    PowerUpGame game;
    ASSERT_TRUE(game.StartAtLevel(level));
    const auto pet = LevelPlay::Current().Pet().CurrentPet();
    ASSERT_NE(pet, Gameplay::GameplayPet::PetId::None);
    const int withPet = game.BubblesLeft();
    ASSERT_TRUE(game.LoseLevel());
    const auto exhausted = game.User().exhaustedPets;
    if (level == levelWithoutExhaustion) {
      EXPECT_TRUE(exhausted.pets.empty());
      continue;
    }
    ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    ASSERT_TRUE(game.Tap("UsedPetsInfoUI/Anywhere"));
    ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
    namespace Catalog = CatalogHelper;
    const int brought = Catalog::GetAdditionalBubblesAmount(Catalog::GetPetBonusItem(pet).itemType);
    EXPECT_GT(brought, 0);
    EXPECT_EQ(game.BubblesLeft(), withPet - brought);

    namespace Dates = Vexo::DateUtilities;
    const std::int64_t left = exhausted.nextRefresh - Dates::GetCurrentTimestamp(), day = 24 * 3600;
    EXPECT_GT(left, 0);
    EXPECT_LE(left, day);
    EXPECT_EQ(Metagame::UI::SecondsUntilPetsWake(), left) << "the pet shop must show the same time";
    EXPECT_EQ((Dates::GetCurrentLocalTimestamp() + left) % day, 0) << "pets must recover at midnight";
  }
}

TEST(GameplayPet, BringsItsBubblesAgainIfTheLevelWasLeftBeforeAShot) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(7));
  const int withPet = game.BubblesLeft();
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.EnterLevelAndAwaitGifts());
  EXPECT_EQ(game.BubblesLeft(), withPet);
  game.Quit();
  ASSERT_TRUE(game.StartAtLevel(7));
  EXPECT_EQ(game.BubblesLeft(), withPet);
}

TEST(GameplayPet, IsExhaustedOnlyForTheDayOnWhichItBroughtItsBubbles) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  constexpr std::int64_t day = 24 * 3600;
  // The pet has brought its bubbles before midnight, and the first shot comes after it.
  Engine::Clock::Skip(static_cast<double>(day - Vexo::DateUtilities::GetCurrentLocalTimestamp() % day));
  ASSERT_TRUE(game.Shoot());
  EXPECT_FALSE(game.User().exhaustedPets.pets.empty());
  game.User().CheckPetRefresh();
  EXPECT_TRUE(game.User().exhaustedPets.pets.empty());
}

TEST(GameplayPet, StaysExhaustedIfTheNextLevelIsLeftAtOnce) {
  PowerUpGame game;
  ASSERT_TRUE(game.StartAtLevel(21));
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.LoseLevel());
  const auto exhausted = game.User().exhaustedPets.pets;
  ASSERT_FALSE(exhausted.empty());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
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
    const auto coverUntilAnswered = [&](const std::string& name, bool isTapped) {
      ASSERT_TRUE(game.Until([&] { return AccountGame::CanTap(name + "/Anywhere"); }));
      const Vexo::UIContainer& banner = *screens.GetTopUIContainer();
      if (isTapped) {
        ASSERT_TRUE(game.Tap(name + "/Anywhere"));
      }
      auto& question = screens.GetUIContainer<FacebookConflictUI>();
      question.Show([] {}, [] {});
      game.Play(6);  // longer than any banner stays
      EXPECT_EQ(screens.GetTopUIContainer(), &question);
      EXPECT_TRUE(banner.Active()) << name;
      ASSERT_TRUE(game.Tap("FacebookConflictUI/Continue"));
      game.Play(0.5);
      EXPECT_FALSE(banner.Active()) << name;
    };
    game.Level().InstantLose();
    coverUntilAnswered("ConfirmLevelFailUI", /*isTapped=*/false);  // a tap closes it at once
    ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    coverUntilAnswered("LevelObjectiveUI", tapped);
    coverUntilAnswered("UsedPetsInfoUI", tapped);
    ASSERT_TRUE(game.Shoot());
    game.Level().OnLevelEnded().CallListeners(/*won=*/true);
    coverUntilAnswered("LevelObjectiveUI", tapped);
    ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
  }
}

}  // namespace
}  // namespace QIV
