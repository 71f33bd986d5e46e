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

constexpr const char* gemProduct = "Gems520";
constexpr int productGems = 520;

InAppPurchaseService& Purchases() { return InAppPurchaseService::Instance(); }

/// "19.99"
std::string Dollars(const char* product) {
  const int cents = Purchases().GetUSDPrice(product, /*inCents=*/true);
  return std::to_string(cents / 100) + '.' + std::to_string(cents % 100);
}

struct Shopper : ServicesGame {
  /// Buys the product. `heard` collects the service's events.
  void Buy(const char* product = gemProduct) {
    Purchases().OnPurchaseSuccessful.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "successful "));
    Purchases().OnPurchaseGotConfirmed.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "confirmed "));
    Purchases().OnPurchaseFailedEvent.RegisterListener(Engine::Listen<&Shopper::Hear>(this, "failed "));
    Purchases().BuyProduct(product);
  }
  void BuyWith(Outcome outcome, const char* product = gemProduct) {
    Platform::EmbeddedStore::SetNextOutcome(outcome);
    Buy(product);
  }
  void ExpectGems(int gems) {
    EXPECT_EQ(GemsOnBackend(), gems);
    EXPECT_EQ(User().Gems.Value(), gems);
    EXPECT_TRUE(Purchases().IsAllowedToMakePurchase());
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  }
  void Hear(const char* what) { heard += what; }
  void HearEnd(const InAppPurchase& purchase) { heard += purchase.receipt.productId + " finished "; }
  std::string heard;
};

TEST(StorePurchase, EndsWithTheRightBalanceHoweverItGoes) {
  const struct {
    const char* name;
    Outcome outcome;
    double seconds;  // until the game must have told the outcome
    const char* expectedEvents;
    int expectedGems;
  } cases[] = {{"cancelled", Outcome::Cancelled, 1, "failed ", 0},
               {"paid", Outcome::Paid, 1, "successful confirmed ", productGems},
               {"declined", Outcome::Declined, 1, "failed ", 0},
               {"no answer", Outcome::NoAnswer, 24, "failed ", 0},
               {"paid again", Outcome::Paid, 1, "successful confirmed ", productGems}};
  Shopper game;
  ASSERT_TRUE(game.Begin());
  EXPECT_EQ(Purchases().GetCurrencyString(gemProduct), '$' + Dollars(gemProduct));
  EXPECT_EQ(Purchases().GetCurrencyString("Coins500"), std::nullopt)
      << "coins are sold for gems, not for money";
  int gems = game.User().Gems.Value();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    game.heard.clear();
    game.BuyWith(c.outcome);
    EXPECT_TRUE(Vexo::LoadingScreen::IsSpinnerActive());
    game.Play(c.seconds, c.seconds / 100);
    EXPECT_EQ(game.heard, c.expectedEvents);
    game.ExpectGems(gems += c.expectedGems);
  }
  game.heard.clear();
  game.Buy("NotInTheStore");
  EXPECT_EQ(game.heard, "failed ");
  EXPECT_EQ(ServiceLocator::GetUIService()->GetTopUIContainer()->Class().name, "PurchaseStatusUI");
  game.ExpectGems(gems);
  EXPECT_EQ(game.CountInFile("attribution.txt", "revenue " + Dollars(gemProduct) + " USD"), 2);
  EXPECT_EQ(game.CountInFile("analytics_records.txt", "failed_purchase"), 2);
}

