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
constexpr const char* mainBundleName = "game";

/// Whether the file is a leftover of an editor or system, or notes for people.
bool IsIgnored(const std::string& name) {
  return name.starts_with('.') || name.starts_with('#') || name.ends_with('~') || name.ends_with(".md");
}

/// Drops the byte order mark that some editors put before UTF-8.
std::string ReadText(const std::string& file) {
  std::string text = ReadFile(file);
  if (text.starts_with("\xef\xbb\xbf")) text.erase(0, 3);
  return text;
}

/// Adds all files in the folder and below to the bundle. LoadSources reads them later, on all cores.
void AddSources(const std::string& folder, Bundle& bundle) {
  for (auto entry = fs::recursive_directory_iterator(folder); entry != fs::recursive_directory_iterator();
       ++entry) {
    if (IsIgnored(entry->path().filename())) {
      entry.disable_recursion_pending();
    } else if (entry->is_regular_file()) {
      const std::string file = entry->path().generic_string();
      bundle.sources.push_back(
          {entry->path().lexically_relative(folder).replace_extension().generic_string(), file, {}, {}});
    }
  }
}

/// Reads ships=Android or ships=iOS: only the app for this platform contains the bundle. With ships=no, no
/// app contains it. Without this keyword, all apps contain it.
void ReadShippedPlatforms(Fields& fields, const std::string& bundle,
                          AssetBundleCopyConfiguration& bundlesInApps) {
  std::string_view ships;
  if (!fields.Read("ships", ships)) return;
  const bool android = ships == "Android", iOS = ships == "iOS";
  if (!android && !iOS && ships != "no")
    fields.Fail("ships: expected Android, iOS or no, got \"" + std::string(ships) + '"');
  bundlesInApps.AssetBundleCopyConfigAndroid().push_back(
      {.AssetBundleName = bundle, .IsCopyBundle = android});
  bundlesInApps.AssetBundleCopyConfigiOS().push_back({.AssetBundleName = bundle, .IsCopyBundle = iOS});
}

/// Reads scenes=[…], the scenes of the main bundle that go into the build. Without this keyword, all do.
void ReadScenes(Fields& fields, const std::string& folder, BuildSceneListConfig& build) {
  std::string_view scenes;
  fields.Read("scenes", scenes);
  fields.RejectUnknown();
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
    const std::size_t topObjects = tree.Lines().size();  // the lines below them are their `children`
    const bool hasBehaviour = source.bytes.find(" +") != source.bytes.npos;  // such as " +Camera"
    return topObjects > 1 && hasBehaviour;
  } catch (const Engine::ContentError&) {
    return false;  // the game's --check reports the error
  }
}

/// Adds the files in these folders of content/ to the bundle. `usedFolders` has the folders of all bundles so
/// far, as none may belong to two bundles.
void AddFolders(const Fields& fields, const std::string& contentFolder, std::string_view folderNames,
                std::set<std::string>& usedFolders, Bundle& bundle) {
  Engine::ForEachWord(folderNames, [&](std::string_view word) {
    const std::string name(word), folder = contentFolder + '/' + name;
    if (name.find('/') != name.npos || IsIgnored(name) || !fs::is_directory(folder))
      fields.Fail("missing folder " + folder);
    if (!usedFolders.insert(name).second) fields.Fail("the folder " + name + " already belongs to a bundle");
    AddSources(folder, bundle);
  });
}

/// Reads bundles.tree, the list of bundles, and finds their files. Adds the folders of all bundles to
/// `usedFolders`.
void ReadBundles(const std::string& contentFolder, Content& content, std::set<std::string>& usedFolders) {
  const std::string file = contentFolder + '/' + bundleList;
  if (!fs::exists(file)) return;
  const Engine::Tree tree(file, ReadText(file));
  std::set<std::string> bundleNames{mainBundleName};
  for (const auto& line : tree.Lines()) {
    Fields fields(tree, line);
    if (line.head == mainBundleName) {  // always packed; this line only chooses its scenes
      ReadScenes(fields, contentFolder + '/' + mainBundleName, content.build);
      continue;
    }
    Bundle bundle;
    bundle.name = line.head;
    if (bundle.name.empty()) fields.Fail("missing name of the bundle");
    if (bundle.name.find('/') != std::string::npos) fields.Fail("the name of a bundle can't contain /");
    if (!bundleNames.insert(bundle.name).second) fields.Fail("duplicate bundle \"" + bundle.name + '"');
    if (!line.children.empty()) tree.Fail(line.children[0].number, "unexpected line below a bundle");
    fields.Read("version", bundle.version);
    ReadShippedPlatforms(fields, bundle.name, content.bundlesInApps);
    fields.Read("listed", bundle.isInAssetBundlesList);
    std::string_view folderNames = bundle.name;  // unless folders= lists others
    fields.Read("folders", folderNames);
    fields.RejectUnknown();
    AddFolders(fields, contentFolder, folderNames, usedFolders, bundle);
    content.bundles.push_back(std::move(bundle));
  }
}

