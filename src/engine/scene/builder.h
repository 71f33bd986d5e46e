// Object trees from content text.
#pragma once
#include "engine/scene/scene_object.h"

namespace Engine {

/// First every object is made, then its behaviours are filled, so that paths may point anywhere. What a call
/// throws leaves the builder as it was: it may be called again.
class Builder {
 public:
  /// A scene may hold several objects, and "/Launcher" means one of them.
  Builder(const Tree& tree, bool isScene) : tree(tree), isScene(isScene) {}

  /// An object with all that hangs below it.
  void Make(const Tree::Line& line);
  /// False when all are filled.
  bool FillNext();
  std::vector<std::unique_ptr<SceneObject>> Take() { return std::move(roots); }

  std::size_t Filled() const { return filled; }
  std::size_t Parts() const { return parts.size(); }

 private:
  struct Part {
    Behaviour* behaviour;
    std::vector<Tree::Line> lines;  // what content says about it
  };

  std::unique_ptr<SceneObject> Make(std::string_view name, std::vector<Tree::Pair> pairs,
                                    const Tree::Line& line, SceneObject* parent);
  void Change(SceneObject& object, bool copy, const std::vector<Tree::Pair>& pairs, const Tree::Line& line);
  void Child(SceneObject& object, bool copy, const Tree::Line& line);
  struct Focus;
  void Say(Focus& focus, const Tree::Pair& pair, int number);
  template <class F>
  void Try(F&& call);
  void SetOwnField(SceneObject& object, const Tree::Pair& pair, int number);
  Behaviour& Named(SceneObject& object, bool copy, std::string_view name, int number);

  const Tree& tree;
  bool isScene;
  std::vector<std::unique_ptr<SceneObject>> roots;
  std::vector<Part> parts;
  std::size_t filled = 0;
  bool damaged = false;
};

/// The one object that a text describes.
std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree);

}  // namespace Engine
