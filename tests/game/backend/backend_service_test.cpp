// The account in the whole game, with the embedded backend.
#include "game/backend/backend_service.h"

#include <fstream>

#include "engine/app/app.h"
#include "engine/assets/bundle.h"
#include "engine/scene/frame.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "engine/system/settings.h"
#include "game/account_game.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/core/build_info.h"
#include "game/core/time/date_utilities.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/reward_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "platform/addresses.h"
#include "platform/faults.h"

namespace QIV::Backend {
namespace {

using Platform::Faults;
using Platform::Service;
const std::vector<std::string> noErrors;
constexpr int gameVersion = BuildInfo::VersionRawNumber;

/// Wins the first level. From the next start on, the player may play offline.
void PlayFirstLevel(AccountGame& game) {
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.WinLevel());
  ASSERT_TRUE(game.EmptyQueue());
}

void GoAwayAndComeBack() { Engine::App::SimulateBackground(1); }

TEST(BackendService, LogsANewPlayerInAndGivesTheFirstCoinsAndGems) {
  AccountGame game;
  game.Launch();
  ASSERT_TRUE(game.Tap("Terms/Accept"));
  ASSERT_TRUE(game.Until([] { return ServiceLocator::GetBackendService(); }));
  ASSERT_TRUE(
      game.Until([&] { return game.Backend().ProgressState() == BackendService::ProgressStates::Done; }));
  EXPECT_EQ(game.Backend().ProgressStep(), 4) << "a login has four steps";
  EXPECT_TRUE(game.Backend().IsOnlineAndLoggedIn());
  EXPECT_EQ(game.Lives(), 5) << "a new player has all five lives";
  EXPECT_GT(game.User().Coins.Value(), 0);
  EXPECT_EQ(game.User().Coins.Value(),
            InventoryService::Instance().GetVirtualCurrencyDetails("CO")->InitialDeposit);
  EXPECT_EQ(game.User().Gems.Value(),
            InventoryService::Instance().GetVirtualCurrencyDetails("GE")->InitialDeposit);
  EXPECT_TRUE(CatalogService::Instance().GetItem("DesperateBuy"));
  EXPECT_TRUE(InventoryService::Instance().PetDropTables());
  EXPECT_EQ(game.User().WhatsNewVersionDisplayed, gameVersion);

  ASSERT_TRUE(game.Load());
  const auto stored = game.FetchFromBackend();
  ASSERT_TRUE(stored.FindUserData("ClientVersion") && stored.FindUserData("AcceptedTermsOfServiceVersion"));
  EXPECT_EQ(*stored.FindUserData("ClientVersion"), std::to_string(gameVersion));
  EXPECT_EQ(game.Errors(), noErrors);
}

// A seed decides the colours of a level's bubbles, and tuning the number of shots.
TEST(BackendService, DownloadsLevelSeedsAndTuningForANewPlayer) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  EXPECT_NE(game.User().LastTuningUpdate, 0);
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_FALSE(game.Backend().NeedMoreSeeds());
  EXPECT_EQ(game.Errors(), noErrors);
}

// After a login, the game asks the backend to convert an account that an old version of the game has saved.
// The backend refuses twice: with an error, and with an answer "OK" that has an error inside.
TEST(BackendService, ConvertsAnOldAccountAtTheNextLoginIfTheBackendHasRefusedBefore) {
  AccountGame game;
  PlayFirstLevel(game);
  const auto versionOfAccount = [&] { return *game.FetchFromBackend().FindUserData("ClientVersion"); };
  const std::string oldVersion = "1005999";
  BackendClient::Instance().Call("UpdateUserData", {{"Data", {{"ClientVersion", oldVersion}}}}, {}, {});
  game.Play(1);

  const struct {
    int status;
    const char* body;
  } refusals[] = {{400, R"({"code":400,"errorCode":1000})"},  // 1000: invalid parameters
                  {200, R"({"code":200,"data":{"Error":{"Error":"JavascriptException"}}})"}};
  for (const auto& refusal : refusals) {
    const Engine::HttpRoute route =
        AccountGame::Answering("ExecuteCloudScript", refusal.status, refusal.body);
    // Logs in again, to the same account.
    game.Backend().SwitchToFacebookAccount({.deviceId = game.User().DeviceId()});
    game.Play(10);
  }
  EXPECT_EQ(versionOfAccount(), oldVersion);

  game.Launch();
  ASSERT_TRUE(game.Load());
  game.Play(1);
  EXPECT_EQ(versionOfAccount(), std::to_string(gameVersion));
}

