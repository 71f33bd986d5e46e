/*
 * Registers TimeManager, whose update moves each game clock forward by one frame.
 */
#include "game/core/time/time.h"

namespace Vexo {

ENGINE_REGISTER(TimeManager, InstantDestruction);

void TimeManager::Update() {
  Time::Update();
  Time::UI::Update();
  Time::GamePlay::Update();
  Time::Animation::Update();
  Time::LevelTime::Update();
}

}  // namespace Vexo
