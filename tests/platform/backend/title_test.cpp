/*
 * Checks how text files become a title, whether the game's real content fits what the code expects
 * of it, and how missing coins are priced in gems. The Title tests take a fresh SmallTitle(),
 * often edit its text, and compare what Title::Read makes of it, down to the wording of errors.
 * The GameBackendContent tests read the real content instead, so a change to the game's data can
 * fail them. The CoinPrice tests hand their tables straight to GemsForCoins, without the checks
 * that Title::Read makes.
 */
#include "platform/backend/title.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/describe/tree.h"
#include "platform/backend/coin_price.h"
#include "platform/backend/small_title.h"

namespace Platform::Backend {
namespace {

// A missing key gives "absent", which is no valid JSON, so a comparison fails with a readable
// text. The time matters just for entries with dates, such as the offers; the other tests leave it
// at 0.
std::string DataOf(const Title& title, const std::string& key, std::int64_t now = 0) {
  for (const auto& [name, text] : title.DataAt(now))
    if (name == key) return text;
  return "absent";
}

TEST(Title, TheCatalogIsWrittenAsTheJsonThatTheGameReads) {
  TitleFiles files = SmallTitle();
  files.files.at("backend/catalog.tree").text +=
      "stack Bomb price=GE:6 inventoryLimit=4 grantableByClient=yes marker=PowerUpBomb\n"
      "bundle BombBundle price=GE:15 gives=[Bomb:3]\n";
  // The indentation puts the table under +PetConfiguration, whose block ends the file. Pet4
  // continues the numbering after Pet3, and 20 is above the 12 of the table before; Title::Read
  // refuses gaps and levels that don't rise.
  files.files.at("Configurations/PetConfiguration.tree").text +=
      "  table unlockedAt=20 island=3\n"
      "    Pet4 kind=Goat rarity=Uncommon\n";
  const std::string json = Title::Read(files).catalogJson;
  // These are pieces of the JSON, so other items may change freely, but the order of keys counts.
  // CustomData is JSON within a JSON string, hence the escaped quotes. The count in Bomb:3 becomes
  // three equal ids, and Pet4, which has no level of its own, gets the 20 of its table.
  const char* expectedItems[] = {
      R"({"ItemId":"PowerUpBomb","ItemClass":"Marker","VirtualCurrencyPrices":{},)"
      R"("CustomData":"{\"inventoryLimit\":4,\"grantableByClient\":true}"})",

      R"({"ItemId":"BombBundle","ItemClass":"Bundle","VirtualCurrencyPrices":{"GE":15},)"
      R"("Bundle":{"BundledItems":["Bomb","Bomb","Bomb"],"BundledVirtualCurrencies":{}}})",

      // Uncommon is the rarity 1, and goats are the animal type 3.
      R"({"ItemId":"Pet4","ItemClass":"PurchasablePet","VirtualCurrencyPrices":{},)"
      R"("CustomData":"{\"rarity\":1,\"id\":4,\"animalType\":3,\"level\":20,\"islandID\":3}"})",

      R"("BundledItems":["Pet4","XPUncommon"])",  // with a pet come the experience points of its rarity
  };
  for (const char* item : expectedItems) EXPECT_NE(json.find(item), json.npos) << item;
}

TEST(Title, TitleDataIsWrittenAsTheJsonThatTheGameReads) {
  TitleFiles files = SmallTitle();
  // One row for each kind of value: yes becomes true, quotes keep 12 a string, and a list of one
  // stays a list. Of the indented rows, one with key=value adds to the same object, while one that
  // starts with a name opens a nested object.
  files.files.at("backend/title_data.tree").text +=
      "sample on=yes share=0.5 text=\"12\" one=[7]\n"
      "  more=a\n"
      "  inner n=-1\n";
  EXPECT_EQ(DataOf(Title::Read(files), "sample"),
            R"({"on":true,"share":0.5,"text":"12","one":[7],"more":"a","inner":{"n":-1}})");
}

