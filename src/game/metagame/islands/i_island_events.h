// The interface through which the island and its screens use live events.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/state.h"
#include "engine/render/sprite.h"
#include "game/core/ids/pet_id.h"
#include "game/core/ids/reward.h"

namespace QIV::Metagame {

/// The class that implements this must report two events to the MetagameService: it must call the functions
/// OnDailyChallengeEnded and OnCollectionEventLevelNotReached there.
class IIslandEvents {
 public:
  using PetId = Backend::Data::PetData::PetId;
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

  /// Returns the object that was given to SetCurrent. Its class must derive from Engine::Tracked.
  static IIslandEvents& Current() { return *Engine::State::Get<CurrentEvents>().events; }
  static void SetCurrent(Engine::Ref<IIslandEvents> events) {
    Engine::State::Get<CurrentEvents>().events = events;
  }

  // ---- The daily challenge

  /// Whether a theme has just finished, but its threats are still on the island.
  virtual bool HasOldDailyChallenge() const = 0;
  /// The introduction of the current challenge's theme. Empty if the player has already seen it, or can't
  /// play the challenge.
  virtual std::optional<ChallengeIntroduction> DueChallengeIntroduction() const = 0;
  virtual void SetIntroDialogDone() = 0;
  /// Whether a challenge has ended, but the player hasn't been told yet. False until the player has reached
  /// the first level with challenges.
  virtual bool HasEndedDailyChallenge() const = 0;
  virtual void ShowEndOfChallengeUI() = 0;
  /// Opens the reward popup with the look of the theme. Returns false if no theme has that name.
  virtual bool ShowDailyChallengeReward(std::string_view themeName, const std::vector<Reward>& rewards) = 0;

  // ---- The collection event

  virtual bool IsAllowedToPlayCollectionEvent() const = 0;
  /// Returns how many items the whole group has collected.
  virtual int GetAmountOfTotalCollectedEventItems() const = 0;
  /// Whether a finished collection event has granted this pet, but the player hasn't been told yet.
  virtual bool IsPetWaiting(PetId pet) const = 0;
  /// Set after an invitation to a running event that needs a higher level, until the player reaches that
  /// level or the warning is cleared.
  virtual std::optional<LevelNotReached> LevelNotReachedWarning() const = 0;
  virtual void ClearLevelNotReachedWarning() = 0;
  /// Returns the items that the player won in the last level. Empty if that level wasn't part of the event,
  /// or if the event is over.
  virtual std::optional<EventItems> ItemsWonInLastLevel() const = 0;

 private:
  struct CurrentEvents {
    Engine::Ref<IIslandEvents> events;
  };
};

}  // namespace QIV::Metagame
