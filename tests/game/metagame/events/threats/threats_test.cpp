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
    SetOnline(false);  // or the backend's own calendar would replace the test's
    LoadCalendarOfTest();
  }
  void TearDown() override { EXPECT_EQ(Errors(), std::vector<std::string>()); }

  static DailyChallengeThreatController& Threats() {
    return *Engine::World::Current().Find<DailyChallengeThreatController>(true);
  }
  /// The themes of the test's challenge, in their order.
  enum Theme { noTheme = -1, gulls, moles };
  friend void PrintTo(Theme theme, std::ostream* out) {
    *out << (theme == gulls ? "gulls" : theme == moles ? "moles" : "none");
  }
  /// Replaces the backend's calendar of challenges. The test's challenge begins at once, if challenges are
  /// on.
  static void LoadCalendarOfTest(bool challengesAreOn = true) {
    Engine::Json config = Engine::Json::parse(R"({
      "availableFromLevel": 1, "tutorialTheme": "UFO", "tutorialLevels": [1001], "tutorialDurationInSeconds": 3600,
      "dailyChallenges": [{"id": "day", "startDateUtc": "2000-01-01T00:00:00Z", "endDateUtc": "2060-01-01T00:00:00Z",
                           "themes": ["Gulls", "Moles"]}],
      "themes": [{"theme": "Gulls", "rewardItemId": "DailyChallengeRewardGulls", "levels": [1006]},
                 {"theme": "Moles", "rewardItemId": "DailyChallengeRewardMoles", "levels": [1007]}]})");
    config["activated"] = challengesAreOn;
    if (challengesAreOn)  // a record first, or the tutorial challenge would begin
      Challenges().DeserializeRemotePlayerData(R"({"Id": "earlier", "Completed": true})");
    Challenges().DeserializeRemoteConfig(config.dump());
  }
  struct Progress {
    Theme theme = gulls;
    Theme lastIntroducedTheme = noTheme;
    int island = 0;
    bool failed = false;
    PetId pet = PetId::None;  // None stands for `threatenedPet`
  };
  /// Imports this progress, as from another device that has come further.
  void ImportProgress(const Progress& progress) {
    const Engine::Json record{
        {"Id", "day"},
        {"ThemeIndex", int(progress.theme)},
        {"LevelIndex", 0},
        {"IntroductionDoneIndex", int(progress.lastIntroducedTheme)},
        {"AffectedIslandIndex", progress.island},
        {"AffectedPetId", int(progress.pet == PetId::None ? threatenedPet : progress.pet)},
        {"Failed", progress.failed}};
    Challenges().DeserializeRemotePlayerData(record.dump());
    Play(0.1);
  }

  static Theme ThreatOnIsland() {
    if (!Threats().ThreatContent()) return noTheme;
    Engine::SceneObject& places = *Threats().ThreatContent()->Object().Child("Places");
    const std::string threat = places.Find("Patch/Spawner")->Children()[0]->Name();
    if (threat == "TugOfWar") return gulls;
    EXPECT_EQ(threat, "Siege");
    return moles;
  }
  static constexpr int usualThreats = 4;  // on an island with less than six major upgrades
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
  /// Returns the pet that the challenge has chosen for its threats to take away.
  static PetId ChosenPet() { return Challenges().PlayerData()->AffectedPetId; }
  static bool CameraIsTurned() { return Cameras().MetagameCamera()->Get<CameraLookAtTarget>()->Active(); }

  PetId otherPet = PetId::None, threatenedPet = PetId::None;
};

// The challenge has two themes: first gulls come to the island, and then moles. Each time, they take one pet
// away from its place. The camera flies to them (`OnTarget` is when it looks at them), and back (`Idle`).
TEST_F(ThreatsTest, ComeWithTheirThemeAndLeaveWhenItIsCompletedOrLost) {
  EXPECT_EQ(ThreatOnIsland(), noTheme);
  Metagame().MetagameReadyForInteraction();
  ASSERT_TRUE(CloseToaster()) << "a toaster must introduce the gulls";
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  EXPECT_EQ(ThreatOnIsland(), gulls);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{ChosenPet()});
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
  EXPECT_FALSE(Challenges().OldDailyChallenge())
      << "no old theme may be left whose threats would leave again";
  ASSERT_TRUE(CloseToaster()) << "a toaster must say that the theme is completed";
  EXPECT_EQ(ThreatOnIsland(), moles);
  Play(3);
  EXPECT_EQ(ThreatsInSight(), 0) << "the threats must not arrive before the camera looks at them";
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
  ASSERT_TRUE(CloseToaster()) << "a toaster must introduce the next theme";
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_EQ(ThreatsInSight(), usualThreats);
  EXPECT_EQ(Challenges().PlayerData()->IntroductionDoneIndex, int(moles));
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{ChosenPet()});

  ASSERT_TRUE(Tap("Welcome/Continue"));
  ASSERT_TRUE(Tap("Overview/Close"));
  ASSERT_TRUE(IslandTakesTapsAgain());

  // A lost level ends the challenge.
  ASSERT_TRUE(PlayLevel(/*won=*/false));
  EXPECT_EQ(ThreatOnIsland(), noTheme);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

