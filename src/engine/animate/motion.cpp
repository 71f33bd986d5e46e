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

void Motion::Update() {
  constexpr float pi = std::numbers::pi_v<float>;
  seconds += double(Frame::Delta());
  const double rounds = seconds / double(std::max(every, 0.01f)) + double(phase);
  const auto part = float(rounds - std::floor(rounds));
  const float wave = curve.Empty() ? std::sin(2 * pi * part) : curve.At(part);
  const float size = !grow.Empty()      ? grow.At(part)
                     : drift != Vec3(0) ? std::sqrt(std::max(0.f, std::sin(pi * part * std::sqrt(part))))
                                        : 1;
  Vec3 turn = sway * wave;
  for (int axis = 0; axis < 3; ++axis) turn[axis] += float(std::fmod(double(spin[axis]) * seconds, 360));
  Transform& transform = GetTransform();
  transform.SetLocalPosition(restPosition + restRotation * (bob * wave + drift * part));
  transform.SetLocalRotation(restRotation * FromEuler(turn));
  transform.SetLocalScale(restScale * (1.f + swell * wave) * size);
}

}  // namespace Engine
