// Each scene object is on one of 32 layers. They decide which cameras show it, and what it collides with.
#pragma once
#include <cstdint>
#include <string_view>

#include "engine/describe/value_type.h"

namespace Engine {

struct Layer {
  int number = 0;
  void Read(std::string_view name, const ReadContext& c);
  friend bool operator==(Layer, Layer) = default;
};

/// A set of layers. In content, it is written like "[Default UI]".
struct LayerMask {
  std::uint32_t bits = ~0u;
  bool Has(int layer) const { return bits >> layer & 1; }
  void Read(std::string_view names, const ReadContext& c);
  friend bool operator==(LayerMask, LayerMask) = default;
};

class Layers {
 public:
  static constexpr int count = 32;
  /// -1 when unknown.
  static int Number(std::string_view name);
  static std::string_view Name(int number);
  static void SetName(int number, std::string_view name);
  /// Ignores unknown names.
  static std::uint32_t Mask(std::initializer_list<std::string_view> names);
  /// Sets whether bodies and colliders of two layers react to each other. By default all do.
  static void SetCollide(int a, int b, bool collide);
  /// Returns a bit for each layer that the given one reacts to.
  static std::uint32_t CollisionMask(int layer);
};

}  // namespace Engine
