// Runs the commands of an InputScript that need more than input events: tap NAME, wait, away and shot.
#pragma once
#include <string>

namespace Engine {

/// Call this function in each frame, before Input::Step. Ends the program with an error if a named target
/// can't be tapped within a minute of unscaled game time.
void RunScriptCommands();

/// Draws the frame once more and writes it as a PNG file. Throws without graphics, or if it can't write the
/// file.
void WriteScreenshot(const std::string& file);

}  // namespace Engine
