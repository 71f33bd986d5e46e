// A fast hash map that keeps the order in which its pairs were added.
#pragma once
#include <bit>
#include <concepts>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "engine/base/log.h"
#include "engine/describe/names.h"
#include "game/collections/list_enumerable.h"

namespace Vexo::GCFree {

struct KeyNotFound : std::out_of_range {
  using std::out_of_range::out_of_range;
};

/// Keeps its pairs in the order in which they were added, at positions 0 to Count() - 1. So the same random
/// seed picks the same pair on every device. A removal moves the later pairs down by one.
template <class K, class V>
class Dictionary {
 public:
  struct Pair {
    CopyOrReference<K> Key;
    CopyOrReference<V> Value;
  };
  using value_type = Pair;
  /// How functions take a key to look up. A std::string_view, if the keys are strings, so that callers don't
  /// have to build a string.
  using KeyArg = std::conditional_t<std::is_same_v<K, std::string>, std::string_view, CopyOrReference<K>>;

  Dictionary() = default;
  explicit Dictionary(int capacity) { EnsureCapacity(capacity); }
  Dictionary(std::initializer_list<std::pair<K, V>> pairs) {
    EnsureCapacity(static_cast<int>(pairs.size()));
    for (const auto& [key, value] : pairs) Add(key, value);
  }

  int Count() const { return keys.Count(); }
  bool ContainsKey(KeyArg key) const { return IndexOf(key) >= 0; }
  /// Throws KeyNotFound with the key's name.
  CopyOrReference<V> operator[](KeyArg key) const {
    const int i = IndexOf(key);
    if (i < 0) ThrowKeyNotFound(key);
    return values.list[i];
  }
  /// Returns the key's position, or throws KeyNotFound.
  int GetIndex(KeyArg key) const {
    const int i = IndexOf(key);
    if (i < 0) ThrowKeyNotFound(key);
    return i;
  }
  /// Whether the key exists and has this value.
  bool Contains(const Pair& pair) const {
    const int i = IndexOf(pair.Key);
    return i >= 0 && values.list[i] == pair.Value;
  }
  /// Sets `value` to V{} if the key is missing.
  bool TryGetValue(KeyArg key, V& value) const {
    const int i = IndexOf(key);
    value = i < 0 ? V{} : V(values.list[i]);
    return i >= 0;
  }
  /// Returns a pointer to the value, or null if the key is missing. Valid until the next Add or Remove.
  V* Find(KeyArg key) requires(!std::same_as<V, bool>) {
    const int i = IndexOf(key);
    return i < 0 ? nullptr : &values.list[i];
  }

  /// The key must be new.
  void Add(K key, V value) {
    Engine::Require(TryAdd(std::move(key), std::move(value)), "key already exists");
  }
  bool TryAdd(K key, V value) {
    if (ContainsKey(key)) return false;
    const std::size_t newCount = keys.list.size() + 1;
    if (slots.size() < 4 * newCount) RebuildSlots(4 * newCount);
    keys.list.push_back(std::move(key));
    values.list.push_back(std::move(value));
    AddToSlots(Count() - 1);
    return true;
  }
  /// Replaces the value if the key exists. Otherwise, adds the pair at the end.
  void Set(K key, V value) {
    if (const int i = IndexOf(key); i >= 0)
      values.list[i] = std::move(value);
    else
      TryAdd(std::move(key), std::move(value));
  }
  bool Remove(KeyArg key) {
    const int i = IndexOf(key);
    if (i >= 0) RemoveAtIndex(i);
    return i >= 0;
  }
  /// Removes the key only if it has this value.
  bool Remove(const Pair& pair) { return Contains(pair) && Remove(KeyArg(pair.Key)); }
  void RemoveAtIndex(int position) {
    const auto i = static_cast<std::ptrdiff_t>(CheckedIndex(position, keys.list.size()));
    RemoveFromSlots(position);
    keys.list.erase(keys.list.begin() + i);
    values.list.erase(values.list.begin() + i);
    for (auto& slot : slots) slot -= slot > position;  // the later pairs have moved down by one
  }
  void Clear() {
    keys.list.clear();
    values.list.clear();
    std::fill(slots.begin(), slots.end(), -1);
  }
  int Capacity() const { return static_cast<int>(keys.list.capacity()); }
  /// Reserves memory for `capacity` pairs in total.
  void EnsureCapacity(int capacity) {
    const auto count = static_cast<std::size_t>(std::max(capacity, Count()));
    keys.list.reserve(count);
    values.list.reserve(count);
    if (slots.size() < 4 * count) RebuildSlots(4 * count);
  }

  Pair At(int position) const { return {keys.At(position), values.At(position)}; }
  CopyOrReference<K> GetKeyAtIndex(int position) const { return keys.At(position); }
  CopyOrReference<V> GetValueAtIndex(int position) const { return values.At(position); }
  void SetValueAtIndex(int position, V value) {
    values.list[CheckedIndex(position, values.list.size())] = std::move(value);
  }

