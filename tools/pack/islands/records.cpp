#include "pack/islands/records.h"

#include <algorithm>

#include "engine/system/crypto.h"
#include "engine/text/csv_rows.h"
#include "pack/islands/island.h"
#include "pack/islands/templates.h"

namespace Pack::Islands {

namespace {

constexpr std::string_view draftPostcard = "start/island";

/// Returns the path of the island's picture. A draft may lack one, and then shows a general picture.
std::string PostcardPath(const Island& island, const Bundle& game) {
  const std::string path = "islands/postcards/" + island.name;
  if (std::ranges::count(game.sources, path, &Source::path)) return path;
  if (!island.isDraft) island.firstLine.Fail("missing postcard: game/" + path + ".svg");
  return std::string(draftPostcard);
}

/// Returns " landmark=PATH". The landmark is a layer of the postcard. The picture of a draft has no such
/// layer.
std::string LandmarkText(const Island& island, const Bundle& game) {
  const std::string postcard = PostcardPath(island, game);
  return " landmark=" + (postcard == draftPostcard ? postcard : postcard + "#landmark");
}

/// Returns " Sprite=PATH". The picture must be in the bundle "game", as the island's bundle is opened later.
std::string SpriteText(const TextLine& icon, const Bundle& game) {
  const std::string sprite = icon.Text("sprite");
  if (!std::ranges::count(game.sources, sprite.substr(0, sprite.find('#')), &Source::path))
    icon.Fail("missing picture: game/" + sprite);
  return " Sprite=" + sprite;
}

/// Checks that the catalog says what the island's chest contains.
void CheckChest(const Island& island, const Bundle& game) {
  const auto catalog = std::ranges::find(game.sources, "backend/catalog", &Source::path);
  if (island.isDraft || catalog == game.sources.end()) return;
  const std::string chest = "TreasureChest" + std::to_string(island.id);
  const auto isChest = [&](const TextLine& item) {
    return item.head == "chest" && item.FirstWord() == chest;
  };
  if (std::ranges::none_of(Model::ReadLines(*catalog).children, isChest))
    island.firstLine.Fail("missing contents of the chest in game/backend/catalog.tree: chest " + chest +
                          " gives=[…]");
}

/// Returns the island's record for the game, as text of a .tree file. `next` is the island after it, or null.
std::string RecordText(const Island& island, const Island* next, const Bundle& game) {
  const std::string id = std::to_string(island.id);
  CheckChest(island, game);
  // For the distance -1, the game uses its usual one. It measures angles the other way round.
  std::string text = "+IslandData id=" + id + " sceneName=" + island.name +
                     " assetBundleName=" + island.bundle + " sprite=" + PostcardPath(island, game) +
                     LandmarkText(island, game) +
                     " defaultCameraDistance=" + ToText(island.firstLine.Number("distance", -1)) +
                     " defaultCameraRotation=" + ToText(-island.firstLine.Number("turn", 0)) +
                     "\n  islandUpgrade TreasureChestBundleId=TreasureChest" + id +
                     " InitialSpawnPoints=" + std::to_string(island.pets.size()) + '\n';
  if (next) {
    if (!island.firstLine.Has("next")) island.firstLine.Fail("missing price of the next island: next=COINS");
    text += "    NextIslandUnlock Coins=" + std::to_string(int(island.firstLine.Number("next", 0))) +
            " Sprite=" + PostcardPath(*next, game) + '\n';
  }
  for (const Upgrade& upgrade : island.upgrades) {
    // `upgrades` has all majors, and then all minors. Each kind is a list of its own in the record.
    if (upgrade.id == "major1") text += "    Major\n";
    if (upgrade.id == "minor1") text += "    Minor\n";
    text += "      - Id=" + upgrade.id +
            (upgrade.dependsOn.empty() ? "" : " DependsOn=" + upgrade.dependsOn) +
            (upgrade.icon.Has("sprite") ? SpriteText(upgrade.icon, game) : "") +
            " UnlockSpawnPoints=" + std::to_string(upgrade.pets) +
            " DefaultColorIndex=" + std::to_string(std::max(upgrade.paintIndex, 0)) + '\n';
  }
  return text;
}

/// Returns the languages in the first row of the game's table of terms.
std::vector<std::string> ReadLanguages(const Bundle& game) {
  std::vector<std::string> languages;
  const auto terms = std::ranges::find(game.sources, "Localization/terms", &Source::path);
  if (terms == game.sources.end() || !Engine::CsvRows(terms->bytes).Next(languages))
    return {"English", "German"};
  languages.erase(languages.begin());  // the first column has the keys
  return languages;
}

/// Returns the island's table of terms. Languages other than German get the English texts, so that nothing
/// stays blank.
std::string TermsCsv(const Island& island, const std::vector<std::string>& languages) {
  std::string text = "Key";
  for (const std::string& language : languages) text += ',' + language;
  text += '\n';
  const auto add = [&](std::string_view category, const std::string& upgrade, const TextLine& line) {
    if (line.head.empty()) return;
    text += std::string(category) + std::to_string(island.id) + '_' + upgrade;
    for (const std::string& language : languages)
      text += ",\"" + line.Text(language == "German" ? "de" : "en") + '"';
    text += '\n';
  };
  add("FTUEStep/ContextualIslandUnlock_", "unlock", island.greets);
  for (const Upgrade& upgrade : island.upgrades) {
    add("OrderBoard/Description_", upgrade.id, upgrade.board);
    add("FTUEStep/ContextualIslandUnlock_", upgrade.id, upgrade.says);
  }
  return text;
}

void AppendItem(std::string& list, const std::string& item) { list += (list.empty() ? "" : ",") + item; }

/// Returns the part of the title data that sets how rare each upgrade is.
std::string RaritiesJson(const std::vector<Island>& islands) {
  std::string islandItems;
  for (const Island& island : islands) {
    std::string upgradeItems;
    for (const Upgrade& upgrade : island.upgrades)
      AppendItem(upgradeItems,
                 R"({"Id":")" + upgrade.id + R"(","Rarity":)" + std::to_string(upgrade.rarity) + '}');
    AppendItem(islandItems,
               R"({"IslandId":)" + std::to_string(island.id) + R"(,"Upgrades":[)" + upgradeItems + "]}");
  }
  return R"({"islands":[)" + islandItems + "]}";
}

/// Returns the part of the title data that sets who speaks after each upgrade.
std::string TalkingHeadsJson(const std::vector<Island>& islands) {
  std::string entries;
  for (const Island& island : islands) {
    const auto add = [&](const std::string& upgrade, const TextLine& says) {
      if (says.head.empty()) return;
      AppendItem(entries, R"({"IslandId":)" + std::to_string(island.id) + R"(,"IslandUpgradeId":")" +
                              upgrade + R"(","TalkingHeadCharacter":)" + std::to_string(SpeakerNumber(says)) +
                              '}');
    };
    add("unlock", island.greets);
    for (const Upgrade& upgrade : island.upgrades) add(upgrade.id, upgrade.says);
  }
  return R"({"Entries":[)" + entries + "]}";
}

