// Chooses random elements by weight, for example colours of bubbles and animations of pets.
#pragma once
#include <memory>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "game/collections/dictionary.h"
#include "game/util/string_extension.h"

namespace Engine {
template <class T>
class Description;
}

namespace Vexo {

template <class T>
struct ProbabilityRangeElement {
  T element{};
  int probability = 100;
  bool active = true;

  int CurrentProbability() const { return active ? probability : 0; }
  static void Describe(Engine::Description<ProbabilityRangeElement>& d) {
    d.template Fields<&ProbabilityRangeElement::element, &ProbabilityRangeElement::probability,
                      &ProbabilityRangeElement::active>();
  }
};

/// Chooses a random element. An element with twice the weight is chosen twice as often. Functions with a
/// parameter `element` change the first element that is equal to it.
template <class T>
class ProbabilityRange {
 public:
  using Element = ProbabilityRangeElement<T>;

  ProbabilityRange() = default;
  explicit ProbabilityRange(std::vector<Element> rangeElements) : rangeElements(std::move(rangeElements)) {}
  static void Describe(Engine::Description<ProbabilityRange>& d) {
    d.template Fields<&ProbabilityRange::rangeElements>();
  }

  /// These ranges are recalculated when a function with a parameter `element` changes this range, but not
  /// when a function with an index or a condition does. They must outlive this range.
  std::vector<ProbabilityRange*> linkedRanges;

  const std::vector<Element>& RangeElements() const {
    ApplySharedChanges();
    return rangeElements;
  }
  /// Returns text such as "Red: 100%, Blue: 40%, ".
  std::string ToString() const {
    std::string text;
    for (const Element& element : RangeElements())
      text += StringExtension::ToText(element.element) + ": " + std::to_string(element.probability) + "%, ";
    return text;
  }

  /// Appends an element of another range. From then on both ranges share it: a change in one also changes the
  /// other.
  void AddSharedElement(ProbabilityRange& owner, T element);
  void Initialize(std::vector<Element> elements) {
    sharedElements.clear();
    rangeElements = std::move(elements);
    Initialize();
  }
  /// Called automatically at the first use. Activates all elements. But an element that was inactive can only
  /// be chosen after the next recalculation.
  void Initialize();
  void RecalculateAllProbabilities() {
    EnsureInitialized();
    RecalculateProbabilities();
  }

  bool ElementsAvailable() {
    EnsureInitialized();
    return TotalWeight() > 0;
  }
  /// Uses exactly one random number. Logs an error and returns T{} if there is nothing to choose from.
  T GetRandomElement(Engine::Random& random);
  /// Also moves some weight from the chosen element to the others.
  T GetRandomElement(Engine::Random& random, int probabilityReduction) {
    const T element = GetRandomElement(random);
    ChangeProbabilityForElementsInRelation(element, probabilityReduction);
    return element;
  }
  /// GetElement and the next two functions throw KeyNotFound for an element that is not in the range.
  const Element& GetElement(T element) const { return RangeElements()[indexes[element]]; }
  /// Moves weight from one element to all others in equal shares, even to those with weight 0. The element
  /// keeps a weight of at least 1. A remainder of the division is lost.
  void ChangeProbabilityForElementsInRelation(T element, int probabilityReduction);
  void AddProbabilityForElement(int probability, T element) {
    EnsureInitialized();
    ChangeProbabilityForElement(probability + GetElement(element).probability, element);
  }

  /// Sets an element's weight. A weight above 0 activates the element, and 0 deactivates it. Does nothing if
  /// the range has no such element.
  void ChangeProbabilityForElement(int probability, T element) {
    EnsureInitialized();
    int index = -1;
    if (indexes.TryGetValue(element, index)) SetProbability(index, probability);
    RecalculateLinkedRanges();
  }
  void SwitchActiveStateForElement(bool active, T element) {
    EnsureInitialized();
    int index = -1;
    if (indexes.TryGetValue(element, index)) SetActive(index, active);
    RecalculateLinkedRanges();
  }
  /// Changes the element at `index`. The functions above search for the element instead.
  void SwitchActiveStateForElement(int index, bool active) {
    EnsureInitialized();
    SetActive(index, active);
  }
  void SwitchActiveStateForElement(int index, int probability) {
    EnsureInitialized();
    SetProbability(index, probability);
  }
  /// Changes all elements whose value meets the condition.
  template <std::predicate<T> F>
  void ChangeProbabilityForElement(int probability, F condition) {
    EnsureInitialized();
    for (int i = 0; i < Count(); ++i)
      if (condition(rangeElements[i].element)) SetProbability(i, probability);
  }
  template <std::predicate<T> F>
  void SwitchActiveStateForElement(bool active, F condition) {
    EnsureInitialized();
    for (int i = 0; i < Count(); ++i)
      if (condition(rangeElements[i].element)) SetActive(i, active);
  }

