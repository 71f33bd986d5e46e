// The progress of the tutorials as the player's record stores it.
#pragma once
#include <cstdint>

#include "engine/describe/description.h"

namespace Vexo::FTUE {

/// Steps are values of FTUEStep, and states are values of FTUEStepProgressState. A higher state means more
/// progress.
struct FTUEStepSaveData {
  static void Describe(Engine::Description<FTUEStepSaveData>& d);
  bool operator==(const FTUEStepSaveData&) const = default;

  std::int32_t currentlyActiveFTUEFlowStep = 0;
  std::vector<std::int32_t> steps{}, stepFinishedStates{};  // one state for each step
};

}  // namespace Vexo::FTUE
