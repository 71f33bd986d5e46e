// The switch for the rack's debug lines.
#pragma once
#include "engine/base/state.h"

namespace QIV::Gameplay {

/// Whether the rack draws debug lines. Developers switch them on in the debug menu of debug builds.
class RackMarks {
 public:
  static bool Shown() { return Engine::State::Get<RackMarks>().shown; }
  static void Show(bool show) { Engine::State::Get<RackMarks>().shown = show; }

 private:
  bool shown = false;
};

}  // namespace QIV::Gameplay
