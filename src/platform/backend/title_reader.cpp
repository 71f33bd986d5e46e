// Reads the backend's data, such as the catalog, from content. Each file in content/game/backend/ explains
// its format at the top.
#include <algorithm>
#include <array>
#include <charconv>
#include <deque>

#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "platform/backend/arguments.h"
#include "platform/backend/title.h"
#include "platform/content_line.h"

namespace Platform::Backend {

namespace {

using ItemKind = CatalogItem::Kind;

// These paths are the keys of TitleFiles::files and include the extension. FromContent splits them
// at the last dot, and CheckIfBackendFile joins path and extension again to compare.
constexpr const char* catalogFile = "backend/catalog.tree";
constexpr const char* titleDataFile = "backend/title_data.tree";
constexpr const char* offersFile = "backend/offers.tree";
constexpr const char* challengesFile = ChallengeCalendar::file;  // optional
constexpr const char* petsFile = "Configurations/PetConfiguration.tree";
/// Files that become title data as they are. The packer creates them from the .island files.
struct IslandFile {
  const char* titleDataKey;
  const char* path;
};
// FromContent names these entries by index, so a further entry must be added there too, or Read
// won't find its file.
constexpr IslandFile islandFiles[] = {{"islandUpgradeRarities", "islands/rarities.json"},
                                      {"islandToasterTalkingHeads", "islands/talking_heads.json"}};

// Keep the order of these names: the game receives a name's index, not the name.
constexpr std::array<std::string_view, 4> rarityNames{"Common", "Uncommon", "Rare", "Mythic"};
constexpr std::array<std::string_view, 5> animalNames{"Cat", "Dog", "Bear", "Goat", "Sheep"};
constexpr std::array<std::string_view, 10> offerKindNames{
    "None",       "ValentinesDay", "StarterPack",       "ExclusivePetOffer", "CurrencyOffer",
    "EventOffer", "PowerUpOffer",  "PreGameBoostOffer", "DiamondShopOffer",  "LivesOffer"};
// The index of "Mythic" in rarityNames. ReadPet compares it with a pet's rarity to keep such pets
// out of the shop.
constexpr int mythic = 3;

// The same two values as in the game's user_service_currencies.cpp.
constexpr std::string_view tutorialPet = "Pet20";
// Replaces the price by rarity for this one pet, see ReadPet.
constexpr int tutorialPetPrice = 100;

// Pet has no entry because pets come from their own file through ReadPet, which also gives them a
// bundle and a price.
constexpr std::pair<std::string_view, ItemKind> itemKindsByHead[] = {
    {"stack", ItemKind::Stack}, {"bundle", ItemKind::Bundle}, {"product", ItemKind::Product},
    {"chest", ItemKind::Chest}, {"reward", ItemKind::Reward}, {"marker", ItemKind::Marker}};

// Returns the position in `names`, such as 2 for "Rare" in rarityNames. An unknown name fails with
// the list of all valid ones.
template <std::size_t count>
int IndexOfName(const std::array<std::string_view, count>& names, std::string_view name,
                const ContentLine& line) {
  const auto found = std::find(names.begin(), names.end(), name);
  if (found != names.end()) return static_cast<int>(found - names.begin());
  std::string allNames;
  for (const auto knownName : names) allNames += (allNames.empty() ? "" : ", ") + std::string(knownName);
  line.Fail("expected one of " + allNames + ", got \"" + std::string(name) + '"');
}

/// Reads "GE:15" as 15 of "GE", and "GE" as one.
Amount ReadAmount(const std::string& word, const ContentLine& line) {
  const auto colon = word.find(':');
  // An unreadable count becomes 0, so that the check below rejects "GE:x" as well as "GE:0".
  const int count =
      colon == word.npos ? 1 : WholeNumber(std::string_view(word).substr(colon + 1)).value_or(0);
  if (count < 1) line.Fail("expected an amount above 0 in \"" + word + '"');
  return {word.substr(0, colon), count};
}

/// Returns a boolean, a number or a text, whichever the word looks like.
Json JsonOfWord(std::string_view word) {
  if (word == "yes" || word == "no") return word == "yes";
  // Whole numbers come first so that 5 stays an integer in the JSON and doesn't become 5.0.
  if (const auto whole = WholeNumber(word)) return *whole;
  double number = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  // from_chars also succeeds if only the beginning is a number. Comparing `end` keeps a word such
  // as "2x" a text.
  return error == std::errc() && end == word.data() + word.size() ? Json(number) : Json(word);
}

/// Converts the value of a pair in a content file, such as 5, "text" or [a b]. `value` must be a part of the
/// file's text, without the quotes or brackets.
Json JsonOfValue(std::string_view value) {
  // The character before the value shows whether it is a list or a quoted text.
  const char opening = *(value.data() - 1);
  // Quotes keep a text a text: "5" in quotes stays a string, while a bare 5 becomes a number.
  if (opening != '[') return opening == '"' ? Json(value) : JsonOfWord(value);
  Json list = Json::array();
  Engine::ForEachWord(value, [&](std::string_view word) { list.push_back(JsonOfWord(word)); });
  return list;
}

/// Makes an object of the line's pairs and children, or a list when the children begin with "-".
Json JsonOfLine(const ContentLine& line) {
  const auto children = line.Children();
  // The first child decides for all of them. Children "- Coins=0" and "- Coins=10" give
  // [{"Coins":0},{"Coins":10}]; a line without pairs and children gives {}.
  const bool isList = !children.empty() && children[0].Head() == "-";
  Json json = isList ? Json::array() : Json::object();
  for (const auto& [key, value] : line.Pairs()) {
    // A list has no place for named values, and an object none for a value without a key.
    if (isList || key.empty()) line.Fail("unexpected \"" + std::string(key.empty() ? value : key) + '"');
    json[std::string(key)] = JsonOfValue(value);
  }
  for (const ContentLine& child : children) {
    if (isList != (child.Head() == "-")) child.Fail("can't mix lines with and without \"-\"");
    if (isList)
      json.push_back(JsonOfLine(child));
    else if (child.Head().empty())  // the line only continues the one above
      json.update(JsonOfLine(child));
    else
      json[std::string(child.Head())] = JsonOfLine(child);
  }
  return json;
}

// Maps each id to its count, such as {"GE":15}. If an id occurred twice, the last count would win,
// which is why ReadContents rejects duplicates.
Json JsonOfAmounts(const std::vector<Amount>& amounts) {
  Json json = Json::object();
  for (const Amount& amount : amounts) json[amount.id] = amount.count;
  return json;
}

Json JsonOfItem(const CatalogItem& item) {
  Json json = Json::object();
  json["ItemId"] = item.id;
  json["ItemClass"] = ItemClassOf(item.kind);
  // An item without a price gets an empty object here, while tags and custom data are left out
  // entirely if there are none.
  json["VirtualCurrencyPrices"] = item.price ? JsonOfAmounts({*item.price}) : Json::object();
  if (item.HasContents()) {
    Json itemIds = Json::array();  // each id as often as the bundle contains the item
    // Three of an item become three equal entries, unlike currencies, which keep a number.
    for (const Amount& amount : item.items) itemIds.insert(itemIds.end(), amount.count, amount.id);
    json["Bundle"]["BundledItems"] = std::move(itemIds);
    json["Bundle"]["BundledVirtualCurrencies"] = JsonOfAmounts(item.currencies);
  }
  if (!item.tags.empty()) json["Tags"] = item.tags;
  // The custom data stays a string that contains JSON; it isn't merged into the item as an object.
  if (!item.customData.empty()) json["CustomData"] = item.customData;
  return json;
}

// Builds one Title from the files. The methods add to `title` step by step and rely on what
// earlier steps stored there, so Read fixes their order. The first mistake ends the reading with
// an exception. An object can be used for only one Read, which moves the result out.
class TitleReader {
 public:
  explicit TitleReader(const TitleFiles& files) : files(files) {}

