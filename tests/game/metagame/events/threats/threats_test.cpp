// The threats in the whole game: in the end the camera always rests, and each pet is where it belongs.
#include "engine/assets/bundle.h"
#include "engine/scene/builder.h"
#include "game/core/camera/screen_ratio.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/challenge_screens_game.h"
#include "game/metagame/events/threats/daily_challenge_threat_controller.h"
#include "game/metagame/events/threats/daily_challenge_threat_spawner.h"
#include "game/tutorial/toasters.h"

namespace {

using QIV::DailyChallenge::DailyChallengeThreatController;
using QIV::DailyChallenge::DailyChallengeThreatSpawner;

class ThreatsTest : public testing::Test, public ChallengeScreensGame {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Arrive());
    otherPet = BuyPet();
    threatenedPet = BuyPet();
    ASSERT_TRUE(EmptyQueue());
    ASSERT_TRUE(ReloadAndAwaitIsland());
    SetOnline(false);  // or the backend's own calendar would come
    Activate(/*activated=*/true);
  }
  void TearDown() override { EXPECT_EQ(Errors(), std::vector<std::string>()); }

  static DailyChallengeThreatController& Threats() {
    return *Engine::World::Current().Find<DailyChallengeThreatController>(true);
  }
  /// Sets a challenge with two threats: gulls hide while something is built, moles don't.
  static void Activate(bool activated) {
    Engine::Json config = Engine::Json::parse(R"({
      "availableFromLevel": 1, "tutorialTheme": "UFO", "tutorialLevels": [1001], "tutorialDurationInSeconds": 3600,
      "dailyChallenges": [{"id": "day", "startDateUtc": "2000-01-01T00:00:00Z", "endDateUtc": "2060-01-01T00:00:00Z",
                           "themes": ["Gulls", "Moles"]}],
      "themes": [{"theme": "Gulls", "rewardItemId": "DailyChallengeRewardGulls", "levels": [1006]},
                 {"theme": "Moles", "rewardItemId": "DailyChallengeRewardMoles", "levels": [1007]}]})");
    config["activated"] = activated;
    if (activated)  // a record first, or the tutorial challenge would begin
      Challenges().DeserializeRemotePlayerData(R"({"Id": "earlier", "Completed": true})");
    Challenges().DeserializeRemoteConfig(config.dump());
  }
  struct Progress {
    int theme = 0;                 // 0: gulls, 1: moles
    int lastIntroducedTheme = -1;  // -1: none yet
    int island = 0;
    bool failed = false;
    PetId pet = PetId::None;  // None stands for `threatenedPet`
  };
  /// Imports this progress, as from another device that has come further.
  void ImportProgress(const Progress& progress) {
    const Engine::Json record{
        {"Id", "day"},
        {"ThemeIndex", progress.theme},
        {"LevelIndex", 0},
        {"IntroductionDoneIndex", progress.lastIntroducedTheme},
        {"AffectedIslandIndex", progress.island},
        {"AffectedPetId", int(progress.pet == PetId::None ? threatenedPet : progress.pet)},
        {"Failed", progress.failed}};
    Challenges().DeserializeRemotePlayerData(record.dump());
    Play(0.1);
  }

  static std::string ThreatOnIsland() {
    return Threats().ThreatContent() ? Threats()
                                           .ThreatContent()
                                           ->Object()
                                           .Child("Places")
                                           ->Find("Patch/Spawner")
                                           ->Children()[0]
                                           ->Name()
                                     : "none";
  }
  // The threats that ThreatOnIsland returns for the challenge's two themes.
  static constexpr std::string_view gulls = "TugOfWar", moles = "Siege";
  static constexpr int allThreats = 4;  // on an island with few upgrades
  static int ThreatsInSight() {
    std::vector<DailyChallengeThreatSpawner*> spawners;
    Threats().Object().FindAllInSubtree(spawners);
    return int(std::ranges::count_if(spawners, [](const auto* spawner) {
      const auto& threats = spawner->Object().Children();
      return !threats.empty() && threats[0]->Child("Body")->Active();
    }));
  }
  static std::vector<PetId> PetsAwayFromTheirPlaces() {
    std::vector<PetId> away;
    for (const auto& pet : Island().Pets())
      if (glm::length(pet->Container().GetTransform().LocalPosition()) > 0.001f) away.push_back(pet->PetId());
    return away;
  }
  testing::AssertionResult CloseToaster() {
    const auto toaster = [] {
      return dynamic_cast<Vexo::FTUE::ImageToaster*>(Screens().GetTopUIContainer());
    };
    auto shown = Until([&] { return toaster() != nullptr; }, 5);
    Play(1);
    if (shown) toaster()->Close();
    Play(1);
    return shown;
  }
  /// Plays a level from the island, and returns there through the screens after it.
  testing::AssertionResult PlayLevel(bool won) {
    Play(1);
    if (auto entered = EnterChallengeLevel(); !entered) return entered;
    if (auto ended = EndLevel(won); !ended) return ended;
    return Until([this] {
      for (const char* button : {"Overview/Continue", "Overview/Close", "Dialog/Confirm", "Toaster/Close",
                                 "EndOfChallenge/Continue", "NoMoreChallenges/Continue"})
        if (CanTap(button)) Tap(button, 1);
      return Metagame().Activated();
    });
  }
  static bool CameraIsTurned() { return Cameras().MetagameCamera()->Get<CameraLookAtTarget>()->Active(); }

  PetId otherPet = PetId::None, threatenedPet = PetId::None;
};

