#include "engine/scene/content_check.h"

#include <utility>

#include "engine/assets/bundle.h"
#include "engine/describe/mistakes.h"
#include "engine/scene/builder.h"
#include "engine/scene/template.h"

namespace Engine {

namespace {
std::vector<ContentCheck::Tree>& TreeChecks() {
  static std::vector<ContentCheck::Tree> all;
  return all;
}
std::vector<ContentCheck::File>& FileChecks() {
  static std::vector<ContentCheck::File> all;
  return all;
}

/// Adds file and line to an error message such as "Shop/Panel/Title Text: …". If the file lacks the object,
/// the line is that of the nearest parent in the file.
std::string WithFileAndLine(const Tree& tree, const std::string& mistake) {
  const std::vector<Tree::Line>* lines = &tree.Lines();
  std::string_view path = mistake;  // what is left of the path, and the text behind it
  int lineNumber = 0;
  // Finds the object that the path begins with, and goes on among its children with the rest of the path.
  while (lines) {
    const auto* siblings = lines;
    lines = nullptr;  // ends the loop, unless the path leads on to a child
    for (const Tree::Line& line : *siblings) {
      // The name begins the line, or follows the keyword as in "new Icon".
      const std::string_view name =
          line.head == "new" && !line.pairs.empty() ? line.pairs[0].value : line.head;
      if (name.empty() || !path.starts_with(name)) continue;
      const std::string_view rest = path.substr(name.size());
      const bool nameEnds = !rest.empty() && std::string_view("/ :").find(rest[0]) != std::string_view::npos;
      if (!nameEnds) continue;  // another object, whose name begins with this one
      lineNumber = line.number;
      path = rest.substr(1);
      if (rest[0] == '/') lines = &line.children;
      break;
    }
  }
  return lineNumber ? tree.File() + ':' + std::to_string(lineNumber) + ": " + mistake : mistake;
}

void CheckTree(SceneObject& root, const Tree& tree, const ContentCheck::Report& report) {
  for (auto check : TreeChecks())
    check(root, [&](const std::string& mistake) { report(WithFileAndLine(tree, mistake)); });
}

// Runs the checks that know the file's format. If there are none and it is a .tree file, loads it, which
// reveals most mistakes, and checks its objects.
void CheckFile(Bundle& bundle, const BundleEntry& entry, const ContentCheck::Report& report) {
  bool isKnownFormat = false;  // whether a check for this format exists
  for (auto check : FileChecks()) isKnownFormat |= check(entry, report);
  if (isKnownFormat || entry.Extension() != "tree") return;
  const Tree tree(std::string(entry.source), std::string(entry.Text()));
  const auto& lines = tree.Lines();
  if (lines.empty()) return;
  if (lines[0].head.starts_with('+')) {  // a resource, such as a material
    bundle.Load<Resource>(entry.path);
  } else if (lines.size() == 1) {  // a template
    CheckTree(bundle.Load<ObjectTree>(entry.path)->Root(), tree, report);
  } else {  // a scene
    Builder builder(tree, /*isScene=*/true);
    for (auto& line : lines) Mistakes::Collect([&] { builder.MakeRoot(line); });
    while (builder.SetFieldsOfNextBehaviour()) {}
    for (auto& root : builder.TakeRoots()) CheckTree(*root, tree, report);
  }
}
}  // namespace

ContentCheck::ContentCheck(Tree tree) { TreeChecks().push_back(tree); }
ContentCheck::ContentCheck(File file) { FileChecks().push_back(file); }

void ContentCheck::Run(Bundle& bundle, const Report& report) {
  Mistakes mistakes;
  for (const BundleEntry& entry : bundle.File().Entries()) {
    if (entry.kind != AssetKind::Text) continue;
    try {
      CheckFile(bundle, entry, [&](const std::string& mistake) { mistakes.Add(mistake); });
    } catch (const ContentError& mistake) {
      mistakes.Add(mistake.what());
    } catch (const std::exception& fault) {
      mistakes.Add(std::string(entry.source) + ": " + fault.what());
    }
  }
  for (const std::string& mistake : mistakes.All()) report(mistake);
}

}  // namespace Engine
