// What the welcome chain and the post-game banner ask of the daily challenge and the collection event.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/state.h"
#include "engine/render/sprite.h"
#include "game/core/ids/reward.h"

namespace QIV::Metagame {

/// The defaults are the answers while no event runs. The events also call the MetagameService's
/// OnDailyChallengeEnded and OnCollectionEventLevelNotReached.
class IIslandEvents {
 public:
  struct ChallengeIntroduction {
    std::string localizationPrefix;
    int affectedIslandIndex = 0;
    bool isIntroDialogDone = false;
  };
  struct LevelNotReached {
    std::string localizationPrefix;
    int availableFromLevel = 0;  // counted from 1
  };
  struct EventItems {
    std::string localizationPrefix;
    Engine::Asset<Engine::Sprite> icon;
    int amount = 0;
  };

  virtual ~IIslandEvents() = default;

  /// Those that have joined, which must be Tracked; else the defaults.
  static IIslandEvents& Current() {
    static IIslandEvents none;
    IIslandEvents* joined = Engine::State::Part<Joined>().events.Get();
    return joined ? *joined : none;
  }
  static void Join(Engine::Ref<IIslandEvents> events) { Engine::State::Part<Joined>().events = events; }

  // ---- The daily challenge

  /// Its theme has just finished, and its threats have yet to leave.
  virtual bool HasOldDailyChallenge() const { return false; }
  /// Of a challenge that can be played, until its theme's introduction is done.
  virtual std::optional<ChallengeIntroduction> DueChallengeIntroduction() const { return {}; }
  virtual void SetIntroDialogDone() {}
  /// The player has reached the level for challenges, and a theme has just ended.
  virtual bool HasEndedDailyChallenge() const { return false; }
  virtual void ShowEndOfChallengeUI() {}
  /// Opens the reward popup in the skin of the theme; false when no theme has that name.
  virtual bool ShowDailyChallengeReward(std::string_view /*themeName*/, const std::vector<Reward>&) {
    return false;
  }

  // ---- The collection event

  virtual bool IsAllowedToPlayCollectionEvent() const { return false; }
  /// By the whole group.
  virtual int GetAmountOfTotalCollectedEventItems() const { return 0; }
  /// Claimed above a finished level; its popup opens as soon as the island shows.
  virtual bool IsEventPetWaiting() const { return false; }
  /// An invitation came below the event's level, until the warning is cleared.
  virtual std::optional<LevelNotReached> LevelNotReachedWarning() const { return {}; }
  virtual void ClearLevelNotReachedWarning() {}
  /// None unless the level just won counted for an event that may still be played.
  virtual std::optional<EventItems> ItemsWonInLastLevel() const { return {}; }

 private:
  struct Joined {
    Engine::Ref<IIslandEvents> events;
  };
};

}  // namespace QIV::Metagame
