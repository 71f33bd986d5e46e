// What a robot has earned and spent, counted independently of the balances in game and backend.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QIV::Debug {

/// Stored for each account (see Robot::AccountMemory). The balances must equal the sum of these amounts.
/// Otherwise something was lost or counted twice.
struct Earnings {
  struct Amounts {
    int coins = 0, gems = 0;
    Amounts& operator+=(const Amounts& other) {
      coins += other.coins, gems += other.gems;
      return *this;
    }
    friend bool operator==(const Amounts&, const Amounts&) = default;
  };
  std::optional<Amounts> startingAmounts{};  // balances when counting began
  std::map<int, Amounts> payByLevel{};       // by level number, so a level that is won again counts once
  /// The sum of all other changes that have certainly happened: what was earned, minus what was spent.
  Amounts certainChanges{};
  /// The reward for connecting with friends, from the moment when the player connects until it is paid. Each
  /// account gets it once.
  Amounts unpaidLinkReward{};
  bool isLinkRewardPaid = false;
  bool hasUnconfirmedOrder = false;  // paid but perhaps not granted yet, so balances can't be compared
  bool diskWasFull = false;          // the disk was full, so the game may have lost progress
  bool mustRecount = false;          // the disk was full, so count again from the current balances
  /// A bundle that the player has just paid for. Cleared as soon as some of its contents arrive. If nothing
  /// arrives, the journey fails.
  struct {
    std::string itemId;
    int owned = 0;  // how many of the bundle's items the player had in the last frame
  } awaitedBundle{};
  /// Changes that may be lost, for example because the game was killed.
  std::vector<Amounts> uncertainChanges{};

  /// The coins and gems that an item of the catalog holds.
  static Amounts ContentsOf(std::string_view itemId);

  /// Adds what the player has earned or spent. Spent amounts are negative. With `isCertain` false, the change
  /// may be lost, for example because the game was killed before it saved the change.
  void Add(const Amounts& change, bool isCertain = true);
  /// The balances that the account should have after `levelsWon` levels.
  Amounts ExpectedBalances(int levelsWon) const;
  /// Finds out which of the uncertain changes have happened, and whether `linkReward` was paid: those that
  /// lead to these `balances`. Returns false if no combination of them does.
  bool ResolveUncertainChanges(const Amounts& balances, int levelsWon, const Amounts& linkReward);
};

}  // namespace QIV::Debug
