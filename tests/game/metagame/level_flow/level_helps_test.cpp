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

class GameWithHelps : public AccountGame {
 public:
  ~GameWithHelps() override { EXPECT_EQ(Errors(), std::vector<std::string>()); }

  /// Launches at this level, and plays until the pet has brought its gifts.
  testing::AssertionResult BeginAt(int level) {
    Launch();
    LevelPlay::BeginWith(level);
    if (auto loaded = Load(); !loaded) return loaded;
    return Settle();
  }
  testing::AssertionResult Settle() {
    if (auto entered = EnterLevel(); !entered) return entered;
    Play(3);
    return Ready();
  }
  testing::AssertionResult Ready() {
    return Until([] {
      return Level().LauncherOfLevel().AllowInput() && Level().Rack().IsReadyForNextMove() &&
             !Level().RackIsMoving() && Level().Hopper().PendingAdditionalHopperBubbles() == 0;
    });
  }
  testing::AssertionResult Shoot() {
    if (auto ready = Ready(); !ready) return ready;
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
  testing::AssertionResult Lose() {
    Level().InstantLose();
    return Tap("ConfirmLevelFailUI/Anywhere");
  }
  /// Taps twice before the game has reacted to the first tap.
  void DoubleTap(std::string_view name) {
    ASSERT_TRUE(Until([&] { return Reaches(name); }));
    Play(0.5);
    const Engine::Vec2 pixel = Engine::TapTargets::Find(name)->pixel;
    for (int i = 0; i < 2; ++i) Engine::TapTargets::Tap(pixel), Step(), Step();
  }
  void Give(ItemType item, int amount) {
    User().GrantItem({.itemType = item, .amount = amount});
    ASSERT_TRUE(EmptyQueue());
  }

  /// Sets up tutorials without scripts: all steps are saved but these, which have not started.
  static Vexo::FTUE::Progress& TutorialsWithout(std::initializer_list<FTUEStep> steps) {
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
  testing::AssertionResult LeaveAndComeBack() {
    ServiceLocator::GetGameService()->StartMetagame(false);
    return Until([this] {
      for (const char* name : {"PromotionUI/Close", "MetagameUI/Play"})
        if (Reaches(name)) Tap(name, 1);
      return Reaches("PreGameUI/Play");
    });
  }

  /// Returns what analytics has heard about power-ups, boosts and the inventory.
  static std::vector<std::string> Reports() {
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
  static int Bubbles() { return Level().Hopper().RemainingBubbles(); }
  static bool Armed() { return LevelPlay::Current().PowerUpUI().HasActivePowerup(); }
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
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(30));
    game.Give(c.item, 3);
    const int bubbles = game.Bubbles();

    game.DoubleTap(c.button);
    ASSERT_TRUE(game.Armed());
    ASSERT_TRUE(game.Tap("PutBack"));
    LevelPlay::Current().PowerUpUI().Abort();  // with nothing armed
    game.Level().OnPowerUpPutBack().CallListeners(c.item);
    ASSERT_TRUE(game.Ready());
    EXPECT_FALSE(game.Armed());
    EXPECT_EQ(game.Owned(c.item), 3);
    EXPECT_EQ(game.Bubbles(), bubbles);

    for (const int left : {2, 1}) {
      ASSERT_TRUE(game.Ready());
      game.Level().DrainCharger(100);  // a full bar would load its special bubble
      ASSERT_TRUE(game.Tap(c.button));
      ASSERT_TRUE(game.Armed());
      ASSERT_TRUE(game.Shoot());
      ASSERT_TRUE(game.Until([&] { return !game.Armed(); }, 5));
      EXPECT_EQ(game.Owned(c.item), left);
    }
    EXPECT_GE(game.Bubbles(), bubbles);  // more when the charge bar is full and has loaded its own
    EXPECT_EQ(game.OwnedOnBackend(c.item), 1);
  }
}

TEST(PowerUps, AreFiredByAQuickTapAfterTheirButtonButNotAfterAPurchase) {
  for (const bool isBought : {false, true}) {
    SCOPED_TRACE(isBought);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(30));
    if (!isBought) game.Give(ItemType::PowerUpFireball, 1);
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    if (isBought) {
      Platform::Faults::Of(Platform::Service::Backend).SetDelay(3);
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      ASSERT_TRUE(game.Until([&] { return game.Armed(); }));
      Platform::Faults::Clear();
    }
    game.Play(0.3);
    ASSERT_TRUE(game.Level().LauncherOfLevel().AllowInput());
    Engine::TapTargets::Tap({540, 1200});
    game.Play(0.1);
    EXPECT_EQ(game.Level().LauncherOfLevel().ContainsSpecialBubble(), isBought);
  }
}

