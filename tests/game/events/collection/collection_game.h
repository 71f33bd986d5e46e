// The whole game while collection events run: from Monday 9:00, an hour before a test begins, to the end of
// Tuesday.
#pragma once
#include "engine/assets/bundle.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/services/services_game.h"

class CollectionGame : public ServicesGame {
 public:
  using Service = QIV::CollectionEventService;
  using Manager = QIV::CollectionEventViewManager;
  using ServicesGame::ServicesGame;
  static constexpr double hour = 3600, untilTheEnd = day + 14 * hour, fromEndToStart = 5 * day + 9 * hour;
  static constexpr int firstLevelIndex = 9;

  static Service& Event() { return Service::Instance(); }

  /// Launches, and plays up to the start screen, where no pull comes by itself.
  testing::AssertionResult Open(const std::string& profile = "player") {
    Launch(profile);
    Engine::Assets::AddText({{"backend/collection_events.tree", R"(
weekly activated=yes firstDay=4 startHour=9 days=2 fromLevel=10 itemsPerLevel=5 maxFriendInvites=4
levels ids=[2001 2002]
reward CollectionEventCoins cost=100
reward CollectionEventFireballs cost=150
reward CollectionEventGems cost=200
pet cost=250 fallback=CollectionEventFallback
theme Donut pet=Pet165
notification GeneralEventNotification
notification EndOfEventNotification secondsBeforeEnd=21600
)"}});
    return Ready();
  }
  /// Begins as a new player at this level, who joins if it is high enough and an event runs.
  testing::AssertionResult OpenAt(int levelIndex, const std::string& profile = "player") {
    if (auto opened = Open(profile); !opened) return opened;
    User().CurrentLevel = levelIndex;
    User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptIn;
    User().SaveUserData();
    Play(1.2);
    return EmptyQueue();
  }
  testing::AssertionResult Join(const std::string& profile = "player") {
    if (auto opened = OpenAt(firstLevelIndex, profile); !opened) return opened;
    return testing::AssertionResult(Event().IsAllowedToPlay()) << "the player has joined no group";
  }
  void Pull() {
    Backend().UpdateCombinedPlayerInfo();
    EXPECT_TRUE(EmptyQueue());
  }
  void Collect(int items) {
    Event().SubmitItems(items);
    EXPECT_TRUE(EmptyQueue());
  }
  /// Claims the reward, and returns "done" or the error.
  std::string Claim(std::size_t index) {
    std::string outcome;
    Event().GrantReward(
        Event().GetRewards().at(index), [&] { outcome = "done"; },
        [&](const std::string& error) { outcome = error; });
    EXPECT_TRUE(Until([&] { return !outcome.empty(); }));
    return outcome;
  }
  /// Returns the amount of the reward's first item in the catalog.
  static int RewardAmount(std::size_t index) { return Event().GetRewards().at(index).Reward.amount; }
};
