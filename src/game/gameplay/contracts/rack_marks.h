// Whether debug lines mark what happens on the rack.
#pragma once
#include "engine/base/state.h"

namespace QIV::Gameplay {

/// Off until a developer switches it on in the debug menu, which only debug builds load.
class RackMarks {
 public:
  static bool Shown() { return Engine::State::Part<RackMarks>().shown; }
  static void Show(bool show) { Engine::State::Part<RackMarks>().shown = show; }

 private:
  bool shown = false;
};

}  // namespace QIV::Gameplay