  // The order matters. The title data comes before the pets because ReadPet needs the prices by
  // rarity. The checks of item ids come after the pets, since bundles and title data may name
  // them. Events, offers and challenges come later still, when the catalog is complete.
  Title Read() {
    const auto catalogLines = LinesOf(catalogFile), dataLines = LinesOf(titleDataFile);
    for (const ContentLine& line : catalogLines) ReadCatalogLine(line);
    for (const ContentLine& line : dataLines) ReadTitleData(line);
    // Only the first top-level line is used. LinesOf fails on an empty file, so front() has a line
    // to return here and below.
    ReadPets(LinesOf(petsFile).front());
    CheckCatalog(catalogLines.front());
    title.collectionEvents = CollectionCalendar::Read(LinesOf(CollectionCalendar::file), title);
    for (const ContentLine& line : dataLines) CheckItemsOfTitleData(line);
    if (title.coinPrices.empty()) dataLines.front().Fail("convertCoinsGemsTable is missing");
    for (const ContentLine& line : LinesOf(offersFile)) ReadOfferLine(line);
    if (files.files.contains(challengesFile))
      title.challenges = ChallengeCalendar::Read(LinesOf(challengesFile), title);
    // The texts are passed on without parsing. Unlike the challenges, these files must exist, as
    // FileAt throws otherwise.
    for (const auto& [key, path] : islandFiles) title.fixedData.emplace_back(key, FileAt(path).text);

    // Converted last, so that the answer also contains the items that the pets and markers added.
    Json items = Json::array();
    for (const CatalogItem& item : title.catalog) items.push_back(JsonOfItem(item));
    title.catalogJson = "{\"Catalog\":" + items.dump() + '}';
    // `title` is a member, so without std::move the whole title would be copied.
    return std::move(title);
  }

