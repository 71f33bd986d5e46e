// Builds object trees from content.
#pragma once
#include "engine/scene/scene_object.h"

namespace Engine {

/// Creates all objects first and then fills in their behaviours, so that paths can lead to any object. If
/// Make or FillNextBehaviour throws, the same call can be repeated.
class Builder {
 public:
  /// Only a scene may have several roots. A path such as "/Launcher" leads to one of them.
  Builder(const Tree& tree, bool isScene) : tree(tree), isScene(isScene) {}

  /// Creates an object and everything below it.
  void Make(const Tree::Line& line);
  /// Fills in the next behaviour. Returns false if none is left.
  bool FillNextBehaviour();
  std::vector<std::unique_ptr<SceneObject>> Take() { return std::move(roots); }

  std::size_t FilledCount() const { return filledCount; }
  std::size_t BehaviourCount() const { return behaviours.size(); }

 private:
  struct BehaviourText {
    Behaviour* behaviour;
    std::vector<Tree::Line> lines;  // the behaviour's fields in content
  };

  std::unique_ptr<SceneObject> MakeObject(std::string_view name, std::vector<Tree::Pair> pairs,
                                          const Tree::Line& line, SceneObject* parent);
  void ReadObject(SceneObject& object, bool isCopy, const std::vector<Tree::Pair>& pairs,
                  const Tree::Line& line);
  void ReadChild(SceneObject& object, bool isCopy, const Tree::Line& line);
  struct Target;
  void ReadWord(Target& target, const Tree::Pair& pair, int lineNumber);
  template <class F>
  void Try(F&& call);
  void SetObjectField(SceneObject& object, const Tree::Pair& pair, int lineNumber);
  Behaviour& FindOrAddBehaviour(SceneObject& object, bool isCopy, std::string_view className, int lineNumber);

  const Tree& tree;
  bool isScene;
  std::vector<std::unique_ptr<SceneObject>> roots;
  std::vector<BehaviourText> behaviours;
  std::size_t filledCount = 0;
  bool damaged = false;  // a mistake was found
};

/// Builds the objects of a template. `tree` must have exactly one root.
std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree);

}  // namespace Engine
