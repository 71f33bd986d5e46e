// Easing curves.
#pragma once
#include "engine/describe/names.h"

namespace Engine {

// clang-format off
enum class Ease {
  Linear,
  Smooth,           // starts and ends at rest
  Out, In, Spring,  // our own: soft, with a slight overshoot
  InSine, OutSine, InOutSine,
  InQuad, OutQuad, InOutQuad,
  InCubic, OutCubic, InOutCubic,
  InQuart, OutQuart, InOutQuart,
  InQuint, OutQuint, InOutQuint,
  InExpo, OutExpo, InOutExpo,
  InCirc, OutCirc, InOutCirc,
  InBack, OutBack, InOutBack,  // a little beyond, and back
  InElastic, OutElastic, InOutElastic,
  InBounce, OutBounce, InOutBounce,
};
// clang-format on

/// The progress of a movement after this part of its time, both from 0 to 1.
float Eased(Ease ease, float part);

struct EaseNames : Enum<Ease::Linear, Ease::InOutBounce> {
  /// Content may write them small: ease=out, ease=inBack.
  static std::optional<Ease> Value(std::string_view name);
};
EaseNames Names(Ease);

}  // namespace Engine
