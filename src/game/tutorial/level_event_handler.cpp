#include "game/tutorial/level_event_handler.h"

namespace Vexo::FTUE {

void LevelEventHandler::Describe(Engine::Description<LevelEventHandler>& d) {
  d.Base<SceneBehaviour>().Fields<&LevelEventHandler::levelEventsThresholdSetup>();
}

ENGINE_REGISTER(LevelEventHandler);

void LevelEventHandler::FireLevelEvent(LevelEvent eventType, int levelIndex) {
  Entry& entry = EntryOf(eventType);
  int threshold = 0;  // stays 0 if content sets none
  levelEventsThresholdSetup.TryGetValue(eventType, threshold);
  if (++entry.timesFired < threshold) return;
  entry.timesFired = 0;
  // The player may quit before LevelStarted has reached its threshold. The next level then counts from 0
  // again.
  if (eventType == LevelEvent::LevelQuit) ResetLevelStartedCount();
  OnAnyLevelEvent.CallListeners(eventType, levelIndex);
  entry.listeners.CallListeners(levelIndex);
}

}  // namespace Vexo::FTUE
