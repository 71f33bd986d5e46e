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

constexpr std::string_view tools[] = {"gallery"};
/// Bundles that every program opens, besides "game".
constexpr std::string_view alwaysOpen[] = {"models", "commons_leveldata"};

struct OwnBundle {
  static void Describe(Description<OwnBundle>& d) {
    d.Fields<&OwnBundle::BundleName, &OwnBundle::BundleHash>();
  }
  std::string BundleName, BundleHash;
};
struct PackersList {
  static void Describe(Description<PackersList>& d) { d.Fields<&PackersList::OwnBundlesList>(); }
  std::vector<OwnBundle> OwnBundlesList;
};

constexpr const char* packedFolders[] = {"android", "ios", "unshipped"};

/// Returns the paths of all bundles, by name.
std::map<std::string, std::string> FilesOf(const std::string& folder) {
  std::map<std::string, std::string> files;
  for (const char* part : packedFolders)
    for (const auto& entry : fs::directory_iterator(fs::path(folder) / part))
      if (entry.path().extension().empty()) files[entry.path().filename()] = entry.path();
  return files;
}

bool HasShaders(const Bundle* bundle) {
  const auto& files = bundle->File().Entries();
  return std::any_of(files.begin(), files.end(), [](auto& file) { return file.Extension() == "glsl"; });
}

/// Reads the names of the layers, which must be known before any other content is read.
void TakeLayers(const Bundle& game) {
  if (const BundleEntry* layers = game.Text("layers"))
    ReadLayers(Tree(std::string(layers->source), std::string(layers->Text())));
}

}  // namespace

void OpenContent(const std::string& toolsBundle) {
  std::vector<std::string> files{"android/game"};
  for (std::string_view name : alwaysOpen)
    if (const std::string file = "android/" + std::string(name); fs::exists(Files::Package() + '/' + file))
      files.push_back(file);
  if (!toolsBundle.empty()) files.push_back("unshipped/" + toolsBundle);
  for (const std::string& file : files) {
    std::string fault;
    const std::string path = Files::Package() + '/' + file;
    auto opened = BundleFile::Open(path, &fault);
    if (!opened) throw std::runtime_error("can't open the packed content, which ./dev pack makes: " + fault);
    Assets::Add(
        std::make_shared<Bundle>(file.substr(file.find('/') + 1), std::move(opened), "file://" + path));
  }
  TakeLayers(*Assets::Bundles()[0]);
}

void CheckOpenContent() {
  const auto refuse = [](const std::string& file) {
    throw std::runtime_error(file +
                             " is damaged: remove build/pack and start ./play, or install the game again");
  };
  PackersList list;
  const std::string listFile = Files::Package() + "/android/assetbundleversions.json";
  try {
    FromJsonText(list, Files::Read(listFile).value_or("{}"));
  } catch (const std::exception&) {
    refuse(listFile);
  }
  for (const auto& bundle : Assets::Bundles()) {
    const auto listed = std::ranges::find(list.OwnBundlesList, bundle->Name(), &OwnBundle::BundleName);
    const std::string file = Files::Package() + "/android/" + bundle->Name();
    if (listed != list.OwnBundlesList.end() &&
        !BundleCache::HasHash(bundle->File(), file, listed->BundleHash))
      refuse(file);
  }
}

bool CheckContent(const std::string& folder, const std::string& toolsBundle) {
  if (!std::ranges::all_of(packedFolders,
                           [&](auto part) { return fs::is_directory(fs::path(folder) / part); })) {
    std::fprintf(stderr, "%s: no packed content in this folder. ./dev pack makes it\n", folder.c_str());
    return false;
  }
  const auto files = FilesOf(folder);
  const auto isTool = [](std::string_view name) {
    return std::count(std::begin(tools), std::end(tools), name) > 0;
  };
  std::set<std::string> mistakes;
  const auto report = [&mistakes](const std::string& mistake) { mistakes.insert(mistake); };
  std::vector<Bundle*> bundles;
  for (const auto& [name, file] : files) {
    const bool isAlwaysOpen = name == "game" || std::ranges::count(alwaysOpen, name) > 0;
    if (!isAlwaysOpen && name != toolsBundle && (isTool(name) || !toolsBundle.empty())) continue;
    std::string fault;
    auto opened = BundleFile::Open(file, &fault);
    if (!opened) {
      report(fault);
      continue;
    }
    Bundle& bundle = Assets::Add(name, std::move(opened));
    if (toolsBundle.empty() || name == toolsBundle) bundles.push_back(&bundle);
  }
  try {
    for (const auto& bundle : Assets::Bundles()) TakeLayers(*bundle);
  } catch (const ContentError&) {}        // ContentCheck::Run reports such mistakes
  std::optional<OffscreenGraphics> card;  // only the GPU's driver can check shaders
  try {
    if (std::any_of(bundles.begin(), bundles.end(), HasShaders)) card.emplace(1, 1);
  } catch (const std::runtime_error& fault) {  // some drivers can't draw without a window
    std::fprintf(stderr, "can't check the shaders: %s\n", fault.what());
  }
  const auto& languages = Terms::Languages();
  if (!languages.empty()) Terms::SetLanguage(languages[0], "", false);  // instead of the computer's language
  for (Bundle* bundle : bundles) ContentCheck::Run(*bundle, report);
  for (const std::string& mistake : mistakes) std::fprintf(stderr, "%s\n", mistake.c_str());
  return mistakes.empty();
}

}  // namespace Engine