 private:
  // Throws directly instead of through a line's Fail, because a missing file has no line to
  // report.
  const TitleFiles::File& FileAt(const std::string& path) const {
    const auto file = files.files.find(path);
    if (file == files.files.end()) throw Engine::ContentError("missing content file " + path);
    return file->second;
  }

  std::vector<ContentLine> LinesOf(const std::string& path) {
    const auto& [source, text] = FileAt(path);
    // The tree is stored in the reader because its lines are used after this method returns.
    const Engine::Tree& tree = trees.emplace_back(source, text);
    if (tree.Lines().empty()) tree.Fail(1, "the file is empty");
    return ContentLine::AllOf(tree);
  }

  /// `line` is the one to report if the item has a mistake.
  void AddToCatalog(CatalogItem item, const ContentLine& line) {
    // The size before push_back is the new item's position. emplace tests and records the id in
    // one step. Currencies count as duplicates too, since an Amount's id can name either and would
    // be ambiguous.
    if (title.FindCurrency(item.id) || !title.indexInCatalog.emplace(item.id, title.catalog.size()).second)
      line.Fail("duplicate id \"" + item.id + '"');
    title.catalog.push_back(std::move(item));
    // Must stay next to the push_back above: CheckCatalog finds an item's line by its position in
    // the catalog.
    itemLines.push_back(line);
  }

