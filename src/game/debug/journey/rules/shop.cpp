// Shopping: pets, gems, coins, offers and lives, and the small dialogs of the island.
#include <nlohmann/json.hpp>

#include "engine/system/files.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/rate_us_ui.h"
#include "game/metagame/dialogs/screen_shot_confirm_ui.h"
#include "game/metagame/dialogs/whats_new_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/screens/promotion_ui.h"
#include "game/metagame/shop/ask_for_lives_ui.h"
#include "game/metagame/shop/convert_coins_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/metagame/shop/purchase_status_ui.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

namespace {

/// Stored for each account (see Robot::AccountMemory).
struct OwnedPets {
  std::set<std::string> itemIds;
};

/// Stored for each account (see Robot::AccountMemory).
struct FreeGems {
  Vexo::DateTime lastGrantedAt = Vexo::minDateTime;
};

/// Purchases with real money. Each device has its own list of orders (see Robot::DeviceMemory).
struct StoreOrders {
  std::map<std::string, std::string> unconfirmed;  // products that may not have arrived, by order id
};

void CloseWith(Robot& robot, std::string_view button) {
  constexpr float chanceOfBackKey = 0.3f;
  if (robot.Chance(chanceOfBackKey) || !robot.Tap(button)) robot.PressBackKey();
}

// On the island, the robot sometimes opens one of the shops.
// Rules of the same rank are tried in alphabetical order. This one must come before "MetagameUI", which
// always finds something to tap.
const Rule shoppingRule(Rule::Rank::Errand, "Go shopping", [](Robot& robot) {
  constexpr float chanceOfShopping = 0.15f;
  // Visits the pet shop twice as often as the others.
  constexpr const char* buttons[] = {"MetagameUI/PetShop", "MetagameUI/PetShop", "MetagameUI/Gems",
                                     "MetagameUI/Lives", "MetagameUI/StarterPack"};
  const auto* screen = dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen());
  return screen && screen->Object().Active() && !screen->IsCinematicModeActive() &&
         robot.Chance(chanceOfShopping) && robot.Tap(PickRandom(robot.Random(), buttons));
});

// ---- pets

/// In the pet shop, the robot buys or looks at a pet, turns the page, or leaves.
const ScreenRule<Metagame::UI::PetListUI> petListRule([](Robot& robot, Metagame::UI::PetListUI& list) {
  constexpr float chanceOfChoosing = 0.5f, chanceOfTurningPage = 0.5f, chanceOfNextPage = 0.7f;
  if (const auto* page = list.CurrentPage(); page && robot.Chance(chanceOfChoosing)) {
    const std::string pet(PickRandom(robot.Random(), page->GetElements())->Object().Name());
    if (robot.Tap(pet + "/Buy") || robot.Tap(pet))
      return robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  }
  if (robot.Chance(chanceOfTurningPage))
    robot.Tap(robot.Chance(chanceOfNextPage) ? "PetListUI/Next" : "PetListUI/Previous");
  else
    CloseWith(robot, "PetListUI/Close");
});

const ScreenRule<Metagame::UI::PetStatsUI> petStatsRule([](Robot& robot, auto&) {
  CloseWith(robot, "PetStatsUI/Continue");
});

// ---- gems and coins

/// In the gem shop, the robot takes the free gems, sometimes buys gems or coins, or leaves.
const ScreenRule<Metagame::UI::DiamondShopUI> gemShopRule([](Robot& robot, auto&) {
  constexpr float chanceOfManyGems = 0.7f, chanceOfFewGems = 0.25f, chanceOfCoins = 0.3f;
  const bool takesFreeGems = robot.Tap("Gems0/Buy");
  if (takesFreeGems) return robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  // When all levels are won, the robot earns few coins. So it buys gems to pay for upgrades.
  if (Backend::UserService::Instance().ReachedEndOfLevelContent() && robot.Chance(chanceOfManyGems) &&
      robot.Tap("Gems5/Buy"))
    return;
  if (robot.Chance(chanceOfFewGems) && robot.Tap("Gems1/Buy")) return;
  if (!robot.Chance(chanceOfCoins) || !robot.Tap("Coins" + std::to_string(robot.Random().Int(0, 3)) + "/Buy"))
    CloseWith(robot, "DiamondShopUI/Close");
});

const ScreenRule<ConvertCoinsUI> convertCoinsRule([](Robot& robot, auto&) {
  if (robot.Chance(Backend::UserService::Instance().ReachedEndOfLevelContent() ? 0.2f : 0.6f) &&
      robot.Tap("CloseButton"))
    return;
  robot.Tap("ConvertCoinsUI/Confirm");
});

const ScreenRule<PromotionUI> promotionRule([](Robot& robot, auto&) {
  if (!robot.Chance(0.3f) || !robot.Tap("PromotionUI/Buy")) CloseWith(robot, "PromotionUI/Close");
});

const ScreenRule<UI::PurchaseStatusUI> purchaseStatusRule([](Robot& robot, auto&) {
  CloseWith(robot, "Ok");
});

// ---- lives

const ScreenRule<OutOfLivesUI> outOfLivesRule([](Robot& robot, auto&) {
  constexpr const char* buttons[] = {"WatchAd", "AskFriends", "Refill"};
  if (LivesService::Instance().Lives > 0) return CloseWith(robot, "OutOfLivesUI/Close");
  if (robot.Chance(0.7f) && robot.Tap(PickRandom(robot.Random(), buttons))) return;
  robot.PauseGameFor(LivesService::Instance().RechargeRateInSeconds());
});