// The title is all that the backend knows of the game. Of the pets in SmallTitle(), only Pet2 is unlocked
// from the start.
TEST(Title, TheTutorialSellsThePetsThatAreUnlockedFromTheStart) {
  // The text runs on to the next "table", which proves that Pet2 is alone in the first table. If
  // SmallTitle() changes there, the assertion below fails first and shows that the test's
  // assumption is gone.
  const std::string firstTable =
      "  table unlockedAt=1 island=8\n    Pet2 kind=Cat rarity=Common level=0\n  table";
  const TitleFiles files = SmallTitle();
  ASSERT_NE(files.files.at("Configurations/PetConfiguration.tree").text.find(firstTable), std::string::npos);
  EXPECT_EQ(DataOf(Title::Read(files), "ftueFirstPetStorePetIDs"), R"({"Items":["Pet2"]})");
}

// The pet offer runs for three days each week, from Friday to Sunday.
TEST(Title, AnOfferIsSentWithItsCurrentOrNextDates) {
  const Title title = Title::Read(SmallTitle());
  const auto window = [&](std::int64_t now) {
    // The promotion is copied, as the parsed document is a temporary that ends with this
    // statement. A missing date becomes an empty text below and so fails the comparison instead of
    // throwing.
    const auto offer = nlohmann::json::parse(
        DataOf(title, "specialOffers_clientVersion1006002", now))["currentRunningPromotions"][0];
    return offer.value("startTimeUTC", "") + ' ' + offer.value("endTimeUTC", "");
  };
  // The integer division drops the time of day, which leaves midnight UTC. One millisecond earlier
  // is still Sunday, 28 February, the last day of the old offer. Days 0, 4 and 6 are 1, 5 and 7
  // March: before the next offer, on its first day and on its last.
  constexpr std::int64_t monday = Engine::Simulation::defaultDate / millisecondsPerDay * millisecondsPerDay;
  EXPECT_EQ(window(monday - 1), "2027-02-26T00:00:00Z 2027-02-28T23:59:59Z");
  for (const int day : {0, 4, 6})
    EXPECT_EQ(window(monday + day * millisecondsPerDay), "2027-03-05T00:00:00Z 2027-03-07T23:59:59Z");
}

// Each case replaces a right text in one file with a wrong one.
TEST(Title, MistakesAreToldWithFileAndLine) {
  const char *catalog = "backend/catalog.tree", *data = "backend/title_data.tree",
             *pets = "Configurations/PetConfiguration.tree";
  const struct {
    const char *file, *right, *wrong, *expectedMessage;
  } cases[] = {
      {catalog, "[Fireball:3]", "[Firebal:3]", "catalog.tree:7: the catalog has no item \"Firebal\""},
      {catalog, "[Fireball:3]", "[FireballBundle]",
       "catalog.tree:7: FireballBundle nests bundles more than two levels deep"},
      {catalog, "CO:7", "CO:0", "catalog.tree:9: expected an amount above 0 in \"CO:0\""},
      {catalog, "RM:199", "GE:199",
       "catalog.tree:12: products must have a price in RM, and other items must not"},
      {catalog, "price=CO:7", "prize=CO:7", "catalog.tree:9: unknown key \"prize\""},
      {catalog, "price=CO:7", "price=CO:7 price=CO:9", "catalog.tree:9: duplicate key \"price\""},
      {catalog, "price=CO:7", "extra price=CO:7", "catalog.tree:9: unexpected \"extra\""},
      {catalog, "bundle Crumb", "bundle Fireball", "catalog.tree:9: duplicate id \"Fireball\""},
      {data, "Cost=449", "Cost=0", "title_data.tree:4: Cost must be above 0"},
      {data, "Gems=50", "Gems=10",
       "title_data.tree:11: Coins and Gems must both be higher than in the row above"},
      {pets, "Pet1 ", "Pet2 ", "pets.tree:5: duplicate pet \"Pet2\""},
      {pets, "Pet1 ", "Pet4 ", "pets.tree:1: Pet1 is missing: pets must be numbered without gaps"},
      {pets, "unlockedAt=12", "unlockedAt=1",
       "pets.tree:4: unlockedAt must be 1 in the first table, and higher in each further table"},
      {"backend/offers.tree", " PetOffer", " Chest", "offers.tree:2: Chest is not a product"},
      {CollectionCalendar::file, "Donut", "Donut since=7.3.2027",
       "collection_events.tree:5: expected a date such as 2027-06-03, got \"7.3.2027\""},
  };
  for (const auto& c : cases) {
    TitleFiles files = SmallTitle();
    std::string& text = files.files.at(c.file).text;
    // If the right text is no longer in the file, find returns npos and replace throws
    // std::out_of_range. As this happens outside the try block, the test fails instead of checking
    // an unchanged file.
    text.replace(text.find(c.right), std::string_view(c.right).size(), c.wrong);
    try {
      Title::Read(files);
      ADD_FAILURE() << "accepted despite a mistake: " << c.wrong;
    } catch (const Engine::ContentError& mistake) {
      EXPECT_STREQ(mistake.what(), c.expectedMessage);
    }
  }
}

