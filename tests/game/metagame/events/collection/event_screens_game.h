// The game on its island, while a collection event of a chosen theme runs.
#pragma once
#include "engine/assets/bundle.h"
#include "engine/ui/ui_events.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/screens/screens_game.h"
#include "platform/prompt.h"

class EventScreensGame : public ScreensGame {
 public:
  /// How many items the player must collect for the two cheapest rewards, and for the event's pet.
  static constexpr int itemsForFirstReward = 15, itemsForSecondReward = 50, itemsForPet = 240;
  static constexpr int itemsPerLevel = 5;

  static QIV::CollectionEventService& Event() { return QIV::CollectionEventService::Instance(); }

  /// Launches with a weekly event from Monday, the day on which a test begins, to Wednesday.
  void LaunchWithEvent(const std::string& theme = "Donut", const std::string& pet = "Pet165") {
    Launch();
    Engine::Assets::AddText(
        {{"backend/collection_events.tree",
          "weekly activated=yes firstDay=4 days=2 fromLevel=11 itemsPerLevel=5 maxFriendInvites=4\n"
          "levels ids=[2001 2002]\n"
          "reward CollectionEventCoins cost=15\n"
          "reward CollectionEventFireballs cost=50\n"
          "reward CollectionEventGems cost=120\n"
          "pet cost=240 fallback=CollectionEventFallback\n"
          "theme " +
              theme + " pet=" + pet + '\n'}});
  }
  testing::AssertionResult ArriveInEvent() {
    if (auto loaded = Load(); !loaded) return loaded;
    User().CurrentLevel = 11;
    User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptOut;
    if (auto there = AwaitIsland(); !there) return there;
    return Until([] { return Event().IsAllowedToPlay() && CanTap("CollectionEvent/Button"); }, 5);
  }
  void Collect(int items) {
    Event().SubmitItems(items);
    EXPECT_TRUE(EmptyQueue());
  }
  /// Opens the event's main screen, through the welcome popup if that comes. Its counter still runs.
  testing::AssertionResult OpenMain() {
    if (auto tapped = Tap("CollectionEvent/Button"); !tapped) return tapped;
    if (Top() == "CollectionEventWelcomeView") Tap("WelcomeView/Play");
    return Shows("CollectionEventMainUI");
  }
  testing::AssertionResult CounterFinishes() {
    return Until([] { return Engine::UIEvents::Enabled() && CanTap("MainUI/Play"); }, 8);
  }
  /// Enters a level from the main screen, and plays until the launcher takes a shot.
  testing::AssertionResult EnterEventLevel() {
    if (auto rests = CounterFinishes(); !rests) return rests;
    Tap("MainUI/Play");
    if (auto tapped = Tap("PreGameUI/Play"); !tapped) return tapped;
    if (Find("FTUEView")) Tap("FTUEView/Play");
    if (auto loads = Until([] { return !Metagame().Activated() && Screens().PopupCount() == 0; }); !loads)
      return loads;
    return EnterLevel();
  }
  /// Answers the social network's window, with the first `count` people picked.
  testing::AssertionResult AnswerPrompt(const std::string& choice, std::size_t count) {
    auto shown = Until([] { return bool(Platform::Prompts::Current()); }, 10);
    if (!shown) return shown;
    Platform::Prompt::Answer answer{choice};
    for (const auto& item : Platform::Prompts::Current()->prompt.items)
      if (answer.picked.size() < count) answer.picked.push_back(item.id);
    Platform::Prompts::Answer(answer);
    return shown;
  }
  /// Logs in to the social network in its window, as the first profile there.
  testing::AssertionResult LogInToSocialNetwork() { return AnswerPrompt("accept", /*count=*/1); }
  /// From the main screen, connects, invites two characters, and opens the list when they have come.
  testing::AssertionResult InviteCharacters() {
    Tap("MainUI/Invite");
    if (auto loggedIn = LogInToSocialNetwork(); !loggedIn) return loggedIn;
    if (auto back = ReturnsToIslandScreen(); !back) return back;
    OpenMain();
    Tap("MainUI/Invite");
    if (auto answered = AnswerPrompt("send", 2); !answered) return answered;
    if (auto came = Until([] { return Event().GetParticipants().size() == 3; }, 600); !came) return came;
    Play(1);
    return Tap("MainUI/Rankings");
  }
  static void PressBack() { Screens().BackButtonPressed(); }
};
