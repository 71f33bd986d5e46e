// The progress of the tutorials as the player's record stores it.
#pragma once
#include <cstdint>

#include "engine/describe/description.h"

namespace Vexo::FTUE {

/// All are numbers: of FTUEStep, and of FTUEStepProgressState, in which a greater one is further.
struct FTUEStepSaveData {
  static void Describe(Engine::Description<FTUEStepSaveData>& d);
  bool operator==(const FTUEStepSaveData&) const = default;

  std::int32_t currentlyActiveFTUEFlowStep = 0;
  std::vector<std::int32_t> steps{}, stepFinishedStates{};  // parallel
};

}  // namespace Vexo::FTUE
