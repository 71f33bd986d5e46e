#include <filesystem>
#include <nlohmann/json.hpp>

#include "engine/base/random.h"
#include "game/player/player_device.h"
#include "game/util/crypto_helper.h"
#include "platform/mutations.h"

namespace QIV::Backend {
namespace {

using CacheFiles = PlayerTest;

/// Returns JSON with changed values, which gets past the parser and tests the rules.
std::string WithValuesMutated(const Engine::Json& sound, Engine::Random& random) {
  static const auto odd = Engine::Json::parse(R"([null, true, 0, -1, 2147483647, -2147483648, 4294967295,
    9223372036854775807, -9223372036854775808, 1e300, "", "EN", "Pet20", "9999-12-31T23:59:59Z", "{", [], {}, [[]], [null]])");
  const auto draw = [&](auto& list) -> auto& {
    return *std::next(list.begin(), random.Int(0, static_cast<int>(list.size())));
  };
  Engine::Json json = sound;
  for (int left = random.Int(1, 3); left > 0; --left) {
    Engine::Json* place = &draw(json);
    while (place->is_structured() && !place->empty() && random.Int(0, 8) > 0) place = &draw(*place);
    *place = draw(odd);
  }
  return json.dump();
}

// Fills all caches, then changes each of them at random in many ways: the bytes of the file, the text of its
// JSON, or single values. Reading one must never throw.
TEST_F(CacheFiles, MutatedCachesAreRefusedOrLeaveTheGameUsable) {
  // An account with a bit of everything, so that each field of the caches is filled.
  Info info = NewAccount();
  info.UserInventory = FromJson<std::vector<PlayFab::ItemInstance>>(
      R"([{"ItemId":"Fireball","ItemInstanceId":"1","RemainingUses":2},
    {"ItemId":"Pet20","ItemClass":"PurchasablePet","ItemInstanceId":"2","PurchaseDate":"2027-01-01","CustomData":{"islandIndex":"0"}}])");
  info.UserVirtualCurrency = {{"CO", 500}, {"EN", 2}};
  info.TitleData = {
      {"pricesByRarity", R"({"IslandCosts":[{"Rarity":0,"Cost":100}],"PetCosts":[{"Rarity":1,"Cost":249}]})"},
      {"islandUpgradeRarities", R"({"islands":[{"IslandId":8,"Upgrades":[{"Id":"major1","Rarity":2}]}]})"},
      {"petLevelStartItems", R"({"byRarity":["Fireball"]})"},
      {"specialOffers_clientVersion1006002",
       R"({"currentRunningPromotions":[{"itemIdInCatalogue":"Offer","promotionKind":3,"flexiblePromotionTime":60}]})"}};
  LogIn(info);
  Inventory().UpdateVirtualCurrencyDetails({{{.CurrencyCode = "EN", .RechargeRate = 48, .RechargeMax = 5}}});
  Inventory().UpdatePetDropTables({{.UnlockedAt = 1, .Pets = {UserData::PetId{20}}}});
  Catalog().UpdateItems(FromJson<std::vector<PlayFab::CatalogItem>>(
      R"([{"ItemId":"Fireball","CustomData":"{\"inventoryLimit\":3}"},
    {"ItemId":"Pet20","ItemClass":"PurchasablePet","Tags":["PetOffer"],"CustomData":"{\"rarity\":1,\"id\":20}"},
    {"ItemId":"Offer","VirtualCurrencyPrices":{"GE":5},"Bundle":{"BundledItems":["Pet20","Fireball"],"BundledVirtualCurrencies":{"CO":9}}}])"));
  User().TunedHoppers = {{.l = 1, .h = 20}};
  User().GetAdViews({});
  User().HasRunningPromotion();
  User().SaveUserData();
  const std::string deviceId = User().DeviceId();