TEST(StorePurchase, WaitsForThePlayerAndRefusesOtherPurchasesMeanwhile) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const auto buyCoins = [&] {
    game.User().PurchaseItem(*CatalogService::Instance().GetItem("Coins500"), {}, {});
  };
  game.BuyWith(Outcome::Paid);
  game.Play(1);
  const int gems = game.User().Gems.Value();

  // The shop must show texts in the player's language while the store asks whether to buy.
  game.heard.clear();
  Engine::Terms::SetLanguage("German", "de");
  game.Buy();
  ASSERT_TRUE(game.UntilPrompt(Shopper::Kind::Purchase));
  EXPECT_EQ(game.Prompt().detail, '$' + Dollars(gemProduct));
  EXPECT_EQ(game.Prompt().title, "520 Juwelen");
  const Vexo::DateTime asked = Purchases().GetInAppPurchaseByProduct(gemProduct)->statusChangedAt;
  game.Pass(60);
  EXPECT_GE(ServerNow() - asked, std::chrono::seconds(59));
  EXPECT_EQ(Purchases().GetInAppPurchaseByProduct(gemProduct)->Status(),
            InAppPurchase::PurchaseStatus::JustTriggered);
  EXPECT_EQ(game.heard, "");
  // Neither products nor items for gems can be bought while the store waits for an answer.
  game.Buy("Gems1400");
  EXPECT_EQ(game.DialogHeadline(), Bank::WaitForPurchaseFinishedHeader());
  buyCoins();
  ASSERT_TRUE(game.Answer(Shopper::Kind::Purchase, "cancel"));
  game.Play(0.5);
  EXPECT_EQ(Platform::Prompts::Current(), nullptr);
  game.ExpectGems(gems);

  buyCoins();
  game.ExpectGems(gems - game.Price("Coins500"));
}

TEST(StorePurchase, OffersAnAddedProductOnceAndSellsNoneWithoutAPrice) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  game.Launch();
  // "Extra" is not in the catalog, so it has no price.
  for (const char* id : {"Extra", "Extra", gemProduct})
    Purchases().AddProduct(id, Platform::ProductType::Consumable);
  ASSERT_TRUE(game.Ready());
  EXPECT_EQ(Purchases().GetCurrencyString(gemProduct), '$' + Dollars(gemProduct));
  EXPECT_TRUE(Purchases().GetCurrencyString("Extra"));
  game.Buy("Extra");
  EXPECT_EQ(game.heard, "failed ");
  EXPECT_EQ(Purchases().GetInAppPurchaseByProduct("Extra"), nullptr);
}

// After some seconds without an answer, the player is told that the purchase has failed. The gems come later.
TEST(StorePurchase, ArrivesLateWhenStoreOrBackendKeepItWaiting) {
  const struct {
    const char* name;
    std::function<void()> hinder, mend;
  } cases[] = {
      {"slow store", [] { Faults::Of(Service::Store).SetDelay(25); }, [] {}},
      {"lost answer of the store", [] { Faults::Of(Service::Store).LoseNextAnswers(1); },
       [] { Engine::App::SimulateBackground(1); }},
      {"no backend", [] { Faults::Of(Service::Backend).FailNext(1000); }, [] {}},
      {"lost answers of the backend", [] { Faults::Of(Service::Backend).LoseNextAnswers(1000); }, [] {}}};
  Shopper game;
  ASSERT_TRUE(game.Begin());
  int gems = game.User().Gems.Value();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    game.heard.clear();
    c.hinder();
    game.BuyWith(Outcome::Paid);
    game.Play(23, 0.1);
    EXPECT_EQ(game.heard, "failed ");
    EXPECT_EQ(game.User().Gems.Value(), gems);
    Faults::Clear();
    c.mend();
    Purchases().OnPurchaseFinished.RegisterOnce(Engine::Listen<&Shopper::HearEnd>(&game));
    game.Pass(35);
    EXPECT_EQ(game.DialogHeadline(), Bank::DelayedPurchaseSuccessfulHeader());
    EXPECT_EQ(game.heard, "failed Gems520 finished ");
    game.ExpectGems(gems += productGems);
    ServiceLocator::GetUIService()->CloseAllPopups();
  }
}