// A new player has to wait. A player who has logged in before has all data on the device, and plays on.
TEST(BackendService, LetsOnlyKnownPlayersInWithoutNetworkOrBackend) {
  const struct {
    const char* name;
    void (*setTrouble)(bool on);
    bool goesOnByItself;
  } troubles[] = {
      {"no network", [](bool on) { AccountGame::SetOnline(!on); }, true},
      {"a backend that fails", [](bool on) { Faults::Of(Service::Backend).FailNext(on ? 1000 : 0); }, false}};
  for (const auto& [name, setTrouble, goesOnByItself] : troubles) {
    SCOPED_TRACE(name);
    AccountGame game;
    game.Launch();
    setTrouble(true);
    ASSERT_TRUE(game.Tap("Terms/Accept"));
    ASSERT_TRUE(game.Until([&] { return game.CanTap("Retry"); }));
    setTrouble(false);
    if (!goesOnByItself) {
      ASSERT_TRUE(game.Tap("Retry"));
    }
    ASSERT_TRUE(game.Load());
    ASSERT_TRUE(game.EnterLevel());
    ASSERT_TRUE(game.WinLevel());
    const int coins = game.User().Coins.Value();

    game.Launch();
    setTrouble(true);
    ASSERT_TRUE(game.Until([] { return ServiceLocator::GetGameService(); }, 5))
        << "the game must not wait for a login that has already failed";
    EXPECT_FALSE(game.Backend().IsOnlineAndLoggedIn());
    EXPECT_EQ(game.User().Coins.Value(), coins);
    ASSERT_TRUE(game.EnterLevel());
    EXPECT_EQ(game.Level().Level()->LevelId(), 2);
  }
}

// As the Facebook token has expired, the game must log in with the device's id instead. Meanwhile, the level
// server fails, too.
TEST(BackendService, LogsInWithoutAValidFacebookTokenAndWithoutTheLevelServer) {
  AccountGame game;
  PlayFirstLevel(game);
  const std::string account = game.User().PlayFabUserId();
  game.User().PlayFabFacebookId = game.User().FacebookToken.userId = "123";
  game.User().FacebookToken.tokenString = "expired";
  game.Quit();
  game.Wait(WholeGame::day);  // so that the game asks the level server for new data
  game.Launch();
  Faults::Of(Service::LevelServer).FailNext(1000, 404);
  ASSERT_TRUE(game.Load());
  EXPECT_EQ(game.Backend().ProgressStep(), 4) << "a login has four steps";
  EXPECT_EQ(game.User().PlayFabUserId(), account);
  EXPECT_EQ(game.User().FacebookToken.tokenString, "");
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_EQ(game.Backend().ProgressState(), BackendService::ProgressStates::Done);
}

TEST(BackendService, RequiresAKnownUpdateEvenIfTheLoginFails) {
  AccountGame game;
  PlayFirstLevel(game);
  game.User().UpdateData.androidData = {
      .version = 2000000, .force = true, .link = "https://store.example/game"};
  game.Launch();
  Faults::Of(Service::Backend).FailNext(1000);
  ASSERT_TRUE(game.Tap("UpdateApp/Confirm", 30));
  EXPECT_EQ(Engine::Device::LastOpened(), "https://store.example/game");
  EXPECT_FALSE(ServiceLocator::GetGameService());
  GoAwayAndComeBack();
  EXPECT_TRUE(Engine::App::AskedToQuit())
      << "after the visit to the store, the game must quit, so that the player starts the updated one";
}

