// Hands what happens around a level to the steps that wait for it.
#pragma once
#include <array>

#include "game/collections/dictionary.h"
#include "game/core/ids/level_event.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::FTUE {

/// A step, or a component of one, that belongs to a level.
class ILevelFlowElement {
 public:
  virtual ~ILevelFlowElement() = default;
  /// From 0; negative: no level.
  virtual int LevelIndex() const = 0;
  /// A player who is past that level has no need of it, nor of any step before it.
  virtual bool SaveOnPassingTheLevel() const = 0;
  virtual LevelEvent LastLevelEvent() const = 0;
};

class LevelEventHandler : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<LevelEventHandler>& d);

  /// Called before the listeners of any event.
  EventList<LevelEvent, int /*levelIndex*/> OnAnyLevelEvent{2};

  EventList<int /*levelIndex*/>& GetLevelEvent(LevelEvent eventType) { return Of(eventType).listeners; }
  /// With a threshold of N, every Nth call reaches the listeners.
  void FireLevelEvent(LevelEvent eventType, int levelIndex);
  /// Forgets a start that only one of its senders has told, as that of a level that was left early.
  void RestartCountdownOfStart() { Of(LevelEvent::LevelStarted).fired = 0; }

 private:
  struct Entry {
    EventList<int> listeners{2};
    int fired = 0;
  };
  Entry& Of(LevelEvent eventType) { return levelEvents.at(static_cast<std::size_t>(eventType)); }

  GCFree::Dictionary<LevelEvent, int> levelEventsThresholdSetup;  // 1 for those that it leaves out
  std::array<Entry, Engine::NamesOf<LevelEvent>::Values().size()> levelEvents;
};

}  // namespace Vexo::FTUE