 private:
  struct SharedElement {
    int index;                        // into rangeElements
    std::shared_ptr<Element> latest;  // the element's newest state, shared by all ranges that contain it
  };

  int Count() const { return static_cast<int>(rangeElements.size()); }
  int TotalWeight() const { return cumulativeWeights.empty() ? 0 : cumulativeWeights.back(); }
  Element& ElementAt(int index) { return rangeElements[GCFree::CheckedIndex(index, rangeElements.size())]; }
  void EnsureInitialized() {
    if (!initialized) Initialize();
    ApplySharedChanges();
  }
  /// Copies changes that other ranges have made to shared elements.
  void ApplySharedChanges() const {
    for (const auto& [index, latest] : sharedElements) {
      Element& own = rangeElements[index];
      if (own.probability == latest->probability && own.active == latest->active) continue;
      own = *latest;
      RecalculateProbabilities();
    }
  }
  /// Called after each change of an element. Other ranges that share the element see the change at their next
  /// use.
  void PublishChange(int index) {
    RecalculateProbabilities(index);
    for (const SharedElement& shared : sharedElements)
      if (shared.index == index) *shared.latest = rangeElements[index];
  }
  void RecalculateLinkedRanges() {
    for (ProbabilityRange* linked : linkedRanges) linked->RecalculateAllProbabilities();
  }
  void SetProbability(int index, int probability) {
    Element& element = ElementAt(index);
    if (probability == element.probability) return;
    element.probability = std::max(probability, 0);
    element.active = probability > 0;
    PublishChange(index);
  }
  void SetActive(int index, bool active) {
    Element& element = ElementAt(index);
    if (active == element.active) return;
    element.active = active;
    PublishChange(index);
  }
  /// Updates `cumulativeWeights`. The weights before `elementToStartAt` must be unchanged.
  void RecalculateProbabilities(int elementToStartAt = 0) const {
    int sum = elementToStartAt > 0 ? cumulativeWeights[elementToStartAt - 1] : 0;
    for (int i = elementToStartAt; i < Count(); ++i) {
      rangeElements[i].probability = std::max(rangeElements[i].probability, 0);
      cumulativeWeights[i] = sum += rangeElements[i].CurrentProbability();
    }
  }

  mutable std::vector<Element> rangeElements;  // mutable, because RangeElements() updates shared elements
  mutable std::vector<int> cumulativeWeights;  // sums of the weights up to and including each element
  GCFree::Dictionary<T, int> indexes;          // from each value to its first element
  std::vector<SharedElement> sharedElements;
  bool initialized = false;
};

template <class T>
void ProbabilityRange<T>::AddSharedElement(ProbabilityRange& owner, T element) {
  owner.EnsureInitialized();
  const int index = owner.indexes[element];
  auto& sharedByOwner = owner.sharedElements;
  auto shared = std::find_if(sharedByOwner.begin(), sharedByOwner.end(),
                             [&](auto& candidate) { return candidate.index == index; });
  if (shared == sharedByOwner.end())  // the owner hasn't shared this element before
    shared = sharedByOwner.insert(shared, {index, std::make_shared<Element>(owner.rangeElements[index])});
  const std::shared_ptr<Element> latest = shared->latest;
  sharedElements.push_back({Count(), latest});
  rangeElements.push_back(*latest);
  Initialize();
}

template <class T>
void ProbabilityRange<T>::Initialize() {
  initialized = true;
  cumulativeWeights.resize(rangeElements.size());
  RecalculateProbabilities();
  indexes.Clear();
  indexes.EnsureCapacity(Count());
  for (int i = 0; i < Count(); ++i) {
    indexes.TryAdd(rangeElements[i].element, i);
    rangeElements[i].active = true;
  }
  for (const SharedElement& shared : sharedElements) shared.latest->active = true;
}

template <class T>
T ProbabilityRange<T>::GetRandomElement(Engine::Random& random) {
  EnsureInitialized();
  // Each element owns as many of these numbers as its weight.
  const int point = random.Int(0, TotalWeight());
  const auto chosen = std::upper_bound(cumulativeWeights.begin(), cumulativeWeights.end(), point);
  if (chosen != cumulativeWeights.end()) return rangeElements[chosen - cumulativeWeights.begin()].element;
  Engine::Log::Error("No Random Element could be found");
  return T{};
}

template <class T>
void ProbabilityRange<T>::ChangeProbabilityForElementsInRelation(T element, int probabilityReduction) {
  EnsureInitialized();
  const int before = GetElement(element).probability;
  const int after = std::max(1, before - probabilityReduction);
  ChangeProbabilityForElement(after, element);
  const int otherCount = indexes.Count() - 1;
  if (otherCount > 0)
    for (int i = 0; i < Count(); ++i)
      if (const T other = rangeElements[i].element; other != element)
        AddProbabilityForElement((before - after) / otherCount, other);
  RecalculateProbabilities();
}

}  // namespace Vexo