TEST(BackendService, RequiresAnUpdateAlsoWhenTheGameHasStartedOffline) {
  AccountGame game;
  PlayFirstLevel(game);
  game.Launch();
  // From now on, the backend requires version 2000000. This game has 1010712.
  std::string title(Engine::Assets::Bundles()[0]->Text("backend/title_data")->Text());
  const std::string none = "androidData version=0 force=no";
  title.replace(title.find(none), none.size(), "androidData version=2000000 force=yes");
  Engine::Assets::AddText({{"backend/title_data.tree", title}});
  game.SetOnline(false);
  ASSERT_TRUE(game.Load());
  game.SetOnline(true);
  GoAwayAndComeBack();
  ASSERT_TRUE(game.Tap("UpdateAppUI/Confirm", 30));
  EXPECT_FALSE(game.CanTap("StartScreen/Play"));
  const struct {
    const char* name;
    std::function<void()> happens;
  } cases[] = {
      {"the back key", [] { ServiceLocator::GetUIService()->BackButtonPressed(); }},
      {"a screen that comes by itself",
       [] { ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show("Oh", "dear"); }},
      {"a start of the island that had begun before", [] { ServiceLocator::GetGameService()->StartGame(); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.happens();
    game.Play(5);
    EXPECT_TRUE(game.CanTap("UpdateAppUI/Confirm"));
    EXPECT_EQ(Engine::TapTargets::All().size(), 1u) << "only the update's button may be tappable";
  }
  GoAwayAndComeBack();
  EXPECT_TRUE(Engine::App::AskedToQuit())
      << "after the visit to the store, the game must quit, so that the player starts the updated one";
}

// The backend is so slow that the game stops waiting for the login, and finishes loading without it. Just
// then, while the loading bar still moves to its end, the game learns that it must be updated.
TEST(BackendService, OnlyTheUpdateCanBeTappedIfItIsRequiredAtTheEndOfLoading) {
  AccountGame game;
  PlayFirstLevel(game);
  game.Launch();
  // From now on, the backend requires version 2000000. This game has 1010712.
  std::string title(Engine::Assets::Bundles()[0]->Text("backend/title_data")->Text());
  const std::string none = "androidData version=0 force=no";
  title.replace(title.find(none), none.size(), "androidData version=2000000 force=yes");
  Engine::Assets::AddText({{"backend/title_data.tree", title}});
  Faults::Of(Service::Backend).SetDelay(5.05f);  // seconds for each answer; the third tells the version
  ASSERT_TRUE(
      game.Until([&] { return ServiceLocator::GetBackendService() && game.Backend().RequiresUpdate(); }));
  ASSERT_TRUE(game.Backend().HasFinishedLoading() && Vexo::LoadingScreenProgress::IsActive())
      << "the version must arrive after the game has stopped waiting, and before the bar is full: adjust "
         "SetDelay";
  game.Play(5);
  EXPECT_TRUE(game.CanTap("UpdateAppUI/Confirm"));
  EXPECT_EQ(Engine::TapTargets::All().size(), 1u);
}

TEST(BackendService, ASilentLevelServerHoldsNothingUp) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  Faults::Of(Service::LevelServer).SetDelay(100);
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.WinLevel());
  EXPECT_TRUE(game.Until([&] { return game.Queue().IsBackendUpToDate(); }, 2));
  game.Kill();
  game.Launch();
  Faults::Of(Service::LevelServer).SetDelay(100);
  EXPECT_TRUE(game.Until([] { return ServiceLocator::GetGameService(); }, 5));
  EXPECT_TRUE(game.Backend().IsOnlineAndLoggedIn());
  EXPECT_GT(game.Queue().ActionQueueCount(), 0) << "the report must stay in the queue";
}

TEST(BackendService, LetsAKnownPlayerInIfARequestAfterTheLoginIsRefused) {
  AccountGame game;
  PlayFirstLevel(game);
  for (const char* operation : {"GetCatalogItems", "ExecuteCloudScript"}) {
    SCOPED_TRACE(operation);
    game.Launch();
    const Engine::HttpRoute refusal = AccountGame::Refusing(operation);
    ASSERT_TRUE(game.Load());
  }
}

