// The points that pop up where the player has scored them.
#pragma once
#include "engine/base/math.h"
#include "engine/describe/names.h"

namespace QIV::Gameplay {

enum class ScoreReason : std::int32_t { None = 0, Match = 1, Destroy = 2, Drop = 3 };
Engine::Enum<ScoreReason::None, ScoreReason::Drop> Names(ScoreReason);

struct UIScoreInformation {
  Engine::Vec3 position{0};
  Engine::Colour color;
  ScoreReason reason = ScoreReason::None;
  float delay = 0;  // seconds
};

}  // namespace QIV::Gameplay