const ScreenRule<AskForLivesUI> askForLivesRule([](Robot& robot, auto&) {
  if (!robot.Tap("Accepting/Accept") && !(robot.Chance(0.4f) && robot.Tap("Asking/Ask")))
    CloseWith(robot, "AskForLivesUI/Close");
});

// ---- small dialogs

const ScreenRule<RateUsUI> rateUsRule([](Robot& robot, auto&) {
  if (robot.Tap("RateUsUI/Rate")) return;
  if (!robot.Chance(0.5f) || !robot.Tap("Star" + std::to_string(robot.Random().Int(1, 6))))
    CloseWith(robot, "Later");
});

const ScreenRule<WhatsNewUIContainer> whatsNewRule([](Robot& robot, auto&) { CloseWith(robot, "Continue"); });

const ScreenRule<ScreenShotConfirmUI> screenShotRule([](Robot& robot, auto&) {
  CloseWith(robot, "Confirm");
});

// ---- what it all costs and brings

/// Fails the journey if the player has lost a pet.
void CheckOwnedPets(Robot& robot) {
  if (!Sight::IsLoggedIn()) return;
  for (const std::string& pet : robot.AccountMemory<OwnedPets>().itemIds)
    if (!InventoryService::Instance().ContainsItem(pet)) robot.Fail("the player has lost " + pet);
}

/// Subtracts the price of a pet from the Earnings. Mythic pets don't cost coins.
void RecordPetPrice(Robot& robot, const std::string& itemId) {
  const auto offer = UI::PetOffer::For(ItemTypeStringExtension::ToPetId(itemId));
  const int price = static_cast<int>(offer.cost.price);
  if (!offer.IsMythic()) robot.AccountMemory<Earnings>().Add({.coins = -price});
}

/// Notices each pet that the player has bought since the last frame.
void RecordNewPets(Robot& robot) {
  auto& ownedPets = robot.AccountMemory<OwnedPets>().itemIds;
  for (const auto& item : InventoryService::Instance().Items()) {
    if (!item.IsPet()) continue;
    const bool isNew = ownedPets.insert(item.ItemId).second;
    if (!isNew) continue;
    robot.Note("owns " + item.ItemId);
    robot.NoteProgress();
    RecordPetPrice(robot, item.ItemId);
  }
}

Earnings::Amounts FreeGemsOfADay() {
  Earnings::Amounts gems;
  for (const auto& offer : Metagame::UI::GetDiamondShopOffers())
    if (Metagame::UI::IsFree(offer)) gems += Earnings::ContentsOf(offer.itemId);
  return gems;
}

/// Adds the free gems of each day to the Earnings.
void RecordFreeGems(Robot& robot) {
  const Vexo::DateTime grantedAt = Backend::UserService::Instance().LastDailyDiamondsGrantedTimestamp;
  if (grantedAt == Vexo::minDateTime) return;  // the player has never taken free gems
  // Free gems are granted once a day, so count them when the date changes. After a wrong clock is corrected,
  // the new date may be earlier.
  using std::chrono::floor, std::chrono::days;
  auto& freeGems = robot.AccountMemory<FreeGems>();
  const bool isNewDay = floor<days>(grantedAt) != floor<days>(freeGems.lastGrantedAt);
  freeGems.lastGrantedAt = grantedAt;
  if (isNewDay) robot.AccountMemory<Earnings>().Add(FreeGemsOfADay());
}

/// Reads from the embedded store's file which orders the game hasn't confirmed yet. Returns their products,
/// by order id.
std::map<std::string, std::string> ReadUnconfirmedOrders() {
  std::map<std::string, std::string> unconfirmed;
  const auto text = Engine::Files::Read(Engine::Files::DataFolder() + "/store_orders.json");
  if (!text) return unconfirmed;
  const Engine::Json orders = Engine::Json::parse(*text);
  for (const Engine::Json& order : orders.at("unconfirmed"))
    unconfirmed[order.at("orderId")] = order.at("productId");
  return unconfirmed;
}

/// Adds what the player has bought with real money to the Earnings. The goods have arrived when the embedded
/// store no longer lists the order as unconfirmed.
void RecordDeliveredOrders(Robot& robot) {
  auto& unconfirmedOrders = robot.DeviceMemory<StoreOrders>().unconfirmed;
  const bool isPurchaseRunning = !Backend::InAppPurchaseService::Instance().IsAllowedToMakePurchase();
  if (unconfirmedOrders.empty() && !isPurchaseRunning) return;
  std::map<std::string, std::string> stillUnconfirmed = ReadUnconfirmedOrders();
  auto& earnings = robot.AccountMemory<Earnings>();
  for (const auto& [orderId, product] : unconfirmedOrders)
    if (!stillUnconfirmed.contains(orderId)) earnings.Add(Earnings::ContentsOf(product));
  unconfirmedOrders = std::move(stillUnconfirmed);
  earnings.hasUnconfirmedOrder = !unconfirmedOrders.empty();
}

const Check shoppingCheck(
    "shopping",
    [](Robot& robot) {
      if (!Sight::GameIsLoaded() || !CatalogService::Instance().HasItems()) return;
      CheckOwnedPets(robot);
      RecordNewPets(robot);
      RecordFreeGems(robot);
      RecordDeliveredOrders(robot);
    },
    [](Robot& robot) { return robot.DeviceMemory<StoreOrders>().unconfirmed.empty(); });

}  // namespace

}  // namespace QIV::Debug