  void ReadCatalogLine(const ContentLine& line) {
    if (line.Head() == "catalog") {
      line.AllowOnlyKeys({"name"});
      title.catalogName = line.Text("name");
    } else if (line.Head() == "currency") {
      ReadCurrency(line);
    } else if (line.Head() == "petXP") {
      // Lists the rarities one by one, so a further rarity has to be added here too.
      line.AllowOnlyKeys({rarityNames[0], rarityNames[1], rarityNames[2], rarityNames[3]});
      // Pets give experience. Each rarity has a bundle with its amount, such as "XPRare".
      for (const auto rarity : rarityNames) {
        const Amount amount{std::string(experience), line.Number(rarity)};
        // The kind stays at its default, Bundle. ReadPet refers to these ids; if the petXP line is
        // missing, CheckCatalog fails at a pet's line.
        AddToCatalog({.id = "XP" + std::string(rarity), .currencies = {amount}}, line);
      }
    } else {
      for (const auto& [head, kind] : itemKindsByHead)
        if (line.Head() == head) return ReadItem(line, kind);
      line.Fail("unknown entry \"" + std::string(line.Head()) + '"');
    }
  }

  void ReadCurrency(const ContentLine& line) {
    line.AllowOnlyKeys({"name", "deposit", "perDay", "max", "addableByClient"});
    const Currency currency{.code = line.Name(),
                            .displayName = line.Text("name"),
                            .initialDeposit = line.Number("deposit"),
                            .rechargeRate = line.Number("perDay"),
                            .rechargeMax = line.Number("max"),
                            .addableByClient = line.Flag("addableByClient")};
    if (title.FindCurrency(currency.code)) line.Fail("duplicate currency \"" + currency.code + '"');
    // Fails if just one of the two is above 0: a rate without a limit, or a limit without a rate.
    // Both at 0 means that the currency doesn't recharge.
    if ((currency.rechargeRate > 0) != (currency.rechargeMax > 0))
      line.Fail("perDay and max must be set together");
    if (currency.rechargeRate > 86400) line.Fail("perDay must be at most 86400, which is one per second");
    if (currency.code == lives && currency.rechargeRate == 0)
      line.Fail("lives must recharge: set perDay and max");
    title.currencies.push_back(currency);
  }

  // Reads one item, and adds a second catalog entry if the line names a marker. The kind must be
  // set before ReadPrice and ReadContents, whose rules depend on it.
  void ReadItem(const ContentLine& line, ItemKind kind) {
    line.AllowOnlyKeys({"price", "gives", "kept", "tags", "marker", "inventoryLimit", "grantableByClient",
                        "grantedInGamePlus", "intValue", "stringValue", "banner", "durableIAP"});
    CatalogItem item{.id = line.Name(),
                     .kind = kind,
                     .kept = kind == ItemKind::Chest || line.Flag("kept"),
                     .tags = line.Words("tags"),
                     .grantableByClient = line.Flag("grantableByClient"),
                     .inventoryLimit = line.Number("inventoryLimit")};
    ReadPrice(line, item);
    ReadContents(line, item);
    // inventoryLimit and grantableByClient are thereby stored twice: in the item's own fields, and
    // in the JSON for the game.
    item.customData = CustomDataOf(line);

    if (std::count(item.tags.begin(), item.tags.end(), "DailyReset")) {
      // A dailyItem that is already set comes from an earlier line with the same tag.
      if (!title.dailyItem.empty() || item.price)
        line.Fail("only one item can have the tag DailyReset, and it can't have a price");
      title.dailyItem = item.id;
    }
    // Passes a copy, because the marker below still needs the custom data.
    AddToCatalog(item, line);
    if (line.Find("marker"))
      AddToCatalog({.id = line.Text("marker"), .kind = ItemKind::Marker, .customData = item.customData},
                   line);
  }

  void ReadPrice(const ContentLine& line, CatalogItem& item) {
    const ItemKind kind = item.kind;
    if (line.Find("price")) item.price = ReadAmount(line.Text("price"), line);
    // Compares two conditions that must agree. A product without a price or with one in GE fails,
    // and so does a stack with a price in RM.
    if ((kind == ItemKind::Product) != (item.price && item.price->id == realMoney))
      line.Fail("products must have a price in RM, and other items must not");
    const bool hasPrice = kind == ItemKind::Stack || kind == ItemKind::Bundle || kind == ItemKind::Product;
    if (item.price && !hasPrice) line.Fail("only stacks, bundles and products can have a price");
    // RM is already ruled out for these kinds, so this catches the rest, such as a stack for
    // "XP:5".
    if (item.price && kind != ItemKind::Product && item.price->id != coins && item.price->id != gems)
      line.Fail("expected a price in CO or GE, got " + item.price->id);
  }

