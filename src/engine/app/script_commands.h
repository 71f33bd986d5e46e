// The lines of an InputScript that need more than input: tap NAME, wait, away and shot.
#pragma once
#include <string>

namespace Engine {

/// For the frame, before the input's step. A name that doesn't come within a minute of game time is an error,
/// and ends the program.
void RunScriptCommands();

/// Draws the frame once more and writes it as a PNG file. Throws when nothing draws, or it can't be written.
void WriteShot(const std::string& file);

}  // namespace Engine
