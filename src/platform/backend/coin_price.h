// Calculates what missing coins cost in gems. The game shows this price, and the backend charges it.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstddef>

namespace Platform {

/// Returns the price in gems, which is at least 1, or -1 if there is no price. The table must be sorted by
/// Coins. Prices between two rows are interpolated, and prices beyond the last row extrapolated.
template <class Table>
int GemsForCoins(const Table& table, int missingCoins) {
  if (missingCoins <= 0 || table.empty()) return -1;
  std::size_t upper = 0;
  while (upper + 1 < table.size() && table[upper].Coins < missingCoins) ++upper;
  const typename Table::value_type origin{};
  const auto &from = upper > 0 ? table[upper - 1] : origin, &to = table[upper];
  if (from.Coins < 0 || from.Gems < 0 || to.Gems < 0 || to.Coins <= 0) return -1;
  if (to.Coins <= from.Coins) return std::max(from.Gems, 1);
  // Keep single precision, and the rounding of halves to even: prices depend on both.
  const float coinsPerGem =
      static_cast<float>(to.Coins - from.Coins) / static_cast<float>(to.Gems - from.Gems);
  const float gems =
      static_cast<float>(from.Gems) + static_cast<float>(missingCoins - from.Coins) / coinsPerGem;
  return static_cast<int>(std::clamp(std::nearbyint(gems), 1.f, 1e9f));
}

}  // namespace Platform