  void ReadContents(const ContentLine& line, CatalogItem& item) {
    for (const std::string& word : line.Words("gives")) {
      // Checked for each word, so a stack or marker without gives= passes.
      if (!item.HasContents()) line.Fail("a " + std::string(line.Head()) + " can't have gives=");
      const Amount amount = ReadAmount(word, line);
      // Only currencies read so far are recognized, so their lines must come before the items that
      // give them. Otherwise the id counts as an item, and CheckCatalog doesn't find it.
      auto& contents = title.FindCurrency(amount.id) ? item.currencies : item.items;
      for (const Amount& other : contents)
        if (other.id == amount.id) line.Fail("duplicate \"" + amount.id + "\" in gives=");
      contents.push_back(amount);
    }
  }

  /// Returns the JSON that the game gets with the item. Empty if the line sets none of these values.
  static std::string CustomDataOf(const ContentLine& line) {
    Json customData = Json::object();
    // Find distinguishes a missing key from one set to 0 or "no". Only keys that the line has are
    // written, even if their value is 0 or false.
    for (const char* key : {"inventoryLimit", "grantedInGamePlus", "intValue"})
      if (line.Find(key)) customData[key] = line.Number(key);
    for (const char* key : {"grantableByClient", "durableIAP"})
      if (line.Find(key)) customData[key] = line.Flag(key);
    for (const char* key : {"stringValue", "banner"})
      if (line.Find(key)) customData[key] = line.Text(key);
    // An empty object would be dumped as "{}", and JsonOfItem would then send it as custom data.
    return customData.empty() ? "" : customData.dump();
  }

  // Stores the whole line as JSON text under its head. Two of the keys are also read into numbers,
  // so that the backend calculates with the same values as the game gets.
  void ReadTitleData(const ContentLine& line) {
    const std::string key(line.Head());
    for (const auto& [other, text] : title.fixedData)
      if (other == key) line.Fail("duplicate key \"" + key + '"');
    title.fixedData.emplace_back(key, JsonOfLine(line).dump());
    if (key == "convertCoinsGemsTable") ReadCoinPrices(line);
    if (key == "pricesByRarity") ReadPricesByRarity(line);
  }

  // Joins the rows of all tables into one list in which both numbers rise. After 0/0 and 100/10, a
  // row 100/20 fails because Coins stays the same. The check also applies across the border
  // between two tables.
  void ReadCoinPrices(const ContentLine& line) {
    auto& prices = title.coinPrices;
    for (const ContentLine& table : line.Children())
      for (const ContentLine& row : table.Children()) {
        const CoinPrice price{.Coins = row.Number("Coins"), .Gems = row.Number("Gems")};
        if (prices.empty() && (price.Coins != 0 || price.Gems != 0))
          row.Fail("the first row must be Coins=0 Gems=0");
        if (!prices.empty() && (price.Coins <= prices.back().Coins || price.Gems <= prices.back().Gems))
          row.Fail("Coins and Gems must both be higher than in the row above");
        prices.push_back(price);
      }
    // The row of zeros alone would contain no actual price.
    if (prices.size() < 2) line.Fail("expected at least two rows");
  }