class GameBackendContent : public testing::Test {
 protected:
  // Members are initialized in the order of their declaration, so the world exists before
  // ReadContent opens the content. Each test gets its own title and may change it.
  Engine::TestWorld world;
  Title title = ReadContent();

  static Title ReadContent() {
    Engine::OpenContent();
    return Title::Read(TitleFiles::FromContent());
  }
};

TEST_F(GameBackendContent, HasAllItemsWhoseIdsAreInTheCode) {
  for (const std::string item : {"Fireball", "ClusterBomb", "RainbowBlast", "AimLineExtension",
                                 "AdditionalLauncherSlot", "AdditionalHopperBubbles", "RefillLives"}) {
    // This must be an assertion that ends the test, as the next line dereferences the result.
    ASSERT_TRUE(title.FindItem(item + "Bundle")) << item;
    EXPECT_TRUE(title.FindItem(item + "Bundle")->price) << item;
  }
  for (const char* item : {"Pet176", "Pet", "PowerUpFireball", "DesperateBuy", "FTUEReward",
                           "DailyChallengeTutorialReward", "com.lanternfield.qiv.livesoffer"})
    EXPECT_TRUE(title.FindItem(item)) << item;
}

// In the tutorial, a player buys the pets Pet20 and Pet51, and two upgrades of 100 coins each.
TEST_F(GameBackendContent, SellsTheTutorialsPetsForCoinsThatNewPlayersHave) {
  EXPECT_EQ(title.dropTables[0].pets[0], "Pet20") << "the first pet in the shop must be the tutorial's";
  EXPECT_EQ(title.PetPrice("Pet20"), 100) << "the game always shows this price for it";
  // The deposit must cover 100 for Pet20, the price of Pet51 and 200 for the upgrades. A pet
  // without a price makes value() throw, which fails the test too.
  EXPECT_GE(title.FindCurrency(coins)->initialDeposit,
            title.PetPrice("Pet20").value() + title.PetPrice("Pet51").value() + 2 * 100);
}

TEST_F(GameBackendContent, SellsPacksOfCoinsForLessThanTheSameCoinsInAPurchase) {
  for (const CatalogItem& pack : title.catalog) {
    if (!pack.id.starts_with("Coins")) continue;
    // Packs are found by the start of their id, and their first currency is taken as the coins. If
    // the table asks 50 gems for 1000 coins, a pack of 1000 may cost 49 at most.
    const int priceOfMissingCoins = GemsForCoins(title.coinPrices, pack.currencies[0].count);
    EXPECT_LT(pack.price->count, priceOfMissingCoins) << pack.id;
  }
}

