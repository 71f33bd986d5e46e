// A set in ascending order.
#pragma once
#include <algorithm>
#include <functional>
#include <span>
#include <stdexcept>

#include "game/collections/list_enumerable.h"

namespace Vexo::GCFree {

/// The order in which elements were added doesn't matter. So the same random seed picks the same element from
/// equal sets.
template <class T, class Less = std::less<>>
class FastListOfUniques {
 public:
  using value_type = T;

  FastListOfUniques() { elements.reserve(128); }
  template <class Elements>
  explicit FastListOfUniques(const Elements& from) : FastListOfUniques() {
    AddRangeGCFree(from);
  }

  int Count() const { return static_cast<int>(elements.size()); }
  CopyOrReference<T> At(int position) const { return elements[CheckedIndex(position, elements.size())]; }
  CopyOrReference<T> operator[](int position) const { return At(position); }
  bool Contains(const T& element) const { return IsElementAt(IndexOf(element), element); }
  /// Returns the element's position. If it is missing, returns the position where Add would insert it.
  int IndexOf(const T& element) const {
    return static_cast<int>(std::lower_bound(elements.begin(), elements.end(), element, Less{}) -
                            elements.begin());
  }

  /// Does nothing if the set contains the element already.
  void Add(T element) {
    if (const int i = IndexOf(element); !IsElementAt(i, element))
      elements.insert(elements.begin() + i, std::move(element));
  }
  bool Remove(const T& element) {
    const int i = IndexOf(element);
    const bool isContained = IsElementAt(i, element);
    if (isContained) RemoveAt(i);
    return isContained;
  }
  /// Replaces the element at `position`. The new one goes to its own place in the order.
  void Set(int position, T element) {
    RemoveAt(position);
    Add(std::move(element));
  }
  template <class Elements>
  void AddRangeGCFree(const Elements& elementsToAdd) {
    for (const auto& element : elementsToAdd) Add(element);
  }
  /// The elements may come from any range except this list.
  template <class Elements>
  void RemoveRangeGCFree(const Elements& elementsToBeRemoved) {
    for (const auto& element : elementsToBeRemoved) Remove(element);
  }
  void RemoveAt(int position) {
    if (position >= Count()) return;
    elements.erase(elements.begin() + static_cast<std::ptrdiff_t>(CheckedIndex(position, elements.size())));
  }
  /// Removes and returns the greatest element, or returns valueIfNoElements if the set is empty.
  T GetOneElementAndRemoveItFromList(T valueIfNoElements) {
    if (elements.empty()) return valueIfNoElements;
    T greatest = std::move(elements.back());
    elements.pop_back();
    return greatest;
  }
  void Clear() { elements.clear(); }

  /// Copies the elements into `array`, starting at `arrayIndex`. Throws std::out_of_range if they don't fit.
  void CopyTo(std::span<T> array, std::size_t arrayIndex) const {
    if (arrayIndex > array.size() || elements.size() > array.size() - arrayIndex)
      throw std::out_of_range("the array is too short for the list");
    std::copy(elements.begin(), elements.end(), array.subspan(arrayIndex).begin());
  }
  std::vector<T> GetCopyAsList() const { return elements; }

  auto begin() const { return GCFreeListEnumerator<FastListOfUniques>(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  /// `position` must come from IndexOf(element).
  bool IsElementAt(int position, const T& element) const {
    return position < Count() && !Less{}(element, elements[position]);
  }

  std::vector<T> elements;
};

}  // namespace Vexo::GCFree
