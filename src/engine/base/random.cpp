/*
 * Draws random numbers from a 64-bit state that Next advances; Int and Float each scale one draw
 * to their range.
 */
#include "engine/base/random.h"

#include <bit>
#include <random>

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Generators {
  Random gameplay, visuals;
};
constexpr std::uint64_t multiplier = 6364136223846793005u, increment = 1442695040888963407u;
}  // namespace

Random& Random::Gameplay() { return State::Get<Generators>().gameplay; }
Random& Random::Visuals() { return State::Get<Generators>().visuals; }

Random::Random() { Seed(static_cast<std::int32_t>(std::random_device{}())); }

void Random::Seed(std::int32_t seed) {
  state = 0;
  // Leaves `increment` as the state. The second call then spreads the seed to the upper bits, from
  // which results are taken.
  Next();
  state += static_cast<std::uint32_t>(seed);
  Next();
}

std::uint32_t Random::Next() {
  const std::uint64_t old = state;
  state = old * multiplier + increment;
  return std::rotr(static_cast<std::uint32_t>(((old >> 18) ^ old) >> 27), static_cast<int>(old >> 59));
}

int Random::Int(int from, int to) {
  const std::uint64_t draw = Next();  // has 32 bits, which are scaled to the range
  // With a draw of three quarters of 2^32, Int(0, 10) gives 7 and Int(10, 0) gives 3.
  if (to < from)                      // a descending range
    return static_cast<int>(from - static_cast<std::int64_t>((draw * (std::int64_t{from} - to)) >> 32));
  return static_cast<int>(from + static_cast<std::int64_t>((draw * (std::int64_t{to} - from)) >> 32));
}

float Random::Float(float from, float to) {
  // Keeps 24 bits, which a float holds exactly, and divides by their largest value, so that the
  // fraction can reach 1.
  return from + (to - from) * (static_cast<float>(Next() >> 8) / 16777215.f);
}

}  // namespace Engine
