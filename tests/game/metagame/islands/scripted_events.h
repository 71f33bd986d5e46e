// Live events as a test wants them. At first there are none.
#pragma once
#include "game/metagame/islands/i_island_events.h"

// Answers the game's questions about events from plain fields, which a test sets directly, and
// records what the game asks it to show.
struct ScriptedEvents : Engine::Tracked, QIV::Metagame::IIslandEvents {
  bool HasOldDailyChallenge() const override { return oldChallenge; }
  std::optional<ChallengeIntroduction> DueChallengeIntroduction() const override { return introduction; }
  // May only be called while an introduction is set, as the optional is not checked.
  void SetIntroDialogDone() override { introduction->isIntroDialogDone = true; }
  bool HasEndedDailyChallenge() const override { return endedChallenge; }
  void ShowEndOfChallengeUI() override { ++endsShown; }
  std::optional<LevelNotReached> LevelNotReachedWarning() const override { return tooLow; }
  // Keeps the theme for the test to compare and ignores the rewards.
  bool ShowDailyChallengeReward(std::string_view theme, const std::vector<QIV::Reward>&) override {
    rewardTheme = theme;
    return false;  // as if the theme had no skin
  }
  bool IsAllowedToPlayCollectionEvent() const override { return collectionEvent; }
  int GetAmountOfTotalCollectedEventItems() const override { return collectedItems; }
  bool IsPetWaiting(PetId) const override { return false; }
  // Really forgets the warning, so a test can see that the game has cleared it.
  void ClearLevelNotReachedWarning() override { tooLow.reset(); }
  std::optional<EventItems> ItemsWonInLastLevel() const override { return {}; }

  bool oldChallenge = false, endedChallenge = false, collectionEvent = false;
  int collectedItems = 0;
  std::string rewardTheme;
  std::optional<ChallengeIntroduction> introduction;
  std::optional<LevelNotReached> tooLow;
  // Counts calls, so a test can tell one showing from two.
  int endsShown = 0;
};
