#include "engine/scene/frame.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Times {
  std::uint32_t number = 0;
  double time = 0;
  float delta = 0, unscaled = 0, scale = 1;
};
Times& Now() { return State::Part<Times>(); }
}  // namespace

std::uint32_t Frame::Number() { return Now().number; }
double Frame::Time() { return Now().time; }
float Frame::Delta() { return Now().delta; }
float Frame::UnscaledDelta() { return Now().unscaled; }
float Frame::TimeScale() { return Now().scale; }
void Frame::SetTimeScale(float scale) { Now().scale = scale; }

void Frame::Advance(double seconds) {
  auto& now = Now();
  ++now.number;
  const double scaled = seconds * double(now.scale);
  now.time += scaled;
  now.delta = static_cast<float>(scaled);
  now.unscaled = static_cast<float>(seconds);
}

Frame::Fixed::Fixed(float step) : outer(Now().delta) { Now().delta = step; }
Frame::Fixed::~Fixed() { Now().delta = outer; }

}  // namespace Engine