TEST(BackendService, KeepsLoadingDuringASlowFirstLogin) {
  AccountGame game;
  game.Launch();
  Faults::Of(Service::Backend).SetDelay(6);
  ASSERT_TRUE(game.Tap("Terms/Accept"));
  ASSERT_TRUE(game.Until([] {
    const BackendService* backend = ServiceLocator::GetBackendService();
    return backend && backend->ProgressState() == BackendService::ProgressStates::Progressing;
  }));
  GoAwayAndComeBack();  // the login goes on
  ASSERT_TRUE(game.Until([&] {
    EXPECT_FALSE(game.CanTap("Retry")) << "the player must not be told that the login failed";
    return ServiceLocator::GetGameService() || testing::Test::HasFailure();
  }));
}

TEST(BackendService, OffersANewTryWhenTheSessionExpiresWhileTheGameLoads) {
  AccountGame game;
  game.Launch();
  ASSERT_TRUE(game.Tap("Terms/Accept"));
  ASSERT_TRUE(game.Until([] {
    const BackendService* backend = ServiceLocator::GetBackendService();
    return backend && backend->IsOnlineAndLoggedIn();
  }));
  ASSERT_FALSE(ServiceLocator::GetGameService());
  Engine::App::SimulateBackground(100 * 3600);  // a session ends after 24 hours
  const double returnTime = Engine::Frame::Time();
  ASSERT_TRUE(game.Until([&] { return game.CanTap("Retry"); }));
  EXPECT_LT(Engine::Frame::Time() - returnTime, 20);
  ASSERT_TRUE(game.Tap("Retry"));
  EXPECT_TRUE(game.Until([] { return ServiceLocator::GetGameService(); }));
}

// The login is slow, so a player who is known plays before it is done. ProgressStep() counts the steps of the
// login that are done. In the first one, the game receives the account from the backend.
TEST(BackendService, ALateLoginChangesNothingThatThePlayerHasDoneSince) {
  AccountGame game;
  PlayFirstLevel(game);
  game.SetOnline(false);
  game.User().AddCoins(40);
  game.User().SaveUserData();
  game.Kill();
  game.Launch();
  game.SetOnline(true);
  Faults::Of(Service::Backend).SetDelay(6);  // seconds for each answer: too long for the loading bar to wait
  ASSERT_TRUE(game.Load());
  game.User().LostLevels = 7;
  game.User().AddCoins(5);
  const int coins = game.User().Coins.Value();
  ASSERT_TRUE(game.Until([&] {
    EXPECT_EQ(game.User().Coins.Value(), coins);
    const bool hasReceivedAccount = game.Backend().ProgressStep() > 0;
    return hasReceivedAccount || testing::Test::HasFailure();
  }));
  EXPECT_EQ(game.User().LostLevels, 7);
  Faults::Clear();
  EXPECT_EQ(game.CoinsOnBackend(), coins);
  EXPECT_EQ(game.User().Coins.Value(), coins);
}

TEST(BackendService, LetsAKnownPlayerInWhileTheFunctionsOfTheBackendFail) {
  AccountGame game;
  PlayFirstLevel(game);
  game.Launch();
  {
    const Engine::HttpRoute failing = AccountGame::Answering("ExecuteCloudScript", 503);
    ASSERT_TRUE(game.Load());
    EXPECT_TRUE(game.Backend().IsOnlineAndLoggedIn());
    ASSERT_TRUE(game.EnterLevel());
  }
  EXPECT_EQ(game.Level().Level()->LevelId(), 2);
}

