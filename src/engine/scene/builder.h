// Builds object trees from content.
#pragma once
#include "engine/scene/scene_object.h"

namespace Engine {

/// Creates all objects first and then fills in their behaviours, so that paths can lead to any object. If
/// Make or FillNext throws, the same call can be repeated.
class Builder {
 public:
  /// Only a scene may have several roots. A path such as "/Launcher" leads to one of them.
  Builder(const Tree& tree, bool isScene) : tree(tree), isScene(isScene) {}

  /// Creates an object and everything below it.
  void Make(const Tree::Line& line);
  /// Fills in the next behaviour. Returns false if none is left.
  bool FillNext();
  std::vector<std::unique_ptr<SceneObject>> Take() { return std::move(roots); }

  std::size_t Filled() const { return filled; }
  std::size_t Parts() const { return parts.size(); }

 private:
  struct Part {
    Behaviour* behaviour;
    std::vector<Tree::Line> lines;  // the behaviour's fields in content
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

/// Builds the objects of a template. `tree` must have exactly one root.
std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree);

}  // namespace Engine
