// What a robot has seen of collection events.
#pragma once

namespace QIV::Debug {

/// What a robot has done in collection events. Stored for each account (see Robot::AccountMemory).
struct CollectionEventRecord {
  bool isTheGoal = false;  // the robot seeks events out, and waits for their start and their end
  int levelsWon = 0;
  int rewardsOfGroup = 0;   // claimed in the current group
  int rewardingGroups = 0;  // finished groups that have brought a reward
};

}  // namespace QIV::Debug
