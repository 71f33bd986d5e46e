/*
 * Evaluates a curve by finding the two keys around a time and blending their values and tangents.
 */
#include "engine/base/curve.h"

namespace Engine {

float Curve::At(float time) const {
  if (keys.empty()) return 0;
  if (time <= keys.front().time) return keys.front().value;
  if (time >= keys.back().time) return keys.back().value;
  std::size_t i = 0;
  while (keys[i + 1].time <= time) ++i;
  // Hermite interpolation between the keys before and after `time`.
  const Key &a = keys[i], &b = keys[i + 1];
  // Tangents are slopes over time, so `span` scales them to `t`, which runs from 0 to 1.
  const float span = b.time - a.time, t = (time - a.time) / span, t2 = t * t, t3 = t2 * t;
  return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * span * a.tangentOut +
         (3 * t2 - 2 * t3) * b.value + (t3 - t2) * span * b.tangentIn;
}

}  // namespace Engine
