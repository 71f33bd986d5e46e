// The progress of the tutorials as the player's record stores it.
#pragma once
#include <cstdint>

#include "engine/describe/description.h"

namespace Vexo::FTUE {

/// Stores FTUEStep and, in stepFinishedStates, FTUEStepProgressState as numbers. A higher state means more
/// progress.
struct FTUEStepSaveData {
  static void Describe(Engine::Description<FTUEStepSaveData>& d);
  bool operator==(const FTUEStepSaveData&) const = default;

  std::int32_t currentlyActiveFTUEFlowStep = 0;
  std::vector<std::int32_t> steps{}, stepFinishedStates{};  // parallel
};

}  // namespace Vexo::FTUE
