// Selects random elements, none of them twice.
#pragma once
#include "engine/base/random.h"
#include "engine/base/stack.h"
#include "game/collections/fast_list_of_uniques.h"

namespace Vexo {

/// Moves random candidates into a selection. Each choice uses up one number of Random::Gameplay. The
/// candidates are sorted, so that a seed gives the same selection, whatever order they were added in.
template <class T>
class RandomElementRangeGenerator {
 public:
  using value_type = T;

  void Add(T item) { candidates.Add(std::move(item)); }
  bool HasAvailableElementsToGenerateFrom() const { return candidates.Count() > 0; }
  int AvailableElementsToGenerateFrom() const { return candidates.Count(); }
  /// There must be a candidate.
  T GetOneRandomElement(bool removeReturnedElementFromRange) {
    Engine::Require(candidates.Count() > 0,
                    "There whas no element available, check HasAvailableElementsToGenerateFrom");
    const int i = Engine::Random::Gameplay().Int(0, candidates.Count());
    T element = candidates[i];
    if (removeReturnedElementFromRange) candidates.RemoveAt(i);
    return element;
  }

  /// Selects random candidates until the selection has this many elements or no candidate is left.
  void Generate(int amountToChoose) {
    while (selection.Count() < amountToChoose && candidates.Count() > 0)
      selection.Add(GetOneRandomElement(/*removeReturnedElementFromRange=*/true));
  }
  template <class Elements>
  void GenerateRandomElements(const Elements& elementsToChooseFrom, int amountToChoose) {
    Clear();
    for (const T& element : elementsToChooseFrom) Add(element);
    Generate(amountToChoose);
  }
  /// Adds `item` to the selection, whether it is a candidate or not.
  void Select(T item) { selection.Add(std::move(item)); }
  void Clear() {
    candidates.Clear();
    selection.Clear();
  }

  // The selection:
  int Count() const { return selection.Count(); }
  bool Contains(const T& item) const { return selection.Contains(item); }
  GCFree::CopyOrReference<T> operator[](int position) const { return selection[position]; }
  int IndexOf(const T& item) const { return selection.IndexOf(item); }
  void Set(int position, T item) { selection.Set(position, std::move(item)); }
  bool Remove(const T& item) { return selection.Remove(item); }
  void RemoveAt(int position) { selection.RemoveAt(position); }
  void CopyTo(std::span<T> array, std::size_t arrayIndex) const { selection.CopyTo(array, arrayIndex); }
  auto begin() const { return selection.begin(); }
  std::default_sentinel_t end() const { return {}; }

 private:
  GCFree::FastListOfUniques<T> candidates, selection;
};

class RandomIndexRangeGenerator : public RandomElementRangeGenerator<int> {
 public:
  void AddIndex(int index) { Add(index); }
  /// Keeps what is selected already.
  void GenerateRandomIndices(int amountToChoose) { Generate(amountToChoose); }
  /// Clears the selection, and chooses from minIndex to maxIndex - 1.
  void GenerateRandomIndices(int minIndex, int maxIndex, int amountToChoose) {
    Clear();
    for (int i = minIndex; i < maxIndex; ++i) Add(i);
    Generate(amountToChoose);
  }
  /// Selects random indices of the list, not its elements.
  template <class Elements>
  void GenerateRandomElements(const Elements& elementsToChooseFrom, int amountToChoose) {
    int count = 0;
    for ([[maybe_unused]] const auto& element : elementsToChooseFrom) ++count;
    GenerateRandomIndices(0, count, amountToChoose);
  }
};

}  // namespace Vexo
