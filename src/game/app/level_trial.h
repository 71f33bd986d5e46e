// --level: a developer tries one level, in debug mode and on files that go with the game.
#pragma once
#include <optional>

#include "engine/app/command_line.h"

namespace QIV {

class LevelTrial {
 public:
  Engine::Option Option();
  bool Wanted() const { return level.has_value(); }
  /// Before the first scene. Throws when there is no such level.
  void Begin() const;

 private:
  std::optional<int> level;
};

}  // namespace QIV
