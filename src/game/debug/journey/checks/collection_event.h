// What a robot has seen of collection events.
#pragma once

namespace QIV::Debug {

/// What a robot has done in collection events. Stored for each account (see Robot::AccountMemory).
struct CollectionEventRecord {
  /// True if the journey's goal requires events. The robot then plays in each event, and sleeps until events
  /// begin and end.
  bool seeksEvents = false;
  int levelsWon = 0;
  int rewardsOfGroup = 0;   // claimed in the current group
  int rewardingGroups = 0;  // finished groups that have brought a reward
};

}  // namespace QIV::Debug
