#include "game/gameplay/rack/running_turn.h"

namespace QIV::Gameplay {

RunningTurn::RunningTurn() {
  lerpingBubbles.reserve(3);
  pendingEffectsFinishedChecks.reserve(8);
  matchedBubblesInformation.reserve(64);
  currentScoreInformation.reserve(64);
}

std::string RunningTurn::OpenWaits() const {
  std::string text(Engine::NamesOf<RackState>::Name(state));
  auto add = [&text](const char* what, int count) {
    if (count) text += std::string(", ") + what + ' ' + std::to_string(count);
  };
  add("in flight", variables.bubblesInFlight);
  add("gliding", variables.bubblesLerping);
  add("effects", static_cast<int>(pendingEffectsFinishedChecks.size()));
  add("matched but not popped", matchedByShot - poppedByShot);
  add("falling", droppedInTurn - droppedAndGone);
  if (resolveComponentsIndex >= 0) add("resolving components of field", resolveComponentsIndex);
  if (isPausingInput) text += ", input paused";
  return text;
}

}  // namespace QIV::Gameplay