  // Checks every table in the same way but keeps only the numbers of PetCosts. The others just go
  // to the game as JSON.
  void ReadPricesByRarity(const ContentLine& line) {
    for (const ContentLine& table : line.Children()) {
      const auto rows = table.Children();
      // Together with the check of Rarity, this makes a row's position its rarity, and keeps the
      // index into petCosts in range.
      if (rows.size() != rarityNames.size()) table.Fail("expected one row for each rarity");
      for (int rarity = 0; const ContentLine& row : rows) {
        if (row.Number("Rarity") != rarity) row.Fail("expected Rarity=" + std::to_string(rarity));
        // ReadPet takes a cost of 0 as a sign that PetCosts wasn't read.
        if (row.Number("Cost") == 0) row.Fail("Cost must be above 0");
        if (table.Head() == "PetCosts") petCosts[rarity] = row.Number("Cost");
        ++rarity;
      }
    }
  }

  /// Reads the drop tables, with the pets that players can find from a level on.
  void ReadPets(const ContentLine& configuration) {
    int highestNumber = 0;
    for (const ContentLine& table : configuration.Children()) {
      if (table.Head() != "table") continue;
      const int level = table.Number("unlockedAt");
      // The first table must start at level 1, so that every level has a table. Later ones must
      // rise strictly, which keeps dropTables sorted: 1, 5, 5 fails at the third.
      if (title.dropTables.empty() ? level != 1 : level <= title.dropTables.back().unlockedAt)
        table.Fail("unlockedAt must be 1 in the first table, and higher in each further table");
      // Added before its pets are read, because ReadPet appends to the last table.
      title.dropTables.push_back({level, {}});
      for (const ContentLine& pet : table.Children())
        highestNumber = std::max(highestNumber, ReadPet(pet, table));
    }
    if (title.dropTables.empty()) configuration.Fail("expected a table of pets");
    // Pets may be listed in any order, so gaps show only at the end. With Pet1, Pet2 and Pet4 the
    // highest number is 4, and the loop fails at Pet3. The highest itself was just read and needs
    // no check.
    for (int number = 1; number < highestNumber; ++number)
      if (!title.FindItem("Pet" + std::to_string(number)))
        configuration.Fail("Pet" + std::to_string(number) +
                           " is missing: pets must be numbered without gaps");
    // The pets of the first table, those from level 1, are also sent as title data of their own.
    title.fixedData.emplace_back("ftueFirstPetStorePetIDs", Json{{"Items", title.dropTables[0].pets}}.dump());
  }

  /// Adds the pet to the catalog, the pet shop and the last drop table. Returns the pet's number.
  int ReadPet(const ContentLine& pet, const ContentLine& table) {
    const std::string id(pet.Head());
    // Ids without the prefix and those without a readable number both become 0, which the next
    // line rejects.
    const int number = id.starts_with("Pet") ? WholeNumber(id.substr(3)).value_or(0) : 0;
    if (number < 1) pet.Fail("expected a pet such as Pet12, got \"" + id + '"');
    if (title.FindItem(id)) pet.Fail("duplicate pet \"" + id + '"');
    const int rarity = IndexOfName(rarityNames, pet.Text("rarity"), pet);
    Json data = Json::object();
    data["rarity"] = rarity;
    data["id"] = number;
    data["animalType"] = IndexOfName(animalNames, pet.Text("kind"), pet);
    // A pet without its own level takes the one at which its table is unlocked.
    data["level"] = pet.Number("level", table.Number("unlockedAt"));
    data["islandID"] = table.Number("island");

    // Any pet can be a level's reward, except those that come only from offers and events.
    const bool inShop = rarity != mythic;
    AddToCatalog({.id = id, .kind = ItemKind::Pet, .customData = data.dump(), .grantableByClient = inShop},
                 pet);
    // The bundle joins the pet with the experience for its rarity: for a rare Pet12, Pet12Bundle
    // contains one Pet12 and one XPRare. XPRare holds only a currency, so CheckCatalog accepts the
    // nesting.
    AddToCatalog({.id = id + "Bundle", .items = {{id, 1}, {"XP" + std::string(rarityNames[rarity]), 1}}},
                 pet);
    // Checked for mythic pets too, although they get no shop price.
    if (petCosts[rarity] == 0) pet.Fail("the title data has no PetCosts");
    if (inShop) title.petPrices[id] = id == tutorialPet ? tutorialPetPrice : petCosts[rarity];
    title.dropTables.back().pets.push_back(id);
    return number;
  }