TEST(PowerUps, AreBoughtOnceAndArmedAndAGiftWaitsForThemAndCostsNothing) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  const int gems = game.User().Gems.Value();
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 5));
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), 3);
  EXPECT_EQ(game.BalanceOnBackend("GE"), gems - game.Price("FireballBundle"));

  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);
  game.Play(1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.Owned(ItemType::PowerUpFireball), 2);
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 5));
  game.Play(1);
  EXPECT_FALSE(game.Reaches("PutBack"));
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 2);

  // An armed power-up is spent when its level ends. A gift that waits does not reach the next level.
  ASSERT_TRUE(game.Ready());
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpClusterBomb);
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Settle());
  EXPECT_FALSE(game.Armed());
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
}

TEST(PowerUps, AreNotFiredByAFingerThatWasThereBeforeThem) {
  using Kind = Engine::InputEvent::Kind;
  constexpr Engine::Vec2 pixel{400, 1200};
  for (const double secondsAfterShot : {0.05, 0.4}) {
    SCOPED_TRACE(secondsAfterShot);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(30));
    Engine::TapTargets::Tap(pixel);
    ASSERT_TRUE(game.Until([&] { return game.Level().Launcher()->FilledSlots() < 2; }, 1));
    game.Level().OnPetPowerUpIsRequired().CallListeners(ItemType::PowerUpFireball);
    game.Play(secondsAfterShot);
    Engine::Input::Take({Kind::TouchDown, 0, pixel});
    ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 5));
    game.Play(1);
    Engine::Input::Take({Kind::TouchUp, 0, pixel});
    game.Play(2);
    EXPECT_TRUE(game.Armed());
    ASSERT_TRUE(game.Shoot());
    EXPECT_TRUE(game.Until([&] { return !game.Armed(); }, 5));
  }
}

TEST(LevelHelps, AreLockedBeforeTheirTutorialAndFreeDuringIt) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  game.Give(ItemType::PowerUpFireball, 1);
  game.Give(ItemType::AimLineExtension, 1);
  game.TutorialsWithout({FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot,
                         FTUEStep::PowerupIntroClusterBombPowerupStep1Level20Finished,
                         FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3,
                         FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1})
      .TriggerFTUEStep(FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3);
  ASSERT_TRUE(game.LeaveAndComeBack());
  EXPECT_FALSE(game.Reaches("Boost2/Button"));
  ASSERT_TRUE(game.Tap("Boost1/Button"));
  EXPECT_FALSE(game.Reaches("Boost1/Button")) << "the player must not be able to remove a tutorial's boost";
  ASSERT_TRUE(game.Settle());

  EXPECT_FALSE(game.Reaches("ClusterBomb/Button"));
  for (const bool first : {true, false}) {
    ASSERT_TRUE(game.Ready());
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    game.Play(1);
    ASSERT_TRUE(game.Armed());
    EXPECT_EQ(game.Reaches("PutBack"), !first);
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AimLineExtension), 1);
}

TEST(LevelHelps, OfALessonCanBeCountedAndThenThePlayersOwnAreSpent) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  game.Give(ItemType::PowerUpFireball, 2);
  game.TutorialsWithout({FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot});
  auto& bar = LevelPlay::Current().PowerUpUI();
  bar.grantInfinitAmountofFreePowerupsForFTUE = false;
  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Settle());
  using Supply = Gameplay::UI::PowerUpItemUI::Supply;
  const auto& button = *bar.FindPowerUpDataByItemType(ItemType::PowerUpFireball);
  for (int use = 0; use <= bar.amountOfFreeFTUEItemsToGrant; ++use) {
    ASSERT_TRUE(game.Ready());
    EXPECT_EQ(button.CurrentSupply(),
              use < bar.amountOfFreeFTUEItemsToGrant ? Supply::Tutorial : Supply::Inventory);
    if (use == 0) {
      bar.Pause();
      ASSERT_TRUE(game.Tap("Fireball/Button"));
      game.Play(1);
      EXPECT_FALSE(game.Armed());
      bar.UnPause();
    }
    ASSERT_TRUE(game.Tap("Fireball/Button"));
    ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 2));
    ASSERT_TRUE(game.Shoot());
  }
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
}

