// Levels at a glance.
#pragma once
#include <string>

namespace Levels {

/// Each as a phone shows it when it begins, ten in a row. False when there are none, or the disk refuses.
bool DrawLevels(const std::string& file, int from, int to);

}  // namespace Levels