class LastThreatTest : public ThreatsTest, public testing::WithParamInterface<int /*activeIsland*/> {};

TEST_P(LastThreatTest, IsSeenLeavingOnceAndThenThePlayerReturnsToTheNewestIsland) {
  const int newestIsland = GetParam();
  if (newestIsland > 0) Upgrades().UnlockIsland(newestIsland);
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles});
  ASSERT_TRUE(PlayLevel(/*won=*/true));
  ASSERT_TRUE(Challenges().PlayerData()->Completed);
  ASSERT_TRUE(AwaitCamera(State::AnimatingIn));
  EXPECT_EQ(User().CurrentIsland, 0) << "the player must first see the threatened island";
  EXPECT_EQ(ThreatsInSight(), usualThreats);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet});
  ASSERT_TRUE(AwaitCamera(State::AnimatingOut));
  EXPECT_EQ(ThreatsInSight(), 0);
  ASSERT_TRUE(Until([=] { return Metagame().IsAtRest() && User().CurrentIsland == newestIsland; }));

  Metagame().TravelTo(0);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_FALSE(Until([] { return Cameras().AnimationState() != State::Idle; }, 3))
      << "the camera must not show again how the threats leave";
  EXPECT_EQ(ThreatOnIsland(), noTheme);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}
INSTANTIATE_TEST_SUITE_P(ActiveIsland, LastThreatTest, testing::Values(0, 1));

// Threats take one pet away from its place. The challenge has chosen it (`pet`).
TEST_F(ThreatsTest, HoldTheChosenPetUntilTheChallengeEnds) {
  // The gulls can't hold a pet that isn't on this island, so they hold another one.
  constexpr PetId petOfAnotherIsland{170};
  ImportProgress({.theme = gulls, .lastIntroducedTheme = gulls, .pet = petOfAnotherIsland});
  ASSERT_EQ(PetsAwayFromTheirPlaces(), std::vector{Island().Pets().front()->PetId()});

  // The moles hold the pet that was chosen for them.
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles, .pet = threatenedPet});
  // Whenever the player comes back from a level, the pets' holders come from their pool in another order.
  for (int level = 0; level < 3; ++level) {
    Island().Deactivate();  // as during a level
    Step();
    Island().Activate();
    Play(0.1);
    EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet});
    EXPECT_EQ(ThreatsInSight(), usualThreats) << "the threats must be back at once, without arriving again";
  }

  // A lost level ends the challenge.
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles, .failed = true, .pet = threatenedPet});
  EXPECT_EQ(ThreatOnIsland(), noTheme);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

// Two pets live on the island.
TEST_F(ThreatsTest, TheThreatenedPetIsNotFed) {
  ImportProgress({.lastIntroducedTheme = gulls, .pet = threatenedPet});  // the gulls hold this pet now
  for (int feeding = 0; feeding < 10; ++feeding) {  // each time, the game picks a pet at random
    Island().FeedPets();
    ASSERT_TRUE(Island().PetFeedingSpawnPoint());
    EXPECT_EQ(Island().PetFeedingSpawnPoint()->Pet()->PetId(), otherPet);
    Cameras().CancelFlight();
    Step();
  }
}

