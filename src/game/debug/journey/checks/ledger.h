// What the thrifty player has earned and spent, level by level and day by day, and what we promise that
// player.
#pragma once
#include <string>
#include <vector>

namespace QIV::Debug {

/// A Robot::Memory.
struct Ledger {
  static constexpr int levelOfFirstChest = 12, islandAtLastLevel = 6, mostDays = 120;
  static constexpr int winsThatBuySomething = 3;

  /// Sums since the first start. What is earned and spent is counted in coins.
  struct Standing {
    int day = 1, mainWins = 0, challengeWins = 0, eventWins = 0, losses = 0;
    int fromLevels = 0, fromPets = 0, fromChallenges = 0, fromChests = 0;
    int fromEventsAndGifts = 0;  // all else, with the coins of a new account
    int forUpgrades = 0, forIslands = 0, forPets = 0;
    int coins = 0, gems = 0;
    int island = 1, upgrades = 0, pets = 0, chests = 0;
  };
  struct Wins {
    int mainWins = 0, eventWins = 0;
  };

  Standing now;
  std::vector<Standing> levels;  // each when what its win has paid for is bought: as the next level begins
  std::vector<Standing> days;    // each at its end
  int winsWithoutWares = 0;      // main levels in a row after which nothing could be bought
  int mostWinsWithoutWares = 0, lastOfThoseWins = 0;
  int missingPets = 0, closedChests = 0;
  bool hasSeenEndOfContent = false, hasPaidMoney = false;

  Wins Today() const;
  bool HasEverything() const { return hasSeenEndOfContent && missingPets == 0 && closedChests == 0; }
  /// A line for each; for a journey that has come to its end.
  std::string BrokenPromises() const;
};

}  // namespace QIV::Debug
