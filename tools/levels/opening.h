// Starts levels, and checks their first shots.
#pragma once
#include <functional>
#include <map>

#include "levels/level_files.h"

namespace QIV::Debug {
class RobotPlayer;
}

namespace Levels {

/// Starts each level in turn, and calls `onReady` when it is ready for the first shot.
void ForEachLevelStart(const std::map<int, LevelFile>& levels,
                       const std::function<void(int level, const QIV::Debug::RobotPlayer&)>& onReady);

/// Prints the levels where nearly all possible first shots only reach stones and animals, and returns their
/// number.
int ReportUselessFirstShots(const std::map<int, LevelFile>& levels);

}  // namespace Levels