TEST_F(ThreatsTest, ComeWithTheirThemeAndLeaveWhenItIsCompletedOrLost) {
  EXPECT_EQ(ThreatOnIsland(), "none");
  Metagame().MetagameReadyForInteraction();
  ASSERT_TRUE(CloseToaster()) << "a toaster must introduce the gulls";
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  EXPECT_EQ(ThreatOnIsland(), gulls);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{Challenges().PlayerData()->AffectedPetId});
  EXPECT_FALSE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone());
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_TRUE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone());
  EXPECT_FALSE(CameraIsTurned());
  ASSERT_TRUE(Tap("Welcome/Continue"));
  ASSERT_TRUE(Tap("Overview/Close"));
  ASSERT_TRUE(IslandTakesTapsAgain());

  // After the won level, the camera shows how the gulls leave.
  ASSERT_TRUE(PlayLevel(/*won=*/true));
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  EXPECT_EQ(ThreatOnIsland(), gulls);
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_EQ(ThreatsInSight(), 0);
  EXPECT_FALSE(Challenges().OldDailyChallenge()) << "the gulls must leave only once";
  ASSERT_TRUE(CloseToaster()) << "a toaster must say that the theme is completed";
  EXPECT_EQ(ThreatOnIsland(), moles);
  Play(3);
  EXPECT_EQ(ThreatsInSight(), 0) << "the threats must not arrive before the camera looks at them";
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
  ASSERT_TRUE(CloseToaster()) << "a toaster must introduce the next theme";
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_EQ(ThreatsInSight(), allThreats);
  EXPECT_EQ(Challenges().PlayerData()->IntroductionDoneIndex, 1)
      << "the second theme must count as introduced";
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{Challenges().PlayerData()->AffectedPetId});

  ASSERT_TRUE(Tap("Welcome/Continue"));
  ASSERT_TRUE(Tap("Overview/Close"));
  ASSERT_TRUE(IslandTakesTapsAgain());

  // A lost level ends the challenge.
  ASSERT_TRUE(PlayLevel(/*won=*/false));
  EXPECT_EQ(ThreatOnIsland(), "none");
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

class LastThreatTest : public ThreatsTest, public testing::WithParamInterface<int /*activeIsland*/> {};

TEST_P(LastThreatTest, IsSeenLeavingOnceAndThenThePlayerReturnsToTheNewestIsland) {
  const int newestIsland = GetParam();
  if (newestIsland > 0) Upgrades().UnlockIsland(newestIsland);
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1});
  ASSERT_TRUE(PlayLevel(/*won=*/true));
  ASSERT_TRUE(Challenges().PlayerData()->Completed);
  ASSERT_TRUE(AwaitCamera(State::AnimatingIn));
  EXPECT_EQ(User().CurrentIsland, 0) << "the player must first see the threatened island";
  EXPECT_EQ(ThreatsInSight(), allThreats);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet});
  ASSERT_TRUE(AwaitCamera(State::AnimatingOut));
  EXPECT_EQ(ThreatsInSight(), 0);
  ASSERT_TRUE(Until([=] { return Metagame().IsAtRest() && User().CurrentIsland == newestIsland; }));

  Metagame().TravelTo(0);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_FALSE(Until([] { return Cameras().AnimationState() != State::Idle; }, 3))
      << "the camera must not show again how the threats leave";
  EXPECT_EQ(ThreatOnIsland(), "none");
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}
INSTANTIATE_TEST_SUITE_P(ActiveIsland, LastThreatTest, testing::Values(0, 1));

