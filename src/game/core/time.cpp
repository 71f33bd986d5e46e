/*
 * Registers TimeManager with the engine and advances the five game clocks on its update.
 */
#include "game/core/time.h"

namespace Vexo {

static const Engine::Registered<TimeManager, InstantDestruction> registered;

void TimeManager::Update() {
  Time::Update();
  Time::UI::Update();
  Time::GamePlay::Update();
  Time::Animation::Update();
  Time::LevelTime::Update();
}

}  // namespace Vexo
