/*
 * Drives whole purchases through the running game, from the buy call through the simulated store
 * and backend to the balance the player sees. Each test starts a fresh Shopper, picks how the
 * store or backend will behave, buys, lets simulated time pass, and then compares the collected
 * events with the gems held by client and backend. The purchase service is reached through its
 * singleton, and faults are set globally, so the set-up of a fault has to come before the purchase
 * it should affect.
 */
#include "game/player/store/in_app_purchase_service.h"

#include "game/core/time/time_provider_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/services/services_game.h"
#include "game/util/script_localization.h"
#include "platform/store/embedded_store.h"

namespace QIV::Backend {
namespace {

namespace Bank = Loc::ScriptLocalization::Bank;
using Outcome = Platform::EmbeddedStore::Outcome;
using Platform::Faults, Platform::Service;

// The gem checks add productGems for a paid purchase of this product, so the two constants have to
// change together.
constexpr const char* gemProduct = "Gems520";
constexpr int productGems = 520;

InAppPurchaseService& Purchases() { return InAppPurchaseService::Instance(); }

/// "19.99"
std::string Dollars(const char* product) {
  const int cents = Purchases().GetUSDPrice(product, /*inCents=*/true);
  return std::to_string(cents / 100) + '.' + std::to_string(cents % 100);
}

// Plays the part of the player and records what the purchase service announces. The listeners hold
// a pointer to this object, so it has to stay alive and in place while events can still arrive.
struct Shopper : ServicesGame {
  /// Buys the product. From then on, `events` collects the purchase's events, such as "failed ".
  void Buy(const char* product = gemProduct) {
    // Events of an earlier purchase would otherwise run into the new ones, since Hear only
    // appends. Buy registers the same listeners on each call, and the tests that buy repeatedly
    // rely on hearing each event once.
    events.clear();
    Purchases().OnPurchaseSuccessful.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "successful "));
    Purchases().OnPurchaseGotConfirmed.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "confirmed "));
    Purchases().OnPurchaseFailedEvent.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "failed "));
    Purchases().BuyProduct(product);
  }
  // The outcome must be set before Buy starts the purchase. Plain Buy leaves the store to prompt
  // the player, which the tests with UntilPrompt depend on.
  void BuyWith(Outcome outcome, const char* product = gemProduct) {
    Platform::EmbeddedStore::SetNextOutcome(outcome);
    Buy(product);
  }
  // Holds only once a purchase has settled: backend and client must agree on the balance, a new
  // purchase must be allowed and the spinner must be gone. While a purchase is pending, the last
  // two checks fail.
  void ExpectGems(int gems) {
    EXPECT_EQ(GemsOnBackend(), gems);
    EXPECT_EQ(User().Gems.Value(), gems);
    EXPECT_TRUE(Purchases().IsAllowedToMakePurchase());
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  }
  void Hear(const char* event) { events += event; }
  // Adds the product from the receipt, so a test can tell which purchase has ended, as in "Gems520
  // finished ".
  void HearEnd(const InAppPurchase& purchase) { events += purchase.receipt.productId + " finished "; }
  std::string events;
};