TEST(LevelHelps, OfALessonAreNoGiftsInTheLevelsOfAnEvent) {
  LevelsOfAnEvent event;
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(21));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  game.Give(ItemType::AdditionalLauncherSlot, 2);
  constexpr FTUEStep slot = FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1;
  game.TutorialsWithout({FTUEStep::PowerupIntroClusterBombPowerupStep3Level21WaitForPowerupShot, slot})
      .TriggerFTUEStep(slot);
  LevelPlay::Current().SetEventLevels(&event);
  using Gameplay::UI::PreGameUI, Gameplay::GameplayMode;
  const std::pair<PreGameUI::PreGameUIState, GameplayMode> events[] = {
      {PreGameUI::PreGameUIState::CollectionEventStandard, GameplayMode::CollectionEvent},
      {PreGameUI::PreGameUIState::DailyChallengeStandard, GameplayMode::DailyChallenge}};
  int owned = 2;
  for (const auto& [state, mode] : events) {
    SCOPED_TRACE(owned);
    ASSERT_TRUE(game.LeaveAndComeBack());
    auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
    screen.InstantClose();
    screen.Show(*ServiceLocator::GetGameService(), state, mode);
    ASSERT_TRUE(game.Tap("Boost2/Button"));
    ASSERT_TRUE(game.Settle());
    EXPECT_FALSE(game.Reaches("ClusterBomb/Button"));
    ASSERT_TRUE(game.Shoot());
    EXPECT_EQ(game.Owned(ItemType::AdditionalLauncherSlot), --owned);
  }
}

TEST(PowerUps, AreArmedAndTakenBackBesideThePetWithoutHeap) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.Give(ItemType::PowerUpFireball, 1);
  Gameplay::UI::PowerUpUI& bar = LevelPlay::Current().PowerUpUI();
  std::uint64_t allocations = 0;
  for (int round = 0; round < 3; ++round) {  // the last one counts
    const std::uint64_t before = Engine::Memory::Allocations();
    bar.FindPowerUpDataByItemType(ItemType::PowerUpFireball)->Clicked();
    game.Play(1);
    ASSERT_TRUE(game.Armed());
    bar.Abort();
    game.Play(1);
    allocations = Engine::Memory::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u);
}

// The power-ups here are gifts. Using up owned ones or boosts writes an action and an analytics record.
TEST(LevelHelps, AskNoHeapInTheTurnsOfALevelOnceItsPoolsHaveGrown) {
  constexpr int tries = 4;
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.Level().Level()->SetSeeds(30, std::vector{7});
  for (const ItemType item :
       {ItemType::AimLineExtension, ItemType::AdditionalLauncherSlot, ItemType::AdditionalHopperBubbles})
    game.Give(item, tries);
  game.User().exhaustedPets.noticeShown = true;
  std::uint64_t allocations = 0;
  for (int i = 0; i < tries; ++i) {  // the last one counts
    ASSERT_TRUE(game.Lose());
    for (const char* button : {"Boost1/Button", "Boost2/Button", "Boost3/Button", "PreGameUI/Retry"})
      ASSERT_TRUE(game.Tap(button));
    ASSERT_TRUE(game.Settle());
    ASSERT_NE(LevelPlay::Current().Pet().CurrentPet(), Gameplay::GameplayPet::PetId::None);
    ASSERT_TRUE(game.Shoot());  // uses up the boosts
    ASSERT_TRUE(game.EmptyQueue());
    DataCortexSendEventService::Instance().SaveIfDirty();
    Engine::Audio::FinishUnpacking();

    const std::uint64_t before = Engine::Memory::Allocations();
    for (const ItemType item :
         {ItemType::PowerUpFireball, ItemType::PowerUpClusterBomb, ItemType::PowerUpRainbowBlast}) {
      game.Level().OnPetPowerUpIsRequired().CallListeners(item);
      ASSERT_TRUE(game.Until([] { return GameWithHelps::Armed(); }));
      ASSERT_TRUE(game.Shoot());
    }
    ASSERT_TRUE(game.Shoot());
    allocations = Engine::Memory::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u);
}

TEST(PowerUps, OfTheContinueOfferAndOfARestedPetCostNothing) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.Give(ItemType::PowerUpClusterBomb, 1);
  const int bubbles = game.Bubbles();
  game.Level().DesperateAction(5, ItemType::PowerUpClusterBomb);
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 10));
  EXPECT_EQ(game.Bubbles(), bubbles + 5) << "the power-up must wait for the bought bubbles";
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpClusterBomb), 1);

  constexpr Gameplay::GameplayPet::PetId mythicPet{172};
  constexpr ItemType gift = ItemType::PowerUpFireball;
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  Backend::InAppPurchaseService::Instance().BuyProduct("KingCrumbleOffer");
  ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
  ASSERT_TRUE(game.User().InventoryContainsPet(mythicPet));
  game.Give(gift, 1);
  const int owned = game.Owned(gift);
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 20));
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(gift), owned);
}

