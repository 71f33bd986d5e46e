// A key-value pair for tables in settings assets.
#pragma once
#include "game/util/string_extension.h"

namespace Engine {
template <class T>
class Description;
}

namespace Vexo::Data {

template <class K, class V>
struct KeyValuePair {
  K Key{};
  V Value{};

  static void Describe(Engine::Description<KeyValuePair>& d) {
    d.template Fields<&KeyValuePair::Key, &KeyValuePair::Value>();
  }
  /// Returns text such as "(SoftCurrency, 5)".
  std::string ToString() const {
    return '(' + StringExtension::ToText(Key) + ", " + StringExtension::ToText(Value) + ')';
  }
  friend bool operator==(const KeyValuePair&, const KeyValuePair&) = default;
};

}  // namespace Vexo::Data
