#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

using PlayersOffers = PlayerTest;
using namespace std::chrono_literals;

TEST_F(PlayersOffers, AFixedPromotionRunsInItsWindowUntilItIsOwnedOrBought) {
  Catalog().UpdateItems(FromJson<std::vector<PlayFab::CatalogItem>>(
      R"([{"ItemId":"Pet20","ItemClass":"PurchasablePet"},{"ItemId":"PetOffer","Bundle":{"BundledItems":["Pet20"]}}])"));
  Inventory().UpdateItems(
      {{.ItemId = "Pet20", .ItemInstanceId = "1"}, {.ItemId = "Owned", .ItemInstanceId = "2"}});
  // "BoughtBefore" was bought an hour before the window of its promotion begins.
  User().PurchasedPromotions = {{"Bought", Now()}, {"BoughtBefore", Now() - 2h}};
  using enum Promotion;
  struct Case {
    bool shouldRun;
    Promotion kind;
    const char *item, *fallback = "";            // the fallback is sold to owners of the offered pet
    std::chrono::seconds start = -1h, end = 1h;  // from now
  } cases[] = {
      {true, StarterPack, "Pack", "", 0s, 0s},
      {false, StarterPack, "Pack", "", 1s, 1h},
      {false, StarterPack, "Pack", "", -1h, -1s},
      {false, StarterPack, "Owned"},
      {true, DiamondShopOffer, "Owned"},
      {false, StarterPack, "Bought"},
      {true, StarterPack, "BoughtBefore"},
      {false, StarterPack, "PetOffer", "Pack"},
      {true, ExclusivePetOffer, "PetOffer", "Pack"},
      {false, ExclusivePetOffer, "PetOffer", "Owned"},
      {false, ExclusivePetOffer, "PetOffer"},
      {false, EventOffer, "Pack"},
  };
  for (const Case& c : cases) {
    PromotionBundleData bundle;
    bundle.promotionKind = c.kind;
    bundle.itemIdInCatalogue = c.item;
    bundle.fallbackItemIdInCatalogue = c.fallback;
    bundle.startTimeUTC = Vexo::ToIso8601(Now() + c.start);
    bundle.endTimeUTC = Vexo::ToIso8601(Now() + c.end);
    bundle.AfterRead();
    EXPECT_EQ(User().IsRunningPromotion(bundle), c.shouldRun) << bundle.ToString();
  }
}

// A flexible promotion has no fixed dates: here it begins when the player reaches level 3, and ends 1000
// seconds later.
TEST_F(PlayersOffers, AFlexiblePromotionRunsOnceFromTheLevelThatUnlocksIt) {
  Info info = NewAccount();
  info.TitleData = {{UserData::titleKeyPromotions, R"({"currentRunningPromotions":[{"priority":1},
    {"priority":2,"itemIdInCatalogue":"Pack","promotionKind":2,"availableFromLevel":3,"flexiblePromotionTime":1000}]})"}};
  LogIn(info);
  EXPECT_EQ(User().CurrentAvailablePromotions().front().priority, 2)
      << "the highest priority must come first";
  EXPECT_FALSE(User().HasRunningPromotion());
  SkipTime(day);
  User().ToNextLevel(3);
  EXPECT_TRUE(User().HasRunningPromotion());
  Restart(400);
  EXPECT_TRUE(User().HasRunningPromotion());
  EXPECT_EQ(User().GetFlexiblePromotionTimeRemaining(Promotion::StarterPack, 1000), 600);
  SkipTime(600);
  EXPECT_FALSE(User().HasRunningPromotion());
}

TEST_F(PlayersOffers, TheDailyGemsComeWithEachDate) {
  std::chrono::milliseconds timeLeft{};
  EXPECT_TRUE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  User().LastDailyDiamondsGrantedTimestamp = Now();  // 10:00
  EXPECT_FALSE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  EXPECT_EQ(timeLeft, 14h);
  SkipTime(14 * 3600);
  EXPECT_TRUE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  EXPECT_EQ(timeLeft, 0h);
}

}  // namespace
}  // namespace QIV::Backend