TEST(StorePurchase, EndsWithTheRightBalanceHoweverItGoes) {
  // The cases share one game and run in order, so each also shows that the one before left nothing
  // that blocks the next purchase. "No answer" gets 24 s because it has to outlast the wait of 20
  // s.
  const struct {
    const char* name;
    Outcome outcome;
    double seconds;  // until the game must have told the outcome
    const char* expectedEvents;
    int expectedGems;
  } cases[] = {{"cancelled", Outcome::Cancelled, 1, "failed ", 0},
               {"paid", Outcome::Paid, 1, "successful confirmed ", productGems},
               {"declined", Outcome::Declined, 1, "failed ", 0},
               {"no answer", Outcome::NoAnswer, 24, "failed ", 0},  // the player waits for 20 s
               {"paid again", Outcome::Paid, 1, "successful confirmed ", productGems}};
  Shopper game;
  ASSERT_TRUE(game.Begin());
  int gems = game.User().Gems.Value();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Starts as false in each round, so the check below also fails if OnPurchaseFinished is never
    // raised.
    bool didPlayerWait = false;
    Purchases().OnPurchaseFinished.RegisterOnce(
        [&](const InAppPurchase& purchase) { didPlayerWait = purchase.playerIsWaiting; });
    game.BuyWith(c.outcome);
    // Checked before any time is played: the spinner has to appear within the buy call itself.
    EXPECT_TRUE(Vexo::LoadingScreen::IsSpinnerActive());
    game.Play(c.seconds, c.seconds / 100);
    EXPECT_EQ(game.events, c.expectedEvents);
    EXPECT_TRUE(didPlayerWait) << "listeners must learn that the player has waited until the end";
    // Keeps a running total across the cases. From a start of 100 gems it expects 100, 620, 620,
    // 620 and 1140.
    game.ExpectGems(gems += c.expectedGems);
  }
  EXPECT_EQ(game.CountInFile("attribution.txt", "revenue " + Dollars(gemProduct) + " USD"), 2)
      << "the two paid purchases must be reported";
  EXPECT_EQ(game.CountInFile("analytics_records.txt", "failed_purchase"), 2)
      << "the cancelled and the declined purchase must be reported, but not the one without an answer";
}

TEST(StorePurchase, WaitsForThePlayerAndRefusesOtherPurchasesMeanwhile) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  // Spends gems on coins without involving the store. It is called once during the pending
  // purchase and once after it, and only the second call may change the balance.
  const auto buyCoinsForGems = [&] {
    game.User().PurchaseItem(*CatalogService::Instance().GetItem("Coins500"), {}, {});
  };
  const int gems = game.User().Gems.Value();

  // The store asks whether to buy, and the player takes a minute to answer.
  game.Buy();
  ASSERT_TRUE(game.UntilPrompt(Shopper::Kind::Purchase));
  const Vexo::DateTime purchaseBegan = Purchases().GetInAppPurchaseByProduct(gemProduct)->statusChangedAt;
  game.Pass(60);
  // Nearly the full 60 s must have passed on the server's clock, which is well beyond the 20 s
  // after which an unanswered purchase is reported as failed.
  EXPECT_GE(ServerNow() - purchaseBegan, std::chrono::seconds(59))
      << "the purchase must be old enough for a time-out, or the next lines prove nothing";
  EXPECT_EQ(Purchases().GetInAppPurchaseByProduct(gemProduct)->Status(),
            InAppPurchase::PurchaseStatus::JustTriggered);
  EXPECT_EQ(game.events, "") << "the purchase must not time out while the store asks";

  game.Buy("Gems1400");
  EXPECT_EQ(game.DialogHeadline(), Bank::WaitForPurchaseFinishedHeader());
  buyCoinsForGems();
  ASSERT_TRUE(game.Answer(Shopper::Kind::Purchase, "cancel"));
  game.Play(0.5);
  // The refused purchase must be dropped, not queued: a queued one would bring up its prompt once
  // the first has been cancelled.
  EXPECT_EQ(Platform::Prompts::Current(), nullptr) << "the store must not ask about the second purchase";
  game.ExpectGems(gems);

  // The same call now succeeds, which proves that the pending purchase was the reason for the
  // earlier refusal and not, for example, a lack of gems.
  buyCoinsForGems();
  game.ExpectGems(gems - game.Price("Coins500"));
}

