// Content checks find mistakes that loading the content doesn't reveal. Each check is registered once, in a
// source file:
//   static const ContentCheck check(&CheckAnimation);
#pragma once
#include <functional>
#include <string>

namespace Engine {

class Bundle;
class SceneObject;
struct BundleEntry;

class ContentCheck {
 public:
  /// Reports "file:line: what is wrong". A Tree check gives the object's path instead of file and line.
  using Report = std::function<void(const std::string& mistake)>;
  /// Checks a template, or one root object of a scene, including all descendants.
  using Tree = void (*)(SceneObject& root, const Report& report);
  /// Checks a file and returns true, even if it finds mistakes. Returns false for files of other formats.
  using File = bool (*)(const BundleEntry& file, const Report& report);

  explicit ContentCheck(Tree tree);
  explicit ContentCheck(File file);

  /// Loads every text file of the bundle as the game would, and reports all mistakes.
  static void Run(Bundle& bundle, const Report& report);
};

}  // namespace Engine
