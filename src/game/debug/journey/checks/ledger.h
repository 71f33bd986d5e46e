// Records the earnings and spending of a player who never pays money, and checks that this player progresses
// fast enough.
#pragma once
#include <string>
#include <vector>

namespace QIV::Debug {

/// Stored for each robot (see Robot::DeviceMemory).
struct Ledger {
  static constexpr int levelOfFirstChest = 12, islandAtLastLevel = 6, maxDays = 120;
  /// After this many wins in a row, the player must have enough coins to buy something.
  static constexpr int winsUntilAffordable = 3;

  /// Totals since the journey began. What is earned and spent is counted in coins.
  struct Totals {
    int day = 1, mainWins = 0, challengeWins = 0, eventWins = 0, losses = 0;
    int fromLevels = 0, fromPets = 0, fromChallenges = 0, fromChests = 0;
    int fromEventsAndGifts = 0;  // all else, including a new account's first coins
    int spentOnUpgrades = 0, spentOnIslands = 0, spentOnPets = 0;
    int coins = 0, gems = 0;
    int island = 1, upgrades = 0, pets = 0, chests = 0;
  };
  struct Wins {
    int mainWins = 0, eventWins = 0;
  };

  Totals now;
  std::vector<Totals> totalsByLevel;  // one for each won main level, added when the next level begins
  std::vector<Totals> totalsByDay;    // at the end of each day
  int winsWithTooFewCoins = 0;  // main levels won since the player last had enough coins to buy something
  int mostWinsWithTooFewCoins = 0, lastLevelWithTooFewCoins = 0;
  int missingPets = 0, closedChests = 0;
  bool hasSeenEndOfContent = false, hasPaidMoney = false;

  Wins WinsToday() const;
  bool HasEverything() const { return hasSeenEndOfContent && missingPets == 0 && closedChests == 0; }
  /// The player must reach all targets without paying money. Returns a line for each target that was missed,
  /// such as the first chest by level 12. Call this at the end of the journey.
  std::string MissedTargets() const;
};

}  // namespace QIV::Debug
