#include "engine/scene/content_check.h"

#include <utility>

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

/// Adds file and line to an error message such as "Shop/Panel/Title Text: …". If the file lacks the object,
/// the line is that of the nearest parent in the file.
std::string WithPlace(const Tree& tree, const std::string& mistake) {
  const std::vector<Tree::Line>* lines = &tree.Lines();
  std::string_view path = mistake;
  int number = 0;
  while (lines) {
    const auto* above = std::exchange(lines, nullptr);
    for (const Tree::Line& line : *above) {
      const std::string_view name =
          line.head == "new" && !line.pairs.empty() ? line.pairs[0].value : line.head;
      if (name.empty() || !path.starts_with(name)) continue;
      const std::string_view rest = path.substr(name.size());
      if (rest.empty() || std::string_view("/ :").find(rest[0]) == std::string_view::npos) continue;
      number = line.number;
      path = rest.substr(1);
      if (rest[0] == '/') lines = &line.children;
      break;
    }
  }
  return number ? tree.File() + ':' + std::to_string(number) + ": " + mistake : mistake;
}

void Look(SceneObject& root, const Tree& tree, const ContentCheck::Tell& tell) {
  for (auto look : Trees()) look(root, [&](const std::string& mistake) { tell(WithPlace(tree, mistake)); });
}

void Look(Bundle& bundle, const BundleEntry& entry, const ContentCheck::Tell& tell) {
  bool isTaken = false;  // whether at least one check knows the file's format
  for (auto takes : Files()) isTaken |= takes(entry, tell);
  if (isTaken || entry.Extension() != "tree") return;
  const Tree tree(std::string(entry.source), std::string(entry.Text()));
  const auto& lines = tree.Lines();
  if (lines.empty()) return;
  if (lines[0].head.starts_with('+')) {
    bundle.Load<Resource>(entry.path);
  } else if (lines.size() == 1) {
    Look(bundle.Load<ObjectTree>(entry.path)->Root(), tree, tell);
  } else {
    Builder builder(tree, true);
    for (auto& line : lines) Mistakes::Try([&] { builder.Make(line); });
    while (builder.FillNext()) {}
    for (auto& root : builder.Take()) Look(*root, tree, tell);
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
