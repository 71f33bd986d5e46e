// One frame of everything, in the order that all behaviours rely on.
#pragma once

namespace Engine {

/// Lasts that long; the window's events have been taken before. Draws when there are pictures.
void StepFrame(double seconds);

}  // namespace Engine
