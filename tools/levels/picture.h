// Pictures that show many levels at a glance.
#pragma once
#include <string>

namespace Levels {

/// Draws the start of each level from number `from` to number `to`. Returns false if there are no such
/// levels, or if `file` can't be written.
bool DrawLevels(const std::string& file, int from, int to);

}  // namespace Levels