TEST(PowerUps, StepAsideForTheSpecialPowerAndComeBack) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  LevelPlay::Current().PowerUpUI().ShowPowerUpInfo(/*isSpecialPower=*/true);
  game.Play(0.5);
  EXPECT_FALSE(game.Reaches("Fireball/Button"));
  LevelPlay::Current().PowerUpUI().HidePowerUpInfo();
  game.Play(0.5);
  EXPECT_TRUE(game.Reaches("Fireball/Button"));
  EXPECT_FALSE(game.Armed());
}

TEST(LevelHelps, ArePaidOnceHoweverTheAnswerComes) {
  const auto faults = []() -> auto& { return Platform::Faults::Of(Platform::Service::Backend); };
  std::unique_ptr<Engine::HttpRoute> refusal;
  const struct {
    const char* name;
    std::function<void()> arrange;
    int bundles;
  } answers[] = {
      {"lost", [&] { faults().LoseNextAnswers(1); }, 1},
      {"after failures", [&] { faults().FailNext(2); }, 1},
      {"refused", [&] { refusal.reset(new Engine::HttpRoute(AccountGame::Refusing("PurchaseItem"))); }, 0},
      {"late", [&] { faults().SetDelay(25); }, 1}};
  for (const auto& [item, button] : {std::pair(ItemType::PowerUpFireball, "Fireball/Button"),
                                     std::pair(ItemType::AimLineExtension, "Boost1/Button")})
    for (const auto& answer : answers) {
      SCOPED_TRACE(std::string(button) + ", " + answer.name);
      GameWithHelps game;
      ASSERT_TRUE(game.BeginAt(18));
      if (item == ItemType::AimLineExtension) {
        ASSERT_TRUE(game.Lose());
      }
      ASSERT_TRUE(game.Tap(button));
      const int gems = game.BalanceOnBackend("GE");
      const auto price =
          static_cast<int>(ServiceLocator::GetUIService()->GetUIContainer<PurchaseConfirmUI>().Price());
      answer.arrange();
      game.DoubleTap("PurchaseConfirmUI/Confirm");
      game.Play(21, 0.1);
      if (game.Queue().ActionQueueCount() > 0) {  // the spinner has given up, and the player tries again
        game.Tap(button, 1);
        ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Confirm"));
      }
      Platform::Faults::Clear();
      refusal.reset();
      EXPECT_EQ(game.BalanceOnBackend("GE"), gems - price * answer.bundles);
      EXPECT_EQ(game.User().Gems.Value(), gems - price * answer.bundles);
      EXPECT_EQ(game.OwnedOnBackend(item), 3 * answer.bundles);
      EXPECT_EQ(game.Owned(item), 3 * answer.bundles);
      EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
    }
}

TEST(ContinueOffer, OpensAlsoWhenAPowerUpIsTappedAfterTheLastBubbleWasGivenToTheChargeBar) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.Give(ItemType::PowerUpFireball, 1);
  do {
    ASSERT_TRUE(game.Shoot());
    ASSERT_TRUE(game.Ready());
    game.Level().DrainCharger(100);  // a full bar would load its special bubble
  } while (game.Bubbles() > 1);
  ASSERT_TRUE(game.Tap("ChargeBar/Touch"));
  game.Play(0.3);
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  game.Play(2);
  if (game.Reaches("PutBack")) game.Tap("PutBack");
  EXPECT_TRUE(game.Until([&] { return game.Reaches("PurchaseConfirmUI/Continue"); }, 5))
      << "the offer must open when no bubble is left";
}

TEST(ContinueOffer, SaysAtOnceWhatIsMissing) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  const Gameplay::ContinueOffer offer{.level = *game.Level().Level(),
                                      .mode = Gameplay::GameplayMode::Standard,
                                      .objectiveValue = 9,
                                      .objectiveTarget = 11,
                                      .cheated = true,
                                      .answer = game.Level()};
  LevelPlay::Current().DesperateBuy().Show(offer, /*collectiblesLeft=*/0);
  auto& screen = ServiceLocator::GetUIService()->GetCachedUIContainer<PurchaseConfirmUI>().Object();
  EXPECT_EQ(screen.Find("Panel/Description")->Get<Engine::Text>()->Value(),
            Gameplay::DesperateBuyOffer::ObjectiveText(offer, 0));
  EXPECT_FALSE(screen.Find("Panel/Timer")->ActiveSelf());
}