  // Returns the item or fails at `line`, so callers needn't test for null. Markers count as
  // missing because no account can own them.
  const CatalogItem& RequireItem(const std::string& id, const ContentLine& line) const {
    const CatalogItem* item = title.FindItem(id);
    if (!item || item->kind == ItemKind::Marker) line.Fail("the catalog has no item \"" + id + '"');
    return *item;
  }

  // Runs once the catalog is complete, so that a bundle may contain items from later lines and
  // pets. `firstLine` is reported when something is missing that no line of its own could show.
  void CheckCatalog(const ContentLine& firstLine) const {
    if (title.catalogName.empty()) firstLine.Fail("the catalog needs a name");
    for (const auto code : {coins, gems, lives, experience})
      if (!title.FindCurrency(code)) firstLine.Fail("the currency " + std::string(code) + " is missing");
    // For A containing B containing C, C must not contain items, though it may contain currencies.
    // If A contains A, then C is A itself, which has items, and fails. An unknown C is passed over
    // here, because it is reported when B takes its turn as the outer item.
    for (std::size_t i = 0; i < title.catalog.size(); ++i)
      for (const Amount& content : title.catalog[i].items) {
        // The game unpacks bundles only two levels deep. This check also finds a bundle that contains itself.
        for (const Amount& inner : RequireItem(content.id, itemLines[i]).items)
          if (const CatalogItem* item = title.FindItem(inner.id); item && !item->items.empty())
            itemLines[i].Fail(title.catalog[i].id + " nests bundles more than two levels deep");
      }
  }

  /// Fails if the line names an item that the catalog lacks. Only one key of the title data names items.
  void CheckItemsOfTitleData(const ContentLine& line) const {
    if (line.Head() != "petLevelStartItems") return;
    const auto items = line.Words("byRarity");
    // The items stand in the order of rarityNames, so their number has to match.
    if (items.size() != rarityNames.size()) line.Fail("expected one item for each rarity");
    for (const std::string& id : items) RequireItem(id, line);
  }

  void ReadOfferLine(const ContentLine& line) {
    if (line.Head() == "cycle") {
      line.AllowOnlyKeys({"days"});
      // Applies to the offers that follow, until the next cycle line. After "cycle days=14", an
      // offer without everyDays comes back every 14 days.
      offerCycleDays = std::max(1, line.Number("days"));
      return;
    }
    line.AllowOnlyKeys({"replaces", "fallback", "fallbackReplaces", "fallbackKind", "fromLevel", "priority",
                        "hours", "firstDay", "days", "everyDays"});
    const Offer offer{
        .kind = IndexOfName(offerKindNames, line.Head(), line),
        .priority = line.Number("priority"),
        .availableFromLevel = line.Number("fromLevel"),
        .item = line.Name(),
        .replacedItem = line.Text("replaces"),
        .fallbackKind = IndexOfName(offerKindNames, line.Find("fallbackKind").value_or("None"), line),
        .fallbackItem = line.Text("fallback"),
        .replacedByFallback = line.Text("fallbackReplaces"),
        .hours = line.Number("hours"),
        .firstDay = line.Number("firstDay"),
        .days = line.Number("days"),
        .cycleDays = line.Number("everyDays", offerCycleDays)};
    for (const std::string& id :
         {offer.item, offer.replacedItem, offer.fallbackItem, offer.replacedByFallback})
      if (!id.empty() && RequireItem(id, line).kind != ItemKind::Product) line.Fail(id + " is not a product");
    // Fails if both are above 0 or if neither is. Offer::IsRepeated can thus tell the two sorts of
    // offer apart by days alone.
    if ((offer.hours > 0) == (offer.days > 0)) line.Fail("an offer needs either hours or days, not both");
    // Also limits the number of seconds that OfferJson calculates: 8760 hours are 31,536,000
    // seconds, which fits into an int.
    if (offer.hours > 24 * 365) line.Fail("the offer is longer than a year");
    // firstDay counts from 0, so a cycle of 7 days allows 0 to 6. A period may still run into the
    // next cycle, such as 4 days from day 5. For repeated offers this also keeps cycleDays above
    // 0, by which OfferJson divides.
    if (offer.firstDay >= offer.cycleDays || offer.days > offer.cycleDays)
      line.Fail("firstDay and days don't fit into the cycle of " + std::to_string(offer.cycleDays) + " days");
    title.offers.push_back(offer);
  }

