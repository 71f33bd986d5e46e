// A list that sorts itself.
#pragma once
#include <utility>

#include "game/collections/list_enumerable.h"

/// Elements in ascending order of a value given with each; equal ones as they came.
template <class TOrder, class TElements>
class OrderedList {
 public:
  using value_type = TElements;

  explicit OrderedList(int capacity) { list.reserve(static_cast<std::size_t>(capacity)); }

  int Count() const { return static_cast<int>(list.size()); }
  const TElements& At(int position) const {
    return list[Vexo::GCFree::InRange(position, list.size())].second;
  }
  TElements& operator[](int position) { return list[Vexo::GCFree::InRange(position, list.size())].second; }

  /// Gives the position that the element took.
  int Add(TOrder order, TElements element) {
    auto at = list.begin();
    while (at != list.end() && !(order < at->first)) ++at;
    at = list.emplace(at, std::move(order), std::move(element));
    return static_cast<int>(at - list.begin());
  }
  void RemoveAt(int position) {
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(Vexo::GCFree::InRange(position, list.size())));
  }
  void Clear() { list.clear(); }

  auto begin() const { return Vexo::GCFree::GCFreeListEnumerator<OrderedList>(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::vector<std::pair<TOrder, TElements>> list;
};