// A pet that is threatened can't be fed. Here it is the only one on its island.
TEST_F(ThreatsTest, IfNoOtherPetLivesHereTheFeedButtonLeadsToAnEarlierIsland) {
  SetOnline(true);  // the backend sells the pets
  Upgrades().UnlockIsland(1);
  Metagame().TravelTo(1);
  ASSERT_TRUE(AwaitIsland());
  MarkBuilt(/*majors=*/1, /*minors=*/0);
  const PetId alone = BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  LoadCalendarOfTest();  // again, as the game was online, and has loaded the backend's own one
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles, .island = 1, .pet = alone});
  ASSERT_TRUE(IslandTakesTapsAgain());
  ASSERT_EQ(Island().Pets().size(), 1u);
  ASSERT_EQ(Threats().ThreatenedPet(), alone);

  ASSERT_TRUE(Tap("MetagameUI/Feed"));
  ASSERT_TRUE(Until([] { return Metagame().IslandLoaded() && Island().PetFeedingSpawnPoint(); }, 15));
  EXPECT_EQ(User().CurrentIsland, 0) << "the pets on the first island can be fed";
}

// The game calls SetThreatVisibility(false) before it shows what is built, and SetThreatVisibility(true)
// after that.
TEST_F(ThreatsTest, GullsHideWhileSomethingIsBuiltAndMolesStay) {
  ImportProgress({.theme = gulls, .lastIntroducedTheme = gulls});
  // They are there already. This must not bring them back after the next call.
  Threats().SetThreatVisibility(true);
  Threats().SetThreatVisibility(false);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), 0);
  Threats().SetThreatVisibility(true);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), usualThreats);

  ImportProgress({.theme = moles, .lastIntroducedTheme = moles});
  Threats().SetThreatVisibility(false);
  Play(5);
  EXPECT_EQ(ThreatsInSight(), usualThreats);
}

TEST_F(ThreatsTest, OneMoreComesOnceTheSixthMajorUpgradeIsBuilt) {
  MarkBuilt(/*majors=*/6, /*minors=*/0);
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles});  // introduced, so they are there at once
  EXPECT_EQ(ThreatsInSight(), usualThreats + 1);
}

/// An island that names no spawn points for any theme, but has a spot of its own.
constexpr const char* islandWithOwnSpot = R"(
Island +DailyChallengeThreatController spawnpointsRoot=.
  Spot +DailyChallengeThreatSpawner)";

// The island has no spawn points for any theme, only a spot of its own.
TEST_F(ThreatsTest, ComeOnceToTheSpotOfAnIslandWithoutSpawnPointsAndCanHideThere) {
  auto& island = Engine::World::Current().Place(Engine::BuildTemplate({"Island.tree", islandWithOwnSpot}));
  const auto& threats = island.Child("Spot")->Children();
  ImportProgress({.lastIntroducedTheme = gulls});
  EXPECT_EQ(threats.size(), 1u);
  island.SetActive(false);  // as during a level
  Step();
  island.SetActive(true);
  EXPECT_EQ(threats.size(), 1u) << "no second threat may come after a level";

  island.Get<DailyChallengeThreatController>()->SetThreatVisibility(false);  // as while something is built
  Play(5);
  EXPECT_FALSE(threats[0]->Child("Body")->Active());
}

TEST_F(ThreatsTest, LeaveEvenASpotThatHasBeenSwitchedOff) {
  auto& island = Engine::World::Current().Place(Engine::BuildTemplate({"Island.tree", islandWithOwnSpot}));
  const auto& threats = island.Child("Spot")->Children();
  ImportProgress({.lastIntroducedTheme = gulls});
  ASSERT_EQ(threats.size(), 1u);
  island.Child("Spot")->SetActive(false);
  ASSERT_TRUE(PlayLevel(/*won=*/false));  // ends the challenge
  EXPECT_EQ(threats.size(), 0u);
}

