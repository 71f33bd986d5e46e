/*
 * Plays through the shop, its dialogs and its offers, and checks that a purchase is paid and
 * delivered once or not at all, even if the backend's answer is lost, late or a refusal. The
 * fixture brings a player to the island. A test then sets balances or lives, arranges faults of
 * the backend or the outcome of the next payment, taps buttons, and compares what this device
 * holds with what the backend holds. Purchases wait in an action queue while the backend is cut
 * off, so such a test must restore the backend before it can see the result.
 */
#include "engine/app/app.h"
#include "engine/base/memory.h"
#include "engine/render/screen.h"
#include "engine/render/skinned_renderer.h"
#include "game/backend/backend_client.h"
#include "game/core/time/date_utilities.h"
#include "game/metagame/dialogs/rate_us_ui.h"
#include "game/metagame/dialogs/screen_shot_confirm_ui.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/dialogs/whats_new_ui.h"
#include "game/metagame/islands/island_game.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/screens/pet_offer.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/screens/promotion_ui.h"
#include "game/metagame/shop/ask_for_lives_ui.h"
#include "game/metagame/shop/convert_coins_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/purchase_status_ui.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"
#include "platform/ads/embedded_ads.h"
#include "platform/faults.h"
#include "platform/prompt.h"
#include "platform/store/embedded_store.h"

namespace QIV {

namespace {

using Metagame::UI::DiamondShopUI, Metagame::UI::PetListUI, Metagame::UI::PetStatsUI;
using Platform::EmbeddedStore;

// The first two cards in the gem shop, "Gems0" and "Gems1".
constexpr int dailyFreeGems = 3, gemsOfSmallestPack = 40;

// The helpers that return void use ASSERT_TRUE, which leaves the helper but not the test that
// called it. After a failed helper the test goes on, so the first failure in the log is the one to
// look at.
class Shop : public testing::Test, public IslandGame {
 protected:
  // The order matters. Actions left from the arrival are sent first, then a second passes in which
  // greetings can open, and then these are closed. A popup left open here would cover the buttons
  // that the tests tap, and would spoil the checks of PopupCount.
  void SetUp() override {
    ASSERT_TRUE(Arrive());
    ASSERT_TRUE(EmptyQueue());
    Play(1);
    Screens().CloseAllPopups();
  }
  // Runs after each test of the fixture, so an error that the game collects fails a test even if
  // its own expectations hold.
  void TearDown() override { EXPECT_EQ(WholeGame::Errors(), std::vector<std::string>()); }

