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
  std::size_t upperIndex = 0;
  while (upperIndex + 1 < table.size() && table[upperIndex].Coins < missingCoins) ++upperIndex;
  const typename Table::value_type zeroRow{};
  const auto &lowerRow = upperIndex > 0 ? table[upperIndex - 1] : zeroRow, &upperRow = table[upperIndex];
  if (lowerRow.Coins < 0 || lowerRow.Gems < 0 || upperRow.Gems < 0 || upperRow.Coins <= 0) return -1;
  if (upperRow.Coins <= lowerRow.Coins) return std::max(lowerRow.Gems, 1);
  // Keep single precision, and the rounding of halves to even: prices depend on both.
  const float coinsPerGem =
      static_cast<float>(upperRow.Coins - lowerRow.Coins) / static_cast<float>(upperRow.Gems - lowerRow.Gems);
  const float gems =
      static_cast<float>(lowerRow.Gems) + static_cast<float>(missingCoins - lowerRow.Coins) / coinsPerGem;
  return static_cast<int>(std::clamp(std::nearbyint(gems), 1.f, 1e9f));
}

}  // namespace Platform
