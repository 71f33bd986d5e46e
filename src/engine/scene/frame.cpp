/*
 * Advance() stores the frame's clock in the engine state, where the getters read it and a
 * DeltaOverride temporarily replaces the scaled length.
 */
#include "engine/scene/frame.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
struct FrameTimes {
  std::uint32_t number = 0;
  double time = 0;
  float delta = 0, unscaledDelta = 0, timeScale = 1;
};
FrameTimes& CurrentTimes() { return State::Get<FrameTimes>(); }
}  // namespace

std::uint32_t Frame::Number() { return CurrentTimes().number; }
double Frame::Time() { return CurrentTimes().time; }
float Frame::Delta() { return CurrentTimes().delta; }
float Frame::UnscaledDelta() { return CurrentTimes().unscaledDelta; }
// Takes effect at the next Advance(); until then Delta() keeps its value.
void Frame::SetTimeScale(float scale) { CurrentTimes().timeScale = scale; }

void Frame::Advance(double seconds) {
  auto& now = CurrentTimes();
  ++now.number;
  // At scale 0.5, a frame of 0.02 s adds 0.01 to the time.
  const double scaled = seconds * double(now.timeScale);
  now.time += scaled;
  now.delta = static_cast<float>(scaled);
  now.unscaledDelta = static_cast<float>(seconds);
}

// Nested overrides must end in reverse order, as each restores the length it found.
Frame::DeltaOverride::DeltaOverride(float step) : previous(CurrentTimes().delta) {
  CurrentTimes().delta = step;
}
Frame::DeltaOverride::~DeltaOverride() { CurrentTimes().delta = previous; }

}  // namespace Engine
