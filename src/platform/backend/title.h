// What the embedded backend offers to all players: currencies, catalog, drop tables and title data.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/backend/challenge_calendar.h"
#include "platform/backend/collection_calendar.h"

namespace Platform::Backend {

constexpr std::string_view coins = "CO", gems = "GE", lives = "EN", experience = "XP";
/// Only for prices, in cents.
constexpr std::string_view realMoney = "RM";

constexpr std::int64_t millisecondsPerDay = 86'400'000;
/// Returns a date such as "2027-03-01T10:00:00Z".
std::string DateText(std::int64_t utcMilliseconds);

struct Currency {
  std::string code, displayName;
  int initialDeposit = 0;
  int rechargeRate = 0;  // per day; 0: doesn't recharge
  int rechargeMax = 0;   // if the currency recharges: the limit for recharges and grants
  bool addableByClient = false;
};

/// `id` names a currency or an item.
struct Amount {
  std::string id;
  int count = 0;
};

struct CatalogItem {
  enum class Kind {
    Stack,    // a player has one instance, which stores how many uses are left
    Pet,      // a player can own each pet only once
    Bundle,   // grants its contents, as do the next three kinds
    Product,  // sold in the platform's store
    Chest,    // granted once, by grantTreasureChest
    Reward,   // granted by claimReward
    Marker,   // only carries custom data; no account owns it
  };
  bool HasContents() const { return kind != Kind::Stack && kind != Kind::Pet && kind != Kind::Marker; }

  std::string id;
  Kind kind = Kind::Bundle;
  std::optional<Amount> price{};
  std::vector<Amount> items{}, currencies{};  // the contents
  bool kept = false;                          // the inventory stores the item itself, not only its contents
  std::vector<std::string> tags{};
  std::string customData{};  // JSON for the game; may also contain the next two values
  bool grantableByClient = false;
  int inventoryLimit = 0;
};

struct DropTable {
  int unlockedAt = 0;
  std::vector<std::string> pets;
};

/// A promotion that runs for some hours after a player first sees it, or comes back every `cycleDays` days.
struct Offer {
  bool IsRepeated() const { return days > 0; }

  int kind = 0, priority = 0, availableFromLevel = 0;
  std::string item, replacedItem;
  int fallbackKind = 0;
  std::string fallbackItem, replacedByFallback;
  int hours = 0;
  int firstDay = 0, days = 0, cycleDays = 1;
};

struct CoinPrice {
  int Coins = 0, Gems = 0;
};

/// The content files for Title::Read. They are copied on the main thread, so that a worker thread can parse
/// them.
struct TitleFiles {
  struct File {
    std::string source, text;
  };
  /// Reads the files from the open bundles.
  static TitleFiles FromContent();
  /// The files by path, such as "backend/catalog.tree".
  std::map<std::string, File> files;
};

struct Title {
  /// Throws Engine::ContentError at the first mistake.
  static Title Read(const TitleFiles& files);

  const Currency* FindCurrency(std::string_view code) const;
  const CatalogItem* FindItem(std::string_view id) const;
  /// In coins; empty if the pet shop doesn't sell the item.
  std::optional<int> PetPrice(std::string_view id) const;
  /// Returns pets that players might never get: no shop, collection event or repeated offer contains them.
  std::vector<std::string> PetsOutOfReach() const;
  /// Returns the title data for the given time: keys with JSON texts. Some texts contain the dates of live
  /// events.
  std::vector<std::pair<std::string, std::string>> DataAt(std::int64_t utcMilliseconds) const;

  std::string catalogName;
  std::vector<Currency> currencies;
  std::vector<CatalogItem> catalog;
  std::map<std::string, std::size_t, std::less<>> indexInCatalog;
  std::string catalogJson;  // the answer to GetCatalogItems
  std::string dailyItem;
  std::vector<DropTable> dropTables;  // by ascending level
  std::map<std::string, int, std::less<>> petPrices;
  std::vector<CoinPrice> coinPrices;
  CollectionCalendar collectionEvents;
  std::vector<std::pair<std::string, std::string>> fixedData;
  std::vector<Offer> offers;
  std::optional<ChallengeCalendar> challenges;
};

/// The "ItemClass" by which the game tells the kinds apart.
std::string_view ItemClassOf(CatalogItem::Kind kind);

}  // namespace Platform::Backend