TEST(StorePurchase, ShowsTheProductInThePlayersLanguageAndWithThePriceOfTheCatalog) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const std::string price = '$' + Dollars(gemProduct);
  EXPECT_EQ(Purchases().GetCurrencyString(gemProduct), price);
  EXPECT_EQ(Purchases().GetCurrencyString("Coins500"), std::nullopt)
      << "coins are sold for gems, not for money";

  // The language changes before the purchase begins, so the prompt must carry the German title.
  // The price must stay in the same dollar format as before.
  Engine::Terms::SetLanguage("German", "de");
  game.Buy();
  ASSERT_TRUE(game.UntilPrompt(Shopper::Kind::Purchase));
  EXPECT_EQ(game.Prompt().title, std::to_string(productGems) + " Juwelen");
  EXPECT_EQ(game.Prompt().detail, price);
}

// AddProduct is for products that the catalog lacks. The store then lists them, but without a valid price.
TEST(StorePurchase, FailsForAProductThatTheStoreLacksOrThatHasNoPrice) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  game.Launch();
  // The list mixes a product without a price and one the catalog already has, so it covers both
  // adding something new and leaving an existing entry alone.
  for (const char* id : {"WithoutPrice", gemProduct})
    for (int time = 0; time < 2; ++time)  // adding a product again must change nothing
      Purchases().AddProduct(id, Platform::ProductType::Consumable);
  ASSERT_TRUE(game.Ready());
  EXPECT_EQ(Purchases().GetCurrencyString(gemProduct), '$' + Dollars(gemProduct))
      << "a product of the catalog must keep its price";
  // A product counts as listed as soon as it has a currency string, even if it has no valid price.
  // An unknown product yields nullopt.
  const auto isListed = [](const char* id) { return Purchases().GetCurrencyString(id).has_value(); };
  EXPECT_TRUE(isListed("WithoutPrice"));
  EXPECT_FALSE(isListed("NotInTheStore"));

  const int gems = game.User().Gems.Value();
  for (const char* id : {"WithoutPrice", "NotInTheStore"}) {
    game.Buy(id);
    // No time is played between Buy and this check, so the failure must be announced at once. No
    // purchase record may remain either, as that could block later purchases.
    EXPECT_EQ(game.events, "failed ") << id;
    EXPECT_EQ(ServiceLocator::GetUIService()->GetTopUIContainer()->Class().name, "PurchaseStatusUI") << id;
    EXPECT_EQ(Purchases().GetInAppPurchaseByProduct(id), nullptr) << id;
    game.ExpectGems(gems);
  }
}

// After some seconds without an answer, the player is told that the purchase has failed. The gems come later.
TEST(StorePurchase, ArrivesLateWhenStoreOrBackendKeepItWaiting) {
  // The store repeats a lost answer when the player returns to the game from the background.
  const auto leaveAndReturn = [] { Engine::App::SimulateBackground(/*seconds=*/1); };
  // Each hindrance must last beyond the 20 s wait; the slow store answers after 25 s, later than
  // the 23 s played below. Faults::Clear lifts the backend faults, so only the lost answer of the
  // store needs a step of its own to mend it.
  const struct {
    const char* name;
    std::function<void()> hinder, mend;
  } cases[] = {
      {"slow store", [] { Faults::Of(Service::Store).SetDelay(25); }, [] {}},
      {"lost answer of the store", [] { Faults::Of(Service::Store).LoseNextAnswers(1); }, leaveAndReturn},
      {"no backend", [] { Faults::Of(Service::Backend).FailNext(1000); }, [] {}},
      {"lost answers of the backend", [] { Faults::Of(Service::Backend).LoseNextAnswers(1000); }, [] {}}};
  Shopper game;
  ASSERT_TRUE(game.Begin());
  int gems = game.User().Gems.Value();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.hinder();
    game.BuyWith(Outcome::Paid);
    game.Play(23, 0.1);  // the player waits for 20 s
    EXPECT_EQ(game.events, "failed ");
    // Only the client's balance is compared here, because with lost answers the backend may
    // already have added the gems.
    EXPECT_EQ(game.User().Gems.Value(), gems);
    Faults::Clear();
    c.mend();
    // Registered after the failure was told, so it hears only the late end. The exact match below
    // also rules out a "successful " or "confirmed " after the player has been told of a failure.
    Purchases().OnPurchaseFinished.RegisterOnce(Engine::Listen<&Shopper::HearEnd>(&game));
    game.Pass(35);  // the game asks the backend again every 30 s
    EXPECT_EQ(game.DialogHeadline(), Bank::DelayedPurchaseSuccessfulHeader());
    EXPECT_EQ(game.events, std::string("failed ") + gemProduct + " finished ");
    game.ExpectGems(gems += productGems);
    // A dialog left open here could satisfy the headline check of the next case.
    ServiceLocator::GetUIService()->CloseAllPopups();
  }
}

