// Runs a frame of the whole engine: input, physics, behaviours, animation, drawing and sound.
#pragma once

namespace Engine {

/// Call this function after Window::TakeEvents. To skip frames quickly, set `draw` to false.
void StepFrame(double seconds, bool draw = true);

}  // namespace Engine
