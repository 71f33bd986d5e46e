// Travelling between islands, and between an island and a level.
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "engine/system/files.h"
#include "game/metagame/islands/island_game.h"
#include "game/ui/confirm_ui.h"

namespace {

using QIV::Metagame::CameraZoom;

// Writes the island events of a running game into one string, so that a test can compare their
// order and number with a single literal.
class MetagameServiceTest : public testing::Test, public IslandGame {
 protected:
  // The listeners are registered after Arrive, so the first arrival on island 0 is not in the log.
  // Islands 1 and 2 are unlocked because a trip to a locked island leads elsewhere.
  void SetUp() override {
    ASSERT_TRUE(Arrive());
    Upgrades().UnlockIsland(1);
    Upgrades().UnlockIsland(2);
    Metagame().OnIslandUnload().RegisterListener(Engine::Listen<&MetagameServiceTest::Unloaded>(this));
    Metagame().OnIslandLoad().RegisterListener(Engine::Listen<&MetagameServiceTest::Loading>(this));
    Metagame().OnIslandInitialized().RegisterListener(
        Engine::Listen<&MetagameServiceTest::Initialized>(this));
    Metagame().OnMetagameReadyForInteraction().RegisterListener(
        Engine::Listen<&MetagameServiceTest::Ready>(this));
  }
  // An unexpected error fails the test even if its own checks pass. A test that provokes errors
  // must set expectedErrors to their exact number.
  void TearDown() override { EXPECT_EQ(Errors().size(), expectedErrors) << testing::PrintToString(Errors()); }

  void Unloaded(QIV::Metagame::IslandData& island) { Log("unload " + std::to_string(island.Index())); }
  void Loading(QIV::Metagame::IslandData& island) { Log("load " + std::to_string(island.Index())); }
  void Initialized(QIV::Metagame::IIslandService& island) {
    Log("open " + std::to_string(island.IslandData()->Index()));
  }
  void Ready() { Log("ready"); }
  void Log(const std::string& event) { events += (events.empty() ? "" : ", ") + event; }
  /// Returns what has happened to islands since the last call.
  std::string TakeEvents() { return std::exchange(events, {}); }
  // Waits for the loading screen as well as for the metagame to stop, so the caller finds the
  // level ready.
  testing::AssertionResult StartLevel() {
    QIV::ServiceLocator::GetGameService()->StartGameplay({}, {}, QIV::Gameplay::GameplayMode::Standard);
    return Until([] { return !Metagame().Activated() && !Vexo::LoadingScreen::IsActive(); });
  }
  testing::AssertionResult LeaveLevel() {
    QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
    return AwaitIsland();
  }
  // Counts the island services in the world, to notice an old island that outlives its unloading.
  // The comma expression adds 0 or 1 and then returns true, whatever the count is.
  static int IslandsAlive() {
    int count = 0;
    Engine::World::Current().Visit(true, [&](const Engine::SceneObject& object) {
      return count += object.Get<QIV::Metagame::IslandService>() != nullptr, true;
    });
    return count;
  }

