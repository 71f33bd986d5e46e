// Random numbers: one generator for the rules of play, one for what is only seen.
#pragma once
#include <cstdint>

namespace Engine {

/// PCG32. Every call makes exactly one draw, also when the range is empty, so a seed gives the same level
/// everywhere.
class Random {
 public:
  Random();  // seeded from the system

  /// Whatever decides about play draws from here.
  static Random& Rules();
  /// Idles, bursts, shakes and pushes draw from here, and never disturb a seeded level.
  static Random& Looks();

  void Seed(std::int32_t seed);
  std::uint32_t Next();
  /// from … to - 1
  int Int(int from, int to);
  /// Both ends included.
  float Float(float from = 0, float to = 1);

 private:
  std::uint64_t state;
};

}  // namespace Engine
