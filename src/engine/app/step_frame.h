// One frame of everything, in the order that all behaviours rely on.
#pragma once

namespace Engine {

/// Call it after Window::TakeEvents. Without `draw` nothing is rendered: for callers that only need a later
/// frame.
void StepFrame(double seconds, bool draw = true);

}  // namespace Engine