  /// These return the map's own lists, not copies. A key and its value have the same position.
  const ListEnumerable<K>& Keys() const { return keys; }
  const ListEnumerable<V>& Values() const { return values; }
  auto begin() const { return GCFreeListEnumerator<Dictionary>(*this); }
  std::default_sentinel_t end() const { return {}; }

  /// Files store the map as this list of pairs.
  using Stored = std::vector<std::pair<K, V>>;
  Stored Save() const {
    Stored pairs;
    for (int i = 0; i < Count(); ++i) pairs.emplace_back(keys.At(i), values.At(i));
    return pairs;
  }
  /// Replaces all pairs. Repeated keys are logged and skipped.
  void Load(Stored pairs) {
    Clear();
    EnsureCapacity(static_cast<int>(pairs.size()));
    for (auto& [key, value] : pairs)
      if (!TryAdd(std::move(key), std::move(value)))
        Engine::Log::Error("Dublicate key in dictionary! Try Undo!");
  }

 private:
  static std::uint64_t Hash(KeyArg key) {
    if constexpr (std::is_enum_v<K> || std::is_integral_v<K>)
      return static_cast<std::uint64_t>(key);
    else
      return std::hash<std::remove_cvref_t<KeyArg>>{}(key);
  }
  [[noreturn, gnu::noinline]] static void ThrowKeyNotFound(KeyArg key) {
    if constexpr (Engine::Named<K>)
      if (const auto name = Engine::NamesOf<K>::Name(key); !name.empty())
        throw KeyNotFound(std::string(name));
    if constexpr (std::is_enum_v<K>)
      throw KeyNotFound(std::to_string(static_cast<std::underlying_type_t<K>>(key)));
    else if constexpr (std::is_integral_v<K>)
      throw KeyNotFound(std::to_string(key));
    else if constexpr (std::is_convertible_v<KeyArg, std::string_view>)
      throw KeyNotFound(std::string(key));
    else
      throw KeyNotFound("key");
  }

  // The hash table: each slot holds the position of a pair, or -1 when free. The search for a key begins at
  // the key's first slot, and goes on to the next slots until it finds the key or a free slot. At most a
  // quarter of the slots is taken, so a search soon ends.
  std::size_t FirstSlot(KeyArg key) const { return Hash(key) * 0x9E3779B97F4A7C15u >> shift; }
  std::size_t NextSlot(std::size_t slot) const { return (slot + 1) & (slots.size() - 1); }
  inline int IndexOf(KeyArg key) const {  // `inline` raises clang's limit for inlining
    if (slots.empty()) return -1;
    std::size_t slot = FirstSlot(key);
    int position = slots[slot];
    while (position >= 0 && !(keys.list[position] == key)) {
      slot = NextSlot(slot);
      position = slots[slot];
    }
    return position;
  }
  /// Makes the key at `position` findable.
  void AddToSlots(int position) {
    std::size_t slot = FirstSlot(keys.list[position]);
    while (slots[slot] >= 0) slot = NextSlot(slot);
    slots[slot] = position;
  }
  void RemoveFromSlots(int position) {
    std::size_t freeSlot = FirstSlot(keys.list[position]);
    while (slots[freeSlot] != position) freeSlot = NextSlot(freeSlot);
    // A search would stop at the free slot, and miss entries behind it. So move each entry whose search
    // begins at the free slot or before it into that slot. This frees the entry's old slot, and so on.
    const std::size_t mask = slots.size() - 1;  // slots form a ring, so distances wrap around
    for (std::size_t slot = NextSlot(freeSlot); slots[slot] >= 0; slot = NextSlot(slot)) {
      const std::size_t distanceToFirstSlot = (slot - FirstSlot(keys.list[slots[slot]])) & mask;
      const std::size_t distanceToFree = (slot - freeSlot) & mask;
      if (distanceToFirstSlot < distanceToFree) continue;
      slots[freeSlot] = slots[slot];
      freeSlot = slot;
    }
    slots[freeSlot] = -1;
  }
  /// The number of slots is always a power of two.
  void RebuildSlots(std::size_t minSlots) {
    slots.assign(std::max({slots.size(), std::bit_ceil(minSlots), std::size_t{8}}), -1);
    shift = std::countl_zero(slots.size() - 1);
    for (int i = 0; i < Count(); ++i) AddToSlots(i);
  }

  ListEnumerable<K> keys;
  ListEnumerable<V> values;
  std::vector<std::int32_t> slots;
  int shift = 0;  // turns a hash into the number of a slot
};

using IntByInt = Dictionary<int, int>;

}  // namespace Vexo::GCFree
