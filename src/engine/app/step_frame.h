// One frame of everything, in the order that all behaviours rely on.
#pragma once

namespace Engine {

/// The window's events have been taken before. Without `draw` nothing is rendered, for callers that need only
/// a later frame.
void StepFrame(double seconds, bool draw = true);

}  // namespace Engine
