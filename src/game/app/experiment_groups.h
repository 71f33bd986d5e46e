// The player's groups in the two experiments on levels.
#pragma once
#include "game/backend/level_lists.h"

namespace QIV {

class ExperimentGroups {
 public:
  enum class Group { None, A, B };

  /// Called when the GameService is created. Reports the player's groups in both experiments to the
  /// attribution service. Keeps the funnel group for this run: it decides which levels the player gets.
  void Join();
  /// The player's group in the hopper experiment. Unlike the funnel group, it may change during a run.
  static Group HopperGroup();
  Group FunnelGroup() const { return funnelGroup; }
  void SetFunnelGroup(Group group) { funnelGroup = group; }
  /// Returns the levels for the funnel group, or `standard` if there is no group or no list for it.
  Engine::Asset<Backend::AllLevelData> Levels(Engine::Asset<Backend::AllLevelData> standard) const;

 private:
  Group funnelGroup = Group::None;
};

}  // namespace QIV