  template <class T>
  static T& Screen() {
    return Screens().GetUIContainer<T>();
  }
  // Being on top isn't enough. The screen must also have finished opening, and no spinner may turn
  // above it. The cast gives null for a screen of another class and for no screen at all, so the
  // state is read only from a T. Tests also use this with a short time and EXPECT_FALSE, to show
  // that a screen does not come.
  template <class T>
  testing::AssertionResult OnTop(double seconds = 10) {
    return Until(
        [] {
          Vexo::UIContainer* top = Screens().GetTopUIContainer();
          return dynamic_cast<T*>(top) && top->CurrentState() == Vexo::UIContainer::State::Open &&
                 !Vexo::LoadingScreen::IsSpinnerActive();
        },
        seconds);
  }
  /// The spinner turns until the backend answers, but at most for some seconds.
  testing::AssertionResult AwaitEndOfSpinner() {
    // Succeeds at once if no spinner turns, so call it after the tap that starts the request. The
    // end of the spinner doesn't mean that the backend has answered: with a delay of 14 or 25
    // seconds the spinner goes first.
    return Until([] { return !Vexo::LoadingScreen::IsSpinnerActive(); });
  }
  /// The second tap comes two frames after the first.
  void DoubleTap(std::string_view name) {
    ASSERT_TRUE(Until([&] { return CanTap(name); }, 10));
    Play(0.2);
    // The place is looked up once, before the first press. The second press therefore goes to the
    // same pixel whatever lies there by then, such as a button of the dialog that the first press
    // opened.
    const Engine::Vec2 pixel = Engine::TapTargets::Find(name)->pixel;
    Press(pixel), Press(pixel);
  }
  void Swipe(Engine::Vec2 from, float pixels) {
    using Kind = Engine::InputEvent::Kind;
    // Sends one touch, with a frame before each move, so that the game sees a drag and not a jump.
    // For 100 pixels the moves are at 10, 20 and so on up to 100, and the finger is lifted at 100.
    // A negative distance swipes to the left.
    Engine::Input::Take({Kind::TouchDown, 0, from});
    for (int i = 1; i <= 10; ++i) {
      Step();
      Engine::Input::Take({Kind::TouchMove, 0, from + Engine::Vec2(pixels * static_cast<float>(i) / 10, 0)});
    }
    Step();
    Engine::Input::Take({Kind::TouchUp, 0, from + Engine::Vec2(pixels, 0)});
    // Lets a page that was turned come to rest before the test asks which one is shown.
    Play(1);
  }
  // Checks both sides, since a purchase can go wrong on one of them alone: charged by the backend
  // but not shown here, or the other way round. Callers may pass "coins += 500", because each
  // parameter is evaluated once, and so carry the expected balance to the next round.
  void ExpectBalances(int coins, int gems) {
    EXPECT_EQ(CoinsOnBackend(), coins);
    EXPECT_EQ(GemsOnBackend(), gems);
    EXPECT_EQ(User().Coins, coins);
    EXPECT_EQ(User().Gems, gems);
  }
  /// Calls a function as another device of the account would: this one hears of it with its next pull.
  void CallFromAnotherDevice(std::string_view function, const Engine::Json& parameter) {
    bool isDone = false;
    // The handler for failures is empty, so a call that fails shows up as a wait that ends after 5
    // seconds without success.
    Backend::BackendClient::Instance().ExecuteCloudScript(function, parameter,
                                                          [&](const auto&) { isDone = true; }, {});
    ASSERT_TRUE(Until([&] { return isDone; }, 5));
  }
  void ChangeCoinsOnAnotherDevice(int amount) { ChangeOnAnotherDevice("CO", amount); }
  void ChangeGemsOnAnotherDevice(int amount) { ChangeOnAnotherDevice("GE", amount); }
  // The sign chooses the function, and the amount itself is sent without it: -90 becomes
  // "subtractCurrency" with 90, and 150 becomes "addCurrencyV2" with 150. This device's own
  // balance isn't touched.
  void ChangeOnAnotherDevice(std::string_view currency, int amount) {
    CallFromAnotherDevice(amount > 0 ? "addCurrencyV2" : "subtractCurrency",
                          {{"Currency", currency}, {"Amount", std::abs(amount)}});
  }
  // Waits until the queue is empty, so that the backend knows of the loss before a refill is asked
  // for. It refuses to refill lives that it believes to be full.
  void LoseAllLives() {
    LivesService::Instance().SetLives(0);
    ASSERT_TRUE(EmptyQueue());
  }
  /// Plays as a friend who sends the player a life. After this, the test must start the game again.
  void SendLifeFromFriend() {
    // The id must be read before Start, which changes to the account of the friend. Afterwards the
    // same call would give the friend's own id.
    const std::string player = User().PlayFabUserId();
    ASSERT_TRUE(Start("friend"));
    LivesService::Instance().SendLives({player});
    // The life must have left the queue before the test starts the game as the player again.
    ASSERT_TRUE(EmptyQueue());
  }
  /// Lets the player ask for a refill of all lives, which is then the purchase to confirm.
  void OpenRefillOffer() {
    // The dialog gets an empty callback, so nobody is told how it ends. Tests that check the
    // reported outcome open it with PurchaseFlow::CheckForLives instead.
    LoseAllLives();
    Screen<OutOfLivesUI>().Show({});
    ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
    ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
  }
  /// Confirms a purchase that can't reach the backend, and stops waiting when the spinner gives up.
  void ConfirmWithoutAnswerAndCloseDialogs() {
    // Cut off only now, after the dialog is open. The purchase then stays in the queue when this
    // returns, and is sent once the caller restores the backend. A caller that wants a refusal
    // must arrange it before that.
    CutOffBackend();
    ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
    ASSERT_TRUE(AwaitEndOfSpinner());
    Screens().CloseAllPopups();
  }
  /// Buys a pet that can't reach the backend, and opens the screen before the next level meanwhile.
  void BuyPetAndGoOnWithoutAnswer(const UI::PetOffer& pet) {
    // Adds exactly the price, so that the pet can be paid without the dialog that offers gems for
    // missing coins.
    User().AddCoins(static_cast<int>(pet.cost.price));
    Screen<PetListUI>().Show(Game(), PetListUI::firstSection);
    CutOffBackend();
    DoubleTap(pet.item.ItemId + "/Buy");
    ASSERT_TRUE(AwaitEndOfSpinner());
    ASSERT_TRUE(Tap("MetagameUI/Play"));
    ASSERT_TRUE(OnTop<Gameplay::UI::PreGameUI>(3));
    // Guards the tests that build on this. If the pet were owned already, they would pass or fail
    // for a purchase that wasn't late.
    ASSERT_FALSE(User().InventoryContainsPet(pet.id)) << "the backend must not have answered yet";
  }
  /// Buys with a double tap while something goes wrong, and once more if the answer is still missing.
  void BuyDespite(const std::function<void()>& mishap, const std::string& button) {
    // The queue is emptied first, so that the fault hits the purchase. A fault such as "lose the
    // next answer" would otherwise be used up by some older action.
    ASSERT_TRUE(EmptyQueue());
    mishap();
    DoubleTap(button);
    ASSERT_TRUE(AwaitEndOfSpinner());
    // An empty queue means that the purchase has been answered, and a further tap would be a
    // second, genuine purchase. If something still waits, the tap stands for an impatient player,
    // and must not be charged again.
    const bool isAnswered = Queue().ActionQueueCount() == 0;
    // The result is ignored, because the button may have gone with its dialog.
    if (!isAnswered) Tap(button, 1);
    RestoreBackend();
    // Once the faults are gone, whatever is still queued gets its answer. After this the caller
    // can compare balances.
    ASSERT_TRUE(EmptyQueue());
    Play(1);
    Screens().CloseAllPopups();
    ASSERT_TRUE(IslandTakesTapsAgain());
  }
  /// What BuyDespite can simulate. In each case, the purchase must succeed once.
  const std::pair<const char*, std::function<void()>> mishaps[3] = {
      {"the answer is lost", [] { BackendFaults().LoseNextAnswers(1); }},
      {"two requests fail", [] { BackendFaults().FailNext(2); }},
      {"the answer comes after the spinner has gone", [] { BackendFaults().SetDelay(25); }}};
  /// Returns the heap in use once analytics and the action queue have sent what they hold.
  std::size_t HeapAtRest() {
    // Waits in steps of 0.3 seconds, at most 600 of them, which makes 180 seconds of game time.
    // The limit lets the function return even if a queue doesn't empty. Without the wait, events
    // still held in memory would look like a leak.
    auto& analytics = DataCortexSendEventService::Instance();
    for (int i = 0; i < 600 && (!analytics.QueuedEvents().empty() || Queue().ActionQueueCount() > 0); ++i)
      Step(0.3);
    Play(1, 0.2);
    return Engine::Memory::HeapInUse();
  }
  static std::size_t ObjectsOfScreensAndPets() {
    // Counts behaviours, the inactive ones too. A closed screen or a pooled pet is inactive, so a
    // copy left behind on each opening would otherwise go unnoticed.
    std::vector<Engine::Behaviour*> all;
    Screens().Object().FindAllInSubtree(all, /*inactiveToo=*/true);
    ServiceLocator::GetPetGraphicsPools()->Object().FindAllInSubtree(all, /*inactiveToo=*/true);
    return all.size();
  }
  static constexpr const char* tutorialsSecondPet = "Pet51";
  void BuyTutorialsSecondPet() {
    const auto& pet = *CatalogService::Instance().GetItem(tutorialsSecondPet);
    // The price is asked from the user and not read from the item, so the coins added match what
    // the purchase is going to take.
    User().AddCoins(static_cast<int>(User().GetItemPriceAndCurrency(pet).price));
    User().PurchasePet(pet, {}, {});
    ASSERT_TRUE(EmptyQueue());
  }
  void BuyStarterPack() {
    User().OnPromotionsUpdate.CallListeners();  // shows its button
    ASSERT_TRUE(Tap("MetagameUI/StarterPack"));
    // The outcome must be set before the tap, since it applies to the next payment. The last tap
    // closes the thanks, so the caller finds no dialog of the purchase open.
    EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
    ASSERT_TRUE(Tap("PromotionUI/Buy"));
    ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
  }
  static void BuildEverythingOnAllIslands() {
    for (const auto& island : Backend().GetIslandData()) {
      // Unlocking comes first, because the next line uses the island's record of built upgrades
      // without checking that there is one. The ids are written straight into that record: nothing
      // is paid and no screen is involved. An island that is already loaded may need a reload to
      // show it.
      Upgrades().UnlockIsland(island->Index());
      auto& built = *Upgrades().GetIslandUpgradeUserData(island->Index());
      for (const auto& upgrade : island->IslandUpgrade().Entries(/*isMajor=*/true))
        built.Major.push_back(upgrade.Id);
      for (const auto& upgrade : island->IslandUpgrade().Entries(/*isMajor=*/false))
        built.Minor.push_back(upgrade.Id);
    }
  }
  /// Returns the name of each dialog, and a function that opens it.
  static std::vector<std::pair<const char*, std::function<void()>>> AllDialogs() {
    // A copy, which the promotion's function below captures by value. The functions run long after
    // this one has returned, so a reference to a local would be dangling.
    const auto starterPack = *std::ranges::find(User().CurrentAvailablePromotions(), Promotion::StarterPack,
                                                &PromotionBundleData::promotionKind);
    // An offer that isn't running closes by itself, which would look like a dialog that fails to
    // stay open. EXPECT is used because ASSERT can't leave a function that returns a value.
    EXPECT_TRUE(User().IsRunningPromotion(starterPack));
    return {
        {"gem shop", [] { Screen<DiamondShopUI>().Show(Game()); }},
        {"confirm", [] { PurchaseFlow::OutOfLivesPurchase({}); }},
        {"status", [] { Screen<UI::PurchaseStatusUI>().Show(ItemType::Coins, /*success=*/true); }},
        {"out of lives", [] { Screen<OutOfLivesUI>().Show({}); }},
        {"ask for lives",
         [] { Screen<AskForLivesUI>().Show(Game(), {}, "test", /*autoAskForLives=*/false); }},
        {"pet list", [] { Screen<PetListUI>().Show(Game(), PetListUI::firstSection); }},
        {"pet stats", [] { Screen<PetStatsUI>().Show(PetId{20}, /*justUnlocked=*/true, /*section=*/1); }},
        {"promotion", [=] { Screen<PromotionUI>().Show(Game(), starterPack, /*manuallyOpened=*/true); }},
        {"rate us", [] { RateUsUI::OnRateUsDue(); }},
        {"what's new", [] { Screen<WhatsNewUIContainer>().Show(std::function<void()>()); }},
        {"settings", [] { Screen<SettingsUI>().Show(Game(), /*inLevel=*/false); }},
        {"reward",
         [] {
           Screen<RewardUIContainer>().Show({{ItemType::Coins, 5}}, {});
         }},
        {"conversion", [] { Screen<ConvertCoinsUI>().Show(Game(), 9000, {}); }},
        {"screenshot",
         [] { Screen<ScreenShotConfirmUI>().Show(Engine::Load<Engine::Sprite>("pets/cat"), {}, {}); }},
        {"pre-game", [] { Metagame().StartLevel(); }},
    };
  }
  static IGameService& Game() { return *ServiceLocator::GetGameService(); }
  static Platform::Faults& BackendFaults() { return Platform::Faults::Of(Platform::Service::Backend); }
  /// Until RestoreBackend, no call reaches the backend.
  static void CutOffBackend() {
    // The fault counts calls, so "until RestoreBackend" is reached with a number that no test uses
    // up, retries included.
    constexpr int moreCallsThanAnyTestMakes = 1000;
    BackendFaults().FailNext(moreCallsThanAnyTestMakes);
  }
  /// Ends all faults and delays.
  static void RestoreBackend() { Platform::Faults::Clear(); }
  // The path starts below the screen's own object. It must lead to an object with a text, since
  // neither is checked.
  static std::string TextAt(Vexo::UIContainer& screen, std::string_view path) {
    return screen.Object().Find(path)->Get<Engine::Text>()->Value();
  }
};

// Worked through: 2.99 instead of 4.99 saves 40.08 percent, which becomes 40. 3.75 instead of 10
// saves 62.5, which is 12.5 steps of five, and the half goes to the even 12, so 60. No discount is
// shown for equal prices, for an old price of 0, which can't be divided by, or for a new price of
// 0, where the formula would give 100.
TEST(ShopPrices, DiscountsAreRoundedToFivePercentAndHalvesToEven) {
  const struct {
    double now, before;
    int percent;
  } cases[] = {{2.99, 4.99, 40}, {1.99, 3.99, 50}, {3.75, 10, 60 /* from 62.5 */},
               {4.99, 4.99, 0},  {1.99, 0, 0},     {0, 1.99, 0}};
  for (const auto& c : cases)
    EXPECT_EQ(Metagame::UI::DiscountPercent(c.now, c.before), c.percent) << c.now << " for " << c.before;
}

TEST_F(Shop, MissingCoinsCostWhatTheTableSays) {
  // Each row has an amount of coins and its price in gems. Between two rows the price is interpolated, and
  // beyond the last row it goes on rising at the same rate. Halves are rounded to the even number: both 1.5
  // and 2.5 gems become 2. The price is at least 1, and -1 if nothing is missing.
  User().ConvertCoinsGemsTable = {.Table = {{0, 0}, {100, 10}, {1000, 50}, {10000, 300}}};
  // 101 coins cost 10 + 1 * 40 / 900 = 10.04, so 10, and 550 cost 10 + 450 * 40 / 900 = 30. For
  // 20000 the last rate, 250 gems for 9000 coins, goes on: 300 + 10000 * 250 / 9000 = 577.8, so
  // 578. 5 coins come to 0.5, which rounds to 0 and is raised to 1.
  for (const auto& [need, gems] :
       {std::pair(50, 5), {100, 10}, {101, 10}, {550, 30}, {20000, 578}, {5, 1}, {15, 2}, {25, 2}, {0, -1}})
    EXPECT_EQ(ConvertCoinsUI::CalculateGemCosts(need), gems) << need;
  // With a single row there is no pair to interpolate between, so the row is taken together with
  // an origin at 0 coins and 0 gems: 50 / 100 * 10 = 5.
  User().ConvertCoinsGemsTable->Table = {{100, 10}};
  EXPECT_EQ(ConvertCoinsUI::CalculateGemCosts(50), 5)
      << "an amount below the first row must cost its share of that row";
  // A rate is a difference in gems divided by a difference in coins. Here the last two rows differ
  // by 0 coins, so the case guards against a division by zero.
  User().ConvertCoinsGemsTable->Table = {{0, 0}, {100, 10}, {100, 10}};
  EXPECT_EQ(ConvertCoinsUI::CalculateGemCosts(500), 10)
      << "two equal rows give no rate, so the price must stay that of the last row";
}

TEST_F(Shop, CoinsAreBoughtOnceEvenIfTheAnswerIsLostOrLate) {
  const struct {
    const char* name;
    std::function<void()> mishap;
  } cases[] = {{"answer lost", [] { BackendFaults().LoseNextAnswers(2); }},
               {"answer later than the spinner", [] { BackendFaults().SetDelay(12); }}};
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  // Buys through the service without opening the shop, so that the gems for both rounds are there
  // before any fault is set.
  Backend::InAppPurchaseService::Instance().BuyProduct("Gems240");  // more than the test spends
  ASSERT_TRUE(OnTop<UI::PurchaseStatusUI>());
  Screens().CloseAllPopups();
  int coins = User().Coins, gems = User().Gems;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_TRUE(Tap("MetagameUI/Gems"));
    ASSERT_TRUE(OnTop<DiamondShopUI>());
    c.mishap();
    DoubleTap("Coins0/Buy");
    ASSERT_TRUE(AwaitEndOfSpinner());
    // Some mishaps leave the shop open with its button free, and some don't. If the button is
    // there, a third tap must not buy more coins either.
    if (CanTap("Coins0/Buy")) Tap("Coins0/Buy");  // the player tries again
    RestoreBackend();
    ASSERT_TRUE(OnTop<UI::PurchaseStatusUI>(40));
    // One purchase gives 500 coins. If one of the extra taps counted too, the balance would be
    // 1000 higher. The sums go on into the second round.
    ExpectBalances(coins += 500, gems -= Price("Coins500"));
    Screens().CloseAllPopups();
  }
}

// On a card that costs something, a tap beside the button must do nothing, as it may be a slip.
// The free gems are the exception, since claiming them by mistake costs nothing.
TEST_F(Shop, ATapOnAnOffersPictureClaimsFreeGemsButBuysNothing) {
  const int coins = User().Coins, gems = User().Gems;
  ASSERT_TRUE(Tap("MetagameUI/Gems"));
  ASSERT_TRUE(OnTop<DiamondShopUI>());
  for (const char* card : {"Coins/Coins0", "Coins/Coins1", "Gems/Gems1"}) {
    ASSERT_TRUE(Tap(card));
    // A purchase started by the tap would need a moment to open its dialog or to change the
    // balance. Checking at once could miss it.
    Play(2);
    EXPECT_TRUE(OnTop<DiamondShopUI>(1)) << card;
    ExpectBalances(coins, gems);
  }
  ASSERT_TRUE(Tap("Gems/Gems0"));
  ASSERT_TRUE(OnTop<RewardUIContainer>());
  ExpectBalances(coins, gems + dailyFreeGems);
}

TEST_F(Shop, ALatePurchaseOpensNoPopupOverTheNextScreen) {
  int coins = User().Coins, gems = User().Gems;
  const struct {
    const char* button;
    // What the purchase adds to each balance: the free gems cost nothing, while the coins are paid
    // with gems, so their second number is negative.
    int coins, gems;
  } cases[] = {{"Gems0/Buy", 0, dailyFreeGems}, {"Coins0/Buy", 500, -Price("Coins500")}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.button);
    ASSERT_TRUE(Tap("MetagameUI/Gems"));
    ASSERT_TRUE(OnTop<DiamondShopUI>());
    BackendFaults().SetDelay(14);  // longer than the spinner waits
    DoubleTap(c.button);           // must buy only once
    ASSERT_TRUE(AwaitEndOfSpinner());
    ASSERT_TRUE(Tap("DiamondShopUI/Close"));
    ASSERT_TRUE(Tap("MetagameUI/Play"));
    ASSERT_TRUE(OnTop<Gameplay::UI::PreGameUI>(3));
    // Makes sure that the purchase is still open when the player has gone on. Otherwise a popup
    // shown in time would be taken for a correct late one.
    ASSERT_GT(Queue().ActionQueueCount(), 0u) << "the backend must not have answered yet";
    RestoreBackend();
    ASSERT_TRUE(EmptyQueue());
    // Time in which a late popup would appear over the screen before the level. The purchase
    // itself must still have counted, as the balances below show.
    Play(2);
    EXPECT_TRUE(OnTop<Gameplay::UI::PreGameUI>(1));
    ExpectBalances(coins += c.coins, gems += c.gems);
    Screens().CloseAllPopups();
  }
}

