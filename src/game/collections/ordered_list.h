// A list that sorts itself.
#pragma once
#include <algorithm>
#include <utility>

#include "game/collections/list_enumerable.h"

/// Keeps its elements sorted by the key that is passed to Add(), from the smallest to the largest. Elements
/// with the same key stay in the order in which they were added.
template <class TOrder, class TElements>
class OrderedList {
 public:
  using value_type = TElements;

  explicit OrderedList(int capacity) { list.reserve(static_cast<std::size_t>(capacity)); }

  int Count() const { return static_cast<int>(list.size()); }
  const TElements& At(int position) const {
    return list[Vexo::GCFree::CheckedIndex(position, list.size())].second;
  }
  TElements& operator[](int position) {
    return list[Vexo::GCFree::CheckedIndex(position, list.size())].second;
  }

  /// Returns the element's position.
  int Add(TOrder order, TElements element) {
    auto at = list.begin();
    while (at != list.end() && !(order < at->first)) ++at;
    at = list.emplace(at, std::move(order), std::move(element));
    return static_cast<int>(at - list.begin());
  }
  int Add(TElements element) { return Add(TOrder{}, std::move(element)); }
  /// Inserts the element at `position` with the default order, even if the list is no longer sorted then.
  void Insert(int position, TElements element) {
    const std::size_t at = Vexo::GCFree::CheckedIndex(position, list.size() + 1);
    list.emplace(list.begin() + static_cast<std::ptrdiff_t>(at), TOrder{}, std::move(element));
  }
  /// Removes the first equal element.
  bool Remove(const TElements& element) {
    const auto at = std::ranges::find(list, element, &std::pair<TOrder, TElements>::second);
    const bool isContained = at != list.end();
    if (isContained) list.erase(at);
    return isContained;
  }
  void RemoveAt(int position) {
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(Vexo::GCFree::CheckedIndex(position, list.size())));
  }
  void Clear() { list.clear(); }

  auto begin() const { return Vexo::GCFree::GCFreeListEnumerator<OrderedList>(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::vector<std::pair<TOrder, TElements>> list;
};
