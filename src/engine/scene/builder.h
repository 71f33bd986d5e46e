// Object trees from content text.
#pragma once
#include <functional>

#include "engine/scene/scene_object.h"

namespace Engine {

class Builder {
 public:
  /// Where from= finds its originals. Throws ContentError when there is none.
  using Originals = std::function<const SceneObject&(std::string_view name, const ReadContext&)>;
  Builder(const Tree& tree, Originals originals) : tree(tree), originals(std::move(originals)) {}

  /// One object with all that hangs below it.
  std::unique_ptr<SceneObject> Build(const Tree::Line& line);
  /// A scene: its objects may point at each other, as in /Launcher.
  std::vector<std::unique_ptr<SceneObject>> BuildAll(const std::vector<Tree::Line>& lines);

 private:
  // Behaviours are filled last: all objects exist then, so paths may point anywhere.
  struct Part {
    Behaviour* behaviour;
    int number;
    std::vector<Tree::Pair> pairs;
    const std::vector<Tree::Line>* lines;
  };
  class Filler;

  std::unique_ptr<SceneObject> Make(std::string_view name, std::vector<Tree::Pair> pairs,
                                    const Tree::Line& line, SceneObject* parent);
  void Fill(SceneObject& object, bool copy, const std::vector<Tree::Pair>& first, const Tree::Line& line);
  void Child(SceneObject& object, bool copy, const Tree::Line& line);
  void SetOwnField(SceneObject& object, const Tree::Pair& pair, int number);
  void FillParts(const std::vector<SceneObject*>& roots);

  const Tree& tree;
  Originals originals;
  std::vector<Part> parts;
};

/// Checks a name used for an object in content.
inline bool IsObjectName(std::string_view name) {
  return !name.empty() && name != "-" && name.find('/') == name.npos && !name.starts_with('+');
}

}  // namespace Engine