TEST(StorePurchase, NeverBringsBackCoinsThatThePlayerSpendsMeanwhile) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const int coins = game.User().Coins.Value(), gems = game.User().Gems.Value();
  // With answers delayed by 1 s, the 0.5 s played below end while the request is under way, so the
  // coins are spent between request and answer.
  Faults::Of(Service::Backend).SetDelay(1);
  game.BuyWith(Outcome::Paid);
  game.Play(0.5);  // the order is being redeemed
  game.User().ConsumeCoins(coins);
  // The balances are checked each time the condition is evaluated, not just at the end, so coins
  // that reappear for a moment are noticed too. The gems must be there by the time the first event
  // is heard. A failed check ends the wait early.
  ASSERT_TRUE(game.Until([&] {
    EXPECT_EQ(game.User().Coins.Value(), 0);
    EXPECT_EQ(game.User().Gems.Value(), game.events.empty() ? gems : gems + productGems);
    return game.events == "successful confirmed " || testing::Test::HasFailure();
  }));
  Faults::Clear();
  game.ExpectGems(gems + productGems);
}

// Kills the game before it writes its first, second … file of a purchase, until a purchase gets to its end.
// The player must get the gems if, and only if, the store has saved the order as paid.
TEST(StorePurchase, IsGrantedOnceWhereverTheGameIsKilled) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  int gems = game.User().Gems.Value(), paid = 0;
  bool reachedTheEnd = false;
  // Each round allows one more written file than the last, so the kill moves step by step through
  // the purchase. The loop ends with the first purchase that gets through its 30 frames alive, and
  // the limit of 40 stops it if none does.
  for (int writes = 0; !reachedTheEnd; ++writes) {
    SCOPED_TRACE("killed after " + std::to_string(writes) + " written files");
    ASSERT_LT(writes, 40);
    ASSERT_TRUE(game.EmptyQueue());
    const int ordersBefore = game.CountInFile("store_orders.json", "orderId");
    // No earlier order may remain, or wasPaid would be set by an order of a previous round.
    ASSERT_EQ(ordersBefore, 0);
    Engine::Simulation::Kill(writes);
    game.BuyWith(Outcome::Paid);
    bool wasPaid = false;
    for (int frame = 0; frame < 30 && !Engine::Simulation::Killed(); ++frame) {
      game.Step();
      // Remembers that the order was seen, because its entry disappears from the file again once
      // the purchase is complete.
      wasPaid |= game.CountInFile("store_orders.json", "orderId") > 0;
    }
    reachedTheEnd = !Engine::Simulation::Killed();
    // The round that reached the end is restarted as well, which shows that a completed purchase
    // is not granted a second time.
    game.Kill();
    ASSERT_TRUE(game.Restart());
    game.Play(1);
    paid += wasPaid;
    game.ExpectGems(gems += wasPaid ? productGems : 0);
  }
  // Without this, the test could pass with kills that all fall before the payment, where nothing
  // has to be recovered.
  EXPECT_GE(paid, 3) << "some of the kills must come after the payment";
}

