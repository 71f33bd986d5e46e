// Implements IIslandEvents, through which the island learns about live events.
#pragma once
#include "engine/scene/routine.h"
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/metagame/islands/i_island_events.h"

namespace QIV::Metagame {

class IslandEvents : public Engine::Tracked, public IIslandEvents {
 public:
  /// Registers this object as IIslandEvents::Current(), and starts to watch the live events.
  void Initialize();

  // ---- The daily challenge
  bool HasOldDailyChallenge() const override;
  std::optional<ChallengeIntroduction> DueChallengeIntroduction() const override;
  void SetIntroDialogDone() override;
  bool HasEndedDailyChallenge() const override;
  void ShowEndOfChallengeUI() override;
  bool ShowDailyChallengeReward(std::string_view themeName, const std::vector<Reward>& rewards) override;

  // ---- The collection event: island_events_collection.cpp
  bool IsAllowedToPlayCollectionEvent() const override;
  int GetAmountOfTotalCollectedEventItems() const override;
  bool IsPetWaiting(PetId pet) const override;
  std::optional<LevelNotReached> LevelNotReachedWarning() const override;
  void ClearLevelNotReachedWarning() override;
  std::optional<EventItems> ItemsWonInLastLevel() const override;

 private:
  void OnDailyChallengeEnded(const DailyChallengeVO&);
  bool IsChallengeContentDue() const;
  Engine::Routine WatchForDueChallengeContent();
  void WatchCollectionEvent();
  void OnCollectionEventLevelNotReached();
  static Engine::Routine ShowRewardsOfFinishedGroups();
};

}  // namespace QIV::Metagame