  std::string events;
  std::size_t expectedErrors = 0;
};

// The rows build on each other: each trip starts on the island where the previous one ended, which
// is why the unloaded islands are 0, 1, 1 and 0.
TEST_F(MetagameServiceTest, TravellingUnloadsTheOldIslandBeforeItLoadsTheNewOne) {
  const struct {
    int to;
    const char* events;
  } travels[] = {{1, "unload 0, load 1, open 1, ready"},
                 {1, "unload 1, load 1, open 1, ready"},
                 {5, "unload 1, load 0, open 0, ready"},    // island 5 is locked, so the first one opens
                 {99, "unload 0, load 0, open 0, ready"}};  // there is no island 99
  for (const auto& travel : travels) {
    Metagame().TravelTo(travel.to);
    ASSERT_TRUE(AwaitIsland());
    EXPECT_EQ(TakeEvents(), travel.events);
    EXPECT_EQ(IslandsAlive(), 1);
    // The saved index must name the island that really opened: after the request for 5 it is 0,
    // not 5.
    EXPECT_EQ(User().CurrentIsland, Island().IslandIndex());
  }
}

TEST_F(MetagameServiceTest, IfLoadsOverlapThePlayerEndsOnTheIslandRequestedLast) {
  int callbacks = 0;
  // The three requests follow each other without a frame in between. Island 0 is replaced before
  // its load begins, so it does not appear in the events.
  for (const int index : {1, 0, 2})
    Metagame().LoadIsland(index, /*showLoadingScreen=*/false, [&] { ++callbacks; });
  ASSERT_TRUE(AwaitIsland());
  // The load of island 1 has begun when the others are requested. Of those, only the last one counts.
  EXPECT_EQ(TakeEvents(), "unload 0, load 1, open 1, unload 1, load 2, open 2, ready");
  EXPECT_EQ(callbacks, 3) << "each load must call back, even a replaced one";
  EXPECT_EQ(IslandsAlive(), 1);
}

TEST_F(MetagameServiceTest, AnIslandThatCannotBeLoadedLeavesThePlayerOnTheOldOne) {
  expectedErrors = 1;
  const std::string package = Engine::Files::Package();
  Engine::Files::SetPackage(Home());  // a folder without islands
  Metagame().TravelTo(1);
  // The result is only stored here and asserted after the package is restored. A failing ASSERT
  // leaves the test at once, and the wrong folder would then stay set for the tests that follow.
  const auto noticed = Tap("Dialog/Confirm");
  Engine::Files::SetPackage(package);
  ASSERT_TRUE(noticed);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(User().CurrentIsland, 0);
  EXPECT_EQ(Island().IslandIndex(), 0);
  // The same trip must work now, which shows that the failed load has left nothing behind that
  // blocks the next one.
  Metagame().TravelTo(1);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(Island().IslandIndex(), 1);
}

TEST_F(MetagameServiceTest, IfTheFirstIslandCannotBeLoadedClosingTheNoticeTriesAgain) {
  expectedErrors = 2;  // one for each try
  User().SaveUserData();
  ASSERT_TRUE(EmptyQueue());
  ASSERT_TRUE(Start());
  const std::string package = Engine::Files::Package();
  Engine::Files::SetPackage(Home());  // a folder without islands
  // Returns its result instead of asserting it, because the package folder must be restored before
  // the test may end.
  const auto noticed = [this] { return Until([] { return CanTap("Dialog/Confirm"); }); };
  bool noticedAgain = false;
  if (Tap("StartScreen/Play") && noticed()) {
    Screens().BackButtonPressed();
    // First waits until the notice is gone. Otherwise the notice that is just closing could be
    // taken for the second one.
    noticedAgain = Until([] { return !CanTap("Dialog/Confirm"); }, 5) && noticed();
  }
  Engine::Files::SetPackage(package);
  ASSERT_TRUE(noticedAgain);
  EXPECT_FALSE(Metagame().IslandLoaded());
  // Closes the second notice. The folder is right again by now, so this try must reach the island.
  Screens().BackButtonPressed();
  EXPECT_TRUE(AwaitIsland());
}

TEST_F(MetagameServiceTest, TravellingDuringTheIntroZoomRestoresTheCamerasSpeed) {
  const float smoothTime = Cameras().OrbitCamera()->SmoothTime();  // the intro zoom changes this for a while
  Metagame().TravelTo(1);
  // The second trip has to begin in the middle of the zoom, while the smooth time is changed.
  // Earlier or later, the test would prove nothing.
  ASSERT_TRUE(Until([] { return Metagame().StartMetagameCameraZoomState() == CameraZoom::Zooming; }));
  Metagame().TravelTo(0);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(Cameras().OrbitCamera()->SmoothTime(), smoothTime);
}

TEST_F(MetagameServiceTest, FetchesTheAccountAtOnceWhenThePlayerComesBackToTheGame) {
  int fetches = 0;
  const Engine::HttpRoute counted =
      Answering("GetPlayerCombinedInfo", 200, R"({"code":200,"data":{"InfoResultPayload":{}}})", &fetches);
  Engine::App::SimulateBackground(1);
  // Half a second is short on purpose: a fetch that comes later does not count as fetched at once.
  Play(0.5);
  EXPECT_EQ(fetches, 1);
}

// The second row relies on the first, which leaves the player on island 2. Its only event is then
// "ready", as nothing has to be loaded.
TEST_F(MetagameServiceTest, AfterALevelThePlayerReturnsToTheNewestIslandAndIsLoggedInAgain) {
  const struct {
    int islandBefore;
    const char* events;
  } returns[] = {{0, "unload 0, load 2, open 2, ready"},  // island 2 is the newest that is unlocked
                 {2, "ready"}};                           // it is still loaded
  for (const auto& c : returns) {
    ASSERT_EQ(User().CurrentIsland, c.islandBefore);
    QIV::Backend::BackendClient::Instance().ForgetAllCredentials();  // as if the login was lost
    ASSERT_TRUE(StartLevel());
    EXPECT_EQ(Engine::Camera::Main(), Cameras().GameplayCamera());
    // Drops what was logged on the way into the level, so that the next call returns only the
    // events of the way back.
    TakeEvents();

    ASSERT_TRUE(LeaveLevel());
    EXPECT_EQ(TakeEvents(), c.events);
    EXPECT_TRUE(Backend().IsOnlineAndLoggedIn());
    EXPECT_EQ(Engine::Camera::Main(), Cameras().MetagameCamera());
  }
}

TEST_F(MetagameServiceTest, TheModelOfAPetIsKeptWhenItsIslandIsUnloaded) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  // Taken while the pet is still on the island, because Pets() is empty as soon as the level has
  // started.
  const Engine::Ref<QIV::PetGraphicsTemplate> model =
      Island().Pets().at(0)->Object().FindInSubtree<QIV::PetGraphicsTemplate>();

