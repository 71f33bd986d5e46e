#include "pack/content.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "engine/system/crypto.h"
#include "pack/fields.h"
#include "pack/islands/records.h"
#include "pack/read_file.h"

namespace Pack {

namespace {

namespace fs = std::filesystem;

constexpr const char* bundleList = "bundles.tree";
constexpr const char* mainBundle = "game";

/// Whether the file is a leftover of an editor or system, or notes for people.
bool Ignored(const std::string& name) {
  return name.starts_with('.') || name.starts_with('#') || name.ends_with('~') || name.ends_with(".md");
}

/// Drops the byte order mark that some editors put before UTF-8.
std::string ReadText(const std::string& file) {
  std::string text = ReadFile(file);
  if (text.starts_with("\xef\xbb\xbf")) text.erase(0, 3);
  return text;
}

/// Lists the files in the folder and below. ReadContent reads them later, on all cores.
void Find(const std::string& folder, Bundle& bundle) {
  for (auto entry = fs::recursive_directory_iterator(folder); entry != fs::recursive_directory_iterator();
       ++entry) {
    if (Ignored(entry->path().filename())) {
      entry.disable_recursion_pending();
    } else if (entry->is_regular_file()) {
      const std::string file = entry->path().generic_string();
      bundle.sources.push_back(
          {entry->path().lexically_relative(folder).replace_extension().generic_string(), file, {}, {}});
    }
  }
}

/// Reads ships=Android or ships=iOS: only the app for this platform contains the bundle. With ships=no, no
/// app contains it.
void ReadChoice(Fields& fields, const std::string& bundle, AssetBundleCopyConfiguration& shipped) {
  std::string_view ships;
  if (!fields.Take("ships", ships)) return;
  const bool android = ships == "Android", iOS = ships == "iOS";
  if (!android && !iOS && ships != "no")
    fields.Fail("ships: expected Android, iOS or no, got \"" + std::string(ships) + '"');
  shipped.AssetBundleCopyConfigAndroid().push_back({bundle, android});
  shipped.AssetBundleCopyConfigiOS().push_back({bundle, iOS});
}

void ReadScenes(Fields& fields, const std::string& folder, BuildSceneListConfig& build) {
  std::string_view scenes;
  fields.Take("scenes", scenes);
  fields.Done();
  Engine::ForEachWord(scenes, [&](std::string_view scene) {
    const std::string file = folder + '/' + std::string(scene) + ".tree";
    if (!fs::exists(file)) fields.Fail("missing scene " + file);
    build.scenes.emplace_back(scene);
  });
}

/// Whether the source is a scene: a .tree file directly in the bundle's folder that has several top objects
/// and at least one behaviour.
bool IsScene(const Source& source) {
  if (source.path.find('/') != source.path.npos || !source.file.ends_with(".tree")) return false;
  try {
    const Engine::Tree tree(source.file, source.bytes);
    return tree.Lines().size() > 1 && source.bytes.find(" +") != source.bytes.npos;
  } catch (const Engine::ContentError&) {
    return false;  // the game's --check reports the error
  }
}

/// Reads the list of bundles. Adds the folders of all bundles to `folders`.
void ReadBundles(const std::string& folder, Content& content, std::set<std::string>& folders) {
  const std::string file = folder + '/' + bundleList;
  if (!fs::exists(file)) return;
  const Engine::Tree tree(file, ReadText(file));
  std::set<std::string> names{mainBundle};
  for (const auto& line : tree.Lines()) {
    Fields fields(tree, line);
    if (line.head == mainBundle) {
      ReadScenes(fields, folder + '/' + mainBundle, content.build);
      continue;
    }
    Bundle bundle;
    bundle.name = line.head;
    if (bundle.name.empty()) fields.Fail("missing name of the bundle");
    if (bundle.name.find('/') != std::string::npos) fields.Fail("the name of a bundle can't contain /");
    if (!names.insert(bundle.name).second) fields.Fail("duplicate bundle \"" + bundle.name + '"');
    if (!line.children.empty()) tree.Fail(line.children[0].number, "unexpected line below a bundle");
    std::string_view from = bundle.name;
    fields.Take("version", bundle.version);
    ReadChoice(fields, bundle.name, content.shipped);
    fields.Take("listed", bundle.listed);
    fields.Take("folders", from);
    fields.Done();
    Engine::ForEachWord(from, [&](std::string_view word) {
      const std::string name(word);
      if (name.find('/') != name.npos || Ignored(name) || !fs::is_directory(folder + '/' + name))
        fields.Fail("missing folder " + folder + '/' + name);
      if (!folders.insert(name).second) fields.Fail("the folder " + name + " already belongs to a bundle");
      Find(folder + '/' + name, bundle);
    });
    content.bundles.push_back(std::move(bundle));
  }
}

/// Calls `each` with every character beyond ASCII and the line it stands on.
template <class F>
void ForEachCharacter(std::string_view text, int line, F&& each) {
  for (std::size_t i = 0; i < text.size();) {
    const auto lead = static_cast<unsigned char>(text[i++]);
    if (lead == '\n') ++line;
    if (lead < 0xc0) continue;
    char32_t character = lead < 0xe0 ? lead & 0x1f : lead < 0xf0 ? lead & 0x0f : lead & 0x07;
    while (i < text.size() && (text[i] & 0xc0) == 0x80) character = character << 6 | (text[i++] & 0x3f);
    each(character, line);
  }
}

void CollectCharacters(const Source& source, std::map<char32_t, std::string>& characters) {
  auto keep = [&](char32_t character, int line) {
    characters.try_emplace(character, source.file + ':' + std::to_string(line));
  };
  if (source.file.ends_with(".csv")) {
    ForEachCharacter(source.bytes, 1, keep);
  } else if (source.file.ends_with(".tree")) {
    // Only collect characters from values, as the game doesn't show comments. Ignore syntax errors: the
    // game's --check reports them.
    if (std::all_of(source.bytes.begin(), source.bytes.end(), [](char c) { return !(c & 0x80); })) return;
    try {
      const Engine::Tree tree(source.file, source.bytes);
      const auto read = [&](const auto& again, const std::vector<Engine::Tree::Line>& lines) -> void {
        for (const auto& line : lines) {
          for (const auto& pair : line.pairs) ForEachCharacter(pair.value, line.number, keep);
          again(again, line.children);
        }
      };
      read(read, tree.Lines());
    } catch (const Engine::ContentError&) {}
  }
}

}  // namespace

Content ReadContent(const std::string& folder, Mistakes& mistakes) {
  Content content;
  mistakes.Try([&] {
    Bundle& game = content.bundles.emplace_back();
    game.name = mainBundle;
    game.listed = false;
    std::set<std::string> folders{mainBundle};
    if (fs::is_directory(folder + '/' + mainBundle)) Find(folder + '/' + mainBundle, game);
    mistakes.Try([&] { ReadBundles(folder, content, folders); });
    for (const auto& entry : fs::directory_iterator(folder)) {
      const std::string name = entry.path().filename();
      if (Ignored(name) || name == bundleList) continue;
      if (entry.is_regular_file())
        content.bundles[0].sources.push_back({entry.path().stem(), entry.path().generic_string(), {}, {}});
      else if (!folders.contains(name))
        mistakes.Add(folder + '/' + bundleList + ": missing line for the folder " + name);
    }
    std::vector<std::string> names;
    for (const Bundle& bundle : content.bundles) names.push_back(bundle.name);
    content.shipped.UpdateAssetBundles(names);
  });

  std::vector<Source*> all;
  for (Bundle& bundle : content.bundles) {
    std::sort(bundle.sources.begin(), bundle.sources.end(),
              [](const Source& a, const Source& b) { return a.file < b.file; });
    for (Source& source : bundle.sources) all.push_back(&source);
  }
  SideBySide(all.size(), mistakes, [&](std::size_t i) {
    all[i]->bytes = ReadText(all[i]->file);
    all[i]->digest = Engine::Crypto::Sha256(all[i]->bytes);
  });
  if (!content.bundles.empty())
    std::erase_if(content.bundles[0].sources,
                  [&](const Source& source) { return !content.build.Takes(source.path) && IsScene(source); });
  AddIslandRecords(content, mistakes);
  for (const Bundle& bundle : content.bundles)
    for (const Source& source : bundle.sources) CollectCharacters(source, content.characters);
  return content;
}

}  // namespace Pack