TEST(ContinueOffer, TellsToWaitWhileItsAnswerIsLateAndIsPaidOnce) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  const int gems = game.BalanceOnBackend("GE"), bubbles = game.Bubbles();
  game.Level().CheatDesperateBuy();
  Platform::Faults::Of(Platform::Service::Backend).SetDelay(25);
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  game.Play(21, 0.1);
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  EXPECT_TRUE(game.Until([&] { return game.Reaches("Dialog/Confirm"); }, 2));
  Platform::Faults::Clear();
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(ServiceLocator::GetUIService()->PopupCount(), 0)
      << "the answer must close the offer and the notice";
  EXPECT_EQ(game.Bubbles(), bubbles + 5);
  EXPECT_EQ(game.BalanceOnBackend("GE"), gems - game.Price("DesperateBuy"));
}

TEST(ContinueOffer, AnsweredAfterItWasDeclinedPaysForTheNextOne) {
  for (const bool isKilled : {false, true}) {
    SCOPED_TRACE(isKilled);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(18));
    const int gems = game.BalanceOnBackend("GE");
    game.Level().CheatDesperateBuy();
    Platform::Faults::Of(Platform::Service::Backend).SetDelay(25);
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel", 24));
    Platform::Faults::Clear();
    ASSERT_TRUE(game.EmptyQueue());
    if (isKilled) {
      game.Kill();
      ASSERT_TRUE(game.BeginAt(18));
    } else {
      ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
      ASSERT_TRUE(game.Settle());
    }
    const int bubbles = game.Bubbles();
    game.Level().CheatDesperateBuy();
    ASSERT_TRUE(game.Settle());
    EXPECT_EQ(game.Bubbles(), bubbles + 5);
    EXPECT_EQ(game.BalanceOnBackend("GE"), gems - game.Price("DesperateBuy"));
    game.Level().CheatDesperateBuy();
    EXPECT_TRUE(game.Until([] { return AccountGame::Reaches("PurchaseConfirmUI/Continue"); }, 5))
        << "the late answer must pay for only one offer";
  }
}

TEST(ContinueOffer, WhoseGameEndedBeforeItsAnswerPaysForTheNextOne) {
  for (const bool isAnswerStillLate : {false, true}) {
    SCOPED_TRACE(isAnswerStillLate);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(18));
    const int gems = game.BalanceOnBackend("GE");
    game.Level().CheatDesperateBuy();
    Platform::Faults::Of(Platform::Service::Backend).LoseNextAnswers(1);
    ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    game.Kill();
    std::unique_ptr<Engine::HttpRoute> failure;
    game.Launch();
    if (isAnswerStillLate) failure.reset(new Engine::HttpRoute(AccountGame::Answering("PurchaseItem", 503)));
    LevelPlay::BeginWith(18);
    ASSERT_TRUE(game.Load());
    ASSERT_TRUE(game.Settle());
    const int bubbles = game.Bubbles();
    game.Level().CheatDesperateBuy();
    if (isAnswerStillLate) {
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
      ASSERT_TRUE(game.Tap("Dialog/Confirm")) << "the player must be told to wait";
      failure.reset();
      ASSERT_TRUE(game.EmptyQueue());
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    }
    ASSERT_TRUE(game.Settle());
    EXPECT_EQ(game.Bubbles(), bubbles + 5);
    EXPECT_EQ(game.BalanceOnBackend("GE"), gems - game.Price("DesperateBuy"));
    EXPECT_EQ(game.User().Gems.Value(), game.BalanceOnBackend("GE"));
  }
}

TEST(GameplayUI, AsksNobodyToGiveUpALevelThatIsWon) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  ASSERT_TRUE(game.Shoot());
  Vexo::UIService& screens = *ServiceLocator::GetUIService();
  game.Level().InstantWin();
  ASSERT_TRUE(game.Until([&] { return screens.PopupCount() == 1; }));
  ASSERT_TRUE(game.Until([&] { return screens.PopupCount() == 0; }))
      << "the banner must close before the result opens";
  screens.BackButtonPressed();
  EXPECT_EQ(screens.PopupCount(), 0);
}

