// Checks of content beyond what reading it shows. Each is registered once, in a .cpp: static const
// ContentCheck check(&CheckAnimation);
#pragma once
#include <functional>
#include <string>

namespace Engine {

class Bundle;
class SceneObject;
struct BundleEntry;

class ContentCheck {
 public:
  /// "file:line: what is wrong"
  using Tell = std::function<void(const std::string& mistake)>;
  /// Looks at a template, or at one object of a scene, with all below it.
  using Tree = void (*)(SceneObject& root, const Tell& tell);
  /// Takes a file of a form of its own. False: it is none.
  using File = bool (*)(const BundleEntry& file, const Tell& tell);

  explicit ContentCheck(Tree tree);
  explicit ContentCheck(File file);

  /// Loads every text of the bundle as play would, and tells all mistakes.
  static void Run(Bundle& bundle, const Tell& tell);
};

}  // namespace Engine