TEST_F(GameBackendContent, OffersOnlyWhatPlayersCanAlreadyUse) {
  // The level of each item's tutorial, counted from 0 as in offers.tree.
  const struct {
    const char* item;
    int level;
  } tutorials[] = {{"AimLineExtension", 8},
                   {"AdditionalHopperBubbles", 12},
                   {"AdditionalLauncherSlot", 14},
                   {"Fireball", 17},
                   {"ClusterBomb", 20},
                   {"RainbowBlast", 22}};
  for (const Offer& offer : title.offers)
    for (const auto& tutorial : tutorials) {
      // Skips offers that don't list the item. One with ClusterBomb passes from level 20 on and
      // fails at 19.
      if (std::ranges::count(title.FindItem(offer.item)->items, tutorial.item, &Amount::id) == 0) continue;
      EXPECT_GE(offer.availableFromLevel, tutorial.level) << offer.item << " sells " << tutorial.item;
    }
}

TEST_F(GameBackendContent, HasNoPetsThatPlayersCouldNeverGet) {
  EXPECT_EQ(title.PetsOutOfReach(), std::vector<std::string>());

  // Removes an event and an offer. Each was the only way to get its pet.
  const std::string petOfEvent = title.collectionEvents.themes.back().petId;
  title.collectionEvents.themes.pop_back();
  std::erase_if(title.offers, [](const Offer& offer) { return offer.item == "KingCrumbleOffer"; });
  // The starter pack has Pet172 too, but is offered only once.
  EXPECT_TRUE(
      std::ranges::is_permutation(title.PetsOutOfReach(), std::vector<std::string>{petOfEvent, "Pet172"}));
}

TEST(CoinPrice, IsInterpolatedFromTheTableAndAtLeastOneGem) {
  // Between two rows, the price rises in a straight line: 550 coins are 450 above the row of 100,
  // which gives 10 + 450 * 40 / 900 = 30.
  const std::vector<CoinPrice> table{{.Coins = 0, .Gems = 0},
                                     {.Coins = 100, .Gems = 10},
                                     {.Coins = 1000, .Gems = 50},
                                     {.Coins = 10000, .Gems = 300}};
  constexpr int noPrice = -1;
  const struct {
    int missingCoins, gems;
  } cases[] = {
      {100, 10},     // as in the table
      {50, 5},       // half of 10
      {550, 30},     // halfway between 10 and 50
      {101, 10},     // 10.04
      {20000, 578},  // 300 + 10000 * 250 / 9000: beyond the table, the price rises as in its last rows
      {15, 2},       // 1.5: halves are rounded to the even number
      {25, 2},       // 2.5
      {5, 1},        // 0.5, but nothing is free of charge
      {0, noPrice}};
  // Rounding comes before the minimum: 5 coins give 0.5, which rounds to 0 and is then raised to
  // 1. The minimum doesn't apply to 0 coins, which have no price.
  for (const auto& c : cases) EXPECT_EQ(GemsForCoins(table, c.missingCoins), c.gems) << c.missingCoins;
}

TEST(CoinPrice, ATableWithoutPricesGivesNoPrice) {
  constexpr int noPrice = -1;
  EXPECT_EQ(GemsForCoins(std::vector<CoinPrice>{{0, 0}}, /*missingCoins=*/5), noPrice);
  // Both rows have the same Coins, so there is no slope to continue beyond them; computing one
  // would divide by zero. The minimum of one gem must not hide this.
  EXPECT_EQ(GemsForCoins(std::vector<CoinPrice>{{0, 0}, {0, 0}}, /*missingCoins=*/5), noPrice);
}

TEST(CoinPrice, MayBeTheSameForAllAmounts) {
  // The slope is 0, so 5 coins cost 3 + 5 * 0 / 10 = 3. Title::Read would refuse these rows, as
  // Gems must rise there, but GemsForCoins has to cope with them.
  const std::vector<CoinPrice> alwaysThreeGems{{.Coins = 0, .Gems = 3}, {.Coins = 10, .Gems = 3}};
  EXPECT_EQ(GemsForCoins(alwaysThreeGems, /*missingCoins=*/5), 3);
}

}  // namespace
}  // namespace Platform::Backend