TEST(PreGameUI, StartsNothingWithoutALifeAndGoesOnAfterARefill) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  LivesService::Instance().SetLives(0);
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Close"));
  game.Play(1);
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(game.Until([&] {
    if (game.Reaches("PurchaseConfirmUI/Confirm")) game.Tap("PurchaseConfirmUI/Confirm");
    return game.Level().State() == LevelState::Playing;
  }));
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(game.Lives(), 4);
  EXPECT_EQ(game.BalanceOnBackend("EN"), 4);
}

TEST(PreGameUI, AnswersTheBackKeyAndLeavesNothingBehindAfterAHundredOpenings) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  ASSERT_TRUE(game.LeaveAndComeBack());
  const auto listeners = [] { return InventoryService::Instance().OnInventoryUpdated.ListenerCount(); };
  const int before = listeners();
  for (int i = 0; i < 100; ++i) {
    ServiceLocator::GetUIService()->BackButtonPressed();
    ASSERT_TRUE(game.Until([] { return AccountGame::Reaches("MetagameUI/Play"); }, 2));
    ASSERT_TRUE(game.Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 2));
    ASSERT_TRUE(game.Tap("MetagameUI/Play"));
    ASSERT_TRUE(game.Until([] { return AccountGame::Reaches("PreGameUI/Play"); }, 2));
  }
  EXPECT_EQ(listeners(), before);
  const int lives = game.Lives();
  game.DoubleTap("PreGameUI/Play");
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(game.Lives(), lives - 1);
}

TEST(PreGameUI, StartsItsLevelAlsoUnderANoticeThatComesLate) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(18));
  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show("Sorry", "The picture can't be saved.");
  EXPECT_TRUE(game.Settle());
}

TEST(PreGameBoosts, WorkFromTheStartAndCostOneUseAtTheFirstShot) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  const int gems = game.User().Gems.Value();
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Settle());
  const int plain = game.Bubbles();  // the pet rests now

  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("Boost3/Button"));
  game.DoubleTap("PurchaseConfirmUI/Confirm");
  const int lives = game.Lives();
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(game.Lives(), lives - 1);
  EXPECT_EQ(game.Bubbles(), plain + 5);
  EXPECT_EQ(game.Owned(ItemType::AdditionalHopperBubbles), 3);
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::AdditionalHopperBubbles), 2);
  EXPECT_EQ(game.BalanceOnBackend("GE"), gems - game.Price("AdditionalHopperBubblesBundle"));

  game.Give(ItemType::PowerUpFireball, 2);
  ASSERT_TRUE(game.Tap("Fireball/Button"));
  ASSERT_TRUE(game.Shoot());
  const std::size_t reported = game.Reports().size();
  ASSERT_TRUE(game.Lose());
  auto reports = game.Reports();
  reports.erase(reports.begin(), reports.begin() + static_cast<std::ptrdiff_t>(reported));
  const std::string balances = std::to_string(game.User().Gems.Value()) + ' ' +
                               std::to_string(game.User().Coins.Value()) + ' ' + std::to_string(game.Lives());
  EXPECT_EQ(reports, (std::vector<std::string>{"powerup_used PowerUpFireball: 1 left, 1 used",
                                               "boosters_used AdditionalHopperBubbles: 2 left, 1 used",
                                               "inventory currencies: " + balances,
                                               "inventory boosters: 2 - -", "inventory powerups: 1 - -"}));
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(game.Bubbles(), plain);
}

TEST(PreGameUI, AnAdBringsAFreeFireballIntoTheNextTry) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  ASSERT_TRUE(game.Lose());
  Platform::Prompts::SetViewer(nullptr);
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }));
  EXPECT_EQ(game.Level().State(), LevelState::Playing);
  ASSERT_TRUE(game.Settle());
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.Tap("PromotionUI/Close"));
  ASSERT_TRUE(game.Settle());
  ASSERT_TRUE(game.Until([&] { return game.Armed(); })) << "a fireball that was not shot must be kept";
  game.Give(ItemType::PowerUpFireball, 1);
  ASSERT_TRUE(game.Shoot());
  EXPECT_EQ(game.OwnedOnBackend(ItemType::PowerUpFireball), 1);
}

TEST(PreGameUI, TakesTheOfferOfAnAdBackWhenThereIsNone) {
  GameWithHelps game;
  game.Launch();
  Platform::EmbeddedAds::Instance().withoutAds = {"zone_level_failed", "video_level_failed"};
  LevelPlay::BeginWith(30);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.Settle());
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  game.Play(1);
  EXPECT_FALSE(game.Reaches("PreGameUI/WatchAd"));
  EXPECT_TRUE(game.Reaches("PreGameUI/Retry"));
}

