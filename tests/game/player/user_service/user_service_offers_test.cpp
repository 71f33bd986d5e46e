/*
 * Checks when the player is offered a promotion and when the free daily gems are due. Most tests
 * describe an offer in a few words, and a helper turns it into a full promotion and asks the user
 * service whether it is running. The answer also depends on past purchases, the inventory and the
 * catalog, so a test fills these before it asks. The flexible promotion arrives through the title
 * data of a login instead, because its time begins with the player's progress.
 */
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

using namespace std::chrono_literals;
using enum Promotion;

class PlayersOffers : public PlayerTest {
 protected:
  // The default window reaches from an hour ago to an hour from now, so an offer that names no
  // times is refused for some reason other than its dates.
  struct Offer {
    Promotion kind;
    std::string item;
    std::string fallbackItem{};                  // sold to owners of the pet in `item`
    std::chrono::seconds start = -1h, end = 1h;  // from now
  };
  static bool IsRunning(const Offer& offer) {
    PromotionBundleData promotion;
    promotion.promotionKind = offer.kind;
    promotion.itemIdInCatalogue = offer.item;
    promotion.fallbackItemIdInCatalogue = offer.fallbackItem;
    promotion.startTimeUTC = Vexo::ToIso8601(Now() + offer.start);
    promotion.endTimeUTC = Vexo::ToIso8601(Now() + offer.end);
    // This must follow the last assignment, so that it works on the complete promotion.
    promotion.AfterRead();
    return User().IsRunningPromotion(promotion);
  }
};

TEST_F(PlayersOffers, APromotionRunsFromItsStartToItsEnd) {
  EXPECT_FALSE(IsRunning({.kind = StarterPack, .item = "Pack", .start = 1s, .end = 1h}));
  // Start and end are both the current moment, so this passes only if both bounds are inclusive.
  EXPECT_TRUE(IsRunning({.kind = StarterPack, .item = "Pack", .start = 0s, .end = 0s}));
  EXPECT_FALSE(IsRunning({.kind = StarterPack, .item = "Pack", .start = -1h, .end = -1s}));
}

TEST_F(PlayersOffers, AnEventOfferDoesNotRunWithoutAnEvent) {
  EXPECT_FALSE(IsRunning({.kind = EventOffer, .item = "Pack"}));
}

TEST_F(PlayersOffers, APromotionEndsForThePlayerWhoHasBoughtItOrOwnsItsItem) {
  // The first purchase lies inside the window that began an hour ago, the second an hour before
  // it.
  User().PurchasedPromotions = {{.ItemId = "Bought", .DateUtc = Now()},
                                {.ItemId = "BoughtBefore", .DateUtc = Now() - 2h}};
  EXPECT_FALSE(IsRunning({.kind = StarterPack, .item = "Bought"}));
  EXPECT_TRUE(IsRunning({.kind = StarterPack, .item = "BoughtBefore", .start = -1h}))
      << "the item was bought in an earlier promotion";

  Inventory().UpdateItems({{.ItemId = "Owned", .ItemInstanceId = "1"}});
  EXPECT_FALSE(IsRunning({.kind = StarterPack, .item = "Owned"}));
  EXPECT_TRUE(IsRunning({.kind = DiamondShopOffer, .item = "Owned"})) << "this kind can be bought again";
}

// "PetOffer" is a bundle with a pet that the player already has.
TEST_F(PlayersOffers, AnExclusivePetOfferSellsItsFallbackItemToOwnersOfThePet) {
  const std::vector<PlayFab::CatalogItem> items = {
      {.ItemId = "Pet20", .ItemClass = "PurchasablePet"},
      {.ItemId = "PetOffer", .Bundle = {{.BundledItems = {"Pet20"}}}}};
  // The inventory holds the pet but not the bundle, so only the catalog can tell that "PetOffer"
  // contains something the player owns.
  Catalog().UpdateItems(items);
  Inventory().UpdateItems(
      {{.ItemId = "Pet20", .ItemInstanceId = "1"}, {.ItemId = "Owned", .ItemInstanceId = "2"}});

  EXPECT_TRUE(IsRunning({.kind = ExclusivePetOffer, .item = "PetOffer", .fallbackItem = "Pack"}));
  EXPECT_FALSE(IsRunning({.kind = ExclusivePetOffer, .item = "PetOffer", .fallbackItem = "Owned"}));
  EXPECT_FALSE(IsRunning({.kind = ExclusivePetOffer, .item = "PetOffer", .fallbackItem = ""}));
  EXPECT_FALSE(IsRunning({.kind = StarterPack, .item = "PetOffer", .fallbackItem = "Pack"}))
      << "other kinds have no fallback item";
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
  // A day is longer than the 1000 seconds, so the promotion would be over by now if its time had
  // begun at the login.
  SkipTime(day);
  User().ToNextLevel(3);
  EXPECT_TRUE(User().HasRunningPromotion());
  Restart(400);
  EXPECT_TRUE(User().HasRunningPromotion());
  EXPECT_EQ(User().GetFlexiblePromotionTimeRemaining(Promotion::StarterPack, 1000), 600);
  // Together with the 400 seconds of the restart, exactly 1000 have passed. Unlike a fixed end
  // date, this last moment no longer counts.
  SkipTime(600);
  EXPECT_FALSE(User().HasRunningPromotion());
}

TEST_F(PlayersOffers, TheDailyGemsComeWithEachDate) {
  std::chrono::milliseconds timeLeft{};
  EXPECT_TRUE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  User().LastDailyDiamondsGrantedTimestamp = Now();  // 10:00
  EXPECT_FALSE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  EXPECT_EQ(timeLeft, 14h);
  // From 10:00, 14 hours lead exactly to midnight, where the new date begins.
  SkipTime(14 * 3600);
  EXPECT_TRUE(User().IsDailyFreeDiamondsAllowed(timeLeft));
  // The variable still held 14 hours from the call before, so the method must set it even when the
  // gems are allowed.
  EXPECT_EQ(timeLeft, 0h);
}

}  // namespace
}  // namespace QIV::Backend