  ASSERT_TRUE(StartLevel());
  EXPECT_TRUE(Island().Pets().empty()) << "no pet may stay on the island during a level";
  ASSERT_TRUE(LeaveLevel());  // leads to another island, which is newer

  EXPECT_TRUE(model) << "the model must be kept for the next time that the pet is shown";
}

// Shows the same popup twice, once while the island loads and once afterwards, and compares a
// pixel of the sky. It needs real drawing, so the graphics are created before the game and
// destroyed after it.
TEST(IslandBehindAPopup, IsVisibleEvenIfThePopupOpenedWhileItWasLoading) {
  const Engine::OffscreenGraphics graphics(108, 192);
  IslandGame game;
  const auto notice = [&] { game.Screens().GetUIContainer<QIV::ConfirmUI>().Show("Hello", "A message"); };
  // Lets the popup settle for a second, draws one more frame and reads a pixel in the middle
  // column of the 108 pixels wide screen.
  const auto colourOfSky = [&] {
    game.Play(1);
    Engine::StepFrame(1 / 60.);
    const Engine::Bitmap screen = Engine::Graphics::ReadScreen();
    const Engine::Rgba pixel = screen.At(54, 170);
    return Engine::Vec3(pixel.r, pixel.g, pixel.b);
  };
  game.Launch();
  Engine::Screen::SetSize(108, 192);
  // Stops as soon as the metagame is active, which is before the island is loaded. Accepting the
  // terms is part of the wait, as they may appear at any step of it.
  ASSERT_TRUE(game.Until([&] {
    if (game.CanTap("Terms/Accept")) game.Tap("Terms/Accept");
    return QIV::ServiceLocator::GetMetagameService() && game.Metagame().Activated();
  }));
  ASSERT_FALSE(game.Metagame().IslandLoaded());
  notice();
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsActive(); }));
  const Engine::Vec3 withEarlyPopup = colourOfSky();
  game.Screens().CloseAllPopups();
  notice();
  // The frames are taken at different times, so small differences are allowed. If all three
  // channels differ by 4, the distance is 6.9 and passes; with 5 it is 8.7 and fails.
  EXPECT_LT(glm::distance(withEarlyPopup, colourOfSky()), 8)
      << "the sky must look the same below both popups";
}

}  // namespace
