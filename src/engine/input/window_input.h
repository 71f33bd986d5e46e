// Takes over what the window reports.
#pragma once

union SDL_Event;

namespace Engine {

/// Fingers, mouse, wheel and keys; all others are left alone.
void TakeInput(const SDL_Event& event);

}  // namespace Engine