TEST_F(Shop, APurchaseThatIsRefusedAfterThePlayerStoppedWaitingOpensNoNotice) {
  OpenRefillOffer();
  ConfirmWithoutAnswerAndCloseDialogs();
  // The refusal holds as long as this object lives, here to the end of the test. It must exist
  // before the backend is restored, or the queued purchase could be accepted first.
  const Engine::HttpRoute refusal = Refusing("PurchaseItem");
  RestoreBackend();
  ASSERT_TRUE(EmptyQueue());  // now the purchase is refused
  EXPECT_FALSE(OnTop<ConfirmUI>(/*seconds=*/1));
}

TEST_F(Shop, APetBoughtLateIsPresentedOnceTheIslandIsInViewAgain) {
  // The first pet of the first table, which is on the page that BuyPetAndGoOnWithoutAnswer opens.
  const auto pet = UI::PetOffer::For(InventoryService::Instance().PetDropTables()->front().Pets[0]);
  BuyPetAndGoOnWithoutAnswer(pet);

  RestoreBackend();
  ASSERT_TRUE(EmptyQueue());
  // This pull brings an inventory that contains the new pet. Both this and the answer to the
  // purchase could make the pet appear, and both must wait for the island.
  Backend().UpdateCombinedPlayerInfo();  // as in each minute. It must not bring the pet before its time
  ASSERT_TRUE(EmptyQueue());
  Play(2);
  EXPECT_TRUE(OnTop<Gameplay::UI::PreGameUI>(/*seconds=*/1)) << "the pet must not cover another screen";

  // Closing the screen before the level brings the island into view. This is what the presentation
  // has waited for.
  Screens().CloseAllPopups();
  ASSERT_TRUE(OnTop<PetStatsUI>()) << "the new pet must be presented";
  // The order is: the pet's screen, then the tap on Continue, then the camera's flight to the pet.
  // A pet already on the island would spoil the arrival.
  EXPECT_EQ(Island().Pets().size(), 0u) << "the pet must not be on the island before it was presented";
  ASSERT_TRUE(Tap("PetStatsUI/Continue"));
  EXPECT_TRUE(AwaitCamera(State::AnimatingIn)) << "the camera must fly to the new pet";
}

TEST_F(Shop, APetPurchaseThatIsRefusedLateIsReportedOnceTheIslandIsInViewAgain) {
  const auto pet = UI::PetOffer::For(InventoryService::Instance().PetDropTables()->front().Pets[0]);
  BuyPetAndGoOnWithoutAnswer(pet);

  // Pets are bought with another call than refills, which use "PurchaseItem". With the wrong name
  // the purchase would succeed. As above, the refusal must stand before the backend is restored.
  const Engine::HttpRoute refusal = Refusing("ExecuteCloudScript");  // the call that buys a pet
  RestoreBackend();
  ASSERT_TRUE(EmptyQueue());
  Play(2);
  EXPECT_TRUE(OnTop<Gameplay::UI::PreGameUI>(/*seconds=*/1)) << "the notice must not cover another screen";

  Screens().CloseAllPopups();
  EXPECT_TRUE(OnTop<ConfirmUI>()) << "a notice must say that the purchase was refused";
}

TEST_F(Shop, PetsBoughtDuringALevelArriveOneAfterTheOtherAfterIt) {
  ASSERT_TRUE(EnterLevel());
  // Buys both pets without a screen while the level runs, so that two arrivals are waiting when
  // the player returns.
  const PetId pets[] = {BuyPet(), BuyPet()};
  for (const PetId pet : pets) PetStatsUI::Present(pet);  // waits until the player is back on the island
  Game().StartMetagame(/*levelWon=*/false);
  for (std::size_t i = 0; i < 2; ++i) {
    ASSERT_TRUE(OnTop<PetStatsUI>(20));
    // The loop index is the number of pets that have already arrived: 0 while the first is
    // presented, and 1 while the second is. If both arrived at once, the second round would find
    // 2.
    EXPECT_EQ(Island().Pets().size(), i) << "the pet must not be on the island before it has arrived";
    ASSERT_TRUE(Tap("PetStatsUI/Continue"));
    ASSERT_TRUE(AwaitCamera(State::AnimatingIn));
  }
}

// The refill is meant to fill the lives from 0. The gained life makes it 1 before the refill is
// carried out, and the result must still be all lives, neither one more nor just the one that was
// gained.
TEST_F(Shop, ALateRefillFillsAllLivesEvenIfOneWasGainedMeanwhile) {
  for (const bool isKilled : {false, true}) {
    SCOPED_TRACE(isKilled ? "the game is killed before the answer" : "the game goes on");
    OpenRefillOffer();
    ConfirmWithoutAnswerAndCloseDialogs();
    LivesService::Instance().AddLives(1);  // as if for an ad
    // Killing the game before the backend is restored leaves the purchase unanswered. The next
    // start has to find it again and finish it, so the queue must outlast the process.
    if (isKilled) Kill();
    RestoreBackend();
    if (isKilled) {
      ASSERT_TRUE(Arrive());
    }
    // The backend is asked first, then the game gets a second to take over the answer, and then
    // its own count is compared.
    EXPECT_EQ(LivesOnBackend(), allLives);
    Play(1);
    EXPECT_EQ(Lives(), allLives);
    Screens().CloseAllPopups();
  }
}

// The player has lost all lives, and buys a refill. The purchase can't reach the backend at first.
TEST_F(Shop, ARefillThatIsRefusedLateKeepsALifeThatWasGainedMeanwhile) {
  OpenRefillOffer();
  ConfirmWithoutAnswerAndCloseDialogs();
  // The refill must not be granted in advance. If the lives were full already, a refusal would
  // have to take them back, and could take the gained life too.
  ASSERT_EQ(Lives(), 0);
  constexpr int gainedLives = 1;
  LivesService::Instance().AddLives(gainedLives);  // as if for an ad

  const Engine::HttpRoute refusal = Refusing("PurchaseItem");
  RestoreBackend();
  EXPECT_EQ(LivesOnBackend(), gainedLives);
  Play(1);
  EXPECT_EQ(Lives(), gainedLives);
}

TEST_F(Shop, ARefillCanBeBoughtBeforeTheBackendKnowsOfTheLostLives) {
  const int coins = User().Coins, gems = User().Gems;
  // The backend is cut off before the lives are lost, so it still believes them to be full, and
  // would refuse a refill. LoseAllLives can't be used here, because it waits until the backend
  // knows. The loss has to be sent before the purchase for the refill to succeed.
  CutOffBackend();
  LivesService::Instance().SetLives(0);
  Play(5);
  RestoreBackend();  // the lost lives are sent again only after a pause
  Screen<OutOfLivesUI>().Show({});
  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
  ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
  EXPECT_TRUE(Until([] { return Screens().PopupCount() == 0; }, 10));
  ExpectBalances(coins, gems - Price("RefillLivesBundle"));
  EXPECT_EQ(LivesOnBackend(), allLives);
}

