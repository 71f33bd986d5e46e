// Runs a frame of the whole engine: input, physics, behaviours, animation, drawing and sound.
#pragma once

namespace Engine {

/// Call it after Window::TakeEvents. To skip frames quickly, turn `draw` off: nothing is drawn then.
void StepFrame(double seconds, bool draw = true);

}  // namespace Engine
