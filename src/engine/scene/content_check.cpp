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

/// The name begins the line, or follows the keyword as in "new Icon".
std::string_view ObjectName(const Tree::Line& line) {
  return line.head == "new" && !line.pairs.empty() ? line.pairs[0].value : line.head;
}

/// Whether the first name in a message such as "Shop/Panel/Title Text: …" is `name`.
bool BeginsWithName(std::string_view message, std::string_view name) {
  if (name.empty() || !message.starts_with(name)) return false;
  const std::string_view rest = message.substr(name.size());
  return rest.starts_with('/') || rest.starts_with(' ') || rest.starts_with(':');
}

/// Returns the line of the object whose path begins the message, as in "Shop/Panel/Title Text: …". If the
/// lines lack this object, returns the line of its nearest parent, or 0 if they lack all parents, too.
int FindLineOfObject(const std::vector<Tree::Line>& lines, std::string_view message) {
  for (const Tree::Line& line : lines) {
    const std::string_view name = ObjectName(line);
    if (!BeginsWithName(message, name)) continue;
    const std::string_view rest = message.substr(name.size());
    const bool leadsToChild = rest.starts_with('/');
    const int childLine = leadsToChild ? FindLineOfObject(line.children, rest.substr(1)) : 0;
    return childLine ? childLine : line.number;
  }
  return 0;
}

/// Adds file and line to a message that begins with an object's path.
std::string WithFileAndLine(const Tree& tree, const std::string& message) {
  const int line = FindLineOfObject(tree.Lines(), message);
  return line ? tree.File() + ':' + std::to_string(line) + ": " + message : message;
}

void CheckTree(SceneObject& root, const Tree& tree, const ContentCheck::Report& report) {
  for (auto check : TreeChecks())
    check(root, [&](const std::string& mistake) { report(WithFileAndLine(tree, mistake)); });
}

/// Builds the scene, which reveals most mistakes, and checks its objects.
void CheckScene(const Tree& tree, const ContentCheck::Report& report) {
  Builder builder(tree, /*isScene=*/true);
  // If one root has mistakes, the others are still checked.
  for (auto& line : tree.Lines()) Mistakes::CollectOrThrow([&] { builder.MakeRoot(line); });
  builder.SetFieldsOfAllBehaviours();
  for (auto& root : builder.TakeRoots()) CheckTree(*root, tree, report);
}

/// Runs the checks that know the file's format. If there are none and it is a .tree file, loads it, which
/// reveals most mistakes, and checks its objects.
void CheckFile(Bundle& bundle, const BundleEntry& entry, const ContentCheck::Report& report) {
  bool isKnownFormat = false;  // whether a check for this format exists
  for (auto check : FileChecks()) isKnownFormat |= check(entry, report);
  if (isKnownFormat || entry.Extension() != "tree") return;
  const Tree tree(std::string(entry.source), std::string(entry.Text()));
  const auto& lines = tree.Lines();
  if (lines.empty()) return;
  const bool isResource = lines[0].head.starts_with('+');  // such as a material
  const bool isTemplate = lines.size() == 1;
  if (isResource)
    bundle.Load<Resource>(entry.path);
  else if (isTemplate)
    CheckTree(bundle.Load<ObjectTree>(entry.path)->Root(), tree, report);
  else
    CheckScene(tree, report);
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
