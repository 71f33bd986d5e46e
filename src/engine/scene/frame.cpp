#include "engine/scene/frame.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Times {
  std::uint32_t number = 0;
  double time = 0;
  float delta = 0, unscaled = 0, scale = 1;
};
Times& TimesState() { return State::Part<Times>(); }
}  // namespace

std::uint32_t Frame::Number() { return TimesState().number; }
double Frame::Time() { return TimesState().time; }
float Frame::Delta() { return TimesState().delta; }
float Frame::UnscaledDelta() { return TimesState().unscaled; }
void Frame::SetTimeScale(float scale) { TimesState().scale = scale; }

void Frame::Advance(double seconds) {
  auto& now = TimesState();
  ++now.number;
  const double scaled = seconds * double(now.scale);
  now.time += scaled;
  now.delta = static_cast<float>(scaled);
  now.unscaled = static_cast<float>(seconds);
}

Frame::Fixed::Fixed(float step) : outer(TimesState().delta) { TimesState().delta = step; }
Frame::Fixed::~Fixed() { TimesState().delta = outer; }

}  // namespace Engine
