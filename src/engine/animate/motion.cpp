#include "engine/animate/motion.h"

#include <cmath>
#include <numbers>

#include "engine/scene/frame.h"

namespace Engine {

ENGINE_REGISTER(Motion);

void Motion::Created() {
  const Transform& transform = GetTransform();
  restPosition = transform.LocalPosition();
  restRotation = transform.LocalRotation();
  restScale = transform.LocalScale();
}

/// Moves, turns and scales the object as its fields say for the present time.
void Motion::Update() {
  constexpr float pi = std::numbers::pi_v<float>;
  const float secondsPerCycle = std::max(every, 0.01f);
  const double cycles = Frame::Time() / double(secondsPerCycle) + double(phase);
  const auto time = float(cycles - std::floor(cycles));  // in the present cycle, from 0 to 1
  // `swing` goes to and fro, while `time` jumps back to 0 after each cycle.
  const float swing = strength * (curve.Empty() ? std::sin(2 * pi * time) : curve.At(time));
  spinAngles = glm::mod(spinAngles + spin * (strength * Frame::Delta()), 360.f);
  const Vec3 offset = bob * swing + drift * time;
  const Vec3 angles = spinAngles + sway * swing;
  const Vec3 swellingScale = 1.f + swell * swing;
  Transform& transform = GetTransform();
  transform.SetLocalPosition(restPosition + restRotation * offset);
  transform.SetLocalRotation(restRotation * FromEuler(angles));
  transform.SetLocalScale(restScale * swellingScale * GrowthAt(time));
}

/// Returns the object's scale in a cycle. Without `grow`, a drifting object grows from 0 and shrinks again,
/// so that its jump back to the start isn't seen.
float Motion::GrowthAt(float time) const {
  constexpr float pi = std::numbers::pi_v<float>;
  if (!grow.Empty()) return grow.At(time);
  if (drift == Vec3(0)) return 1;
  return std::sqrt(std::max(0.f, std::sin(pi * time * std::sqrt(time))));
}

}  // namespace Engine
