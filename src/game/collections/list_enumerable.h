// Loops over lists that may change during the loop.
#pragma once
#include <cstddef>
#include <functional>
#include <iterator>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace Vexo::GCFree {

/// Small plain values are returned as copies, which stay valid when the list grows. Others are returned as
/// references, which are valid until the next change.
template <class T>
using CopyOrReference = std::conditional_t<std::is_trivially_copyable_v<T> && sizeof(T) <= 32, T, const T&>;

[[noreturn, gnu::noinline]] inline void ThrowOutOfRange(int position) {
  throw std::out_of_range(std::to_string(position));
}
inline std::size_t CheckedIndex(int position, std::size_t count) {
  if (position < 0 || static_cast<std::size_t>(position) >= count) ThrowOutOfRange(position);
  return static_cast<std::size_t>(position);
}

/// Iterates over any list with Count() and At(position). The list may grow or shrink during the loop:
/// elements that are added at its end are visited, too.
template <class List>
class GCFreeListEnumerator {
 public:
  using value_type = typename List::value_type;
  using difference_type = std::ptrdiff_t;

  GCFreeListEnumerator() = default;
  explicit GCFreeListEnumerator(const List& list) : list(&list) {}

  decltype(auto) operator*() const { return list->At(position); }
  GCFreeListEnumerator& operator++() {
    ++position;
    return *this;
  }
  GCFreeListEnumerator operator++(int) {
    const GCFreeListEnumerator old = *this;
    ++position;
    return old;
  }
  bool operator==(const GCFreeListEnumerator&) const = default;
  bool operator==(std::default_sentinel_t) const { return position >= list->Count(); }

 private:
  const List* list = nullptr;
  int position = 0;
};

/// A view of a list, with `convert` applied to each element.
template <class List, class Convert>
class ListTypeFakeEnumeratable {
  using Converted = std::invoke_result_t<const Convert&, decltype(std::declval<List>().At(0))>;

 public:
  using value_type = std::decay_t<Converted>;
  /// The type that At returns. If `convert` returns an rvalue reference, At returns a copy, because the
  /// reference could point into a temporary object.
  using AtResult = std::conditional_t<std::is_lvalue_reference_v<Converted>, Converted, value_type>;

  ListTypeFakeEnumeratable(const List& list, Convert convert) : list(list), convert(std::move(convert)) {}

  int Count() const { return list.Count(); }
  AtResult At(int position) const { return std::invoke(convert, list.At(position)); }
  auto begin() const { return GCFreeListEnumerator<ListTypeFakeEnumeratable>(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  const List& list;
  Convert convert;
};

/// A list that others may read and loop over while its owner changes it.
template <class T>
struct ListEnumerable {
  using value_type = T;

  int Count() const { return static_cast<int>(list.size()); }
  CopyOrReference<T> At(int position) const { return list[CheckedIndex(position, list.size())]; }
  CopyOrReference<T> operator[](int position) const { return At(position); }
  auto begin() const { return GCFreeListEnumerator<ListEnumerable>(*this); }
  std::default_sentinel_t end() const { return {}; }

  std::vector<T> list;
};

}  // namespace Vexo::GCFree
