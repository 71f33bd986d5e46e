/*
 * Reserves room in the turn's lists up front and turns its wait counters into one line of text.
 */
#include "game/gameplay/rack/running_turn.h"

namespace QIV::Gameplay {

RunningTurn::RunningTurn() {
  placedBubbles.reserve(3);
  pendingEffectsFinishedChecks.reserve(8);
  matchedBubblesInformation.reserve(64);
  currentScoreInformation.reserve(64);
}

std::string RunningTurn::DescribeWaits() const {
  std::string text(Engine::NamesOf<RackState>::Name(state));
  // Skips counts of zero, so an idle rack yields little more than its state's name. Two falling
  // bubbles add ", falling 2".
  auto addIfAny = [&text](const char* what, int count) {
    if (count) text += std::string(", ") + what + ' ' + std::to_string(count);
  };
  addIfAny("in flight", variables.bubblesInFlight);
  addIfAny("gliding", variables.bubblesLerping);
  addIfAny("effects", static_cast<int>(pendingEffectsFinishedChecks.size()));
  addIfAny("matched but not popped", matchedBubblesToPop);
  addIfAny("falling", fallingBubbles);
  // Index 0 is a valid field, so addIfAny, which skips 0, doesn't fit here.
  if (resolveComponentsIndex >= 0)
    text += ", resolving components of field " + std::to_string(resolveComponentsIndex);
  if (isPausingInput) text += ", input paused";
  return text;
}

}  // namespace QIV::Gameplay
