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

std::string DataOf(const Title& title, const std::string& key, std::int64_t now = 0) {
  for (const auto& [name, text] : title.DataAt(now))
    if (name == key) return text;
  return "absent";
}

// The content of this title is in small_title.h.
TEST(Title, ContentBecomesTheJsonThatTheGameReads) {
  const Title title = Title::Read(SmallTitle());
  EXPECT_EQ(DataOf(title, "sample"),
            R"({"on":true,"share":0.5,"text":"12","one":[7],"more":"a","inner":{"n":-1}})");
  // The pet store of the tutorial has the pets of the first drop table.
  EXPECT_EQ(DataOf(title, "ftueFirstPetStorePetIDs"), R"({"Items":["Pet2"]})");
  for (const char* item :
       {R"({"ItemId":"FireballBundle","ItemClass":"Bundle","VirtualCurrencyPrices":{"GE":15},)"
        R"("Bundle":{"BundledItems":["Fireball","Fireball","Fireball"],"BundledVirtualCurrencies":{}}})",
        R"({"ItemId":"PowerUpFireball","ItemClass":"Marker","VirtualCurrencyPrices":{},)"
        R"("CustomData":"{\"inventoryLimit\":4,\"grantableByClient\":true}"})",
        R"({"ItemId":"Pet1","ItemClass":"PurchasablePet","VirtualCurrencyPrices":{},)"
        R"("CustomData":"{\"rarity\":1,\"id\":1,\"animalType\":3,\"level\":12,\"islandID\":2}"})",
        R"("BundledItems":["Pet1","XPUncommon"])"})  // with a pet come the XP of its rarity
    EXPECT_NE(title.catalogJson.find(item), std::string::npos) << item;
}

// The pet offer runs for three days each week, from Friday to Sunday.
TEST(Title, AnOfferIsSentWithItsCurrentOrNextDates) {
  const Title title = Title::Read(SmallTitle());
  const auto window = [&](std::int64_t now) {
    const auto offer = nlohmann::json::parse(
        DataOf(title, "specialOffers_clientVersion1006002", now))["currentRunningPromotions"][0];
    return offer.value("startTimeUTC", "") + ' ' + offer.value("endTimeUTC", "");
  };
  constexpr std::int64_t monday = Engine::Simulation::defaultDate / millisecondsPerDay * millisecondsPerDay;
  EXPECT_EQ(window(monday - 1), "2027-02-26T00:00:00Z 2027-02-28T23:59:59Z");
  for (const int day : {0, 4, 6})
    EXPECT_EQ(window(monday + day * millisecondsPerDay), "2027-03-05T00:00:00Z 2027-03-07T23:59:59Z");
}

// Each case replaces a text of a sound file with a wrong one.
TEST(Title, MistakesAreToldWithFileAndLine) {
  const char *catalog = "backend/catalog.tree", *data = "backend/title_data.tree",
             *pets = "Configurations/PetConfiguration.tree";
  const struct {
    const char *file, *sound, *wrong, *expectedMessage;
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
  };
  for (const auto& c : cases) {
    TitleFiles files = SmallTitle();
    std::string& text = files.files.at(c.file).text;
    text.replace(text.find(c.sound), std::string_view(c.sound).size(), c.wrong);
    try {
      Title::Read(files);
      ADD_FAILURE() << "accepted despite a mistake: " << c.wrong;
    } catch (const Engine::ContentError& mistake) {
      EXPECT_STREQ(mistake.what(), c.expectedMessage);
    }
  }
}

TEST(Title, TheGamesOwnHasAllThatItsCodeNames) {
  Engine::TestWorld world;
  Engine::OpenContent();
  const Title title = Title::Read(TitleFiles::FromContent());
  for (const std::string item : {"Fireball", "ClusterBomb", "RainbowBlast", "AimLineExtension",
                                 "AdditionalLauncherSlot", "AdditionalHopperBubbles", "RefillLives"}) {
    ASSERT_TRUE(title.FindItem(item + "Bundle")) << item;
    EXPECT_TRUE(title.FindItem(item + "Bundle")->price) << item;
  }
  for (const char* item : {"Pet176", "Pet", "PowerUpFireball", "DesperateBuy", "FTUEReward",
                           "DailyChallengeTutorialReward", "com.lanternfield.qiv.livesoffer"})
    EXPECT_TRUE(title.FindItem(item)) << item;
  // In the tutorial, a new player buys Pet20, Pet51 and two upgrades of 100 coins each. The coins of the
  // beginning must suffice for that.
  EXPECT_EQ(title.dropTables[0].pets[0], "Pet20");
  EXPECT_EQ(title.PetPrice("Pet20"), 100);
  EXPECT_GE(title.FindCurrency(coins)->initialDeposit, 100 + title.PetPrice("Pet51").value() + 2 * 100);
  // GemsForCoins is the price of coins that a player lacks for a purchase.
  for (const CatalogItem& pack : title.catalog)
    if (pack.id.starts_with("Coins")) {
      EXPECT_LT(pack.price->count, GemsForCoins(title.coinPrices, pack.currencies[0].count))
          << "the pack must be cheaper than the same coins without it: " << pack.id;
    }
}

TEST(Title, FindsPetsThatPlayersCouldNeverGet) {
  Engine::TestWorld world;
  Engine::OpenContent();
  Title title = Title::Read(TitleFiles::FromContent());
  EXPECT_EQ(title.PetsOutOfReach(), std::vector<std::string>());

  // Removes an event and an offer. Each was the only way to get its pet.
  const std::string petOfEvent = title.collectionEvents.themes.back().petId;
  title.collectionEvents.themes.pop_back();
  std::erase_if(title.offers, [](const Offer& offer) { return offer.item == "KingCrumbleOffer"; });
  // The starter pack has Pet172 too, but is offered only once.
  EXPECT_TRUE(
      std::ranges::is_permutation(title.PetsOutOfReach(), std::vector<std::string>{petOfEvent, "Pet172"}));
}

// The table has pairs of coins and their price in gems. -1 means that there is no price.
TEST(CoinPrice, IsInterpolatedFromTheTableAndRoundedHalvesToEven) {
  const std::vector<CoinPrice> table{{0, 0}, {100, 10}, {1000, 50}, {10000, 300}};
  for (const auto& [missing, price] :
       {std::pair(50, 5), {100, 10}, {101, 10}, {550, 30}, {20000, 578}, {5, 1}, {15, 2}, {25, 2}, {0, -1}})
    EXPECT_EQ(GemsForCoins(table, missing), price) << missing;
  EXPECT_EQ(GemsForCoins(std::vector<CoinPrice>{{0, 0}}, 5), -1);
  EXPECT_EQ(GemsForCoins(std::vector<CoinPrice>{{0, 0}, {0, 0}}, 5), -1);
  EXPECT_EQ(GemsForCoins(std::vector<CoinPrice>{{0, 3}, {10, 3}}, 5), 3);
}

}  // namespace
}  // namespace Platform::Backend
