// Steps through a list of elements, and starts again after the last.
#pragma once
#include "engine/base/log.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

template <class T>
class ArrayIterator : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<ArrayIterator>& d) {
    d.template Base<SceneBehaviour>().template Fields<&ArrayIterator::elements>();
  }

  bool traverseInversed = false;

  int Length() const { return static_cast<int>(elements.size()); }
  T CurrentElement() const {
    if (indexOfCurrentElement < Length()) return elements[indexOfCurrentElement];
    Engine::Log::Error(LogName() + " has no elements assigned");
    return T{};
  }
  bool CurrentElementIsLast() const {
    return indexOfCurrentElement == (traverseInversed || elements.empty() ? 0 : Length() - 1);
  }

  /// Starts at the first element, even when traversing backwards.
  void Initialize(std::vector<T> initialArray) {
    elements = std::move(initialArray);
    indexOfCurrentElement = 0;
    if (elements.empty()) Engine::Log::Warning(LogName() + " has no elements assigned");
  }
  void Add(T element) { elements.push_back(std::move(element)); }
  /// Also resets the direction to forwards.
  void Clear() {
    elements.clear();
    traverseInversed = false;
    indexOfCurrentElement = 0;
  }
  void IterateToNextElement() {
    if (elements.empty()) return;
    indexOfCurrentElement = (indexOfCurrentElement + (traverseInversed ? Length() - 1 : 1)) % Length();
  }
  /// Goes to the first element in the direction of travel.
  void Rewind() { indexOfCurrentElement = traverseInversed ? std::max(Length() - 1, 0) : 0; }

  void Started() override {
    if (traverseInversed) Rewind();
  }

 protected:
  std::vector<T> elements;
  int indexOfCurrentElement = 0;
};

}  // namespace Vexo
