#include "engine/animate/ease.h"

#include <algorithm>
#include <cmath>

namespace Engine {

namespace {

constexpr float pi = 3.14159265f;

/// Returns the height of a curve at `x`. The curve leads from 0,0 to 1,1 and has two handles, like
/// cubic-bezier() in CSS.
float Bezier(float x1, float y1, float x2, float y2, float x) {
  auto coordinate = [](float handle1, float handle2, float t) {
    const float s = 1 - t;
    return 3 * s * s * t * handle1 + 3 * s * t * t * handle2 + t * t * t;
  };
  float low = 0, high = 1;  // x grows with t, so bisection finds t
  for (int i = 0; i < 20; ++i) {
    const float middle = (low + high) / 2;
    (coordinate(x1, x2, middle) < x ? low : high) = middle;
  }
  return coordinate(y1, y2, (low + high) / 2);
}

/// Rises to 1, then bounces back from there three times. These four movements are parabolas, each half as
/// long as the one before, and a quarter as deep. The first begins in its middle, at its lowest point.
float OutBounce(float time) {
  constexpr float duration = 1 + 1 + 0.5f + 0.25f;  // of the four movements, if the first one takes 1
  // Returns the height at `time`. The lowest point is `depth` below 1.
  auto parabola = [time](float lowestTime, float depth) {
    constexpr float steepness = duration * duration;  // rises by 1 in the time of the first movement
    return steepness * (time - lowestTime) * (time - lowestTime) + (1 - depth);
  };
  if (time < 1 / duration) return parabola(0, 1);
  // The lowest point of each bounce is in the middle of its time, such as 1.5 for the bounce from 1 to 2.
  if (time < 2 / duration) return parabola(1.5f / duration, 1 / 4.f);
  if (time < 2.5f / duration) return parabola(2.25f / duration, 1 / 16.f);
  return parabola(2.625f / duration, 1 / 64.f);
}

/// Computes the curves from InSine to InBounce. The Out and InOut curves are derived from these.
float EaseIn(Ease ease, float time) {
  switch (ease) {
    case Ease::InSine: return 1 - std::cos(time * pi / 2);
    case Ease::InQuad: return time * time;
    case Ease::InCubic: return time * time * time;
    case Ease::InQuart: return time * time * time * time;
    case Ease::InQuint: return time * time * time * time * time;
    case Ease::InExpo: return std::exp2(10 * (time - 1)) - (1 - time) / 1024;  // begins at exactly 0
    case Ease::InCirc: return 1 - std::sqrt(std::max(0.f, 1 - time * time));
    case Ease::InBack: return time * time * (2.70158f * time - 1.70158f);  // first goes back by a tenth
    case Ease::InElastic: return -std::exp2(10 * (time - 1)) * std::sin((time - 1.075f) * 2 * pi / 0.3f);
    case Ease::InBounce: return 1 - OutBounce(1 - time);
    default: return time;
  }
}

}  // namespace

float Eased(Ease ease, float time) {
  if (time <= 0) return 0;
  if (time >= 1) return 1;
  switch (ease) {
    case Ease::Linear: return time;
    case Ease::Smooth: return time * time * (3 - 2 * time);
    case Ease::Out: return Bezier(0.22f, 1, 0.36f, 1, time);
    case Ease::In: return Bezier(0.55f, 0, 0.85f, 0.36f, time);
    case Ease::Spring: return Bezier(0.34f, 1.56f, 0.64f, 1, time);
    default: break;
  }
  // The others come in groups of three: InSine, OutSine, InOutSine and so on.
  const int placeInGroup = (static_cast<int>(ease) - static_cast<int>(Ease::InSine)) % 3;
  const Ease in = static_cast<Ease>(static_cast<int>(ease) - placeInGroup);
  if (placeInGroup == 0) return EaseIn(in, time);
  if (placeInGroup == 1) return 1 - EaseIn(in, 1 - time);
  return time < 0.5f ? EaseIn(in, time * 2) / 2 : 1 - EaseIn(in, 2 - time * 2) / 2;
}

std::optional<Ease> EaseNames::Value(std::string_view name) {
  // The case of the first letter doesn't matter.
  auto toLower = [](char letter) { return letter | 32; };  // in ASCII, this bit is the case
  for (Ease ease : Values()) {
    const std::string_view known = Name(ease);
    if (name.size() == known.size() && name.substr(1) == known.substr(1) &&
        toLower(name[0]) == toLower(known[0]))
      return ease;
  }
  return {};
}

}  // namespace Engine
