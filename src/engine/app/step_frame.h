// One frame of everything, in the order that all behaviours rely on.
#pragma once

namespace Engine {

/// Lasts that long; the window's events have been taken before. Who looks at a later frame alone need not draw this one.
void StepFrame(double seconds, bool draw = true);

}  // namespace Engine
