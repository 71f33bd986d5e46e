// Which account a device's player wants to play: usually their own, but sometimes another one.
#pragma once
#include <string>

#include "game/debug/journey/robot.h"

namespace QIV::Debug {

/// Stored for each robot (see Robot::DeviceMemory). An account can be connected with a person in the social
/// network. To return to the account, the robot logs in as this person.
struct AccountPlan {
  static constexpr const char* anyoneElse = "anyone else";

  std::string homeAccount;   // the first account of this device
  std::string homePerson;    // who is connected with `homeAccount`; may be empty
  std::string wantedPerson;  // whose account to play, or anyoneElse; empty: the robot keeps its account
  double wantedSince = 0;

  /// Makes the robot switch to the account of this person, or to anyoneElse.
  void SwitchTo(const Robot& robot, std::string person);
  /// Call this when the game may have lost the home account. The robot can only return to it by logging in as
  /// `homePerson`. If there is no such person, the next account that the robot plays becomes its home.
  void ReplaceLostHomeAccount() {
    if (homePerson.empty()) homeAccount.clear();
  }
  bool IsAtHome(const Robot& robot) const { return homeAccount.empty() || robot.AccountId() == homeAccount; }
};

/// Stored for each account (see Robot::AccountMemory).
struct ConnectedPerson {
  std::string id;  // empty until the account is connected for the first time
};

}  // namespace QIV::Debug
