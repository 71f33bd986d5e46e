#pragma once
#include "engine/describe/names.h"

namespace Engine {

// clang-format off
enum class Ease {
  Linear,
  Smooth,           // starts and ends at rest
  Out, In, Spring,  // Spring overshoots slightly
  InSine, OutSine, InOutSine,
  InQuad, OutQuad, InOutQuad,
  InCubic, OutCubic, InOutCubic,
  InQuart, OutQuart, InOutQuart,
  InQuint, OutQuint, InOutQuint,
  InExpo, OutExpo, InOutExpo,
  InCirc, OutCirc, InOutCirc,
  InBack, OutBack, InOutBack,  // overshoot slightly at the start, at the end, or at both
  InElastic, OutElastic, InOutElastic,
  InBounce, OutBounce, InOutBounce,
};
// clang-format on

/// Returns the progress of a movement when the fraction `time` of its duration has passed. Both go from 0 to
/// 1, but with some eases the progress leaves this range on the way.
float Eased(Ease ease, float time);

struct EaseNames : Enum<Ease::Linear, Ease::InOutBounce> {
  /// Also accepts a lower-case first letter, as in ease=out or ease=inBack.
  static std::optional<Ease> Value(std::string_view name);
};
EaseNames Names(Ease);

}  // namespace Engine