// An account that was fetched before the backend knows all changes is outdated, so the game fetches it again.
// It must not do so before the change has arrived.
TEST(BackendService, FetchesTheAccountOnlyOnceWhileAChangeKeepsFailing) {
  AccountGame game;
  PlayFirstLevel(game);
  const int coins = game.User().Coins.Value();
  {
    int fetches = 0;
    const Engine::HttpRoute failing = AccountGame::Answering("ExecuteCloudScript", 503);
    const Engine::HttpRoute counted = AccountGame::Answering(
        "GetPlayerCombinedInfo", 200, R"({"code":200,"data":{"InfoResultPayload":{}}})", &fetches);
    game.User().AddCoins(11);
    game.Backend().UpdateCombinedPlayerInfo();
    game.Play(40, 0.1);
    EXPECT_EQ(fetches, 1);
    EXPECT_EQ(game.User().Coins.Value(), coins + 11);
  }
  EXPECT_EQ(game.CoinsOnBackend(), coins + 11);
  EXPECT_EQ(game.User().Coins.Value(), coins + 11);
}

TEST(BackendService, KeepsTenOfflineChangesOverAKillAndRunsEachOnce) {
  for (const bool onlineAtStart : {true, false}) {
    SCOPED_TRACE(onlineAtStart ? "online at the start" : "offline at the start");
    AccountGame game;
    PlayFirstLevel(game);
    const int coins = game.User().Coins.Value(), gems = game.User().Gems.Value();
    game.SetOnline(false);
    for (int i = 0; i < 4; ++i) game.User().ConsumeCoins(10);
    for (int i = 0; i < 3; ++i) game.User().GrantItem({.itemType = ItemType::PowerUpFireball, .amount = 1});
    game.User().AddCoins(7);
    game.User().AddXP(5);
    game.User().ConsumeGems(2);
    game.Play(1);
    const int coinsAfter = coins - 4 * 10 + 7;
    const auto file = nlohmann::json::parse(Engine::Files::Read(game.Folder() + "/actions.dat").value());
    EXPECT_EQ(file["actions"].size(), 10u);
    game.Kill();

    game.Launch();
    game.SetOnline(onlineAtStart);
    ASSERT_TRUE(game.Load());
    game.SetOnline(true);
    GoAwayAndComeBack();
    ASSERT_TRUE(game.Until([&] { return game.Backend().IsOnlineAndLoggedIn(); }));
    Faults::Of(Service::Backend).LoseNextAnswers(2);  // so the game repeats changes that were carried out
    ASSERT_TRUE(game.Until([&] {
      EXPECT_EQ(game.User().Coins.Value(), coinsAfter) << "the player must never see another balance";
      return game.Queue().ActionQueueCount() == 0 || testing::Test::HasFailure();
    }));
    Faults::Clear();
    EXPECT_EQ(game.CoinsOnBackend(), coinsAfter);
    EXPECT_EQ(game.GemsOnBackend(), gems - 2);
    EXPECT_EQ(game.XpOnBackend(), 5);
    EXPECT_EQ(InventoryService::Instance().GetRemainingUses(ItemType::PowerUpFireball), 3);
    game.Play(0.3);
    EXPECT_FALSE(Engine::Files::Exists(game.Folder() + "/actions.dat"));
    EXPECT_EQ(game.Errors(), noErrors);
  }
}

TEST(BackendService, BringsTheSameAccountBackWhenTheSaveFileIsLost) {
  const std::pair<const char*, std::string (*)(std::string)> damages[] = {
      {"deleted", [](std::string) { return std::string(); }},
      {"cut off", [](std::string text) { return text.substr(0, text.size() / 2); }},
      {"scrambled", [](std::string text) { return std::reverse(text.begin() + 40, text.end()), text; }}};
  AccountGame game;
  PlayFirstLevel(game);
  const std::string account = game.User().PlayFabUserId();
  const int coins = game.User().Coins.Value();
  for (const auto& [name, damage] : damages) {
    SCOPED_TRACE(name);
    game.Quit();
    for (const auto& entry : std::filesystem::directory_iterator(game.Folder())) {  // its older copy too
      if (!entry.path().filename().string().starts_with("user_data.dat")) continue;
      const std::string text = damage(Engine::Files::Read(entry.path()).value());
      text.empty() ? void(std::filesystem::remove(entry)) : void(std::ofstream(entry.path()) << text);
    }
    game.Launch();
    Engine::Log::Quiet(true);
    ASSERT_TRUE(game.Load());
    EXPECT_FALSE(game.User().UserDataCacheValid);
    EXPECT_EQ(game.User().PlayFabUserId(), account);
    EXPECT_EQ(game.User().CurrentLevel, 1);
    EXPECT_EQ(game.User().Coins.Value(), coins);
  }
}

