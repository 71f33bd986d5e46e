// In which group of the two experiments on levels the player is.
#pragma once
#include "game/backend/level_lists.h"

namespace QIV {

class ExperimentGroups {
 public:
  enum class Group { None, A, B };

  /// When the game root is made: settles the funnel's group for this run, and reports both to attribution.
  void Join();
  /// Asked anew each time.
  static Group Hopper();
  Group Funnel() const { return funnel; }
  void SetFunnel(Group group) { funnel = group; }
  /// The list of the funnel's group; `standard` outside the experiment, or when content has none for it.
  Engine::Asset<Backend::AllLevelData> Levels(Engine::Asset<Backend::AllLevelData> standard) const;

 private:
  Group funnel = Group::None;
};

}  // namespace QIV
