// What a robot has met of collection events.
#pragma once

namespace QIV::Debug {

/// Known of an account (Robot::OfAccount).
struct CollectionEventRecord {
  bool isTheGoal = false;  // the robot seeks events out, and waits for their start and their end
  int levelsWon = 0;
  int rewardsOfGroup = 0;   // claimed in the group that it is in
  int rewardingGroups = 0;  // finished ones that have brought a reward
};

}  // namespace QIV::Debug
