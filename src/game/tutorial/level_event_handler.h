// Passes level events to the steps that wait for them.
#pragma once
#include <array>

#include "game/collections/dictionary.h"
#include "game/core/ids/level_event.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::FTUE {

/// A part of the tutorials that can belong to a level: a step or one of its components.
class ILevelFlowElement {
 public:
  virtual ~ILevelFlowElement() = default;
  /// The level's index from 0, or a negative number if the element belongs to no level.
  virtual int LevelIndex() const = 0;
  /// Whether this step and all steps before it are marked as saved when the player has passed the level.
  virtual bool SaveOnPassingTheLevel() const = 0;
  virtual LevelEvent LastLevelEvent() const = 0;
};

class LevelEventHandler : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<LevelEventHandler>& d);

  /// Called for every event, before the event's own listeners.
  EventList<LevelEvent, int /*levelIndex*/> OnAnyLevelEvent{2};

  EventList<int /*levelIndex*/>& GetLevelEvent(LevelEvent eventType) { return EntryOf(eventType).listeners; }
  /// Calls the listeners. If content sets a threshold of N for this event, does so only at every Nth call.
  void FireLevelEvent(LevelEvent eventType, int levelIndex);
  /// Resets the counter of LevelStarted events, for the next level.
  void ResetLevelStartedCount() { EntryOf(LevelEvent::LevelStarted).timesFired = 0; }

 private:
  struct Entry {
    EventList<int> listeners{2};
    int timesFired = 0;
  };
  Entry& EntryOf(LevelEvent eventType) { return levelEvents.at(static_cast<std::size_t>(eventType)); }

  GCFree::Dictionary<LevelEvent, int> levelEventsThresholdSetup;  // without an entry, the threshold is 1
  std::array<Entry, Engine::NamesOf<LevelEvent>::Values().size()> levelEvents;
};

}  // namespace Vexo::FTUE