TEST(PreGameUI, KeepsAnAdsFireballWhileALevelOfAnEventIsPlayed) {
  LevelsOfAnEvent event;
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.Lose());
  Platform::Prompts::SetViewer(nullptr);
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }));
  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  ASSERT_TRUE(game.LeaveAndComeBack()) << "leaving must work before the banner has closed";

  using Gameplay::UI::PreGameUI, Gameplay::GameplayMode;
  auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
  screen.InstantClose();
  screen.Show(*ServiceLocator::GetGameService(), PreGameUI::PreGameUIState::CollectionEventStandard,
              GameplayMode::CollectionEvent);
  ASSERT_TRUE(game.Settle());
  EXPECT_FALSE(game.Armed());
  ASSERT_TRUE(game.Shoot());

  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Settle());
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }, 5));
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Settle());
  EXPECT_FALSE(game.Armed()) << "a fireball that was shot must be gone";
}

TEST(PreGameUI, KeepsAnAdsFireballForAStandardLevelWhenThereIsNoLifeForTheNextTry) {
  LevelsOfAnEvent event;
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  LevelPlay::Current().SetEventLevels(&event);
  ASSERT_TRUE(game.Lose());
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
  ASSERT_TRUE(game.Settle());
  EXPECT_FALSE(game.Armed());

  LivesService::Instance().SetLives(3);
  ASSERT_TRUE(game.LeaveAndComeBack());
  ASSERT_TRUE(game.Settle());
  EXPECT_TRUE(game.Until([&] { return game.Armed(); }, 5));
}

TEST(PreGameUI, ReportsOnceWhatThePlayerChoseAfterALoss) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  ASSERT_TRUE(game.Lose());
  game.DoubleTap("PreGameUI/Retry");
  ASSERT_TRUE(game.Settle());
  ASSERT_TRUE(game.Lose());
  Platform::Prompts::SetViewer(nullptr);
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.Armed(); }));
  ASSERT_TRUE(game.Lose());
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));

  std::vector<std::string> choices;
  for (const auto& event : DataCortexSendEventService::Instance().QueuedEvents())
    if (event.phylum == "level_fail") choices.push_back(event.order);
  EXPECT_EQ(choices, (std::vector<std::string>{"retry", "ad_view", "cancel"}));
}

TEST(PreGameUI, RestartsTheFirstFiveLevelsAtOnceAndWaitsFromTheSixth) {
  for (const int level : {5, 6}) {
    SCOPED_TRACE(level);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(level));
    ASSERT_TRUE(game.Lose());
    game.Play(2);
    EXPECT_EQ(game.Level().State(), level == 5 ? LevelState::Playing : LevelState::Lost);
    if (level == 5) continue;
    ASSERT_TRUE(game.Tap("PreGameUI/Close"));
    ASSERT_TRUE(game.Until([] { return !AccountGame::Level().Level() && !Vexo::LoadingScreen::IsActive(); }));
    EXPECT_TRUE(game.Until([] { return !ServiceLocator::GetInputService()->IsPaused(); }, 5));
  }
}

TEST(ContinueOffer, IsPaidOnceHoweverItsAnswerComesAndLosesTheLevelWhenDeclined) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(30));
  int gems = game.BalanceOnBackend("GE");
  auto& faults = Platform::Faults::Of(Platform::Service::Backend);
  const std::pair<const char*, std::function<void()>> answers[] = {
      {"at once", [] {}},
      {"lost", [&] { faults.LoseNextAnswers(1); }},
      {"after failures", [&] { faults.FailNext(2); }},
      {"late", [&] { faults.SetDelay(25); }}};
  for (const auto& [name, arrange] : answers) {
    SCOPED_TRACE(name);
    const int bubbles = game.Bubbles();
    game.Level().CheatDesperateBuy();
    arrange();
    game.DoubleTap("PurchaseConfirmUI/Continue");
    game.Play(21);
    if (game.Reaches("PurchaseConfirmUI/Continue")) {
      ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
    }
    Platform::Faults::Clear();
    ASSERT_TRUE(game.Until([&] { return game.Bubbles() == bubbles + 5; }));
    ASSERT_TRUE(game.Settle());
    EXPECT_EQ(game.Bubbles(), bubbles + 5);
    EXPECT_EQ(game.BalanceOnBackend("GE"), gems -= game.Price("DesperateBuy"));
    EXPECT_EQ(game.User().Gems.Value(), gems);
  }

  game.Level().CheatDesperateBuy();
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Cancel"));
  EXPECT_EQ(game.Level().State(), LevelState::Lost);
  EXPECT_TRUE(game.Until([] { return AccountGame::Reaches("PreGameUI/Retry"); }));
}

