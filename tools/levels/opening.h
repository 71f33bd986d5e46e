// How levels begin.
#pragma once
#include <functional>
#include <map>

#include "levels/level_files.h"

namespace QIV::Debug {
class RobotPlayer;
}

namespace Levels {

/// Starts one after the other and calls `look` when the first shot could fall.
void AtEachOpening(const std::map<int, LevelFile>& levels,
                   const std::function<void(int level, const QIV::Debug::RobotPlayer&)>& look);

/// How many levels let hardly any first shot land beside something that matches, breaks or goes off.
int CheckOpenings(const std::map<int, LevelFile>& levels);

}  // namespace Levels
