// The option --level: plays one level in debug mode, and saves nothing.
#pragma once
#include <optional>

#include "engine/app/command_line.h"

namespace QIV {

class LevelTrial {
 public:
  Engine::Option Option();
  bool IsRequested() const { return level.has_value(); }
  /// Called before the first scene. Throws if there is no such level.
  void Begin() const;

 private:
  std::optional<int> level;
};

}  // namespace QIV