  const auto readRecord = [] { User().ReadUserDataFromFile(); };
  const struct {
    const char *name, *salt;
    std::function<void()> read;
  } files[] = {
      {"inventory_cache.dat", Inventory().INVENTORY_CACHE_PASSWORD, [] { Inventory().LoadCacheFromDisk(); }},
      {"catalog_cache.dat", Catalog().CATALOG_CACHE_PASSWORD, [] { Catalog().LoadCacheFromDisk(); }},
      {"island_unlocks.dat", UserData::USER_DATA_CACHE_PASSWORD, readRecord},
      {"rarity_data.dat", UserData::USER_DATA_CACHE_PASSWORD, readRecord},
      {"user_data.dat", UserData::USER_DATA_CACHE_PASSWORD, readRecord},
  };
  namespace Crypto = CryptoHelper;
  Engine::Log::Quiet(true);
  Engine::Random random;
  random.Seed(7);
  for (const auto& file : files) {
    SCOPED_TRACE(file.name);
    const std::string path = Path(file.name), sound = Engine::Files::Read(path).value();
    auto json = Engine::Json::parse(Crypto::Base64DecodeAndUnsaltText(sound, file.salt).value());
    json.erase("digest");  // or nearly all would be refused
    int refused = 0;
    for (int i = 0; i < MutationCount(); ++i) {
      const bool changesBytes = i % 4 == 0;
      const std::string text = changesBytes ? ""
                               : i % 4 == 1 ? Mutated(json.dump(), random)
                                            : WithValuesMutated(json, random);
      std::filesystem::remove(path + ".before");
      Engine::Files::Write(
          path, changesBytes ? Mutated(sound, random) : Crypto::Base64EncodeAndSaltText(text, file.salt));
      User().SetDeviceId(deviceId);
      ASSERT_NO_THROW(file.read()) << text;
      refused += !TakeReports().empty();

      // Whatever was accepted must be usable.
      ASSERT_FALSE(User().DeviceId().empty()) << text;
      ASSERT_TRUE(!changesBytes || User().DeviceId() == deviceId);
      ASSERT_TRUE(Lives().Lives.Value() >= 0 && Lives().Lives.Value() <= Lives().MaxLives()) << text;
      Lives().RecalculateLives(/*calculateLocalOnly*/ true);
      User().GetNextRestedPet();
      User().GetAdCooldown({}, 0);
      User().GetFlexiblePromotionTimeRemaining(Promotion::ExclusivePetOffer, 60);
      CatalogHelper::GetPetBonusItem(UserData::PetId{20});
      if (i % 64 == 0) Step();
    }
    // Both must have been tested: changes that are noticed, and changes that are not.
    EXPECT_GT(refused, 0);
    EXPECT_LT(refused, MutationCount());
    Engine::Files::Write(path, sound);
    file.read();
  }
  Engine::Log::Quiet(false);
}

TEST(CacheFile, IsWrittenAgainIfTheLastWriteFailedAfterItsReturn) {
  namespace Files = Engine::Files;
  const auto make = [] { return CacheFile("record.dat", {"record_salt", "salt"}, "The record is damaged"); };
  CacheFile file = make();
  file.Write(R"({"level":1})");
  Files::Write(Files::DataFolder() + "/large", std::string(10'000'000, 'x'));  // keeps the disk busy
  // Files are written on another thread. The temporary file of this write is deleted before it can replace
  // record.dat.
  file.Write(R"({"level":2})");
  Engine::Log::Quiet(true);
  for (const auto& entry : std::filesystem::directory_iterator(Files::DataFolder()))
    if (entry.path().string().ends_with("=record.dat")) std::filesystem::remove(entry);
  Files::WhenSaved().wait();
  file.Write(R"({"level":2})");
  std::string level;
  make().Read([&](std::string_view json) { level = Engine::Json::parse(json)["level"].dump(); });
  EXPECT_EQ(level, "2");
}

}  // namespace
}  // namespace QIV::Backend
