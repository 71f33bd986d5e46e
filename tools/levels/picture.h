// All levels at a glance.
#pragma once
#include <string>

namespace Levels {

/// Each as a phone shows it when it begins, ten in a row. False when the disk refuses.
bool DrawLevels(const std::string& file);

}  // namespace Levels