TEST_F(ThreatsTest, ComeOnceAndLeaveEvenIfTheirContentHasNoSpawnPoints) {
  Engine::Assets::AddText({{"WithoutSpawnPoints.tree", "WithoutSpawnPoints +DailyChallengeThreatContent\n"}});
  auto& island = Engine::World::Current().Place(Engine::BuildTemplate({"Island.tree", R"(
Island
  +DailyChallengeThreatController
    spawnpointTemplates
      - themeId=Gulls spawnPointsTemplate=WithoutSpawnPoints)"}));
  ImportProgress({.lastIntroducedTheme = gulls});  // the gulls were introduced, so they are there at once
  island.SetActive(false);                         // as during a level
  island.SetActive(true);
  EXPECT_EQ(island.Children().size(), 1u) << "the theme's content must be there once";
  ImportProgress({.lastIntroducedTheme = gulls, .failed = true});  // a lost level ends the challenge
  EXPECT_EQ(island.Children().size(), 0u);
}

TEST_F(ThreatsTest, ReleaseTheCameraIfTheChallengeEndsWhileTheyAreShown) {
  Threats().TriggerContent();
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  LoadCalendarOfTest(/*challengesAreOn=*/false);
  ASSERT_TRUE(AwaitCamera(State::Idle));
  Screens().CloseAllPopups();
  EXPECT_TRUE(IslandTakesTapsAgain());
  EXPECT_FALSE(CameraIsTurned());
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());
}

// To introduce threats, a speaker announces them, and then the camera flies to them. From then on, they keep
// one pet away from its place.
TEST_F(ThreatsTest, HideUntilTheNextIntroductionIfTheCamerasFlightToThemWasCancelled) {
  Threats().TriggerContent();  // begins the flight
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  Cameras().CancelFlight();
  EXPECT_FALSE(CameraIsTurned());
  EXPECT_FALSE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone())
      << "another introduction must follow";

  for (const bool wereAnnounced : {false, true}) {
    Challenges().SetIsIntroDialogDone(wereAnnounced);
    Island().Deactivate();  // as during a level
    Step();
    Island().Activate();
    Play(3);
    EXPECT_EQ(ThreatsInSight(), 0) << "the threats must wait for the next flight";
    EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>()) << "hidden threats must take no pet away";
  }
}

// When threats arrive, they also take a pet away from its place.
TEST_F(ThreatsTest, DoNotArriveWhileTheCameraIsElsewhere) {
  Island().FeedPets();  // the camera flies to a pet
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  Threats().TriggerContent();  // tries to introduce the threats
  Play(3);
  EXPECT_EQ(ThreatsInSight(), 0);
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector<PetId>());

  Cameras().CancelFlight();
  Threats().TriggerContent();  // now the camera is free to fly to the threats
  ASSERT_TRUE(AwaitCamera(State::Idle));
  EXPECT_EQ(ThreatsInSight(), usualThreats);
}

// The player has beaten the gulls. Before the moles arrive, this device must still show how the gulls leave.
// Meanwhile, another device has already introduced the moles.
TEST_F(ThreatsTest, ArriveWithoutAnIntroductionIfAnotherDeviceHasAlreadyShownIt) {
  ImportProgress({.theme = gulls, .lastIntroducedTheme = gulls});
  const auto challengeWithGulls = Challenges().DailyChallenge();
  ImportProgress({.theme = moles, .lastIntroducedTheme = gulls});  // the gulls are beaten
  Challenges().SetOldDailyChallenge(challengeWithGulls);           // but have not left yet
  ImportProgress({.theme = moles, .lastIntroducedTheme = moles, .pet = threatenedPet});  // the other device

  Threats().TriggerContent();  // shows how the gulls leave
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(AwaitCamera(State::Idle));
  ASSERT_TRUE(CloseToaster()) << "a toaster must say that the theme is completed";
  Play(3);
  EXPECT_EQ(ThreatOnIsland(), moles);
  EXPECT_EQ(ThreatsInSight(), usualThreats) << "the moles must not wait for an introduction";
  EXPECT_EQ(PetsAwayFromTheirPlaces(), std::vector{threatenedPet}) << "the moles must hold their pet";
}

TEST_F(ThreatsTest, OfAnotherIslandAreIntroducedWithoutACameraFlight) {
  // The player has beaten the gulls, but hasn't seen them leave. The moles come next, to another island.
  const auto challengeWithGulls = Challenges().DailyChallenge();
  ImportProgress({.theme = moles, .lastIntroducedTheme = gulls, .island = 1});
  Challenges().SetOldDailyChallenge(challengeWithGulls);

  Threats().TriggerContent();  // lets the gulls leave
  EXPECT_FALSE(Challenges().OldDailyChallenge()) << "the gulls must have left";
  EXPECT_NE(dynamic_cast<Vexo::FTUE::ImageToaster*>(Screens().GetTopUIContainer()), nullptr)
      << "a toaster must say that the theme is completed";

  Threats().TriggerContent();  // introduces the moles
  EXPECT_TRUE(Challenges().PlayerData()->IsCurrentThemeIntroductionDone());
  EXPECT_EQ(Cameras().AnimationState(), State::Idle);
  EXPECT_EQ(ThreatOnIsland(), noTheme) << "the moles are on the other island";
}

}  // namespace
