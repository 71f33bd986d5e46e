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
  const double rounds = Frame::Time() / double(std::max(every, 0.01f)) + double(phase);
  const auto part = float(rounds - std::floor(rounds));
  const float wave = strength * (curve.Empty() ? std::sin(2 * pi * part) : curve.At(part));
  const float size = !grow.Empty()      ? grow.At(part)
                     : drift != Vec3(0) ? std::sqrt(std::max(0.f, std::sin(pi * part * std::sqrt(part))))
                                        : 1;
  spun = glm::mod(spun + spin * (strength * Frame::Delta()), 360.f);
  Transform& transform = GetTransform();
  transform.SetLocalPosition(restPosition + restRotation * (bob * wave + drift * part));
  transform.SetLocalRotation(restRotation * FromEuler(spun + sway * wave));
  transform.SetLocalScale(restScale * (1.f + swell * wave) * size);
}

}  // namespace Engine
