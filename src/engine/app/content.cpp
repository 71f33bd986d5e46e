#include "engine/app/content.h"

#include <cstdio>
#include <filesystem>
#include <set>

#include "engine/animate/check.h"
#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/scene/builder.h"
#include "engine/scene/template.h"
#include "engine/system/files.h"

namespace Engine {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view tools[] = {"gallery"};

/// By their bundles' names.
std::map<std::string, std::string> FilesOf(const std::string& folder) {
  std::map<std::string, std::string> files;
  for (const char* part : {"android", "unshipped"})
    for (const auto& entry : fs::directory_iterator(fs::path(folder) / part))
      if (entry.path().extension().empty()) files[entry.path().filename()] = entry.path();
  return files;
}

class Check {
 public:
  void Look(Bundle& bundle) {
    for (const BundleEntry& entry : bundle.File().Entries())
      if (entry.kind == AssetKind::Text && entry.Extension() == "tree") Try([&] { Look(bundle, entry); });
  }
  bool Sound() const { return mistakes.empty(); }
  void Print() const {
    for (const std::string& mistake : mistakes) std::fprintf(stderr, "%s\n", mistake.c_str());
  }

  template <class F>
  void Try(F&& call) {
    try {
      call();
    } catch (const std::exception& fault) {
      mistakes.insert(fault.what());  // others that build on the same file meet it too
    }
  }

 private:
  void Look(Bundle& bundle, const BundleEntry& entry) {
    const std::string_view name = entry.path.substr(entry.path.rfind('/') + 1);
    if (name == "pictures" || name == "fonts" || name == "layers")
      return;  // the packer and the engine read these
    const Tree tree(std::string(entry.source), std::string(entry.Text()));
    const auto& lines = tree.Lines();
    if (lines.empty()) return;
    if (lines[0].head.starts_with('+')) {
      bundle.Load<Resource>(entry.path);
    } else if (lines.size() == 1) {
      Look(bundle.Load<ObjectTree>(entry.path)->Root());
    } else {
      Builder builder(tree, true);
      for (const auto& line : lines) builder.Make(line);
      while (builder.FillNext()) {}
      for (const auto& root : builder.Take()) Look(*root);
    }
  }
  void Look(SceneObject& root) {
    CheckAnimation(root, [this](const std::string& mistake) { mistakes.insert(mistake); });
  }

  std::set<std::string> mistakes;
};

}  // namespace

void OpenContent(const std::string& toolsBundle) {
  std::vector<std::string> files{"android/game"};
  if (!toolsBundle.empty()) files.push_back("unshipped/" + toolsBundle);
  for (const std::string& file : files) {
    std::string fault;
    auto opened = BundleFile::Open(Files::Package() + '/' + file, &fault);
    if (!opened) throw std::runtime_error("No content, which ./dev pack makes: " + fault);
    Assets::Add(file.substr(file.find('/') + 1), std::move(opened));
  }
}

bool CheckContent(const std::string& folder, const std::string& toolsBundle) {
  const auto files = FilesOf(folder);
  const auto isTool = [](std::string_view name) {
    return std::count(std::begin(tools), std::end(tools), name) > 0;
  };
  Check check;
  std::vector<Bundle*> bundles;
  for (const auto& [name, file] : files) {
    if (name != "game" && name != toolsBundle && (isTool(name) || !toolsBundle.empty())) continue;
    check.Try([&, &name = name, &file = file] {
      std::string fault;
      auto opened = BundleFile::Open(file, &fault);
      if (!opened) throw ContentError(fault);
      Bundle& bundle = Assets::Add(name, std::move(opened));
      if (toolsBundle.empty() || name == toolsBundle) bundles.push_back(&bundle);
    });
  }
  for (Bundle* bundle : bundles) check.Look(*bundle);
  check.Print();
  return check.Sound();
}

}  // namespace Engine
