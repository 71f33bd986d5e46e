// Passes the window's events on to Input.
#pragma once

union SDL_Event;

namespace Engine {

/// Handles fingers, mouse, wheel, keys and typed text, and ignores all other events.
void TakeInput(const SDL_Event& event);

}  // namespace Engine
