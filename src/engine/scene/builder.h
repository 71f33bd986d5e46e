// Builds object trees from content.
#pragma once
#include "engine/scene/scene_object.h"

namespace Engine {

/// Creates all objects first and then sets the fields of their behaviours, so that paths can lead to any
/// object. If MakeRoot or SetFieldsOfNextBehaviour throws, the same call can be repeated.
class Builder {
 public:
  /// Only a scene may have several roots. A path such as "/Launcher" leads to one of them.
  Builder(const Tree& tree, bool isScene) : tree(tree), isScene(isScene) {}

  /// Creates a root object and its descendants.
  void MakeRoot(const Tree::Line& line);
  /// Returns false if all behaviours have their fields already.
  bool SetFieldsOfNextBehaviour();
  void SetFieldsOfAllBehaviours();
  std::vector<std::unique_ptr<SceneObject>> TakeRoots() { return std::move(roots); }

  /// How many behaviours have their fields already.
  std::size_t FilledCount() const { return filledCount; }
  std::size_t BehaviourCount() const { return behaviours.size(); }

 private:
  struct BehaviourContent {
    Behaviour* behaviour;
    std::vector<Tree::Line> lines;  // the behaviour's fields in content
  };

  std::unique_ptr<SceneObject> MakeObject(std::string_view name, std::vector<Tree::Pair> pairs,
                                          const Tree::Line& line, SceneObject* parent);
  void ReadObject(SceneObject& object, bool isFromTemplate, const std::vector<Tree::Pair>& pairs,
                  const Tree::Line& line);
  void ReadChild(SceneObject& object, bool isFromTemplate, const Tree::Line& line);
  struct Target;
  void ReadWord(Target& target, const Tree::Pair& pair, int lineNumber);
  void ReadField(Target& target, const Tree::Pair& pair, int lineNumber);
  void ReadObjectField(Target& target, const Tree::Pair& pair, int lineNumber);
  void BeginBehaviour(Target& target, std::string_view className, int lineNumber);
  BehaviourContent& AddBehaviourContent(Behaviour& behaviour, int lineNumber);
  void ReadLineAboveChildren(Target& target, const Tree::Line& line);
  void CheckChildLine(const Target& target, const Tree::Line& line) const;
  template <class F>
  void CollectMistakes(F&& call);
  void SetObjectField(SceneObject& object, const Tree::Pair& pair, int lineNumber);

  const Tree& tree;
  bool isScene;
  std::vector<std::unique_ptr<SceneObject>> roots;
  std::vector<BehaviourContent> behaviours;
  std::size_t filledCount = 0;
  bool hasMistakes = false;
};

/// Builds the objects of a template. `tree` must have exactly one top line, which is the root object.
std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree);

}  // namespace Engine
