// An animation curve, given as a few keys.
#pragma once
#include <vector>

namespace Engine {

/// Cubic Hermite interpolation between keys, whose tangents are flat unless given. Constant before the first
/// key and after the last.
class Curve {
 public:
  struct Key {
    float time = 0, value = 0, tangentIn = 0, tangentOut = 0;
    friend bool operator==(const Key&, const Key&) = default;
  };
  Curve() = default;
  explicit Curve(std::vector<Key> keys) : keys(std::move(keys)) {}

  float At(float time) const;
  bool Empty() const { return keys.empty(); }
  float Length() const { return keys.empty() ? 0 : keys.back().time; }
  const std::vector<Key>& Keys() const { return keys; }
  friend bool operator==(const Curve&, const Curve&) = default;

 private:
  std::vector<Key> keys;
};

}  // namespace Engine
