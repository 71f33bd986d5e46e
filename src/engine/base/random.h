// Random numbers, with separate generators for the rules of play and for visual effects.
#pragma once
#include <cstdint>

namespace Engine {

/// A PCG32 generator. The same seed always gives the same numbers. Each call of Int or Float uses up one
/// number, even if the range is empty.
class Random {
 public:
  Random();  // seeded from the system

  /// For everything that affects play.
  static Random& Gameplay();
  /// For visual effects, and for other choices that must not change a seeded level.
  static Random& Visuals();

  void Seed(std::int32_t seed);
  std::uint32_t Next();
  /// `to` is excluded.
  int Int(int from, int to);
  /// `to` is included.
  float Float(float from = 0, float to = 1);

 private:
  std::uint64_t state;
};

}  // namespace Engine
