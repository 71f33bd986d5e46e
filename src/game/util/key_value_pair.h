// A key-value pair for tables in settings assets.
#pragma once
#include <string>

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
  friend bool operator==(const KeyValuePair&, const KeyValuePair&) = default;
};

}  // namespace Vexo::Data
