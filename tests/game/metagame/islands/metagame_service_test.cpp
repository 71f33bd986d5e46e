// Travelling between islands, and between an island and a level.
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "engine/system/files.h"
#include "game/metagame/islands/island_game.h"
#include "game/ui/confirm_ui.h"

namespace {

using QIV::Metagame::CameraZoom;

class MetagameServiceTest : public testing::Test, public IslandGame {
 protected:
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
  void TearDown() override { EXPECT_EQ(Errors().size(), expectedErrors) << testing::PrintToString(Errors()); }

  void Unloaded(QIV::Metagame::IslandData& island) { events += " unload" + std::to_string(island.Index()); }
  void Loading(QIV::Metagame::IslandData& island) { events += " load" + std::to_string(island.Index()); }
  void Initialized(QIV::Metagame::IIslandService& island) {
    events += " there" + std::to_string(island.IslandData()->Index());
  }
  void Ready() { events += " ready"; }
  std::string TakeEvents() { return std::exchange(events, {}); }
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

TEST_F(MetagameServiceTest, TravellingUnloadsTheOldIslandBeforeItLoadsTheNewOne) {
  const struct {
    int to;
    const char* events;
  } travels[] = {{1, " unload0 load1 there1 ready"},
                 {1, " unload1 load1 there1 ready"},
                 {5, " unload1 load0 there0 ready"},  // locked
                 {99, " unload0 load0 there0 ready"}};
  for (const auto& travel : travels) {
    Metagame().TravelTo(travel.to);
    ASSERT_TRUE(AwaitIsland());
    EXPECT_EQ(TakeEvents(), travel.events);
    EXPECT_EQ(IslandsAlive(), 1);
    EXPECT_EQ(User().CurrentIsland, Island().IslandIndex());
  }
}

TEST_F(MetagameServiceTest, IfLoadsOverlapThePlayerEndsOnTheIslandRequestedLast) {
  int done = 0;
  for (const int index : {1, 0, 2})
    Metagame().LoadIsland(index, /*showLoadingScreen=*/false, [&] { ++done; });
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(TakeEvents(), " unload0 load1 there1 unload1 load2 there2 ready");
  EXPECT_EQ(done, 3);
  EXPECT_EQ(IslandsAlive(), 1);
}

TEST_F(MetagameServiceTest, AnIslandThatCannotBeLoadedLeavesThePlayerOnTheOldOne) {
  expectedErrors = 1;
  const std::string package = Engine::Files::Package();
  Engine::Files::SetPackage(Home());
  Metagame().TravelTo(1);
  const auto noticed = Tap("Dialog/Confirm");
  Engine::Files::SetPackage(package);
  ASSERT_TRUE(noticed);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(User().CurrentIsland, 0);
  EXPECT_EQ(Island().IslandIndex(), 0);
  Metagame().TravelTo(1);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(Island().IslandIndex(), 1);
}

TEST_F(MetagameServiceTest, IfTheFirstIslandCannotBeLoadedClosingTheNoticeTriesAgain) {
  expectedErrors = 2;
  User().SaveUserData();
  ASSERT_TRUE(EmptyQueue());
  ASSERT_TRUE(Start());
  const std::string package = Engine::Files::Package();
  Engine::Files::SetPackage(Home());
  const auto noticed = [this] { return Until([] { return CanTap("Dialog/Confirm"); }); };
  bool noticedAgain = false;
  if (Tap("StartScreen/Play") && noticed()) {
    Screens().BackButtonPressed();
    noticedAgain = Until([] { return !CanTap("Dialog/Confirm"); }, 5) && noticed();
  }
  Engine::Files::SetPackage(package);
  ASSERT_TRUE(noticedAgain);
  EXPECT_FALSE(Metagame().IslandLoaded());
  Screens().BackButtonPressed();
  EXPECT_TRUE(AwaitIsland());
}

TEST_F(MetagameServiceTest, TravellingDuringTheIntroZoomRestoresTheCamerasSpeed) {
  const float smoothTime = Cameras().OrbitCamera()->SmoothTime();
  Metagame().TravelTo(1);
  ASSERT_TRUE(Until([] { return Metagame().StartMetagameCameraZoomState() == CameraZoom::Zooming; }));
  Metagame().TravelTo(0);
  ASSERT_TRUE(AwaitIsland());
  EXPECT_EQ(Cameras().OrbitCamera()->SmoothTime(), smoothTime);
}

TEST_F(MetagameServiceTest, FetchesTheAccountAtOnceWhenThePlayerComesBackToTheGame) {
  int pulls = 0;
  const Engine::HttpRoute counted =
      Answering("GetPlayerCombinedInfo", 200, R"({"code":200,"data":{"InfoResultPayload":{}}})", &pulls);
  Engine::App::SimulateBackground(1);
  Play(0.5);
  EXPECT_EQ(pulls, 1);
}

TEST_F(MetagameServiceTest, ALevelLeadsBackToTheNewestIslandAndPetsToTheirPools) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  const Engine::Ref<QIV::PetGraphicsTemplate> model =
      Island().Pets().at(0)->Object().FindInSubtree<QIV::PetGraphicsTemplate>();
  auto& game = *QIV::ServiceLocator::GetGameService();
  for (const char* expected : {" unload0 load2 there2 ready", " ready"}) {
    QIV::Backend::BackendClient::Instance().ForgetAllCredentials();
    game.StartGameplay({}, {}, QIV::Gameplay::GameplayMode::Standard);
    ASSERT_TRUE(Until([] { return !Metagame().Activated() && !Vexo::LoadingScreen::IsActive(); }));
    EXPECT_TRUE(Island().Pets().empty());
    EXPECT_EQ(Engine::Camera::Main(), Cameras().GameplayCamera());
    TakeEvents();
    game.StartMetagame(/*levelWon=*/false);
    ASSERT_TRUE(AwaitIsland());
    EXPECT_EQ(TakeEvents(), expected);
    EXPECT_TRUE(Backend().IsOnlineAndLoggedIn());
    EXPECT_EQ(Engine::Camera::Main(), Cameras().MetagameCamera());
  }
  EXPECT_TRUE(model) << "the pet's model must survive its island";
}

TEST(IslandBehindAPopup, IsVisibleEvenIfThePopupOpenedWhileItWasLoading) {
  const Engine::OffscreenGraphics graphics(108, 192);
  IslandGame game;
  const auto notice = [&] { game.Screens().GetUIContainer<QIV::ConfirmUI>().Show("Hello", "A message"); };
  const auto sky = [&] {
    game.Play(1);
    Engine::StepFrame(1 / 60.);
    const Engine::Bitmap screen = Engine::Graphics::ReadScreen();
    const Engine::Rgba pixel = screen.At(54, 170);
    return Engine::Vec3(pixel.r, pixel.g, pixel.b);
  };
  game.Launch();
  Engine::Screen::SetSize(108, 192);
  ASSERT_TRUE(game.Until([&] {
    if (game.CanTap("Terms/Accept")) game.Tap("Terms/Accept");
    return QIV::ServiceLocator::GetMetagameService() && game.Metagame().Activated();
  }));
  ASSERT_FALSE(game.Metagame().IslandLoaded());
  notice();
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsActive(); }));
  const Engine::Vec3 early = sky();
  game.Screens().CloseAllPopups();
  notice();
  EXPECT_LT(glm::distance(early, sky()), 8);
}

}  // namespace