  // Only a reference, so the files must outlive the reader.
  const TitleFiles& files;
  // A deque, because adding a tree at the end doesn't move the earlier ones. Read uses the lines
  // of several files at the same time, and a vector could move their trees.
  std::deque<Engine::Tree> trees;
  Title title;
  std::vector<ContentLine> itemLines;  // in the same order as title.catalog
  // By rarity. 0 means that no cost has been read yet.
  std::array<int, rarityNames.size()> petCosts{};
  // Used until the first cycle line. With 1, an offer of one day would run without a break.
  int offerCycleDays = 1;
};

/// Checks the catalog, the offers and the backend's other files together. Title::Read throws at the first
/// mistake.
void CheckBackendFiles(std::string_view catalogSource, const Engine::ContentCheck::Report& reportMistake) {
  // If a file has a mistake, this throws, and the loop below doesn't run. Unlike such mistakes,
  // the pets out of reach are all reported in one go.
  const Title title = Title::Read(TitleFiles::FromContent());
  for (const std::string& pet : title.PetsOutOfReach())
    reportMistake(std::string(catalogSource) + ": players can't get " + pet +
                  ": it is missing from the shop, the collection events and the repeated offers");
}

// Leaves out the pets and the island files, although checking the catalog reads them as well.
bool IsBackendFile(std::string_view path) {
  return path == catalogFile || path == titleDataFile || path == offersFile || path == challengesFile ||
         path == CollectionCalendar::file;
}

/// Called for each content file. Returns whether it is one of the backend's files.
bool CheckIfBackendFile(const Engine::BundleEntry& file, const Engine::ContentCheck::Report& reportMistake) {
  const std::string path = std::string(file.path) + '.' + std::string(file.Extension());
  // One of the files is enough to check them all.
  if (path == catalogFile) CheckBackendFiles(file.source, reportMistake);
  return IsBackendFile(path);
}
// Nothing refers to this object by name: constructing it is what hands the function to
// ContentCheck.
const Engine::ContentCheck backendFilesCheck(&CheckIfBackendFile);

}  // namespace

/// Skips missing files, as Title::Read reports those that it needs.
TitleFiles TitleFiles::FromContent() {
  TitleFiles found;
  for (const std::string_view path :
       {catalogFile, titleDataFile, offersFile, challengesFile, CollectionCalendar::file, petsFile,
        islandFiles[0].path, islandFiles[1].path}) {
    const auto dot = path.rfind('.');  // bundles want the path and the extension separately
    // If several bundles have the file, the first one counts: emplace doesn't replace it.
    for (const auto& bundle : Engine::Assets::Bundles())
      if (const Engine::BundleEntry* entry = bundle->Text(path.substr(0, dot), path.substr(dot + 1)))
        found.files.emplace(path, File{std::string(entry->source), std::string(entry->Text())});
  }
  // Needs the open bundles only up to here, as the result holds copies of the sources and texts.
  return found;
}

// The temporary reader lives until Read has moved the title out. Its trees and lines are gone
// afterwards.
Title Title::Read(const TitleFiles& files) { return TitleReader(files).Read(); }

}  // namespace Platform::Backend
