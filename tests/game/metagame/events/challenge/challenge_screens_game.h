// The whole game on its island, in a challenge of the test's own whose introductions have been seen.
#pragma once
#include "engine/app/app.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/islands/island_game.h"

class ChallengeScreensGame : public IslandGame {
 public:
  using Json = Engine::Json;
  using Service = QIV::DailyChallengeService;
  using Overview = QIV::DailyChallenge::DailyChallengeFeatureUIController;
  static constexpr double hour = 3600;
  static constexpr int threatenedPet = 20;  // by the test's own challenge

  struct Setup {
    std::string id = "today";
    std::vector<std::string> themes{"Bees", "Moles"};
    std::string reward{};  // empty: that of each theme
    std::vector<int> levels{1006, 1007};
    int levelIndex = 0, themeIndex = 0;
    std::optional<double> nextStartsAt = 5;  // hours; this one ends after two
    int playerLevel = 20;                    // an index: challenges begin with 13, the sign post with 9
    bool online = false;                     // until the next regular pull, which brings the real calendar
  };

  static Service& Challenges() { return Service::Instance(); }

  testing::AssertionResult Begin(const Setup& setup) {
    if (auto arrived = Arrive(); !arrived) return arrived;
    if (auto emptied = EmptyQueue(); !emptied) return emptied;
    SetOnline(setup.online);
    Play(0.1);
    // The real calendar's challenge ends here, and no listener is called.
    Challenges().DeserializeRemoteConfig(R"({"activated": false, "tutorialTheme": "UFO"})");
    Challenges().ShowEndOfChallengeUI({});
    Screens().CloseAllPopups();
    User().CurrentLevel = setup.playerLevel;
    Challenges().DeserializeRemotePlayerData(Json{
        {"Id", setup.id},
        {"LevelIndex", setup.levelIndex},
        {"ThemeIndex", setup.themeIndex},
        {"IntroductionDoneIndex", 9},
        {"AffectedPetId", threatenedPet}}.dump());
    Configure(setup);
    return testing::AssertionSuccess();
  }
  static void Configure(const Setup& setup) {
    Json config{{"activated", true},
                {"availableFromLevel", 14},
                {"signPostAvailableFromLevel", 10},
                {"tutorialTheme", setup.themes[0]}};
    const auto add = [&](const std::string& id, double from, double to) {
      config["dailyChallenges"].push_back(
          {{"id", id}, {"startDateUtc", DateAt(from)}, {"endDateUtc", DateAt(to)}, {"themes", setup.themes}});
    };
    add(setup.id, -1, 2);
    if (setup.nextStartsAt) add("next", *setup.nextStartsAt, 30);
    for (const std::string& theme : setup.themes)
      config["themes"].push_back(
          {{"theme", theme},
           {"rewardItemId", setup.reward.empty() ? "DailyChallengeReward" + theme : setup.reward},
           {"levels", setup.levels}});
    Challenges().DeserializeRemoteConfig(config.dump());
  }

  /// Enters the challenge's level, from the island or from an open overview.
  testing::AssertionResult EnterChallengeLevel() {
    if (!Open<Overview>())
      if (auto tapped = Tap("MetagameUI/Challenge"); !tapped) return tapped;
    if (auto tapped = Tap("Overview/Continue"); !tapped) return tapped;
    return EnterLevel();
  }
  /// Ends the level, and plays until the overview has opened.
  testing::AssertionResult EndLevel(bool won) {
    Level().OnLevelEnded().CallListeners(won);
    return Until([] { return Open<Overview>() != nullptr; });
  }
  testing::AssertionResult ReturnsToIsland() {
    return Until([] { return Metagame().Activated() && !Vexo::LoadingScreen::IsActive(); }, 15);
  }
  void PressBack() {
    Play(0.5);
    Screens().BackButtonPressed();
    Play(0.5);
  }

  template <class T>
  static T* Open() {
    return Engine::World::Current().Find<T>();
  }
  /// Returns an object of the newest popup by its path below the content: "Countdown/Plate/Timer".
  static Engine::SceneObject& Part(std::string_view path) {
    auto* content = Screens().GetTopUIContainer()->Object().FindInSubtree<QIV::UI::DynamicUIContent>();
    Engine::SceneObject* part = content ? content->Object().Find(path) : nullptr;
    if (!part) throw std::runtime_error("the newest popup has no " + std::string(path));
    return *part;
  }
  static std::string TextOf(std::string_view path) { return Part(path).Get<Engine::Text>()->Value(); }

 private:
  static std::string DateAt(double hours) {
    return Vexo::ToIso8601(Vexo::DateTime(
        std::chrono::milliseconds(Engine::Simulation::defaultDate + std::llround(hours * hour * 1000))));
  }
};