TEST_F(ThreatsTest, HoldTheSamePetUntilTheChallengeEnds) {
  constexpr PetId petOfAnotherIsland{170};
  ImportProgress({.lastIntroducedTheme = 0, .pet = petOfAnotherIsland});
  ASSERT_EQ(PetsAwayFromTheirPlaces(), std::vector{Island().Pets().front()->PetId()})
      << "another pet must be held if the chosen one isn't on this island";
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1});
  // Whenever the player comes back from a level, the pets' holders come from their pool in another order.
  for (int level = 0; level < 3; ++level) {
    Island().Deactivate();
    Step();
    Island().Activate();
    Play(0.1);
    EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet});
    EXPECT_EQ(ThreatsInSight(), allThreats) << "the threats must be back at once, without arriving again";
  }
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1, .failed = true});
  EXPECT_EQ(ThreatOnIsland(), "none");
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

TEST_F(ThreatsTest, TheThreatenedPetIsNotFed) {
  ImportProgress({.lastIntroducedTheme = 0});
  for (int feeding = 0; feeding < 10; ++feeding) {  // each time, the game picks a pet at random
    Island().FeedPets();
    ASSERT_TRUE(Island().PetFeedingSpawnPoint());
    EXPECT_EQ(Island().PetFeedingSpawnPoint()->Pet()->PetId(), otherPet);
    Cameras().CancelFlight();
    Step();
  }
}

TEST_F(ThreatsTest, IfNoOtherPetLivesHereTheFeedButtonLeadsToAnEarlierIsland) {
  SetOnline(true);
  Upgrades().UnlockIsland(1);
  Metagame().TravelTo(1);
  ASSERT_TRUE(AwaitIsland());
  MarkBuilt(/*majors=*/1, /*minors=*/0);
  const PetId alone = BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Activate(/*activated=*/true);  // again, as the backend's own calendar has replaced it
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1, .island = 1, .pet = alone});
  ASSERT_TRUE(IslandTakesTapsAgain());
  ASSERT_EQ(Island().Pets().size(), 1u);
  ASSERT_EQ(Threats().ThreatenedPet(), alone);

  ASSERT_TRUE(Tap("MetagameUI/Feed"));
  ASSERT_TRUE(Until([] { return Metagame().IslandLoaded() && Island().PetFeedingSpawnPoint(); }, 15));
  EXPECT_EQ(User().CurrentIsland, 0);
}

TEST_F(ThreatsTest, HideWhileSomethingIsBuiltOnlyIfTheirThemeSaysSo) {
  ImportProgress({.lastIntroducedTheme = 0});
  // The game calls SetThreatVisibility(false) before it shows what is built. Gulls obey, and moles don't.
  Threats().SetThreatVisibility(true);  // must not bring them back later
  Threats().SetThreatVisibility(false);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), 0);
  Threats().SetThreatVisibility(true);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), allThreats);

  MarkBuilt(/*majors=*/6, /*minors=*/0);  // a fifth threat comes once major6 is built
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1});
  Threats().SetThreatVisibility(false);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), allThreats + 1);
}

