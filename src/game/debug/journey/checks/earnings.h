// What a robot has seen coming into its purse, apart from any balance that game or backend keep.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QIV::Debug {

/// Known of an account (Robot::OfAccount). The balances must be the first ones plus all of this, or something
/// is lost or doubled.
struct Earnings {
  struct Amounts {
    int coins = 0, gems = 0;
    Amounts& operator+=(const Amounts& other) {
      coins += other.coins, gems += other.gems;
      return *this;
    }
    friend bool operator==(const Amounts&, const Amounts&) = default;
  };
  std::optional<Amounts> first{};   // of the new account, or since a full disk
  std::map<int, Amounts> levels{};  // by the level's number; one that a kill took back is paid anew
  /// What was collected, and prices as negatives. Purchases of items and coins are counted by purchases.cpp.
  Amounts other{};
  Amounts linkReward{};  // for connecting with friends: it comes once, or a mishap has taken it
  bool linkRewardPaid = false;
  bool storeOrderIsOpen = false;  // paid, and perhaps not granted yet: nothing can be compared
  bool afterFullDisk = false;     // what is known begins there, and not with the account
  bool areUnknown = false;        // a full disk may have cost some: the next sure balances are the first
  /// The item that was bought last, until some of its contents have come.
  struct {
    std::string itemId;
    int owned = 0;  // of its contents, when last seen
  } awaited{};
  std::vector<Amounts> unsure{};  // from the frame of a kill: each counts wholly or not at all

  /// The coins and gems that an item of the catalog holds.
  static Amounts ContentsOf(std::string_view itemId);

  /// For a player who has won so many levels.
  Amounts Expected(int levelsWon) const;
  /// True when these balances are what was earned. The link reward counts from when they first hold it.
  bool Explain(const Amounts& owned, int levelsWon);
};

}  // namespace QIV::Debug