TEST_F(Shop, APurchaseDelayedUntilItIsUselessCostsNothing) {
  // Two lives come back in an hour, so three hours bring six, more than the five that can be
  // missing. After that time the refill has nothing to fill.
  constexpr double untilAllLivesAreBack = 3 * 3600;
  const int coins = User().Coins, gems = User().Gems;
  const struct {
    const char* name;
    // The continue offer is for the level in play. The kill ends that level, so extra bubbles are
    // of no use after the restart.
    bool isContinue = false;  // buys more bubbles in a level, not a refill of the lives
    bool isKilled = false;
  } cases[] = {{.name = "refill"},
               {.name = "refill, then a kill", .isKilled = true},
               {.name = "continue, then a kill", .isContinue = true, .isKilled = true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (c.isContinue) {
      ASSERT_TRUE(EnterLevel());
      OpenContinueOffer();
    } else {
      LoseAllLives();
      Screen<OutOfLivesUI>().Show({});
      ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
    }
    ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
    CutOffBackend();
    ASSERT_TRUE(Tap(c.isContinue ? "PurchaseConfirmUI/Continue" : "PurchaseConfirmUI/Confirm"));
    ASSERT_TRUE(AwaitEndOfSpinner());
    if (c.isKilled) {
      // There are two ways for time to pass. A killed game doesn't run during Wait and must find
      // out at its next start that the purchase is stale. A game in the background finds out when
      // it returns.
      Kill();
      Wait(untilAllLivesAreBack);
    } else {
      Screens().CloseAllPopups();
      Engine::App::SimulateBackground(untilAllLivesAreBack);
    }
    RestoreBackend();
    if (c.isKilled) {
      ASSERT_TRUE(Arrive());
    }
    ASSERT_TRUE(EmptyQueue());
    Play(1);
    // Looks for the button of a notice. A refusal or a cancelled order would be reported with one
    // if the player were still waiting.
    EXPECT_FALSE(CanTap("Dialog/Confirm")) << "no notice may open for an order that nobody waits for";
    ExpectBalances(coins, gems);
    EXPECT_EQ(Lives(), allLives);
    Screens().CloseAllPopups();
  }
}

TEST_F(Shop, ARefusedPurchaseOpensANoticeCostsNothingAndMayBeTriedAgain) {
  LoseAllLives();
  const int coins = User().Coins, gems = User().Gems;
  std::vector<OutOfLivesUserActionEnum> outcomes;  // of the dialog that opens for a player without lives
  // Without lives, this opens the dialog and keeps the callback until the dialog ends. The
  // callback is the way in which the flow tells its caller that play can go on.
  PurchaseFlow::CheckForLives([&](OutOfLivesUserActionEnum outcome) { outcomes.push_back(outcome); });
  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
  EXPECT_EQ(TextAt(Screen<PurchaseConfirmUI>(), "Panel/Window/Amount"), "5x");
  {
    // The braces end the refusal together with the notice, so that the second try below meets a
    // backend that accepts.
    const Engine::HttpRoute refusal = Refusing("PurchaseItem");
    ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
    ASSERT_TRUE(Tap("Dialog/Confirm")) << "a notice must say that the purchase was refused";
  }
  ExpectBalances(coins, gems);
  // A refusal isn't an outcome. The caller must hear nothing until the refill has succeeded, or it
  // would start a level without lives.
  EXPECT_TRUE(outcomes.empty());

  // The dialog to confirm is still open after the refusal, so the try doesn't start from the
  // beginning. One outcome and one price show that the second press didn't count.
  DoubleTap("PurchaseConfirmUI/Confirm");  // must pay only once
  ASSERT_TRUE(Until([] { return Screens().PopupCount() == 0; }));
  EXPECT_EQ(outcomes, std::vector{OutOfLivesUserActionEnum::PurchasedLives});
  ExpectBalances(coins, gems - Price("RefillLivesBundle"));
  EXPECT_EQ(Lives(), allLives);
  EXPECT_EQ(LivesOnBackend(), allLives);
}

TEST_F(Shop, TheOutOfLivesDialogClosesOnceLivesAreBackUnlessARefillStillHelps) {
  constexpr double hour = 3600;  // in which two lives come back
  const struct {
    const char* name;
    // One life takes half an hour. 0.7 hours bring 1.4 of them, so one life, and four of five are
    // still missing. Three hours bring all.
    double secondsAway;
    bool asksForRefill;
    int popupsLeft;  // 2: the dialog, and the question whether to buy the refill
  } cases[] = {{"one life is back", 0.7 * hour, false, 0},
               {"one life is back, and a refill adds four", 0.7 * hour, true, 2},
               {"all lives are back", 3 * hour, false, 0},
               {"all lives are back, and a refill adds none", 3 * hour, true, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    LoseAllLives();
    // Lives that come back with time are neither bought nor earned by an ad, so the dialog has to
    // close without calling this.
    PurchaseFlow::CheckForLives(
        [](OutOfLivesUserActionEnum) { ADD_FAILURE() << "the dialog must not report a purchase or an ad"; });
    if (c.asksForRefill) {
      ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
      ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
    }
    Engine::App::SimulateBackground(c.secondsAway);
    Play(1);
    // One life is enough to play, so the plain dialog closes at once. Once the player has asked
    // for the refill, both popups stay as long as the refill would add something, and close when
    // it would add nothing.
    EXPECT_EQ(Screens().PopupCount(), c.popupsLeft);
    Screens().CloseAllPopups();
  }
}

// The backend refuses to refill lives that are full.
TEST_F(Shop, ARefillCostsNothingIfAllLivesComeBackBeforeItIsPaid) {
  constexpr double hour = 3600;  // in which two lives come back
  for (const bool allLivesAreBack : {false, true}) {
    SCOPED_TRACE(allLivesAreBack ? "all lives are back" : "one life is back");
    const int gems = User().Gems;
    bool isRefillReported = false;
    LoseAllLives();
    PurchaseFlow::CheckForLives([&](OutOfLivesUserActionEnum) { isRefillReported = true; });
    ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
    ASSERT_TRUE(OnTop<PurchaseConfirmUI>());

    // Keeps the purchase on its way while the lives come back. The player has confirmed at 0
    // lives, and the answer comes when there are more.
    BackendFaults().SetDelay(3);
    ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
    Engine::App::SimulateBackground(allLivesAreBack ? 3 * hour : 0.7 * hour);
    EXPECT_TRUE(Until([] { return Screens().PopupCount() == 0; }, 10));
    // With one life back, the refill still adds four, so it is paid and reported. With all back it
    // is refused, and must be neither charged nor reported. In both cases the dialogs close.
    EXPECT_EQ(isRefillReported, !allLivesAreBack);
    RestoreBackend();
    // Reads the coins from this device, so for coins this checks that both sides agree. The gems
    // are compared with the number from before the refill.
    ExpectBalances(User().Coins, allLivesAreBack ? gems : gems - Price("RefillLivesBundle"));
  }
}

TEST_F(Shop, GemsBoughtForARefillAreKeptIfLivesComeBackMeanwhile) {
  // Without gems, confirming the refill leads to the gem shop. The refill then waits behind the
  // shop for the missing gems.
  User().ConsumeGems(User().Gems);
  LoseAllLives();
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
  ASSERT_TRUE(OnTop<DiamondShopUI>()) << "the player must be able to buy the missing gems";

  Engine::App::SimulateBackground(3 * 3600);  // until all lives are back
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  ASSERT_TRUE(Tap("Gems1/Buy"));
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
  Play(1);
  EXPECT_EQ(Screens().PopupCount(), 0);
  // Exactly the pack remains. If the waiting purchase went on by itself after the payment, the
  // gems would be spent on lives that are already full.
  ExpectBalances(User().Coins, gemsOfSmallestPack);
}

TEST_F(Shop, OnlyAnAdWatchedToTheEndGivesALife) {
  Launch();
  // Leaves the ad to the other network, whose ads can fail.
  Platform::EmbeddedAds::Instance().idsWithoutAds = {"zone_out_of_lives"};
  ASSERT_TRUE(Load());
  ASSERT_TRUE(AwaitIsland());
  Play(5);
  Screens().CloseAllPopups();
  LoseAllLives();
  std::vector<OutOfLivesUserActionEnum> outcomes;  // of the dialog that opens for a player without lives
  for (const bool watched : {false, true}) {
    PurchaseFlow::CheckForLives([&](OutOfLivesUserActionEnum outcome) { outcomes.push_back(outcome); });
    // The outcome is set anew in each round, before the tap. The failed ad comes first: it leaves
    // the player without lives, so the same dialog can be opened for the second round.
    Platform::EmbeddedAds::Instance().nextOutcome =
        watched ? Platform::AdResult::Finished : Platform::AdResult::Failed;
    ASSERT_TRUE(Tap("OutOfLivesUI/WatchAd"));
    Play(5);
    EXPECT_EQ(Lives(), watched ? 1 : 0);
    EXPECT_EQ(Screen<OutOfLivesUI>().Open(), !watched);
    Screens().CloseAllPopups();
  }
  // Two rounds but one entry: the ad that failed must not have called the callback.
  EXPECT_EQ(outcomes, std::vector{OutOfLivesUserActionEnum::WatchedAd});
}

TEST_F(Shop, AcceptingAFriendsLifeOpensTheNextLevel) {
  const struct {
    const char* name;
    // In the second case four lives are back, and the friend's life makes five. That is the last
    // moment at which it can be accepted, since with full lives the dialog says so instead.
    int livesBackMeanwhile;
    double secondsUntilAnswer;
  } cases[] = {{"the only life", 0, 0},
               {"the last missing life, and the answer comes when the spinner has gone", 4, 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    LoseAllLives();
    SendLifeFromFriend();
    Launch();
    // Without an ad, the dialog offers to ask friends.
    Platform::EmbeddedAds::Instance().idsWithoutAds = {"zone_out_of_lives", "video_out_of_lives"};
    ASSERT_TRUE(Load());
    ASSERT_TRUE(AwaitIsland());
    ASSERT_TRUE(Tap("MetagameUI/Play"));
    ASSERT_TRUE(Tap("OutOfLivesUI/AskFriends"));
    ASSERT_TRUE(OnTop<AskForLivesUI>());
    // Set only now, because the dialogs above open for a player without lives.
    LivesService::Instance().SetLives(c.livesBackMeanwhile);
    BackendFaults().SetDelay(c.secondsUntilAnswer);
    ASSERT_TRUE(Tap("AskForLivesUI/Accept"));
    // The wait of 20 seconds has to be longer than the answer's delay of 12. The level's screen
    // must come even though the spinner has given up before.
    ASSERT_TRUE(OnTop<Gameplay::UI::PreGameUI>(20));
    EXPECT_EQ(Lives(), c.livesBackMeanwhile + 1);
    RestoreBackend();
  }
}

TEST_F(Shop, AcceptingAFriendsLifeWhenAllLivesAreBackSaysThatTheyAreFull) {
  LoseAllLives();
  SendLifeFromFriend();
  // Returns from the friend's account to the player's, where the life is waiting.
  ASSERT_TRUE(Start());
  ASSERT_TRUE(AwaitIsland());
  ASSERT_TRUE(Tap("MetagameUI/Lives"));
  // The lives fill up while the request is on the screen. Accepting it now would waste the
  // friend's gift, so the player is told instead.
  LivesService::Instance().SetLives(allLives);
  ASSERT_TRUE(Tap("AskForLivesUI/Accept"));
  EXPECT_TRUE(Tap("Full/Ok"));
}

TEST_F(Shop, AskingForALifeWhenAllLivesAreBackSaysThatTheyAreFull) {
  ASSERT_TRUE(Start());
  ASSERT_TRUE(AwaitIsland());
  LoseAllLives();
  Platform::Prompts::SetViewer(nullptr);  // the login succeeds without the test
  ASSERT_TRUE(Tap("MetagameUI/Lives"));
  ASSERT_TRUE(Tap("AskForLivesUI/Connect"));
  // Connecting closes the dialog, so it is opened a second time. It then has a button to ask
  // friends in place of the one to connect.
  ASSERT_TRUE(Tap("MetagameUI/Lives"));
  Engine::App::SimulateBackground(3 * 3600);  // until all lives are back
  ASSERT_TRUE(Tap("AskForLivesUI/Ask"));
  EXPECT_TRUE(Tap("Full/Ok"));
}

// Each purchase that the player can't pay opens the gem shop, which closes after one pack of gems.
TEST_F(Shop, APurchaseWithTooFewGemsContinuesIfThePackThatIsBoughtThenSuffices) {
  const int gems = User().Gems;
  int purchasesAllowed = 0;
  // The price is set relative to the gems owned at the moment of the call. With 100 gems and 70
  // missing it is 170, and a pack of 40 leaves 30 to go. The callback takes no gems, it only
  // counts how often a purchase was allowed.
  const auto tryPurchase = [&](int missingGems) {
    PurchaseFlow::CheckCurrencyPurchase(ItemType::Diamonds,
                                        static_cast<unsigned>(User().Gems.Value() + missingGems),
                                        [&] { ++purchasesAllowed; });
  };
  const auto buyFortyGems = [&] {
    EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
    DoubleTap("Gems1/Buy");
    ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
    Play(0.5);
  };
  tryPurchase(/*missingGems=*/70);
  buyFortyGems();
  EXPECT_EQ(purchasesAllowed, 0) << "30 gems are still missing";

  // The balance now holds the first pack, so this price is 30 above it, and the next pack of 40 is
  // enough. If the first try were still waiting, the counter would reach 2.
  tryPurchase(/*missingGems=*/30);
  buyFortyGems();
  EXPECT_EQ(purchasesAllowed, 1) << "only the second try may continue";

  // The player closes the shop, and buys gems later.
  tryPurchase(/*missingGems=*/10);
  // Closing the shop gives the purchase up. The pack bought afterwards would cover the missing 10
  // gems, so a callback that was kept would be called now.
  ASSERT_TRUE(Tap("DiamondShopUI/Close"));
  ASSERT_TRUE(Tap("MetagameUI/Gems"));
  buyFortyGems();
  EXPECT_EQ(purchasesAllowed, 1) << "a purchase that was given up must not be completed";
  // Three packs were bought and nothing was spent, so 3 * 40 = 120 gems were added.
  ExpectBalances(User().Coins, gems + 3 * gemsOfSmallestPack);
}

TEST_F(Shop, FreeGemsComeOnceADay) {
  const int gems = User().Gems;
  for (int days = 1; days <= 2; ++days) {
    ASSERT_TRUE(Tap("MetagameUI/Gems"));
    DoubleTap("Gems0/Buy");
    ASSERT_TRUE(Tap("Claim"));
    ASSERT_TRUE(OnTop<DiamondShopUI>());
    EXPECT_FALSE(CanTap("Gems0/Buy"));
    // Each day adds 3 gems, once, although the button was tapped twice: 3 after the first day and
    // 6 after the second.
    ExpectBalances(User().Coins, gems + dailyFreeGems * days);
    Kill();
    Wait(day);
    ASSERT_TRUE(Arrive());
  }
  ASSERT_TRUE(Tap("MetagameUI/Gems"));
  DoubleTap("Gems0/Buy");
  ASSERT_TRUE(Tap("Claim"));
  ASSERT_TRUE(OnTop<DiamondShopUI>());
  std::chrono::milliseconds untilTomorrow{};
  EXPECT_FALSE(User().IsDailyFreeDiamondsAllowed(untilTomorrow));
  // Returns three seconds before the gems come back. The next line looks for two seconds and finds
  // nothing, which leaves one second to go. The last wait of three seconds spans the moment
  // itself, so the shop has to notice it without being reopened.
  Engine::App::SimulateBackground(std::chrono::duration<double>(untilTomorrow).count() - 3);
  EXPECT_FALSE(Until([] { return CanTap("Gems0/Buy"); }, 2));
  EXPECT_TRUE(Until([] { return CanTap("Gems0/Buy"); }, 3))
      << "the free gems must return while the shop is open";
}

TEST_F(Shop, FreeGemsClaimedOnAnotherDeviceAreNoLongerOffered) {
  // The backend now knows that today's gems are taken, but this device hasn't pulled yet and still
  // offers them. That makes the claim below fail.
  CallFromAnotherDevice("grantDailyFreeDiamonds", {{"CatalogVersion", "Catalog"}});
  ASSERT_TRUE(Tap("MetagameUI/Gems"));
  ASSERT_TRUE(Tap("Gems0/Buy"));
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok")) << "a popup must say that the claim has failed";
  Play(1);
  ASSERT_TRUE(OnTop<DiamondShopUI>());
  EXPECT_FALSE(CanTap("Gems0/Buy"));
}

TEST_F(Shop, ADoubleTapThatDeclinesABoostStartsNoLevel) {
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  ASSERT_TRUE(Tap("Boost1/Button"));
  ASSERT_TRUE(Until([] { return CanTap("PurchaseConfirmUI/Cancel"); }, 5));
  // The pixel is remembered because the button is gone by the second press, which then falls on
  // Play of the screen below.
  const Engine::Vec2 pixel = Engine::TapTargets::Find("PurchaseConfirmUI/Cancel")->pixel;
  Press(pixel);
  Play(0.22);  // the dialog has gone, and Play lies there
  Press(pixel);
  Play(1);
  EXPECT_TRUE(OnTop<Gameplay::UI::PreGameUI>());
  EXPECT_EQ(Lives(), allLives);
}

TEST_F(Shop, ARefillCostsNothingIfAnotherDeviceHasRefilledTheLives) {
  const int coins = User().Coins, gems = User().Gems;
  OpenRefillOffer();
  // Called after the offer has opened, so the player confirms a refill that has become useless
  // without knowing it. The backend has to refuse it, and the game has to take over the full lives
  // and close the dialogs.
  CallFromAnotherDevice("setLives", {{"Amount", allLives}});
  BackendFaults().SetDelay(2);  // so that this device doesn't hear of it before the player confirms
  ASSERT_TRUE(Tap("PurchaseConfirmUI/Confirm"));
  EXPECT_TRUE(Until([] { return Screens().PopupCount() == 0; }, 10));
  EXPECT_EQ(Lives(), allLives);
  ExpectBalances(coins, gems);
}

TEST_F(Shop, IfAnotherDeviceHasSpentTheGemsTheSecondTryOpensTheGemShop) {
  ASSERT_TRUE(EnterLevel());
  OpenContinueOffer();
  ASSERT_TRUE(OnTop<PurchaseConfirmUI>());
  // Takes all gems away at the backend, while this device still shows its old balance. So the
  // first try passes the check made here, and it is the backend that refuses it.
  ChangeGemsOnAnotherDevice(-User().Gems);
  BackendFaults().SetDelay(2);  // so that this device doesn't hear of it before the player confirms

  ASSERT_TRUE(Tap("PurchaseConfirmUI/Continue"));
  ASSERT_TRUE(Tap("Dialog/Confirm")) << "a notice must say that the purchase was refused";
  // The refusal has told this device how many gems are left.
  ASSERT_TRUE(Tap("PurchaseConfirmUI/Continue"));
  EXPECT_TRUE(OnTop<DiamondShopUI>());
}

// A dialog offers to pay gems for the coins that the player lacks. While it is open, another device earns or
// spends coins, so that the price in gems changes. If this device doesn't know that yet, it confirms the old
// price. The backend refuses this, and the player must confirm again.
TEST_F(Shop, GemsPayForTheMissingCoinsEvenIfAnotherDeviceHasChangedThem) {
  constexpr int neededCoins = 300, coinsBefore = 100;
  const struct {
    const char* name;
    // With 100 coins at first and 300 needed, 150 more leave 50 to pay for, and 250 more leave
    // none. After losing 90 there are 10, and 290 are missing.
    int change;        // of the coins, on another device
    bool isKnownHere;  // before the player confirms
  } cases[] = {{"some of the missing coins earned", 150, true},
               {"all missing coins earned just now", 250, false},
               {"coins spent", -90, true},
               {"coins spent just now", -90, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The balance is first brought to 0 and then to 100, so that each round starts from the same
    // coins whatever the one before has left.
    User().ConsumeCoins(User().Coins);
    User().AddCoins(coinsBefore);
    ASSERT_TRUE(EmptyQueue());
    const int gems = User().Gems;
    bool isDone = false;
    Screen<ConvertCoinsUI>().Show(Game(), neededCoins, [&] { isDone = true; });
    ASSERT_TRUE(OnTop<ConvertCoinsUI>());
    ChangeCoinsOnAnotherDevice(c.change);
    // Pulls the new balance, so the open dialog can show the new price before the player confirms.
    if (c.isKnownHere) Backend().UpdateCombinedPlayerInfo();
    Play(1);

    BackendFaults().SetDelay(2);  // so that this device hears of nothing more before the player confirms
    ASSERT_TRUE(Tap("ConvertCoinsUI/Confirm"));
    if (!c.isKnownHere) {
      ASSERT_TRUE(Tap("Dialog/Confirm")) << "a notice must say that the purchase was refused";
      ASSERT_TRUE(Tap("ConvertCoinsUI/Confirm"));
    }
    EXPECT_TRUE(Until([&] { return isDone; }, 10));
    RestoreBackend();

    // If more coins were earned than needed, the difference is negative and becomes 0. With 350
    // coins nothing is converted, no gems are paid, and all 350 stay. Otherwise the balance ends
    // at exactly 300.
    const int coins = coinsBefore + c.change, missingCoins = std::max(neededCoins - coins, 0);
    const int paidGems = missingCoins > 0 ? ConvertCoinsUI::CalculateGemCosts(missingCoins) : 0;
    ExpectBalances(coins + missingCoins, gems - paidGems);
    Screens().CloseAllPopups();
  }
}

TEST_F(Shop, GemsPayOnceForTheMissingCoinsOfAPet) {
  constexpr int ownedCoins = 10;
  // Leaves 10 coins, so gems have to pay for the price less 10. Charging for the whole price would
  // be noticed in the last comparison.
  User().ConsumeCoins(User().Coins - ownedCoins);
  ASSERT_TRUE(EmptyQueue());
  const int gems = User().Gems;
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(Tap("Pet20/Buy"));
  ASSERT_TRUE(OnTop<ConvertCoinsUI>());

  // The game asks again for a lost answer. Neither this nor a double tap may cost more gems.
  BackendFaults().LoseNextAnswers(1);
  DoubleTap("ConvertCoinsUI/Confirm");
  ASSERT_TRUE(OnTop<PetStatsUI>(30));
  EXPECT_TRUE(User().InventoryContainsPet(PetId{20}));
  // The coins end at 0: the 10 that were owned and those bought with gems together make up the
  // price. If the conversion ran twice, coins would be left over.
  ExpectBalances(0, gems - ConvertCoinsUI::CalculateGemCosts(Price("Pet20") - ownedCoins));
  ASSERT_TRUE(Tap("PetStatsUI/Continue"));
  EXPECT_TRUE(Until([] { return Island().Pets().size() == 1; }, 15));
}

// The tutorial makes players buy two pets. Until they own the second one, the dialog that offers gems for
// missing coins can't be closed, whichever pet they want to buy.
TEST_F(Shop, BeforeTheTutorialsSecondPetTheOfferToPayWithGemsCannotBeDeclined) {
  // The rule depends on this pet alone, so the test must start without it. Tests that need to
  // close the dialog buy it first with BuyTutorialsSecondPet.
  ASSERT_FALSE(InventoryService::Instance().ContainsItem(tutorialsSecondPet));
  User().ConsumeCoins(User().Coins);
  ASSERT_TRUE(EmptyQueue());
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(Tap("Pet20/Buy"));
  ASSERT_TRUE(OnTop<ConvertCoinsUI>());
  // The back key is tried as well as the button, since it closes dialogs by another path.
  Screens().BackButtonPressed();
  EXPECT_FALSE(CanTap("ConvertCoinsUI/CloseButton"));
  Play(1);
  EXPECT_TRUE(OnTop<ConvertCoinsUI>());
}

TEST_F(Shop, ATapOnAPetsPictureShowsItsStatsOnceThePetIsOwned) {
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(Tap("PetListUI/Pet20"));
  Play(0.5);
  ASSERT_TRUE(OnTop<PetListUI>()) << "the tap must not buy the pet";
  Screens().CloseAllPopups();

  // The test relies on getting the same pet whose picture it tapped before, so that the one
  // difference between the two taps is who owns it.
  ASSERT_EQ(BuyPet(), PetId{20});
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(Tap("PetListUI/Pet20"));
  ASSERT_TRUE(OnTop<PetStatsUI>());
  Screens().BackButtonPressed();
  EXPECT_TRUE(OnTop<PetListUI>()) << "the back key must return to the shop";
}

TEST_F(Shop, TheCoinsOfAPendingPetPurchaseCannotBeSpentAgain) {
  const int price = Price("Pet20");
  // Leaves exactly the price of one pet. The purchase needs all of it, so any second purchase has
  // to find too little.
  User().ConsumeCoins(User().Coins - price);
  ASSERT_TRUE(EmptyQueue());
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  CutOffBackend();
  ASSERT_TRUE(Tap("Pet20/Buy"));
  Play(1);
  bool mayPay = false;
  // The backend hasn't seen the pet's purchase yet, so the check has to count its coins as spent
  // on this device. If they still counted as available, the callback would run at once.
  PurchaseFlow::CheckCurrencyPurchase(ItemType::Coins, static_cast<unsigned>(price), [&] { mayPay = true; });
  EXPECT_FALSE(mayPay) << "the coins are needed for the pet";
  Screens().CloseAllPopups();

  ASSERT_TRUE(AwaitEndOfSpinner());
  // Opens the shop again before the answer comes, so that the late pet arrives while the shop is
  // in its way.
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  RestoreBackend();
  ASSERT_TRUE(OnTop<PetStatsUI>(60));
  EXPECT_EQ(Screens().PopupCount(), 1) << "the shop must be closed, or it covers the pet's arrival";
}

TEST_F(Shop, APetPresentedAboveThePreGameScreenLeavesThatScreenOpen) {
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  // As in the shop, the island hears of the purchase first. So it waits with the new pet until the pet's
  // screen has closed.
  PetListUI::OnPurchasedNewPet().CallListeners(PetId{20});
  ASSERT_EQ(BuyPet(), PetId{20});
  // Shows the pet's screen directly above the one before the level. Closing it must remove that
  // one screen and still let the waiting pet arrive.
  Screen<PetStatsUI>().Show(PetId{20}, /*justUnlocked=*/true, PetListUI::firstSection);
  ASSERT_TRUE(Tap("PetStatsUI/Continue"));
  Play(0.5);
  EXPECT_TRUE(CanTap("PreGameUI/Play"));
  EXPECT_EQ(Island().Pets().size(), 1u) << "the new pet must have arrived";
}

TEST_F(Shop, APetsModelStaysBehindAPopupAboveItsScreen) {
  Engine::Screen::SetSize(1080, 2640);  // a tall phone
  for (const int pet : {20, 1, 172}) {  // a cat, a dog and a bear
    // The page is opened first and the notice second, so the notice has to lie in front. The model
    // is a body in space and not a flat picture, so parts of it could stick out towards the camera
    // and through the notice.
    auto& page = Screen<PetStatsUI>();
    page.Show(PetId{pet}, /*justUnlocked=*/false, 0);
    Play(1);
    auto& notice = Screen<ConfirmUI>();
    notice.Show("Notice", "Text");
    const auto& model = *page.Object().FindInSubtree<UI::PetUIDisplay>()->Model();
    auto& body = *model.Get<Engine::SkinnedRenderer>();
    const auto pose = body.SkinningMatrices();
    // The distance from the camera to the model's nearest vertex.
    float nearest = std::numeric_limits<float>::max();
    for (const Engine::ModelVertex& vertex : body.Mesh()->Packed().vertices) {
      // Moves the vertex by the first of its bones into the current pose, then into the world. The
      // z of the screen position is the distance from the camera, so the smallest one belongs to
      // the part of the pet that reaches furthest forward.
      const Engine::Vec3 at(pose[vertex.bones[0]] * Engine::Vec4(vertex.at, 1));
      nearest =
          std::min(nearest, Engine::Camera::Main()->WorldToScreen(body.GetTransform().PointToWorld(at)).z);
    }
    // The whole model lies behind the notice if even its nearest vertex is further away than the
    // notice's canvas.
    EXPECT_GT(nearest, notice.Get<Engine::Canvas>()->Distance()) << "pet " << pet;
    Screens().CloseAllPopups();
  }
}

TEST_F(Shop, AFailureToSaveAPetsPictureIsReportedOnlyWhileItsScreenIsOpen) {
  for (const bool stays : {false, true}) {
    SCOPED_TRACE(stays ? "the player stays" : "the player leaves");
    Screen<PetStatsUI>().Show(PetId{20}, /*justUnlocked=*/true, PetListUI::firstSection);
    ASSERT_TRUE(Tap("PetStatsUI/Share"));
    // The disk is full just while the picture is written, and has room again before the player
    // stays or leaves. What is left to check is how the failure is reported.
    Engine::Simulation::FillDisk(true);
    Play(0.2);  // meanwhile, the game fails to write the picture
    Engine::Simulation::FillDisk(false);
    // Once in each run, a notice from outside the game's screens also says that the disk is full.
    Tap("Notice/ok", 1);
    // Leaving comes before the report is due. With the screen gone, nobody waits for the picture,
    // and a notice would disturb whatever is open next.
    if (!stays) Screens().BackButtonPressed();
    // The screen waits some seconds for the picture before it reports the failure. OnTop waits for the
    // report.
    const bool isReported{OnTop<ConfirmUI>(/*seconds=*/10)};
    EXPECT_EQ(isReported, stays);
  }
}

TEST_F(Shop, ASwipeTurnsThePagesOfThePetShopAndBuysNothing) {
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(OnTop<PetListUI>());
  Play(0.5);
  const auto levelOfPage = [] { return Screen<PetListUI>().CurrentPage()->SectionLevel(); };
  const auto& tables = *InventoryService::Instance().PetDropTables();  // one for each page
  const int firstPage = levelOfPage();
  const Engine::Vec2 buyButton = Engine::TapTargets::Find("Pet20/Buy")->pixel;
  // An eighth of the width, which is 135 pixels on a screen of 1080. The short swipe is 3.5 times
  // smaller, about 39 pixels, and has to be taken for an unsteady tap.
  const float farEnough = static_cast<float>(Engine::Screen::Width()) / 8;

  Swipe(buyButton, farEnough / 3.5f);
  EXPECT_EQ(levelOfPage(), firstPage) << "a short swipe must not turn the page";
  Swipe(buyButton, farEnough);
  // A swipe to the right goes back a page, and from the first page it wraps round to the last. The
  // swipe to the left then wraps forward again.
  EXPECT_EQ(levelOfPage(), tables.back().UnlockedAt) << "the last page must come before the first";
  Swipe(buyButton, -farEnough);
  EXPECT_EQ(levelOfPage(), firstPage);
  // Every swipe started on the buy button, so lifting the finger must not count as a tap on it.
  EXPECT_FALSE(User().InventoryContainsPet(PetId{20}));
}

TEST_F(Shop, TheNextPageOfThePetShopGoesOnCountingThePets) {
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(OnTop<PetListUI>());
  ASSERT_TRUE(Tap("PetListUI/Next"));
  Play(1);
  const auto& tables = *InventoryService::Instance().PetDropTables();  // one for each page
  EXPECT_EQ(Screen<PetListUI>().CurrentPage()->SectionLevel(), tables[1].UnlockedAt);
  const auto& firstPet = *Screen<PetListUI>().CurrentPage()->GetElements().front();
  // The numbers run on across pages. If the first table has 12 pets, the first card of the second
  // page shows "#13".
  EXPECT_EQ(firstPet.Object().Find("Number")->Get<Engine::Text>()->Value(),
            '#' + std::to_string(tables[0].Pets.size() + 1));
  EXPECT_TRUE(firstPet.Display().Model()) << "the page must show its pets";
}

TEST_F(Shop, AnOpenScreenWakesPetsWhoseRestEndedInTheBackground) {
  namespace Terms = Loc::ScriptLocalization::PetList;
  const PetId pet = BuyPet();
  const auto exhaustPet = [pet] {
    // The rest lasts 7200 seconds, two hours from now. It is set directly on this device, without
    // a level that tires the pet.
    User().exhaustedPets = {.nextRefresh = Vexo::DateUtilities::GetCurrentTimestamp() + 7200, .pets = {pet}};
  };
  const auto anySleeps = [](Vexo::UIContainer& screen) {
    std::vector<UI::PetUIDisplay*> displays;
    screen.Object().FindAllInSubtree(displays);
    return std::ranges::any_of(displays, [](const UI::PetUIDisplay* display) {
      // A display may have no model yet, which counts as not asleep. This is why the check below
      // first waits until a pet does sleep, before it expects none to.
      return display->Model() && display->Model()->AnimationStateMachine()->State().name == "Sleep";
    });
  };
  const auto expectPetsToWake = [&](Vexo::UIContainer& screen) {
    ASSERT_TRUE(Until([&] { return anySleeps(screen); }, 5));
    // Three hours in the background are longer than the rest of two, so it ends while the screen
    // is open but not running. The screen has to look at the time again on its return.
    Engine::App::SimulateBackground(3 * 3600);
    EXPECT_TRUE(Until([&] { return !anySleeps(screen); }, 5));
  };
  exhaustPet();
  Screen<PetListUI>().Show(Game(), PetListUI::firstSection);
  expectPetsToWake(Screen<PetListUI>());
  EXPECT_EQ(TextAt(Screen<PetListUI>(), "Panel/Frame/Head/Refresh"), Terms::AllPetsReady());
  Screens().CloseAllPopups();

  // The first half has ended the rest, so the pet is tired out once more for the second screen.
  exhaustPet();
  Screen<PetStatsUI>().Show(pet, /*justUnlocked=*/false, PetListUI::firstSection);
  expectPetsToWake(Screen<PetStatsUI>());
  EXPECT_EQ(
      TextAt(Screen<PetStatsUI>(), "Panel/Card/Texts/Status"),
      FormatTerm(Terms::PetIsReadyToHelp(), Backend::Data::PetData::PetIdExtension::ToTranslation(pet)));
}

TEST_F(Shop, RequireLoginLogsInAgainForTheNextTry) {
  Backend::BackendClient::Instance().ForgetAllCredentials();
  EXPECT_FALSE(PurchaseFlow::RequireLogin()) << "without a login, nothing may be bought";
  Play(1);  // meanwhile the game logs in again
  EXPECT_TRUE(PurchaseFlow::RequireLogin());
}

TEST_F(Shop, ALockedPetLeadsToTheNextLevelEvenIfANoticeIsOpen) {
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(OnTop<PetListUI>());
  Screen<ConfirmUI>().Show("Sorry", "A late answer");
  // The last table has the pets for the highest levels.
  const auto& tables = *InventoryService::Instance().PetDropTables();
  const auto lockedPet = UI::PetOffer::For(tables.back().Pets.front());
  // Calls what a tap on the card would do, because the notice lies above the list and covers the
  // card. The dialog, and then the level's screen, have to open in spite of it.
  lockedPet.Choose(Screen<PetListUI>(), PetListUI::firstSection, /*onOffline=*/{});
  ASSERT_TRUE(Tap("Confirm"));  // in the dialog that opens above the notice, and offers to play
  EXPECT_TRUE(OnTop<Gameplay::UI::PreGameUI>()) << "the screen before the next level must open";
}

TEST_F(Shop, AnOfferStaysOpenIfItsPaymentIsCancelledOrDeclined) {
  User().OnPromotionsUpdate.CallListeners();  // shows the offer's button
  ASSERT_TRUE(Tap("MetagameUI/StarterPack"));
  // A cancelled payment was the player's own choice, so nothing is reported. A declined one below
  // is a failure the player has to learn of. Both leave the offer open for another try.
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Cancelled);
  ASSERT_TRUE(Tap("PromotionUI/Buy"));
  Play(2);
  ASSERT_TRUE(OnTop<PromotionUI>()) << "cancelling a payment must not show a failure";
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Declined);
  ASSERT_TRUE(Tap("PromotionUI/Buy"));
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok")) << "a declined payment must show a failure";
  EXPECT_TRUE(OnTop<PromotionUI>());
}

TEST_F(Shop, AnOfferDisappearsOnceItIsBoughtAndItsPetArrives) {
  const int coins = User().Coins, gems = User().Gems;
  User().OnPromotionsUpdate.CallListeners();  // shows the offer's button
  ASSERT_TRUE(Tap("MetagameUI/StarterPack"));
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  DoubleTap("PromotionUI/Buy");
  ASSERT_TRUE(OnTop<UI::PurchaseStatusUI>());
  // Gives a second payment, if the double tap had started one, time to show itself. The balances
  // below would then be too high.
  Play(1);
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
  EXPECT_EQ(Screens().PopupCount(), 0) << "the offer must close together with the thanks";
  // The pet comes after the dialogs have closed, by itself and without a further tap. The balances
  // are compared once it is there.
  ASSERT_TRUE(Until([] { return Island().Pets().size() == 1; }, 15));
  ASSERT_TRUE(IslandTakesTapsAgain());
  ExpectBalances(coins + 1500, gems + 60);  // as in the starter pack
  EXPECT_FALSE(CanTap("MetagameUI/StarterPack"));
}

// There are as many places as pets in the shop, and a mythic pet takes one, too. So no place is left for the
// last pet from the shop.
TEST_F(Shop, EveryPetCanBeBoughtForCoinsButNoneForMoneyWhenAllPlacesAreTakenForEver) {
  BuyStarterPack();  // contains a mythic pet
  ASSERT_TRUE(Until([] { return Island().Pets().size() == 1; }, 15));
  ASSERT_TRUE(IslandTakesTapsAgain());

  BuildEverythingOnAllIslands();
  constexpr PetId lastPet{20};
  // Enough coins for the pets bought below, so that no dialog about missing coins comes between.
  User().AddCoins(50'000);
  ASSERT_TRUE(EmptyQueue());
  // Iterates over a copy, so the loop doesn't depend on tables that the service might replace
  // while purchases are answered.
  for (const auto tables = *InventoryService::Instance().PetDropTables(); const auto& table : tables)
    for (const PetId pet : table.Pets) {
      const auto offer = UI::PetOffer::For(pet);
      if (pet == lastPet || offer.IsMythic()) continue;
      // Checked before every purchase. The pet that takes the last place is still allowed, and the
      // places may count as taken only after it.
      EXPECT_FALSE(UI::AllPlacesForPetsAreTaken()) << "only the last pet may lack a place";
      User().PurchasePet(offer.item, {}, [](const std::string& error) { ADD_FAILURE() << error; });
      ASSERT_TRUE(Until([pet] { return User().InventoryContainsPet(pet); }, 5));
    }
  // The upgrades were written directly into the user's data, so the island has to load again to
  // have the places and the pets.
  ASSERT_TRUE(ReloadAndAwaitIsland());
  ASSERT_FALSE(Island().HasFreeSpaceForNewPets());

  Screen<PetListUI>().Show(Game(), PetListUI::firstSection);
  // For coins the pet is still sold, and the player owns it without its being on an island. The
  // pet's screen says so in its status. An offer for money is refused further down, so that nobody
  // pays for a pet that can't be placed.
  ASSERT_TRUE(Tap("Pet20/Buy"));
  ASSERT_TRUE(OnTop<PetStatsUI>());
  const std::string& name = Backend::Data::PetData::PetIdExtension::ToTranslation(lastPet);
  EXPECT_EQ(TextAt(Screen<PetStatsUI>(), "Panel/Card/Texts/Status"),
            FormatTerm(Loc::ScriptLocalization::PetStats::AllBedsTaken(), name));
  ASSERT_TRUE(Tap("PetStatsUI/Continue"));
  EXPECT_TRUE(User().InventoryContainsPet(lastPet));
  EXPECT_TRUE(IslandTakesTapsAgain());
  User().ScheduleReturnNotifications();
  EXPECT_NE(Engine::Settings::Int(Backend::UserService::LatestPurchasedPetPrefsKey), int(lastPet))
      << "no island has this pet, so it must not wait for the player there";

  const PromotionBundleData offer = *std::ranges::find(User().CurrentAvailablePromotions(), "TinselOffer",
                                                       &PromotionBundleData::itemIdInCatalogue);
  Screen<PromotionUI>().Show(Game(), offer, /*manuallyOpened=*/true);
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  ASSERT_TRUE(Tap("PromotionUI/Buy"));
  ASSERT_TRUE(Tap("Dialog/Confirm")) << "a dialog must say that no place is left";
  Play(2);
  // The dialog alone isn't enough: the payment was set to succeed, so a purchase that went on
  // behind the dialog would have put the pet into the inventory.
  EXPECT_FALSE(InventoryService::Instance().ContainsItem(
      CatalogService::Instance().GetPetItemReward(offer.itemIdInCatalogue)));
}

TEST_F(Shop, AnOfferClosesEvenIfItsPaymentArrivesLate) {
  auto& offers = User().PromotionData.currentRunningPromotions;
  // Starts from an offer that runs already, and so takes over its times. Then it becomes one for
  // coins, which can be recognised by the balance and needs no place for a pet.
  PromotionBundleData offer =
      *std::ranges::find(offers, Promotion::StarterPack, &PromotionBundleData::promotionKind);
  offer.itemIdInCatalogue = "CoinOffer";
  offer.promotionKind = Promotion::CurrencyOffer;
  offers = {offer};
  ASSERT_TRUE(User().IsRunningPromotion(offer));
  const int coins = User().Coins;
  Screen<PromotionUI>().Show(Game(), offer, /*manuallyOpened=*/true);
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  BackendFaults().SetDelay(25);  // longer than the spinner waits
  ASSERT_TRUE(Tap("PromotionUI/Buy"));
  ASSERT_TRUE(Tap("Dialog/Confirm", 25)) << "a notice must say that the payment takes longer";
  RestoreBackend();
  // The payment has arrived once the coins rise. From then on the offer must count as sold, even
  // though its screen was told to wait.
  ASSERT_TRUE(Until([&] { return User().Coins > coins; }));
  EXPECT_FALSE(User().IsRunningPromotion(offer));
  ASSERT_TRUE(Tap("Dialog/Confirm"));
  Play(4);
  EXPECT_FALSE(Screen<PromotionUI>().Open()) << "the offer must close, or it is sold again";
}

TEST_F(Shop, AnExclusiveOfferSellsItsFallbackToAPlayerWhoHasItsPet) {
  PromotionBundleData offer = *std::ranges::find(User().CurrentAvailablePromotions(), "KingCrumbleOffer",
                                                 &PromotionBundleData::itemIdInCatalogue);
  offer.availableFromLevel = 0;
  offer.flexiblePromotionTime = 3600;
  User().PromotionData.currentRunningPromotions = {offer};
  // The pet is added to this device's inventory alone, without a purchase. That is enough for the
  // offer to change to its fallback.
  ItemVO pet;
  pet.ItemId = CatalogService::Instance().GetPetItemReward(offer.itemIdInCatalogue);
  ASSERT_NE(pet.ItemId, "");
  InventoryService::Instance().Items().push_back(pet);
  ASSERT_TRUE(User().IsRunningPromotion(offer));
  const int coins = CoinsOnBackend();
  Screen<PromotionUI>().Show(Game(), offer, /*manuallyOpened=*/true);
  EmbeddedStore::SetNextOutcome(EmbeddedStore::Outcome::Paid);
  // The tap waits for the button first, so that the prices are filled in when the crossed-out one
  // is read.
  ASSERT_TRUE(Until([] { return CanTap("PromotionUI/Buy"); }));
  EXPECT_EQ(TextAt(Screen<PromotionUI>(), "Panel/OldPrice"),
            Backend::InAppPurchaseService::Instance().GetCurrencyString(offer.fallbackItemIdToOverride))
      << "the crossed-out price must be that of the regular item which the fallback replaces";
  ASSERT_TRUE(Tap("PromotionUI/Buy"));
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
  EXPECT_GT(CoinsOnBackend(), coins) << "the fallback must contain coins";
  EXPECT_FALSE(User().IsRunningPromotion(offer));
}

// A player who has won all levels and built everything can't use lives or coins, and has no place for a pet.
TEST_F(Shop, OffersEndWhenThePlayerHasNoUseForThem) {
  const auto runs = [](std::string_view item) {
    // Works on a copy, so the changed level and time don't remain in the list of offers. With
    // them, neither the player's level nor the calendar can be the reason why an offer doesn't
    // run.
    PromotionBundleData offer = *std::ranges::find(User().CurrentAvailablePromotions(), item,
                                                   &PromotionBundleData::itemIdInCatalogue);
    offer.availableFromLevel = 0;
    offer.flexiblePromotionTime = 3600;
    return User().IsRunningPromotion(offer);
  };
  const auto addPet = [](std::string_view item) {
    ItemVO pet;
    pet.ItemId = item;
    pet.ItemClass = Backend::Data::PetData::petItemClass;
    InventoryService::Instance().Items().push_back(pet);
  };
  constexpr const char *lives = "com.lanternfield.qiv.livesoffer", *coins = "CoinOffer",
                       *boosts = "BoostOffer", *pet = "TinselOffer", *coinsInsteadOfPet = "KingCrumbleOffer";
  // Owning this pet turns its offer into the one with coins. It is therefore judged by whether
  // coins are of use, and not by whether a pet has room.
  addPet(CatalogService::Instance().GetPetItemReward(coinsInsteadOfPet));

  const int levelCount = Backend().GetAllLevelData()->Count();
  // Beyond the last level there is nothing to lose a life in. One level fewer, and lives are
  // useful again.
  User().CurrentLevel = levelCount;
  EXPECT_FALSE(runs(lives));
  EXPECT_TRUE(User().CheckIfStartTimeIsRequired(Promotion::LivesOffer)) << "its time must not run out unseen";
  User().CurrentLevel = levelCount - 1;  // as after an update with a new level
  EXPECT_TRUE(runs(lives));

  // With everything built, coins can still buy pets. So the offers for coins have to run until the
  // pets are gone too, which is the next step.
  BuildEverythingOnAllIslands();
  for (const char* offer : {coins, coinsInsteadOfPet}) EXPECT_TRUE(runs(offer)) << "pets are left to buy";
  EXPECT_TRUE(runs(pet));
  for (const auto& table : *InventoryService::Instance().PetDropTables())
    for (const PetId id : table.Pets)
      if (const auto sold = UI::PetOffer::For(id); !sold.owned && !sold.IsMythic()) addPet(sold.item.ItemId);
  for (const char* offer : {coins, coinsInsteadOfPet, pet}) EXPECT_FALSE(runs(offer)) << offer;
  EXPECT_TRUE(runs(boosts)) << "events have levels, too";
}

// A pet is shown large, with a small box beside it, or a small heart if the offer is for lives. An offer
// without a pet shows a large chest or heart.
TEST_F(Shop, AnOfferShowsAPictureOfWhatItContains) {
  const char *withPet = "KingCrumbleOffer", *withoutPet = "CoinOffer";
  auto& screen = Screen<PromotionUI>();
  // The screen must cope with a layout that has no timer. The object is destroyed once, before the
  // first offer is shown.
  Engine::Destroy(screen.Object().Find("Panel/Window/Timer"));  // it can do without a countdown
  const struct {
    const char* item;
    Promotion kind;
    const char* picture;
  } cases[] = {{withPet, Promotion::StarterPack, "Pet/Box"},
               {withoutPet, Promotion::StarterPack, "Chest"},
               {withPet, Promotion::CurrencyOffer, "Pet/Box"},
               {withPet, Promotion::LivesOffer, "Pet/Heart"},
               {withoutPet, Promotion::LivesOffer, "Lives"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.item) + " as " + std::string(Engine::NamesOf<Promotion>::Name(c.kind)));
    // A fresh offer in each round, with a running time of an hour. Without it the offer would
    // close before its picture could be checked.
    PromotionBundleData offer;
    offer.itemIdInCatalogue = c.item;
    offer.promotionKind = c.kind;
    offer.flexiblePromotionTime = 3600;
    User().PromotionData.currentRunningPromotions = {offer};
    ASSERT_TRUE(User().IsRunningPromotion(offer));
    screen.Show(Game(), offer, /*manuallyOpened=*/true);
    ASSERT_TRUE(OnTop<PromotionUI>());
    // Looks at all four pictures and not just at the expected one. The screen is used again for
    // each case, so a picture left from the offer before would show up here.
    for (const char* content : {"Pet/Box", "Pet/Heart", "Chest", "Lives"})  // exactly one of them
      EXPECT_EQ(screen.Object().Find("Panel/Window")->Find(content)->Active(),
                content == std::string_view(c.picture))
          << content;
    Screens().CloseAllPopups();
    // Closing takes time. The next offer must not be shown on a screen that is still on its way
    // out.
    ASSERT_TRUE(Until([&] { return !screen.Open(); }));
  }
}

TEST_F(Shop, ARunningOfferReplacesItsPackInTheGemShop) {
  PromotionBundleData offer;
  offer.promotionKind = Promotion::DiamondShopOffer;
  offer.itemIdInCatalogue = "Gems240Offer";
  offer.itemIdToOverride = "Gems240";
  offer.flexiblePromotionTime = 3600;
  User().PromotionData.currentRunningPromotions = {offer};
  const auto shown = Metagame::UI::GetDiamondShopOffers();
  const auto promoted = std::ranges::find(shown, offer.itemIdInCatalogue, &DiamondShopItemVO::itemId);
  ASSERT_NE(promoted, shown.end());
  EXPECT_EQ(std::ranges::count(shown, offer.itemIdToOverride, &DiamondShopItemVO::itemId), 0);

  // The cards for gems are numbered. Other items in the list, such as coins, have cards of their own.
  const auto cardNumber =
      std::ranges::count_if(shown.begin(), promoted, [](const auto& other) { return other.gemAmount > 0; });
  // With a viewer set, the store's question stays open until the test chooses an answer. So its
  // price can be read before anything is paid.
  Platform::Prompts::SetViewer(this);
  ASSERT_TRUE(Tap("MetagameUI/Gems"));
  ASSERT_TRUE(Tap("Gems" + std::to_string(cardNumber) + "/Buy"));
  ASSERT_TRUE(Until([] { return Platform::Prompts::Current(); }, 5));
  EXPECT_EQ(Platform::Prompts::Current()->prompt.detail,
            Backend::InAppPurchaseService::Instance().GetCurrencyString(offer.itemIdInCatalogue))
      << "the store must ask for the offer's price";
  // Read while the question is open, so that the difference is just what the offer brings.
  const int gems = GemsOnBackend();
  Platform::Prompts::Choose("buy");
  ASSERT_TRUE(Tap("PurchaseStatusUI/Ok"));
  EXPECT_EQ(GemsOnBackend(), gems + 240);
}

TEST_F(Shop, RatingThreeStarsOpensTheSupportChatAndFourTheStoresPage) {
  Platform::Prompts::SetViewer(this);
  for (const int stars : {3, 4}) {
    SCOPED_TRACE(stars);
    RateUsUI::OnRateUsDue();
    ASSERT_TRUE(Tap("RateUsUI/Star" + std::to_string(stars)));
    ASSERT_TRUE(Tap("RateUsUI/Rate"));
    Play(1);
    const auto* prompt = Platform::Prompts::Current();
    // Three stars must open a chat, and four must not. The second line is the counterpart: a
    // player sent to support doesn't count as having rated, and can be asked again.
    EXPECT_EQ(prompt && prompt->prompt.kind == Platform::Prompt::Kind::Chat, stars < 4);
    EXPECT_EQ(User().hasRated, stars > 3);
    // Goes back from whatever was opened, so that the next round starts without a prompt above the
    // game.
    if (prompt) Platform::Prompts::Choose(prompt->prompt.backChoice);
  }
}

TEST_F(Shop, FreeGemsAreGrantedOnceEvenIfTheAnswerIsLostOrLate) {
  for (const auto& [name, mishap] : mishaps) {
    SCOPED_TRACE(name);
    const int gems = User().Gems;
    ASSERT_TRUE(Tap("MetagameUI/Gems"));
    BuyDespite(mishap, "Gems0/Buy");
    ExpectBalances(User().Coins, gems + dailyFreeGems);

    // The next round needs free gems again, so a day has to pass. The game is quit before and
    // started after it, as a player would do.
    Quit();
    Wait(day);  // until there are free gems again
    ASSERT_TRUE(Arrive());
    Play(1);
    Screens().CloseAllPopups();
  }
}

TEST_F(Shop, ARefillIsPaidOnceEvenIfTheAnswerIsLostOrLate) {
  for (const auto& [name, mishap] : mishaps) {
    SCOPED_TRACE(name);
    const int gems = User().Gems;
    // Takes the lives away again in each round. After the previous one they are full, and a refill
    // would be refused.
    OpenRefillOffer();
    BuyDespite(mishap, "PurchaseConfirmUI/Confirm");
    ExpectBalances(User().Coins, gems - Price("RefillLivesBundle"));
    EXPECT_EQ(Lives(), allLives);
    EXPECT_EQ(LivesOnBackend(), allLives);
  }
}

TEST_F(Shop, APetIsBoughtOnceEvenIfTheAnswerIsLostOrLate) {
  MarkBuilt(/*majors=*/3, /*minors=*/6);  // room for three pets
  ASSERT_TRUE(ReloadAndAwaitIsland());
  const std::vector<PetId> pets = InventoryService::Instance().PetDropTables()->front().Pets;
  auto nextPet = pets.begin();
  for (const auto& [name, mishap] : mishaps) {
    SCOPED_TRACE(name);
    // Takes another pet for each mishap, since a pet that is owned can't be bought again. The
    // first table therefore needs at least three pets.
    const auto pet = UI::PetOffer::For(*nextPet++);
    const int coins = User().Coins, xp = User().XP;
    // The price is added after the balance was noted. One purchase brings the coins back to that
    // balance, and a second one would need coins that the player doesn't have or would leave
    // fewer.
    User().AddCoins(static_cast<int>(pet.cost.price));
    Screen<PetListUI>().Show(Game(), PetListUI::firstSection);
    BuyDespite(mishap, pet.item.ItemId + "/Buy");
    ExpectBalances(coins, User().Gems);
    EXPECT_GT(User().XP.Value(), xp) << "a bought pet must give XP";
    EXPECT_EQ(User().XP.Value(), XpOnBackend());
    // The inventory is fetched from the backend, because a second copy might exist there without
    // being shown here.
    EXPECT_EQ(std::ranges::count(FetchFromBackend().UserInventory, pet.item.ItemId,
                                 [](const auto& item) { return item.ItemId; }),
              1);
  }
}

TEST_F(Shop, DialogsOpenFromTheirButtonsAndTheBackKeyLeadsBack) {
  const struct {
    std::vector<const char*> taps;
    const char* screen;
    // The ways that need this stand last in the table. The lives are not given back between
    // rounds, and the ways through Play before them need a life.
    bool withoutLives = false;
  } ways[] = {{{"MetagameUI/Gems"}, "DiamondShopUI"},
              {{"MetagameUI/Lives"}, "AskForLivesUI"},
              {{"MetagameUI/Settings"}, "SettingsUI"},
              {{"MetagameUI/StarterPack"}, "PromotionUI"},
              {{"MetagameUI/PetShop"}, "PetListUI"},
              {{"MetagameUI/Play", "PreGameUI/Gems"}, "DiamondShopUI"},
              {{"MetagameUI/Play", "PreGameUI/Lives"}, "AskForLivesUI"},
              {{"MetagameUI/Play", "Boost1/Button"}, "PurchaseConfirmUI"},
              {{"MetagameUI/Play", "Boost1/Button", "PurchaseConfirmUI/Gems"}, "DiamondShopUI"},
              {{"MetagameUI/Play"}, "OutOfLivesUI", true},
              {{"MetagameUI/Play", "OutOfLivesUI/Refill"}, "PurchaseConfirmUI", true}};
  User().OnPromotionsUpdate.CallListeners();
  for (const auto& way : ways) {
    SCOPED_TRACE(way.taps.back());
    if (way.withoutLives) LoseAllLives();
    for (const char* button : way.taps) ASSERT_TRUE(Tap(button));
    Play(1);
    EXPECT_EQ(Screens().GetTopUIContainer()->Class().name, way.screen);
    // Each tap has opened one popup, so three taps make three, and each press of the back key must
    // close exactly the top one. If a press closed two or none, the count would be wrong in the
    // next round.
    for (std::size_t open = way.taps.size(); open > 0; --open) {
      ASSERT_EQ(Screens().PopupCount(), static_cast<int>(open));
      // A press needs both events. Going through the input, and not through BackButtonPressed,
      // also checks that the key reaches the screens.
      for (const auto kind : {Engine::InputEvent::Kind::KeyDown, Engine::InputEvent::Kind::KeyUp})
        Engine::Input::Take({kind, static_cast<int>(Engine::Key::Escape)});
      Play(1);
    }
    ASSERT_TRUE(IslandTakesTapsAgain());
    // A dialog pauses the input of the island. Once all are closed, the pauses must have been
    // taken back as often as they were set.
    EXPECT_FALSE(Game().Input()->IsPaused());
  }
}

TEST_F(Shop, ASecondOfferOfOneKindShowsItsOwnPrice) {
  std::set<std::string> prices;
  for (const char* item : {"CoinOffer", "BoostOffer"}) {
    PromotionBundleData bundle;  // has no running time, so the offer soon closes
    bundle.itemIdInCatalogue = item;
    bundle.promotionKind = Promotion::CurrencyOffer;
    Screen<PromotionUI>().Show(Game(), bundle, /*manuallyOpened=*/true);
    // Read right after Show, before the offer closes. If the label kept the price of the offer
    // before, both entries would be the same and the set would hold one.
    prices.insert(TextAt(Screen<PromotionUI>(), "Panel/Front/Buttons/Buy/Label"));
    ASSERT_TRUE(IslandTakesTapsAgain()) << "the offer must close when its time is over";
  }
  EXPECT_EQ(prices.size(), 2u);
}

TEST_F(Shop, TheContinueOfferCountsDownAndStaysOpenUntilItsCallerClosesIt) {
  auto& screen = Screen<PurchaseConfirmUI>();
  const auto& item = *CatalogService::Instance().GetItem("DesperateBuy");
  const std::string duringCountdown = "Hurry", afterCountdown = "Two to go";
  int timesCancelled = 0;
  // The timer is set before the offer is shown, which then starts at 3. Playing four seconds leads
  // past its end, where the second description replaces the first.
  screen.SetTimer(3);
  screen.ShowDesperateBuyPurchase(/*title=*/"More?", duringCountdown, afterCountdown,
                                  /*amountOfBubbles=*/5, /*confirm=*/{}, item, /*sprite=*/{},
                                  /*cancel=*/[&](auto&) { ++timesCancelled; }, PurchaseConfirmUI::noLevel);
  EXPECT_EQ(TextAt(screen, "Panel/Timer/Number"), "3");
  EXPECT_EQ(TextAt(screen, "Panel/Description"), duringCountdown);
  Play(4);
  EXPECT_EQ(TextAt(screen, "Panel/Description"), afterCountdown);

  // The back key calls the callback but leaves the offer open. The level may still want to ask
  // whether the player really gives up, so the decision is the caller's.
  Screens().BackButtonPressed();
  EXPECT_EQ(timesCancelled, 1);
  EXPECT_TRUE(CanTap("PurchaseConfirmUI/Continue")) << "only the callback may close the offer";
}

TEST_F(Shop, AnOrdinaryPurchaseAfterAContinueOfferHasNoCountdown) {
  auto& screen = Screen<PurchaseConfirmUI>();
  const auto& item = *CatalogService::Instance().GetItem("DesperateBuy");
  screen.SetTimer(3);
  // Closed after one second, while two are left. The next purchase uses the same screen, so a
  // countdown that goes on would appear there.
  screen.ShowDesperateBuyPurchase("More?", "Hurry", "", /*amountOfBubbles=*/5, /*confirm=*/{}, item,
                                  /*sprite=*/{}, /*cancel=*/{}, PurchaseConfirmUI::noLevel);
  Play(1);
  screen.Close();

  screen.Show("Buy?", "", /*confirm=*/{}, item, /*sprite=*/{});
  EXPECT_TRUE(Until([] { return CanTap("PurchaseConfirmUI/Confirm"); }, 5));
  // Checks the timer's own flag, which tells that it was switched off itself and isn't merely
  // hidden with something above it.
  EXPECT_FALSE(screen.Object().Find("Panel/Timer")->ActiveSelf());
}

TEST_F(Shop, TheBackKeyClosesEveryDialogAndReopeningItLeaksNothing) {
  BuyTutorialsSecondPet();  // without it, the player can't decline to pay gems for missing coins
  // One round opens a dialog, lets it settle, closes it with the back key and checks that nothing
  // is left. Frames of 0.2 seconds keep a hundred rounds for each dialog affordable.
  const auto openAndClose = [this](const std::function<void()>& open, int times) {
    for (int i = 0; i < times; ++i) {
      open();
      Play(0.6, /*frame=*/0.2);
      ASSERT_EQ(Screens().PopupCount(), 1);
      Screens().BackButtonPressed();
      Play(0.6, /*frame=*/0.2);
      ASSERT_EQ(Screens().PopupCount(), 0);
      ASSERT_FALSE(Game().Input()->IsPaused());
    }
  };
  for (const auto& [name, open] : AllDialogs()) {
    SCOPED_TRACE(name);
    // Done for every dialog, since the ones before may have changed the lives.
    LoseAllLives();  // or else the dialog about them closes by itself
    // The first openings fill pools and caches. Only what is added after them is a leak.
    openAndClose(open, 3);
    // Counted after 3 openings and compared after 97 more. A single object left behind by each
    // would make a difference of 97.
    const std::size_t objects = ObjectsOfScreensAndPets();
    openAndClose(open, 17);
    // Taken after 20 openings, when the memory is more settled than the number of objects needs to
    // be. The limit of 262144 bytes over the following 80 openings allows about 3.2 KiB for each,
    // so a larger leak in every opening fails the test.
    const std::size_t heap = HeapAtRest();
    openAndClose(open, 80);
    constexpr std::size_t cachesOfBackend = 256 * 1024;  // bytes; the embedded backend uses the same heap
    EXPECT_LT(HeapAtRest(), heap + cachesOfBackend);
    EXPECT_EQ(ObjectsOfScreensAndPets(), objects);
    EXPECT_TRUE(IslandTakesTapsAgain());
  }
}

}  // namespace

}  // namespace QIV