TEST(StorePurchase, IsPaidToTheNextAccountIfTheAccountChangesBeforeTheAnswer) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const std::string firstAccount = game.User().PlayFabUserId();
  // The request that redeems the order never reaches the backend, and fails after the change of account.
  Engine::HttpRoute::Respond endRequest;
  {
    // The route catches the request and keeps its reply function without calling it. It exists
    // only within this block, so later requests reach the backend again, while endRequest outlives
    // it to fail the first request afterwards.
    const Engine::HttpRoute scripts(
        Platform::Addresses::Backend() + "/Client/ExecuteCloudScript",
        [&](const Engine::HttpCall&, const Engine::HttpRoute::Respond& respond) { endRequest = respond; });
    game.BuyWith(Outcome::Paid);
    ASSERT_TRUE(game.Until([&] { return endRequest != nullptr; }));
  }
  game.Backend().SwitchToFacebookAccount({.deviceId = "another"});
  game.Play(2);
  ASSERT_NE(game.User().PlayFabUserId(), firstAccount);
  // Taken from the new account before the old request fails, so the gems expected below can only
  // be those of this order.
  const int gems = game.User().Gems.Value();
  endRequest(Engine::HttpReply::Failure("connection lost"));

  game.Play(3);  // the game sends the request again, now with the new account
  game.ExpectGems(gems + productGems);
}

TEST(StorePurchase, AddsUnlimitedLivesOnceForEachOrder) {
  const auto hoursLeft = [] {
    // Rounds because a little time has already passed: 23 h 59 min 58 s counts as 24, where
    // truncation would give 23.
    return std::chrono::round<std::chrono::hours>(ServicesGame::User().TimeLeftForUnlimitedLives()).count();
  };
  Shopper game;
  ASSERT_TRUE(game.Begin());
  game.BuyWith(Outcome::Paid, BackendSettings::UNLIMITED_LIVES_PLAYFAB_ID);
  game.Play(1);
  EXPECT_EQ(hoursLeft(), 24) << "each order is for a day";
  auto& status = ServiceLocator::GetUIService()->GetTopUIContainer()->Object();
  EXPECT_TRUE(status.Find("Panel/Window/Picture/Heart")->Active())
      << "the picture must be a heart, not a chest";

  // The store never hears that the second order has arrived.
  const std::string orders = game.Folder() + "/store_orders.json";
  game.BuyWith(Outcome::Paid, BackendSettings::UNLIMITED_LIVES_PLAYFAB_ID);
  ASSERT_TRUE(game.Until([&] { return game.CountInFile("store_orders.json", "orderId") > 0; }));
  // The copy must be taken while the order is still in the file. Writing it back after the order
  // has been granted makes the store deliver the same order again after the restart.
  const std::string unconfirmed = *Engine::Files::Read(orders);
  game.Play(1);
  EXPECT_EQ(hoursLeft(), 48);
  ASSERT_TRUE(Engine::Files::Write(orders, unconfirmed));
  ASSERT_TRUE(game.Restart());
  game.Play(1);
  // The repeated order must still be confirmed to the store, though it adds nothing: the hours
  // stay at 48 and do not become 72.
  EXPECT_EQ(game.CountInFile("store_orders.json", "orderId"), 0);
  EXPECT_EQ(hoursLeft(), 48) << "an order that the store repeats must not count again";
}

TEST(StorePurchase, GrantsNothingForAForgedReceipt) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const int gems = game.User().Gems.Value();
  // Leaves a purchase pending without an answer, so that the forged receipt arrives as if it were
  // the answer to it.
  game.BuyWith(Outcome::NoAnswer);
  static_cast<Platform::IStore::Listener&>(Purchases())
      .ProcessPurchase({.productId = gemProduct, .orderId = "order1", .signature = "forged"});
  // One second is far below the wait of 20 s, so the failure must come from the rejected receipt
  // and not from a time-out.
  game.Play(1);
  EXPECT_EQ(game.events, "failed ");
  EXPECT_EQ(game.DialogHeadline(), Bank::PurchaseFailedHeadline());
  game.ExpectGems(gems);
}

}  // namespace
}  // namespace QIV::Backend
