// PairList: a small map that keeps its pairs in the order in which they were written. In JSON it is an
// object.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vexo {

template <class V>
using PairList = std::vector<std::pair<std::string, V>>;

/// Null when the key is missing.
template <class V>
const V* FindValue(const PairList<V>& pairs, std::string_view key) {
  for (const auto& pair : pairs)
    if (pair.first == key) return &pair.second;
  return nullptr;
}

/// Replaces the value if the key exists. Otherwise, adds the pair at the end.
template <class V>
void SetValue(PairList<V>& pairs, std::string_view key, std::type_identity_t<V> value) {
  for (auto& pair : pairs)
    if (pair.first == key) return void(pair.second = std::move(value));
  pairs.emplace_back(key, std::move(value));
}

}  // namespace Vexo
