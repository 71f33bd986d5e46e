// Reports levels to analytics and to the level server.
#pragma once
#include "game/gameplay/level/i_level_host.h"

namespace QIV::LevelReports {

void SendLevelStart(const Gameplay::LevelStart& start);
/// Only standard levels are reported to the level server.
void SendLevelEnd(const Gameplay::LevelReport& report);

}  // namespace QIV::LevelReports