TEST_F(ThreatsTest, UseTheIslandsSpawnPointsIfTheirThemeHasNone) {
  auto& island = Engine::World::Current().Place(Engine::BuildTemplate({"Island.tree", R"(
Island +DailyChallengeThreatController spawnpointsRoot=.
  Spot +DailyChallengeThreatSpawner)"}));
  const auto& threats = island.Child("Spot")->Children();
  ImportProgress({.lastIntroducedTheme = 0});
  for (int level = 0; level < 2; ++level) {
    ASSERT_EQ(threats.size(), 1u);
    island.SetActive(false);  // as during a level
    Step();
    island.SetActive(true);
  }
  island.Get<DailyChallengeThreatController>()->SetThreatVisibility(false);
  Play(5);
  EXPECT_FALSE(threats[0]->Child("Body")->Active());
  island.Child("Spot")->SetActive(false);  // a threat must be removed even from an inactive spot
  ASSERT_TRUE(PlayLevel(/*won=*/false));
  EXPECT_EQ(threats.size(), 0u);
}

TEST_F(ThreatsTest, ComeOnceAndLeaveEvenIfTheirContentHasNoSpawnPoints) {
  Engine::Assets::AddText({{"WithoutSpawnPoints.tree", "WithoutSpawnPoints +DailyChallengeThreatContent\n"}});
  auto& island = Engine::World::Current().Place(Engine::BuildTemplate({"Island.tree", R"(
Island
  +DailyChallengeThreatController
    spawnpointTemplates
      - themeId=Gulls spawnPointsTemplate=WithoutSpawnPoints)"}));
  ImportProgress({.lastIntroducedTheme = 0});  // the gulls were introduced, so they are there at once
  island.SetActive(false);
  island.SetActive(true);
  EXPECT_EQ(island.Children().size(), 1u) << "the theme's content must be there once";
  ImportProgress({.lastIntroducedTheme = 0, .failed = true});
  EXPECT_EQ(island.Children().size(), 0u);
}

TEST_F(ThreatsTest, ReleaseTheCameraIfTheChallengeEndsWhileTheyAreShown) {
  Threats().TriggerContent();
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  Activate(/*activated=*/false);
  ASSERT_TRUE(AwaitCamera(State::Idle));
  Screens().CloseAllPopups();
  EXPECT_TRUE(IslandTakesTapsAgain());
  EXPECT_FALSE(CameraIsTurned());
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

TEST_F(ThreatsTest, ACancelledIntroductionDoesNotCount) {
  Threats().TriggerContent();
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  Cameras().CancelFlight();
  EXPECT_FALSE(CameraIsTurned());
  EXPECT_FALSE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone());

  for (const bool toasterWasShown : {false, true}) {
    Challenges().SetIsIntroDialogDone(toasterWasShown);
    Island().Deactivate();
    Step();
    Island().Activate();
    Play(3);
    EXPECT_EQ(ThreatsInSight(), 0) << "the threats must wait for a new introduction";
    EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
  }
}

TEST_F(ThreatsTest, DoNotArriveWhileTheCameraIsElsewhere) {
  Island().FeedPets();
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  Threats().TriggerContent();
  Play(3);
  EXPECT_EQ(ThreatsInSight(), 0);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
  Cameras().CancelFlight();
  Threats().TriggerContent();
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_EQ(ThreatsInSight(), allThreats);
}

TEST_F(ThreatsTest, ArriveWithoutAnIntroductionThatAnotherDeviceHasShown) {
  ImportProgress({.lastIntroducedTheme = 0});
  // The gulls were beaten on this device, and the moles have been introduced on another one.
  const auto beaten = Challenges().DailyChallenge();
  ImportProgress({.theme = 1, .lastIntroducedTheme = 0});
  Challenges().SetOldDailyChallenge(beaten);
  ImportProgress({.theme = 1, .lastIntroducedTheme = 1});
  Threats().TriggerContent();
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(AwaitCamera(State::Idle));
  ASSERT_TRUE(CloseToaster()) << "a toaster must say that the theme is completed";
  Play(3);
  EXPECT_EQ(ThreatOnIsland(), moles);
  EXPECT_EQ(ThreatsInSight(), allThreats);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet});
}

TEST_F(ThreatsTest, OfAnotherIslandAreIntroducedWithoutACameraFlight) {
  // The gulls were beaten here, and the moles are on the next island.
  const auto beaten = Challenges().DailyChallenge();
  ImportProgress({.theme = 1, .lastIntroducedTheme = 0, .island = 1});
  Challenges().SetOldDailyChallenge(beaten);
  Threats().TriggerContent();
  EXPECT_FALSE(Challenges().OldDailyChallenge()) << "the completed theme must be done with";
  EXPECT_NE(dynamic_cast<Vexo::FTUE::ImageToaster*>(Screens().GetTopUIContainer()), nullptr)
      << "a toaster must say that the theme is completed";
  Threats().TriggerContent();
  EXPECT_TRUE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone());
  EXPECT_EQ(Cameras().AnimationState(), State::Idle);
  EXPECT_EQ(ThreatOnIsland(), "none");
}

}  // namespace
