#include "engine/app/content.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>
#include <stdexcept>

#include "engine/assets/bundle.h"
#include "engine/describe/json.h"
#include "engine/render/graphics.h"
#include "engine/render/sorting_layers.h"
#include "engine/scene/content_check.h"
#include "engine/system/files.h"
#include "engine/text/terms.h"

namespace Engine {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view toolBundles[] = {"gallery"};
/// Bundles that every program opens, besides "game".
constexpr std::string_view alwaysOpenBundles[] = {"models", "commons_leveldata"};

/// An entry of the list that the packer writes. The names of the fields are also the keys in the file.
struct ListedBundle {
  static void Describe(Description<ListedBundle>& d) {
    d.Fields<&ListedBundle::BundleName, &ListedBundle::BundleHash>();
  }
  std::string BundleName, BundleHash;
};
struct BundleHashList {
  static void Describe(Description<BundleHashList>& d) { d.Fields<&BundleHashList::OwnBundlesList>(); }
  std::vector<ListedBundle> OwnBundlesList;
};

constexpr const char* packedFolders[] = {"android", "ios", "unshipped"};

/// Returns the paths of all bundles, by name.
std::map<std::string, std::string> FindBundleFiles(const std::string& folder) {
  std::map<std::string, std::string> files;
  for (const char* subfolder : packedFolders)
    for (const auto& entry : fs::directory_iterator(fs::path(folder) / subfolder))
      if (entry.path().extension().empty()) files[entry.path().filename()] = entry.path();
  return files;
}

bool HasShaders(const Bundle* bundle) {
  const auto& files = bundle->File().Entries();
  return std::any_of(files.begin(), files.end(), [](auto& file) { return file.Extension() == "glsl"; });
}

/// Reads layers.tree, which only the bundle "game" has. All other content refers to layers by their names, so
/// these must be known first.
void ReadLayerNames() {
  for (const auto& bundle : Assets::Bundles())
    if (const BundleEntry* layers = bundle->Text("layers"))
      ReadLayers(Tree(std::string(layers->source), std::string(layers->Text())));
}

/// Opens the bundles in `folder`, and returns those that CheckContent must check. The others are only opened
/// because `toolsBundle` uses their assets.
std::vector<Bundle*> OpenBundlesToCheck(const std::string& folder, const std::string& toolsBundle,
                                        const ContentCheck::Report& addMistake) {
  std::vector<Bundle*> bundlesToCheck;
  for (const auto& [name, file] : FindBundleFiles(folder)) {
    const bool isAlwaysOpen = name == "game" || std::ranges::count(alwaysOpenBundles, name) > 0;
    const bool isOfTool = std::ranges::count(toolBundles, name) > 0;
    const bool mustCheck = toolsBundle.empty() ? isAlwaysOpen || !isOfTool : name == toolsBundle;
    if (!isAlwaysOpen && !mustCheck) continue;
    std::string mistake;
    auto opened = BundleFile::Open(file, &mistake);
    if (!opened) {
      addMistake(mistake);
      continue;
    }
    Bundle& bundle = Assets::Add(name, std::move(opened));
    if (mustCheck) bundlesToCheck.push_back(&bundle);
  }
  return bundlesToCheck;
}

/// Returns graphics if the bundles have shaders, as only the GPU's driver can check these.
std::unique_ptr<OffscreenGraphics> StartGraphicsForShaders(const std::vector<Bundle*>& bundles) {
  if (!std::ranges::any_of(bundles, HasShaders)) return nullptr;
  try {
    return std::make_unique<OffscreenGraphics>(1, 1);
  } catch (const std::runtime_error& error) {  // some drivers can't draw without a window
    std::fprintf(stderr, "can't check the shaders: %s\n", error.what());
    return nullptr;
  }
}

}  // namespace

void OpenContent(const std::string& toolsBundle) {
  // The folder "android" has the bundles for Linux, too.
  std::vector<std::string> files{"android/game"};
  for (std::string_view name : alwaysOpenBundles)
    if (const std::string file = "android/" + std::string(name); fs::exists(Files::Package() + '/' + file))
      files.push_back(file);
  if (!toolsBundle.empty()) files.push_back("unshipped/" + toolsBundle);
  for (const std::string& file : files) {
    std::string mistake;
    const std::string path = Files::Package() + '/' + file;
    auto opened = BundleFile::Open(path, &mistake);
    if (!opened)
      throw std::runtime_error("can't open the packed content, which ./dev pack makes: " + mistake);
    // The bundle's name is the file's name without the folder.
    Assets::Add(
        std::make_shared<Bundle>(file.substr(file.find('/') + 1), std::move(opened), "file://" + path));
  }
  ReadLayerNames();
}

void CheckOpenContent() {
  const auto throwDamaged = [](const std::string& file) {
    throw std::runtime_error(file +
                             " is damaged: remove build/pack and start ./play, or install the game again");
  };
  BundleHashList list;
  // The folder "android" has the bundles for Linux, too.
  const std::string listFile = Files::Package() + "/android/assetbundleversions.json";
  try {
    FromJsonText(list, Files::Read(listFile).value_or("{}"));  // without the file, nothing is checked
  } catch (const std::exception&) {
    throwDamaged(listFile);
  }
  for (const auto& bundle : Assets::Bundles()) {
    const auto listed = std::ranges::find(list.OwnBundlesList, bundle->Name(), &ListedBundle::BundleName);
    const std::string file = Files::Package() + "/android/" + bundle->Name();
    if (listed != list.OwnBundlesList.end() &&
        !BundleCache::HasHash(bundle->File(), file, listed->BundleHash))
      throwDamaged(file);
  }
}

bool CheckContent(const std::string& folder, const std::string& toolsBundle) {
  const auto exists = [&](const char* subfolder) { return fs::is_directory(fs::path(folder) / subfolder); };
  if (!std::ranges::all_of(packedFolders, exists)) {
    std::fprintf(stderr, "%s: no packed content in this folder. ./dev pack makes it\n", folder.c_str());
    return false;
  }
  std::set<std::string> mistakes;
  const auto addMistake = [&mistakes](const std::string& mistake) { mistakes.insert(mistake); };
  const std::vector<Bundle*> bundles = OpenBundlesToCheck(folder, toolsBundle, addMistake);
  try {
    ReadLayerNames();               // other content refers to layers by their names
  } catch (const ContentError&) {}  // ContentCheck::Run reports such mistakes
  const auto graphics = StartGraphicsForShaders(bundles);
  const auto& languages = Terms::Languages();
  if (!languages.empty())
    Terms::SetLanguage(languages[0], /*code=*/"", /*remember=*/false);  // instead of the computer's language
  for (Bundle* bundle : bundles) ContentCheck::Run(*bundle, addMistake);
  for (const std::string& mistake : mistakes) std::fprintf(stderr, "%s\n", mistake.c_str());
  return mistakes.empty();
}

}  // namespace Engine