/// Decodes UTF-8. Calls `call` with every character beyond ASCII and its line. The text begins in the line
/// `line`.
template <class F>
void ForEachNonAscii(std::string_view text, int line, F&& call) {
  for (std::size_t i = 0; i < text.size();) {
    const auto firstByte = static_cast<unsigned char>(text[i++]);
    if (firstByte == '\n') ++line;
    if (firstByte < 0xc0) continue;  // ASCII, or a stray byte from the middle of a character
    // The first byte tells how long the character is, and has its highest bits. Each other byte has six more.
    char32_t character = firstByte < 0xe0   ? firstByte & 0x1f
                         : firstByte < 0xf0 ? firstByte & 0x0f
                                            : firstByte & 0x07;
    while (i < text.size() && (text[i] & 0xc0) == 0x80) character = character << 6 | (text[i++] & 0x3f);
    call(character, line);
  }
}

/// Calls `call` with each value in these lines and the lines below them, and with the value's line number.
template <class F>
void ForEachValue(const std::vector<Engine::Tree::Line>& lines, F&& call) {
  for (const auto& line : lines) {
    for (const auto& pair : line.pairs) call(pair.value, line.number);
    ForEachValue(line.children, call);
  }
}

bool IsAscii(std::string_view text) {
  return std::ranges::none_of(text, [](char c) { return c & 0x80; });
}

/// Adds the characters beyond ASCII that players can read in the source, each with the place of its first
/// use.
void CollectNonAsciiCharacters(const Source& source, std::map<char32_t, std::string>& firstUseOfCharacter) {
  const auto collect = [&](std::string_view text, int firstLine) {
    ForEachNonAscii(text, firstLine, [&](char32_t character, int line) {
      firstUseOfCharacter.try_emplace(character, source.file + ':' + std::to_string(line));
    });
  };
  if (source.file.ends_with(".csv")) {
    collect(source.bytes, 1);
  } else if (source.file.ends_with(".tree") && !IsAscii(source.bytes)) {
    // Only collect characters from values, as the game doesn't show comments. Ignore syntax errors: the
    // game's --check reports them.
    try {
      ForEachValue(Engine::Tree(source.file, source.bytes).Lines(), collect);
    } catch (const Engine::ContentError&) {}
  }
}

/// Adds the bundle "game" with the files in its folder.
void AddMainBundle(const std::string& contentFolder, std::vector<Bundle>& bundles) {
  Bundle& bundle = bundles.emplace_back();
  bundle.name = mainBundleName;
  bundle.isInAssetBundlesList = false;
  const std::string folder = contentFolder + '/' + mainBundleName;
  if (fs::is_directory(folder)) AddSources(folder, bundle);
}

/// Adds the files that are directly in content/ to the main bundle. Reports folders that no bundle uses.
void AddFilesOutsideFolders(const std::string& contentFolder, const std::set<std::string>& usedFolders,
                            Bundle& mainBundle, Mistakes& mistakes) {
  for (const auto& entry : fs::directory_iterator(contentFolder)) {
    const std::string name = entry.path().filename();
    if (IsIgnored(name) || name == bundleList) continue;
    if (entry.is_regular_file())
      mainBundle.sources.push_back({entry.path().stem(), entry.path().generic_string(), {}, {}});
    else if (!usedFolders.contains(name))
      mistakes.Add(contentFolder + '/' + bundleList + ": missing line for the folder " + name);
  }
}

/// Completes content.bundlesInApps. So far, it only has the bundles for which bundles.tree says ships=. All
/// apps contain the others.
void AddBundlesInAllApps(Content& content) {
  std::vector<std::string> names;
  for (const Bundle& bundle : content.bundles) names.push_back(bundle.name);
  content.bundlesInApps.UpdateAssetBundles(names);  // keeps the settings of those that it has
}

/// Fills content.bundles with all bundles and their files. Doesn't read the files yet.
void FindSources(const std::string& contentFolder, Content& content, Mistakes& mistakes) {
  AddMainBundle(contentFolder, content.bundles);
  std::set<std::string> usedFolders{mainBundleName};
  mistakes.CollectFrom([&] { ReadBundles(contentFolder, content, usedFolders); });
  AddFilesOutsideFolders(contentFolder, usedFolders, /*mainBundle=*/content.bundles[0], mistakes);
  AddBundlesInAllApps(content);
}

/// Reads the files of all bundles, on all cores.
void LoadSources(std::vector<Bundle>& bundles, Mistakes& mistakes) {
  std::vector<Source*> sources;
  for (Bundle& bundle : bundles) {
    std::ranges::sort(bundle.sources, {}, &Source::file);
    for (Source& source : bundle.sources) sources.push_back(&source);
  }
  RunInParallel(sources.size(), mistakes, [&](std::size_t i) {
    sources[i]->bytes = ReadText(sources[i]->file);
    sources[i]->digest = Engine::Crypto::Sha256(sources[i]->bytes);
  });
}

}  // namespace

Content ReadContent(const std::string& folder, Mistakes& mistakes) {
  Content content;
  mistakes.CollectFrom([&] { FindSources(folder, content, mistakes); });
  LoadSources(content.bundles, mistakes);
  // Drop the scenes of the main bundle that don't go into this build.
  if (!content.bundles.empty())
    std::erase_if(content.bundles[0].sources, [&](const Source& source) {
      return !content.build.Includes(source.path) && IsScene(source);
    });
  AddIslandRecords(content, mistakes);
  // The fonts only get the letters and signs that the game's texts contain.
  for (const Bundle& bundle : content.bundles)
    for (const Source& source : bundle.sources)
      CollectNonAsciiCharacters(source, content.firstUseOfCharacter);
  return content;
}

}  // namespace Pack