/// Checks that no two islands have the same id, name or bundle. All but the first need a speech on arrival.
void CheckAgainstEarlier(const Island& island, const std::vector<Island>& earlierIslands) {
  for (const Island& earlier : earlierIslands)
    if (earlier.id == island.id || earlier.name == island.name || earlier.bundle == island.bundle)
      island.firstLine.Fail("same id, name or bundle as " + earlier.firstLine.file);
  if (!earlierIslands.empty() && !island.isDraft && island.greets.head.empty())
    island.firstLine.Fail("missing speech on arrival: greets en=… de=…");
}

}  // namespace

}  // namespace Pack::Islands

namespace Pack {

void AddIslandRecords(Content& content, Mistakes& mistakes) {
  std::vector<Islands::Island> islands;
  for (const Bundle& bundle : content.bundles)
    for (const Source& source : bundle.sources)
      if (source.file.ends_with(".island"))
        mistakes.CollectFrom([&] {
          Islands::Island island(source, bundle);
          Islands::CheckAgainstEarlier(island, islands);
          islands.push_back(std::move(island));
        });
  if (islands.empty()) return;

  Bundle& game = content.bundles[0];
  mistakes.CollectFrom([&] { Islands::Templates(game).Check(); });
  const auto addSource = [&](const std::string& path, const std::string& file, const std::string& text) {
    game.sources.push_back({path, file, text, Engine::Crypto::Sha256(text)});
  };
  const std::vector<std::string> languages = Islands::ReadLanguages(game);
  std::string recordPaths;
  for (std::size_t i = 0; i < islands.size(); ++i) {
    const Islands::Island& island = islands[i];
    const Islands::Island* next = i + 1 < islands.size() ? &islands[i + 1] : nullptr;
    mistakes.CollectFrom([&] {
      addSource("islands/" + island.name, island.firstLine.file + " (record).tree",
                Islands::RecordText(island, next, game));
    });
    addSource("Localization/islands/" + island.name, island.firstLine.file + " (terms).csv",
              Islands::TermsCsv(island, languages));
    recordPaths += (i > 0 ? " islands/" : "islands/") + island.name;
  }
  addSource("islands/All", "(all islands).tree", "+AllIslandData islands=[" + recordPaths + "]\n");
  addSource("islands/rarities", "(rarities of all islands).json", Islands::RaritiesJson(islands));
  addSource("islands/talking_heads", "(talking heads of all islands).json",
            Islands::TalkingHeadsJson(islands));
}

}  // namespace Pack