/// Continues the game on a second device with the same account.
void WinLevelTwoOnATablet(AccountGame& game, int lostLevels = 0) {
  const std::string deviceId = game.User().DeviceId();  // devices with the same id have the same account
  game.Launch("tablet");
  Engine::Settings::SetText("DeviceId", deviceId);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_EQ(game.Level().Level()->LevelId(), 2);
  game.User().LostLevels = lostLevels;
  ASSERT_TRUE(game.WinLevel());
}
void ExpectLevelsAndCoins(AccountGame& game, int wonLevels, int coins) {
  const auto stored = game.FetchFromBackend();
  EXPECT_EQ(nlohmann::json::parse(*stored.FindUserData("UserData"))["currentLevel"], wonLevels);
  EXPECT_EQ(game.User().CurrentLevel, wonLevels);
  EXPECT_EQ(game.User().Coins.Value(), coins);
}

TEST(BackendService, ADeviceThatStartsOnlineTakesTheNewerRecordOfAnotherDevice) {
  AccountGame game;
  PlayFirstLevel(game);
  WinLevelTwoOnATablet(game, /*lostLevels=*/9);
  const int coins = game.CoinsOnBackend();
  game.Kill();

  game.Launch();  // the save of this device's last quit still waits in its queue
  ASSERT_TRUE(game.Load());
  GoAwayAndComeBack();  // saves this device's record, which must be the tablet's by now
  EXPECT_EQ(game.User().LostLevels, 9);
  ExpectLevelsAndCoins(game, /*wonLevels=*/2, coins);
}

TEST(BackendService, ADeviceThatStartsOfflineTakesTheHigherLevelOfAnotherDeviceOnceItIsOnline) {
  AccountGame game;
  PlayFirstLevel(game);
  WinLevelTwoOnATablet(game);
  const int coins = game.CoinsOnBackend();
  game.Kill();

  game.Launch();
  game.SetOnline(false);
  ASSERT_TRUE(game.Load());
  game.SetOnline(true);
  GoAwayAndComeBack();  // saves this device's record, so that is now the newer one, but with a lower level
  ExpectLevelsAndCoins(game, /*wonLevels=*/2, coins);
}

/// Saves the account as the player's other device would. The game here isn't told.
void SaveOnAnotherDevice(AccountGame& game, int wonLevels) {
  Engine::Clock::Skip(600);
  const Engine::Json record{{"savedAt", Vexo::DateUtilities::GetCurrentTimestamp()},
                            {"currentLevel", wonLevels}};
  bool saved = false;
  BackendClient::Instance().Call("UpdateUserData", {{"Data", {{"UserData", record.dump()}}}},
                                 [&](const auto&) { saved = true; },
                                 /*onError=*/{});
  ASSERT_TRUE(game.Until([&] { return saved; }));
}

// Meanwhile, the player wins a level on another device.
TEST(BackendService, ADeviceOnWhichTheGameStayedOpenTakesTheProgressOfAnotherDevice) {
  AccountGame game;
  PlayFirstLevel(game);
  const int coins = game.CoinsOnBackend();

  Engine::App::SetPaused(true);  // the game is minimised
  SaveOnAnotherDevice(game, /*wonLevels=*/2);
  Engine::App::SetPaused(false);
  ExpectLevelsAndCoins(game, /*wonLevels=*/2, coins);

  SaveOnAnotherDevice(game, /*wonLevels=*/3);
  game.SetOnline(false);
  GoAwayAndComeBack();  // a laptop only reports its sleep when that is over, and connects later
  game.Play(1);
  game.SetOnline(true);
  ExpectLevelsAndCoins(game, /*wonLevels=*/3, coins);

  SaveOnAnotherDevice(game, /*wonLevels=*/4);
  game.Backend().UpdateCombinedPlayerInfo();  // as each minute on the island
  game.User().SaveUserData();
  ExpectLevelsAndCoins(game, /*wonLevels=*/4, coins);
}

