#include "engine/animate/ease.h"

#include <algorithm>
#include <cmath>

namespace Engine {

namespace {

constexpr float pi = 3.14159265f;

/// A curve from 0,0 to 1,1 with two handles, like cubic-bezier() in CSS.
float Bezier(float x1, float y1, float x2, float y2, float x) {
  auto at = [](float a, float b, float t) {
    const float s = 1 - t;
    return 3 * s * s * t * a + 3 * s * t * t * b + t * t * t;
  };
  float low = 0, high = 1;  // x grows with t, so bisection finds t
  for (int i = 0; i < 20; ++i) {
    const float middle = (low + high) / 2;
    (at(x1, x2, middle) < x ? low : high) = middle;
  }
  return at(y1, y2, (low + high) / 2);
}

float OutBounce(float p) {
  constexpr float span = 2.75f, height = span * span;
  for (auto [until, middle, floor] :
       {std::array{1.f, 0.f, 0.f}, {2.f, 1.5f, 0.75f}, {2.5f, 2.25f, 0.9375f}, {span, 2.625f, 0.984375f}})
    if (p < until / span || until == span) return height * (p - middle / span) * (p - middle / span) + floor;
  return 1;
}

// Computes the curves from InSine to InBounce. The Out and InOut curves are derived from these.
float In(Ease ease, float p) {
  switch (ease) {
    case Ease::InSine: return 1 - std::cos(p * pi / 2);
    case Ease::InQuad: return p * p;
    case Ease::InCubic: return p * p * p;
    case Ease::InQuart: return p * p * p * p;
    case Ease::InQuint: return p * p * p * p * p;
    case Ease::InExpo: return std::exp2(10 * (p - 1)) - (1 - p) / 1024;
    case Ease::InCirc: return 1 - std::sqrt(std::max(0.f, 1 - p * p));
    case Ease::InBack: return p * p * (2.70158f * p - 1.70158f);
    case Ease::InElastic: return -std::exp2(10 * (p - 1)) * std::sin((p - 1.075f) * 2 * pi / 0.3f);
    case Ease::InBounce: return 1 - OutBounce(1 - p);
    default: return p;
  }
}

}  // namespace

float Eased(Ease ease, float part) {
  if (part <= 0) return 0;
  if (part >= 1) return 1;
  switch (ease) {
    case Ease::Linear: return part;
    case Ease::Smooth: return part * part * (3 - 2 * part);
    case Ease::Out: return Bezier(0.22f, 1, 0.36f, 1, part);
    case Ease::In: return Bezier(0.55f, 0, 0.85f, 0.36f, part);
    case Ease::Spring: return Bezier(0.34f, 1.56f, 0.64f, 1, part);
    default: break;
  }
  const int place = static_cast<int>(ease) - static_cast<int>(Ease::InSine);
  const Ease in = static_cast<Ease>(static_cast<int>(ease) - place % 3);
  if (place % 3 == 0) return In(in, part);
  if (place % 3 == 1) return 1 - In(in, 1 - part);
  return part < 0.5f ? In(in, part * 2) / 2 : 1 - In(in, 2 - part * 2) / 2;
}

std::optional<Ease> EaseNames::Value(std::string_view name) {
  for (Ease ease : Values()) {
    const std::string_view known = Name(ease);
    if (name.size() == known.size() && name.substr(1) == known.substr(1) && (name[0] | 32) == (known[0] | 32))
      return ease;
  }
  return {};
}

}  // namespace Engine