TEST(StorePurchase, NeverBringsBackCoinsThatThePlayerSpendsMeanwhile) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const int coins = game.User().Coins.Value(), gems = game.User().Gems.Value();
  Faults::Of(Service::Backend).SetDelay(1);
  game.BuyWith(Outcome::Paid);
  game.Play(0.5);  // the order is being redeemed
  game.User().ConsumeCoins(coins);
  ASSERT_TRUE(game.Until([&] {
    EXPECT_EQ(game.User().Coins.Value(), 0);
    EXPECT_EQ(game.User().Gems.Value(), game.heard.empty() ? gems : gems + productGems);
    return game.heard == "successful confirmed " || testing::Test::HasFailure();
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
  for (int writes = 0; !reachedTheEnd; ++writes) {
    SCOPED_TRACE("killed after " + std::to_string(writes) + " written files");
    ASSERT_LT(writes, 40);
    ASSERT_TRUE(game.EmptyQueue());
    const int ordersBefore = game.CountInFile("store_orders.json", "orderId");
    ASSERT_EQ(ordersBefore, 0);
    Engine::Simulation::Kill(writes);
    game.heard.clear();
    game.BuyWith(Outcome::Paid);
    bool wasPaid = false;
    for (int frame = 0; frame < 30 && !Engine::Simulation::Killed(); ++frame) {
      game.Step();
      wasPaid |= game.CountInFile("store_orders.json", "orderId") > 0;
    }
    reachedTheEnd = !Engine::Simulation::Killed();
    game.Kill();
    ASSERT_TRUE(game.Restart());
    game.Play(1);
    paid += wasPaid;
    game.ExpectGems(gems += wasPaid ? productGems : 0);
  }
  EXPECT_GE(paid, 3) << "some of the kills must come after the payment";
}

TEST(StorePurchase, IsPaidToTheNextAccountIfTheAccountChangesBeforeTheAnswer) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const std::string firstAccount = game.User().PlayFabUserId();
  // The backend gets the order, and its answer is held back until the account has changed.
  Engine::HttpRoute::Respond answerOrder;
  {
    const Engine::HttpRoute scripts(
        Platform::Addresses::Backend() + "/Client/ExecuteCloudScript",
        [&](const Engine::HttpCall&, const Engine::HttpRoute::Respond& respond) { answerOrder = respond; });
    game.BuyWith(Outcome::Paid);
    ASSERT_TRUE(game.Until([&] { return answerOrder != nullptr; }));
  }
  game.Backend().SwitchToFacebookAccount({.deviceId = "another"});
  game.Play(2);
  ASSERT_NE(game.User().PlayFabUserId(), firstAccount);
  const int gems = game.User().Gems.Value();
  answerOrder(Engine::HttpReply::Failure("connection lost"));
  game.Play(3);
  game.ExpectGems(gems + productGems);
}

TEST(StorePurchase, AddsUnlimitedLivesOnceForEachOrder) {
  const auto hoursLeft = [] {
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
  const std::string unconfirmed = *Engine::Files::Read(orders);
  game.Play(1);
  EXPECT_EQ(hoursLeft(), 48);
  ASSERT_TRUE(Engine::Files::Write(orders, unconfirmed));
  ASSERT_TRUE(game.Restart());
  game.Play(1);
  EXPECT_EQ(game.CountInFile("store_orders.json", "orderId"), 0);
  EXPECT_EQ(hoursLeft(), 48) << "an order that the store repeats must not count again";
}

TEST(StorePurchase, GrantsNothingForAForgedReceipt) {
  Shopper game;
  ASSERT_TRUE(game.Begin());
  const int gems = game.User().Gems.Value();
  game.BuyWith(Outcome::NoAnswer);
  static_cast<Platform::IStore::Listener&>(Purchases()).ProcessPurchase({gemProduct, "order1", "forged"});
  game.Play(1);
  EXPECT_EQ(game.heard, "failed ");
  EXPECT_EQ(game.DialogHeadline(), Bank::PurchaseFailedHeadline());
  game.ExpectGems(gems);
}

}  // namespace
}  // namespace QIV::Backend