TEST(BackendService, SavesEvenIfEachPullFails) {
  AccountGame game;
  PlayFirstLevel(game);
  const Engine::HttpRoute failingPulls = game.Answering("GetPlayerCombinedInfo", 503);
  game.Backend().UpdateCombinedPlayerInfo();
  game.User().SaveUserData();
  EXPECT_TRUE(
      game.Until([&] { return !game.Queue().IsInQueue<PlayFabSaveUserDataAndIslandProgressAction>(); }));
}

// A seed decides the colours of a level's bubbles. The game downloads the seeds of ten levels at a time.
TEST(BackendService, DownloadsLevelSeedsWhenTheyRunOutAndKeepsThemForTheNextStart) {
  AccountGame game;
  PlayFirstLevel(game);
  EXPECT_FALSE(game.Backend().NeedMoreSeeds());
  std::vector<std::string> requests;
  {
    const Engine::HttpRoute server(
        Platform::Addresses::LevelServer(), [&](const Engine::HttpCall& call, auto respond) {
          requests.push_back(call.address.substr(call.address.find('?')));
          // The levels are separated by "|".
          respond(Engine::HttpReply::WithStatus(
              200, R"({"level":9,"seeds":[77]}|{"level":10,"seeds":[]}|broken|{"level":99999,"seeds":[1]})"));
        });
    // CurrentLevel counts from 0, so this is level 8. The level three ahead has no seeds yet.
    game.User().CurrentLevel = 7;
    game.Backend().FetchSeeds();
    game.Backend().FetchSeeds();  // must do nothing, as the download runs already
    game.Play(0.1);
    // Players who have won some levels and lost none are experts.
    EXPECT_EQ(requests, std::vector<std::string>{"?getSeeds&list=8,9,10,11,12,13,14,15,16,17&expert"});
    std::vector<int> levelIds;
    for (const auto& entry : game.User().LevelSeedsList->Levels) levelIds.push_back(entry.level);
    EXPECT_EQ(levelIds, (std::vector{9, 10, 99999})) << "only the answer's broken entry must be left out";

    requests.clear();
    game.User().CurrentLevel = game.Backend().GetAllLevelData()->Count();
    game.User().LastSeedUpdate = 0;  // long ago, which would be a reason for new seeds in any other level
    game.Backend().FetchSeeds();
    EXPECT_EQ(requests, std::vector<std::string>{}) << "after the last level, there is nothing to download";
  }
  game.Kill();

  game.Launch();
  game.SetOnline(false);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.EnterLevel());
  // Without levels of an event, GetEventLevel returns the usual levels.
  EXPECT_EQ(game.Backend().GetEventLevel(9, /*eventLevelData=*/nullptr)->Seeds(), std::vector{77});
  EXPECT_EQ(game.Backend().GetEventLevel(10, /*eventLevelData=*/nullptr)->Seeds(), std::vector<int>{})
      << "an empty list must replace the seeds of the level's file";
}

TEST(BackendService, LogsInAgainWhenTheSessionIsRejected) {
  AccountGame game;
  PlayFirstLevel(game);
  const int coins = game.User().Coins.Value();
  int rejectedRequests = 0;
  {
    const Engine::HttpRoute rejecting(
        Platform::Addresses::Backend(), [&](const Engine::HttpCall&, auto respond) {
          ++rejectedRequests;
          // Error 1100: the session has expired.
          respond(Engine::HttpReply::WithStatus(401, R"({"code":401,"errorCode":1100})"));
        });
    game.User().AddCoins(11);  // sends its request at once
  }
  ASSERT_EQ(rejectedRequests, 1);

  EXPECT_EQ(game.CoinsOnBackend(), coins + 11);
  EXPECT_EQ(game.User().Coins.Value(), coins + 11);
}

}  // namespace
}  // namespace QIV::Backend