TEST(GameplayPet, BringsItsBubblesOnceAndRestsUntilMidnight) {
  for (const int level : {3, 21}) {
    SCOPED_TRACE(level);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(level));
    const auto pet = LevelPlay::Current().Pet().CurrentPet();
    ASSERT_NE(pet, Gameplay::GameplayPet::PetId::None);
    const int withPet = game.Bubbles();
    ASSERT_TRUE(game.Lose());
    const auto rest = game.User().exhaustedPets;
    if (level == 3) {
      EXPECT_TRUE(rest.pets.empty());
      continue;
    }
    ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    ASSERT_TRUE(game.Tap("UsedPetsInfoUI/Anywhere"));
    ASSERT_TRUE(game.Settle());
    namespace Catalog = CatalogHelper;
    const int brought = Catalog::GetAdditionalBubblesAmount(Catalog::GetPetBonusItem(pet).itemType);
    EXPECT_GT(brought, 0);
    EXPECT_EQ(game.Bubbles(), withPet - brought);

    namespace Dates = Vexo::DateUtilities;
    const std::int64_t left = rest.nextRefresh - Dates::GetCurrentTimestamp(), day = 24 * 3600;
    EXPECT_GT(left, 0);
    EXPECT_LE(left, day);
    EXPECT_EQ(Metagame::UI::SecondsUntilPetsWake(), left) << "the pet shop must show the same time";
    EXPECT_EQ((Dates::GetCurrentLocalTimestamp() + left) % day, 0);
  }
}

TEST(GameplayPet, BringsItsBubblesAgainAfterALevelThatEndedBeforeAShot) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(7));
  const int withPet = game.Bubbles();
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.Settle());
  EXPECT_EQ(game.Bubbles(), withPet);
  game.Quit();
  ASSERT_TRUE(game.BeginAt(7));
  EXPECT_EQ(game.Bubbles(), withPet);
}

TEST(GameplayPet, RestsOnlyForTheDayOnWhichItBroughtItsBubbles) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(21));
  constexpr std::int64_t day = 24 * 3600;
  Engine::Clock::Skip(static_cast<double>(day - Vexo::DateUtilities::GetCurrentLocalTimestamp() % day));
  ASSERT_TRUE(game.Shoot());
  EXPECT_FALSE(game.User().exhaustedPets.pets.empty());
  game.User().CheckPetRefresh();
  EXPECT_TRUE(game.User().exhaustedPets.pets.empty());
}

TEST(GameplayPet, RestsWhenTheNextLevelIsLeftBeforeItHasCome) {
  GameWithHelps game;
  ASSERT_TRUE(game.BeginAt(21));
  ASSERT_TRUE(game.Shoot());
  ASSERT_TRUE(game.Lose());
  const auto rest = game.User().exhaustedPets.pets;
  ASSERT_FALSE(rest.empty());
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ASSERT_TRUE(game.Until([&] { return game.Level().State() == LevelState::Playing; }));
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  EXPECT_EQ(game.User().exhaustedPets.pets, rest);
}

// A late login may ask about an account conflict at any time. Popups closed out of order log an error.
TEST(LevelBanners, WaitForTheScreenAboveThemAndThenLeadOn) {
  for (const bool tapped : {false, true}) {  // just before the question comes
    SCOPED_TRACE(tapped);
    GameWithHelps game;
    ASSERT_TRUE(game.BeginAt(21));
    Vexo::UIService& screens = *ServiceLocator::GetUIService();
    const auto coverUntilAnswered = [&](const std::string& name, bool leaves) {
      ASSERT_TRUE(game.Until([&] { return AccountGame::Reaches(name + "/Anywhere"); }));
      const Vexo::UIContainer& banner = *screens.GetTopUIContainer();
      if (leaves) {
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
    coverUntilAnswered("ConfirmLevelFailUI", /*leaves=*/false);  // a tap closes it at once
    ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    coverUntilAnswered("LevelObjectiveUI", tapped);
    coverUntilAnswered("UsedPetsInfoUI", tapped);
    ASSERT_TRUE(game.Shoot());
    game.Level().OnLevelEnded().CallListeners(true);
    coverUntilAnswered("LevelObjectiveUI", tapped);
    ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
  }
}

}  // namespace
}  // namespace QIV
