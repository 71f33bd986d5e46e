// What analytics and the level server hear of a level.
#pragma once
#include "game/gameplay/level/i_level_host.h"

namespace QIV::LevelReports {

void SendLevelStart(const Gameplay::LevelStart& start);
/// The level server hears of standard levels only.
void SendLevelEnd(const Gameplay::LevelReport& report);

}  // namespace QIV::LevelReports
