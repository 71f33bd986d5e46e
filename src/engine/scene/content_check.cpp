#include "engine/scene/content_check.h"

#include "engine/assets/bundle.h"
#include "engine/describe/mistakes.h"
#include "engine/scene/builder.h"
#include "engine/scene/template.h"

namespace Engine {

namespace {
std::vector<ContentCheck::Tree>& Trees() {
  static std::vector<ContentCheck::Tree> all;
  return all;
}
std::vector<ContentCheck::File>& Files() {
  static std::vector<ContentCheck::File> all;
  return all;
}

void Look(SceneObject& root, const ContentCheck::Tell& tell) {
  for (auto look : Trees()) look(root, tell);
}

void Look(Bundle& bundle, const BundleEntry& entry, const ContentCheck::Tell& tell) {
  for (auto takes : Files())
    if (takes(entry, tell)) return;
  if (entry.Extension() != "tree") return;
  const Tree tree(std::string(entry.source), std::string(entry.Text()));
  const auto& lines = tree.Lines();
  if (lines.empty()) return;
  if (lines[0].head.starts_with('+')) {
    bundle.Load<Resource>(entry.path);
  } else if (lines.size() == 1) {
    Look(bundle.Load<ObjectTree>(entry.path)->Root(), tell);
  } else {
    Builder builder(tree, true);
    for (auto& line : lines) Mistakes::Try([&] { builder.Make(line); });
    while (builder.FillNext()) {}
    for (auto& root : builder.Take()) Look(*root, tell);
  }
}
}  // namespace

ContentCheck::ContentCheck(Tree tree) { Trees().push_back(tree); }
ContentCheck::ContentCheck(File file) { Files().push_back(file); }

void ContentCheck::Run(Bundle& bundle, const Tell& tell) {
  Mistakes mistakes;
  for (const BundleEntry& entry : bundle.File().Entries()) {
    if (entry.kind != AssetKind::Text) continue;
    try {
      Look(bundle, entry, [&](const std::string& mistake) { mistakes.Add(mistake); });
    } catch (const ContentError& mistake) {
      mistakes.Add(mistake.what());
    } catch (const std::exception& fault) {
      mistakes.Add(std::string(entry.source) + ": " + fault.what());
    }
  }
  for (const std::string& mistake : mistakes.All()) tell(mistake);
}

}  // namespace Engine
