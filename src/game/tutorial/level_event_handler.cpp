#include "game/tutorial/level_event_handler.h"

namespace Vexo::FTUE {

void LevelEventHandler::Describe(Engine::Description<LevelEventHandler>& d) {
  d.Base<SceneBehaviour>().Fields<&LevelEventHandler::levelEventsThresholdSetup>();
}

ENGINE_REGISTER(LevelEventHandler);

void LevelEventHandler::FireLevelEvent(LevelEvent eventType, int levelIndex) {
  Entry& entry = Of(eventType);
  int threshold = 0;
  levelEventsThresholdSetup.TryGetValue(eventType, threshold);
  if (++entry.fired < threshold) return;
  entry.fired = 0;
  if (eventType == LevelEvent::LevelQuit) ResetLevelStartedCount();
  OnAnyLevelEvent.CallListeners(eventType, levelIndex);
  entry.listeners.CallListeners(levelIndex);
}

}  // namespace Vexo::FTUE
