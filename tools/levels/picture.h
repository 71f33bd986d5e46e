// Pictures that show many levels at a glance.
#pragma once
#include <string>

namespace Levels {

/// Draws the levels as they begin, ten in a row. Returns false when there are none or `file` can't be
/// written.
bool DrawLevels(const std::string& file, int from, int to);

}  // namespace Levels
