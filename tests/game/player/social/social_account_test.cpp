// Connecting, the two conflicts, and lives between friends: profiles that share one backend.
#include "game/player/social/social_account.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/settings.h"
#include "game/backend/actions/account_actions.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/services_game.h"
#include "game/services/social/app_link.h"
#include "game/services/social/facebook_service.h"
#include "game/tutorial/steps.h"
#include "game/util/script_localization.h"
#include "platform/backend/signatures.h"
#include "platform/social/embedded_social.h"
#include "platform/store/embedded_store.h"

namespace QIV::Backend {
namespace {

using Platform::EmbeddedSocial, Platform::Faults, Platform::Service;
namespace Terms = Loc::ScriptLocalization;

/// What must be there when a player comes back to an account.
struct SavedGame {
  std::string account;
  int level = 0;
  int majorUpgrades = 0;  // built on the first island
};

struct Friend : ServicesGame {
  /// Begins as a new player who is connected under the profile's name.
  testing::AssertionResult BeginConnected(const std::string& profile, int level = 10) {
    if (auto begun = Begin(profile, level); !begun) return begun;
    if (auto connected = Connect(); !connected) return connected;
    return EmptyQueue();
  }
  /// Begins as a new player of that level, who then builds the upgrades.
  SavedGame BeginGame(const std::string& profile, int level, int majorUpgrades = 0) {
    if (auto begun = Begin(profile, level); !begun) throw std::runtime_error(begun.message());
    if (majorUpgrades > 0) BuildMajorUpgrades(majorUpgrades);
    return {User().PlayFabUserId(), level, majorUpgrades};
  }
  /// The same, connected to Facebook under the profile's name.
  SavedGame BeginConnectedGame(const std::string& profile, int level, int majorUpgrades = 0) {
    if (auto begun = BeginConnected(profile, level); !begun) throw std::runtime_error(begun.message());
    if (majorUpgrades > 0) BuildMajorUpgrades(majorUpgrades);
    return {User().PlayFabUserId(), level, majorUpgrades};
  }

  /// Connects as a person who has another game, and chooses that one. The game then asks for a confirmation.
  testing::AssertionResult ChooseGameOf(std::string_view name) {
    if (auto connected = ConnectAs(name); !connected) return connected;
    return Tap("FacebookConflictUI/Restore");
  }
  testing::AssertionResult ConfirmSwitch() { return Tap("ConfirmUI2Buttons/Confirm"); }
  /// Confirms the switch, and returns while the login to the other account waits for its answer. The backend
  /// must be slow, so that there is time to wait.
  testing::AssertionResult ConfirmSwitchAndStopDuringTheLogin() {
    if (auto confirmed = ConfirmSwitch(); !confirmed) return confirmed;
    return Until([] { return !Queue().Running<PlayFabLoginFacebookAction>().empty(); });
  }
  /// Connects the account to Facebook, but the game never hears of that: both answers are lost.
  testing::AssertionResult ConnectWithoutAnAnswer() {
    Faults::Of(Service::Backend).LoseNextAnswers(2);  // to the first try and to the second
    return Connect();
  }
  /// Waits for the save that comes before a switch of account, and fails the login after it.
  void FailTheNextLogin() {
    ASSERT_TRUE(Until([] { return Queue().GetActionQueueEntriesAsString().empty(); }));
    Faults::Of(Service::Backend).FailNext(1000);
  }
  /// Loses the backend's session. The game then tries to log in to its account again.
  static void LoseSession() {
    BackendClient::Instance().ForgetAllCredentials();
    Backend().ReLoginToPlayFab(/*showSpinner=*/false);
  }
  void LogOut() {
    User().LogoutFromFacebook();
    Play(0.2);
  }
  testing::AssertionResult AskForLives(std::string_view name) {
    FacebookService::Instance().AppRequest({.data = FacebookService::AppRequestData("ask_for_lives")}, {});
    auto answered = Answer(Kind::Request, "send", name);
    Play(0.2);
    return answered;
  }
  int LivesWaiting() {
    Backend().UpdateCombinedPlayerInfo();
    Play(1);
    return static_cast<int>(MessageService::Instance().GetMessages().size());
  }

  void ExpectGame(const SavedGame& saved, bool isConnected) {
    EXPECT_EQ(User().PlayFabUserId(), saved.account);
    EXPECT_EQ(User().CurrentLevel, saved.level);
    EXPECT_EQ(std::ssize(Islands().FindEntry(0)->Major), saved.majorUpgrades)
        << Islands().UserIslandUpgradeDataJson();
    EXPECT_EQ(FacebookService::Instance().IsLoggedIn(), isConnected);
    EXPECT_EQ(User().FacebookToken.tokenString.empty(), !isConnected);
    EXPECT_EQ(User().Coins.Value(), CoinsOnBackend());
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  }
  void ExpectGameAlsoAfterAKill(const SavedGame& saved, bool isConnected) {
    ExpectGame(saved, isConnected);
    const std::string profile = std::filesystem::path(Engine::Files::DataFolder()).filename();
    Kill();
    ASSERT_TRUE(Restart(profile));
    ExpectGame(saved, isConnected);
  }

 private:
  static com::kvib::qiv::model::IslandUpgradeModel& Islands() {
    return IslandUpgradeService::Instance().Model();
  }
  /// Builds upgrades on the first island, as if the player had bought them.
  void BuildMajorUpgrades(int count) {
    Engine::Json island{{"IslandIndex", 0}, {"Major", Engine::Json::array()}};
    for (int i = 1; i <= count; ++i) {
      const std::string id = "major" + std::to_string(i);
      island["Major"].push_back(id);
      island["Colors"].push_back({{"UpgradeId", id}, {"ColorIndex", 0}});
    }
    Islands().SetUserIslandUpgradeDataJson(Engine::Json{{"Upgrades", {island}}}.dump());
    Islands().SaveUserIslandUpgradeDataToDisk();
    User().SaveUserData();
    EXPECT_TRUE(EmptyQueue());
  }
};

// A player who connects to Facebook for the first time gets coins.
TEST(Connect, ConnectsFromTheStartScreenAndPaysTheRewardOnce) {
  Friend game;
  const SavedGame saved = game.BeginGame("ann", /*level=*/10);
  const int coins = game.User().Coins.Value();
  ASSERT_TRUE(game.Tap("StartScreen/Connect"));
  ASSERT_TRUE(game.Answer(Friend::Kind::Login, "cancel"));
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  game.ExpectGame(saved, /*isConnected=*/false);
  ServiceLocator::GetUIService()->CloseAllPopups();

  ASSERT_TRUE(game.Tap("StartScreen/Connect"));
  Faults::Of(Service::Backend).LoseNextAnswers(1);  // the game must ask again
  ASSERT_TRUE(game.Answer(Friend::Kind::Login, "accept"));
  game.Play(3);
  EXPECT_FALSE(game.CanTap("StartScreen/Play")) << "once connected, the game must start by itself";
  EXPECT_EQ(game.User().FacebookName, "Ann");
  const int rewarded = game.User().Coins.Value();
  EXPECT_GT(rewarded, coins);
  game.ExpectGameAlsoAfterAKill(saved, /*isConnected=*/true);
  EXPECT_FALSE(game.CanTap("StartScreen/Connect"));

  game.LogOut();
  game.ExpectGame(saved, /*isConnected=*/false);
  ASSERT_TRUE(game.ConnectAs("Ann"));
  game.ExpectGame(saved, /*isConnected=*/true);
  EXPECT_EQ(game.User().Coins.Value(), rewarded);
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// Facebook's part is played by an embedded service with a database. The test puts a folder in its place,
// which can't be opened as a file.
TEST(Connect, ReportsAtOnceThatFacebookCanNotBeReached) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  game.Quit();
  const std::string file = game.Home() + "/.services/social.db";
  std::filesystem::rename(file, file + ".kept");
  std::filesystem::create_directory(file);
  ASSERT_TRUE(game.Restart("ann"));
  std::string error;
  FacebookService::Instance().AppRequest({.data = "{}"},
                                         {.onError = [&](const auto& text) { error = text; }});
  game.Play(0.2);
  EXPECT_NE(error, "");
  game.LogOut();
  ServiceLocator::GetUIService()->GetUIContainer<SettingsUI>().Show(*ServiceLocator::GetGameService(), false);
  ASSERT_TRUE(game.Tap("SettingsUI/Connect"));
  game.Play(1);
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(Connect, WorksAgainAfterTheDatabaseOfPeopleWasDamaged) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  game.LogOut();
  game.Quit();
  const std::string file = game.Home() + "/.services/social.db";
  std::ofstream(file) << std::string(10'000, 'x');
  ASSERT_TRUE(game.Restart("ann"));
  ASSERT_TRUE(game.ConnectAs("Ann"));
  EXPECT_TRUE(FacebookService::Instance().IsLoggedIn());
  EXPECT_TRUE(std::filesystem::exists(file + ".broken"));
}

// A token is valid for 60 days, and renewed at a start in the last 14 of them.
TEST(Connect, RenewsATokenBeforeItExpiresAndKeepsItWhenThatFails) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  // Returns whether the token is a new one after the restart.
  const auto hasNewTokenAfter = [&](int days, int failures) {
    const std::string before = game.User().FacebookToken.tokenString;
    game.Quit();
    game.Wait(days * Friend::day);
    game.Launch("ann");
    Faults::Of(Service::Social).FailNext(failures);
    EXPECT_TRUE(game.Ready());
    return game.User().FacebookToken.tokenString != before;
  };
  EXPECT_FALSE(hasNewTokenAfter(/*days=*/40, /*failures=*/0));
  EXPECT_TRUE(hasNewTokenAfter(/*days=*/10, /*failures=*/0));
  const std::string facebookId = game.User().PlayFabFacebookId;
  EXPECT_FALSE(hasNewTokenAfter(/*days=*/50, /*failures=*/1000))
      << "a token that is still valid must be kept";
  game.Pass(10);
  // The game must not try again and again: fewer than 10 of the 1000 failures were used.
  EXPECT_GT(Faults::Of(Service::Social).Pending(), 990);
  EXPECT_FALSE(Platform::Prompts::Current()) << "the player must not be asked to log in";
  EXPECT_EQ(game.User().PlayFabFacebookId, facebookId);
}

TEST(Connect, PaysTheRewardAtTheNextStartIfTheAnswerWasLost) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  const int coinsBefore = game.User().Coins.Value();
  ASSERT_TRUE(game.ConnectWithoutAnAnswer());
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_EQ(game.User().Coins.Value(), coinsBefore);

  const auto coinsAfterRestart = [&] {
    game.Quit();
    EXPECT_TRUE(game.Restart("ann"));
    game.Play(3);
    return game.User().Coins.Value();
  };
  const int coinsWithReward = coinsAfterRestart();
  EXPECT_GT(coinsWithReward, coinsBefore);
  EXPECT_EQ(coinsAfterRestart(), coinsWithReward) << "the reward must be paid only once";
}

// Ann's account gets connected, but the game doesn't hear of that. Then Cleo tries to connect on the same
// device.
TEST(Connect, StillPaysTheRewardAfterALostAnswerAndARefusedOtherPerson) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  const int coins = game.User().Coins.Value();
  ASSERT_TRUE(game.ConnectWithoutAnAnswer());
  ServiceLocator::GetUIService()->CloseAllPopups();
  game.LogOut();
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_EQ(game.DialogHeadline(), Terms::Error::Warning());
  ASSERT_TRUE(game.Tap("Buttons/Cancel"));
  EXPECT_EQ(game.User().Coins.Value(), coins);
  game.Quit();
  ASSERT_TRUE(game.Restart("ann"));
  game.Play(3);
  const int rewarded = game.User().Coins.Value();
  EXPECT_GT(rewarded, coins) << "the login must tell the game that Ann's account is connected";
  ASSERT_TRUE(game.ConnectAs("Ann"));
  game.Play(3);
  EXPECT_EQ(game.User().Coins.Value(), rewarded) << "the reward must be paid only once";
}

TEST(Connect, StillPaysTheRewardAfterAKillBeforeTheAnswer) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  const int coins = game.User().Coins.Value();
  // The game is killed right after it has asked the backend to connect the account to Cleo.
  const std::int64_t tomorrow = Engine::Clock::ServerUtcMilliseconds() / 1000 + 24 * 3600;
  const std::string token = Platform::SignSocialToken("77", tomorrow);
  SocialAccount::Instance().LinkFacebookAccount({.tokenString = token, .userId = "77"}, {});
  game.Kill();
  ASSERT_TRUE(game.Restart("ann"));
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  EXPECT_GT(game.User().Coins.Value(), coins);
}

// Ann's account gets connected, but the game doesn't hear of that, so her reward is still due. Then Cleo
// connects on the same device, and begins a new game with an account of her own.
TEST(Connect, PaysEachAccountItsOwnReward) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  const std::string annsAccount = game.User().PlayFabUserId();
  EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  const int coinsOfNewPlayers = game.User().Coins.Value();
  ASSERT_TRUE(game.ConnectWithoutAnAnswer());
  ServiceLocator::GetUIService()->CloseAllPopups();

  const auto changePlayerTo = [&](const char* name) {
    game.LogOut();
    ASSERT_TRUE(game.ConnectAs(name));
    ASSERT_TRUE(game.Tap("Buttons/Confirm"));
    game.Play(5);
  };
  changePlayerTo("Cleo");
  const int cleosCoins = game.User().Coins.Value();
  EXPECT_GT(cleosCoins, coinsOfNewPlayers);
  changePlayerTo("Ann");
  EXPECT_EQ(game.User().PlayFabUserId(), annsAccount);
  EXPECT_EQ(game.User().Coins.Value(), cleosCoins) << "both must have got one reward";
}

// Players get coins when they connect to Facebook for the first time. Ann has had them. Now she connects
// again before the game has imported her account's data, so it doesn't know yet that she was paid.
TEST(Connect, PaysTheRewardOnlyOnceEvenIfThePlayerReconnectsWhileTheGameLoads) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));  // on Ann's device, as Ann
  const int coinsWithReward = game.User().Coins.Value();

  game.Launch("ann");
  Faults::Of(Service::Backend).SetDelay(8);  // the account's data comes 8 s after the login
  ASSERT_TRUE(game.Ready());
  ASSERT_TRUE(game.Until([] { return Friend::Backend().IsOnlineAndLoggedIn(); }));
  game.LogOut();
  ASSERT_TRUE(game.ConnectAs("Ann"));
  Faults::Clear();
  game.Play(20);
  EXPECT_EQ(game.User().Coins.Value(), coinsWithReward);
}

// The player waits for a purchase, which shows a spinner. Meanwhile, the backend refuses to link the account
// to Facebook. As the player doesn't wait for the link, that must neither hide the spinner nor show an error.
TEST(Connect, ARefusedLinkInTheBackgroundHidesNoOtherSpinner) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  const Engine::HttpRoute refusal = Friend::Refusing("LinkFacebookAccount");
  const auto spinnerOfPurchase = Vexo::LoadingScreen::HoldSpinner(60);
  const auto expectOnlySpinner = [&] {
    game.Play(3);
    EXPECT_TRUE(Vexo::LoadingScreen::IsSpinnerActive());
    EXPECT_EQ(game.DialogHeadline(), "");
  };

  // The game links the account by itself, as it seems to have no link.
  game.User().PlayFabFacebookId.clear();
  game.User().LoginToFacebook();
  expectOnlySpinner();

  // The player has waited for this link, but the time for that is over.
  const auto expiredSpinner = Vexo::LoadingScreen::HoldSpinner(/*timeout=*/0.01f);
  game.Play(0.1);
  const auto& token = game.User().FacebookToken;
  SocialAccount::Instance().LinkFacebookAccount({.tokenString = token.tokenString, .userId = token.userId},
                                                {}, expiredSpinner);
  expectOnlySpinner();
}

TEST(Connect, ReportsAtOnceThatTheConnectionFailed) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  Faults::Of(Service::Backend).FailNext(1000);
  ASSERT_TRUE(game.Connect());
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
}

TEST(Connect, ReportsAConnectionThatGetsNoAnswer) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  Faults::Of(Service::Backend).SetDelay(100);  // longer than the game waits
  ASSERT_TRUE(game.Connect());
  game.Pass(30);
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
}

TEST(Connect, TheAccountStaysConnectedToFacebookAfterFailedLogins) {
  Friend game;
  const SavedGame saved = game.BeginConnectedGame("ann", /*level=*/10);
  game.Launch("ann");
  Faults::Of(Service::Backend).FailNext(2, /*status=*/403);  // for example by a firewall
  ASSERT_TRUE(game.Ready());
  EXPECT_EQ(Faults::Of(Service::Backend).Pending(), 0) << "both failures must have happened by now";
  game.ExpectGameAlsoAfterAKill(saved, /*isConnected=*/true);
}

// Ann's game is connected to Facebook. In Bob's game, the player connects as Ann, and is asked which of the
// two games to continue.
TEST(AccountConflict, ThePlayerCanKeepTheGameOfThisDevice) {
  Friend game;
  game.BeginConnectedGame("ann", /*level=*/20);
  const Platform::SocialToken annsToken{.tokenString = game.User().FacebookToken.tokenString,
                                        .userId = game.User().PlayFabFacebookId};
  const SavedGame bobsGame = game.BeginGame("bob", /*level=*/10, /*majorUpgrades=*/2);

  ASSERT_TRUE(game.ConnectAs("Ann"));
  SocialAccount::Instance().LinkFacebookAccount(annsToken, {});  // a second request, which is refused, too
  game.Play(1);
  Engine::SceneObject& question = Engine::World::Current().Find<FacebookConflictUI>()->Object();
  EXPECT_THAT(question.Find("Panel/Body")->Get<Engine::Text>()->Value(), testing::HasSubstr("level 11"))
      << "Bob's level must be shown as 11: CurrentLevel counts from 0, and players count from 1";
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Continue"));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("FacebookConflictUI/Continue"))
      << "two refused requests must cause only one question";
  game.ExpectGameAlsoAfterAKill(bobsGame, /*isConnected=*/false);

  // The question closes when the player leaves the game for a while.
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.CanTap("FacebookConflictUI/Restore"));
  Engine::App::SimulateBackground(5);
  game.Play(1);
  EXPECT_FALSE(game.CanTap("FacebookConflictUI/Restore"));
  game.ExpectGameAlsoAfterAKill(bobsGame, /*isConnected=*/false);
}

// In Bob's game, the player connects as Ann, and chooses her game.
TEST(AccountConflict, ThePlayerCanSwitchToTheOtherGameAndKeepsThisOneIfThatFails) {
  Friend game;
  const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  const SavedGame bobsGame = game.BeginGame("bob", /*level=*/10, /*majorUpgrades=*/2);
  const auto expectFailure = [&] {
    game.Pass(40);
    EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
    Faults::Clear();
    game.Pass(40);  // the game must not change later either
    game.ExpectGameAlsoAfterAKill(bobsGame, /*isConnected=*/false);
  };

  // The backend fails before it has Bob's last save.
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  Faults::Of(Service::Backend).FailNext(1000);
  ASSERT_TRUE(game.ConfirmSwitch());
  expectFailure();

  // The backend fails after the save, at the login to Ann's account.
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  ASSERT_TRUE(game.ConfirmSwitch());
  game.FailTheNextLogin();
  expectFailure();

  // The backend works again.
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  ASSERT_TRUE(game.ConfirmSwitch());
  game.Pass(40);
  EXPECT_EQ(game.DialogHeadline(), "");
  game.ExpectGameAlsoAfterAKill(annsGame, /*isConnected=*/true);

  game.LogOut();
  ASSERT_TRUE(game.Restart("bob"));  // on Bob's device, which now has Ann's game
  game.ExpectGame(annsGame, /*isConnected=*/false);
  EXPECT_EQ(game.CountInFile("crash_reports.txt", "wrong password"), 0)
      << "each restart must be able to decrypt the saved Facebook token";
}

// Bob switches to Ann's game. The game is killed while it writes the files of her account.
TEST(AccountConflict, AfterAKillDuringTheSwitchOneOfTheTwoGamesIsThereWhole) {
  struct Killer : Engine::Tracked {
    void Kill() { Engine::Simulation::Kill(writes); }
    int writes = 0;
  };
  std::set<std::string> accountsAfterTheKill;
  // How many files are still written before the kill: too few for the switch, or enough for its beginning.
  constexpr int writesBeforeSwitch = 3, writesDuringSwitch = 16;
  for (const int writes : {writesBeforeSwitch, writesDuringSwitch}) {
    SCOPED_TRACE(writes);
    Friend game;
    const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
    const SavedGame bobsGame = game.BeginGame("bob", /*level=*/10, /*majorUpgrades=*/2);
    ASSERT_TRUE(game.ChooseGameOf("Ann"));
    Killer killer;
    killer.writes = writes;
    game.User().OnProgressLoaded.RegisterListener(Engine::Listen<&Killer::Kill>(&killer));
    ASSERT_TRUE(game.ConfirmSwitch());
    game.Play(3);

    ASSERT_TRUE(game.Restart("bob"));
    const bool hasSwitched = game.User().PlayFabUserId() == annsGame.account;
    game.ExpectGame(hasSwitched ? annsGame : bobsGame, /*isConnected=*/hasSwitched);
    accountsAfterTheKill.insert(game.User().PlayFabUserId());
  }
  EXPECT_EQ(accountsAfterTheKill.size(), 2u) << "one kill must come before the switch, and one during it";
}

// Bob switches to Ann's game. During the login to her account, the session is lost, so the game tries
// to log in again.
TEST(AccountConflict, ALostSessionDuringASwitchNeverBringsTheOldAccountBack) {
  Friend game;
  const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  game.BeginGame("bob", /*level=*/10, /*majorUpgrades=*/2);
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.ConfirmSwitchAndStopDuringTheLogin());
  game.LoseSession();
  game.Play(2);  // the login's answer arrives
  Faults::Clear();
  game.Play(5);
  EXPECT_EQ(BackendClient::Instance().PlayFabId(), annsGame.account);
  game.ExpectGameAlsoAfterAKill(annsGame, /*isConnected=*/true);
}

// Bob switches to Ann's game. The backend refuses the login to her account, and meanwhile the session is
// lost. Bob's game must go on, with a new session.
TEST(AccountConflict, ALostSessionDuringARefusedSwitchIsReplaced) {
  Friend game;
  game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  const SavedGame bobsGame = game.BeginGame("bob", /*level=*/10, /*majorUpgrades=*/2);
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  const Engine::HttpRoute refusal(
      Platform::Addresses::Backend() + "/Client/LoginWithFacebook",
      [](const Engine::HttpCall&, const Engine::HttpRoute::Respond& respond) {
        Friend::LoseSession();
        // Error 1000: invalid parameters.
        respond(Engine::HttpReply::WithStatus(400, R"({"code":400,"errorCode":1000})"));
      });
  ASSERT_TRUE(game.ConfirmSwitch());
  game.Play(3);
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_TRUE(game.Backend().IsOnlineAndLoggedIn());
  game.ExpectGame(bobsGame, /*isConnected=*/false);
}

// Ann has played on Bob's device up to level 23, but the backend only knows her level 20: her last save still
// waits on this device. Now Bob switches to her game, and the backend refuses that save.
TEST(AccountConflict, ASwitchLoadsTheAccountsUnsentSaveEvenIfTheBackendRefusesIt) {
  Friend game;
  SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  game.Quit();
  // Ann's save waits in the queue file of Bob's device.
  using Save = PlayFabSaveUserDataAndIslandProgressVO;
  const Save save({}, R"({"savedAt":9999999999,"currentLevel":23,"lostLevels":4})");
  const Engine::Json waiting{{"type", Engine::ClassOf<Save>().name},
                             {"actionId", "a1"},
                             {"accountId", annsGame.account},
                             {"record", Engine::ToJsonText(save)}};
  const Engine::Json queue{{"version", 1}, {"actions", Engine::Json::array({waiting})}};
  ASSERT_TRUE(Engine::Files::Write(game.Home() + "/bob/actions.dat", queue.dump()));
  annsGame.level = 23;

  ASSERT_TRUE(game.Restart("bob"));
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  // While the login to Ann's account waits for its answer, the backend begins to refuse saves.
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.ConfirmSwitchAndStopDuringTheLogin());
  {
    const Engine::HttpRoute failingSave = Friend::Answering("UpdateUserData", 503);
    game.Pass(25);  // the switch waits for the save, but not longer than 15 s
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
    EXPECT_EQ(game.User().PlayFabUserId(), annsGame.account);
    EXPECT_EQ(game.User().CurrentLevel, 23);
    EXPECT_EQ(game.User().LostLevels, 4);
  }
  // The backend works again, and takes the save.
  Faults::Clear();
  ASSERT_TRUE(game.EmptyQueue());
  game.ExpectGameAlsoAfterAKill(annsGame, /*isConnected=*/true);
}

// Ann is still in the tutorials. Bob has finished them, and has no lives left, so the game offers him new
// ones for gems. While this offer is open, he switches to Ann's account.
TEST(AccountConflict, AfterASwitchTheGameGoesOnWithTheTutorialsAndLivesOfThatAccount) {
  using QIV::FTUE::TutorialSteps, QIV::FTUE::FTUEStep;
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/6));
  const int annsLives = game.LivesOnBackend();
  game.withTutorials = true;
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([] { return Friend::CanTap("MetagameUI/Play"); }));
  EXPECT_TRUE(TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE));

  auto& lives = LivesService::Instance();
  lives.SetLives(0);
  ServiceLocator::GetUIService()->GetUIContainer<OutOfLivesUI>().Show({});  // the offer
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.ConfirmSwitchAndStopDuringTheLogin());
  // During the login, the time comes at which Bob regains a life.
  Engine::Clock::Skip(lives.NextLifeGainInSeconds() - 1);
  game.Play(10);
  Faults::Clear();

  EXPECT_EQ(game.LivesOnBackend(), annsLives) << "Ann must not get Bob's lives";
  EXPECT_EQ(game.Lives(), annsLives);
  EXPECT_FALSE(Friend::CanTap("OutOfLivesUI/Refill"))
      << "Bob's offer must be gone: it would spend Ann's gems for nothing";
  EXPECT_EQ(game.User().CurrentLevel, 6);
  EXPECT_FALSE(TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE));
}

// Bob's game wants to show something as soon as his island is at rest. Before that, he switches to Ann's
// account.
TEST(AccountConflict, ActionsThatWaitForTheIslandAreDroppedWithTheOldAccount) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  const auto comesToRest = [&] {
    return game.Until([] {
      ServiceLocator::GetUIService()->CloseAllPopups();
      return ServiceLocator::GetMetagameService()->IsAtRest();
    });
  };
  ASSERT_TRUE(comesToRest());
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  bool isShown = false;
  ServiceLocator::GetMetagameService()->ShowWhenAtRest([&] { isShown = true; });
  ASSERT_TRUE(game.ConfirmSwitch());
  ASSERT_TRUE(game.Until([&] { return game.User().PlayFabUserId() == ann; }));
  ASSERT_TRUE(comesToRest());
  game.Play(1);
  EXPECT_FALSE(isShown);
}

// Bob has watched an ad for a fireball in his next level. Then he switches to Ann's account, whose next level
// must begin without.
TEST(AccountConflict, AFireballFromAnAdStaysWithTheAccountThatWatchedIt) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/30));
  const std::string ann = game.User().PlayFabUserId();
  ASSERT_TRUE(game.Begin("bob", /*level=*/30));
  ASSERT_TRUE(game.EnterLevel());
  game.Level().InstantLose();
  ASSERT_TRUE(game.Tap("ConfirmLevelFailUI/Anywhere"));
  Platform::Prompts::SetViewer(nullptr);  // the ad then ends by itself
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  const auto armed = [] { return LevelPlay::Current().PowerUpUI().HasActivePowerup(); };
  ASSERT_TRUE(game.Until(armed));

  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  ASSERT_TRUE(game.ConfirmSwitch());
  ASSERT_TRUE(game.Until([&] { return game.User().PlayFabUserId() == ann; }));
  ASSERT_TRUE(game.Until([] {
    ServiceLocator::GetUIService()->CloseAllPopups();
    return ServiceLocator::GetMetagameService()->IsAtRest();
  }));
  ASSERT_TRUE(game.EnterLevel());
  game.Play(2);
  EXPECT_FALSE(armed());
}

// Bob buys gems, as he has too few for a purchase. That purchase continues when he closes the thanks for the
// gems. But before that, a late answer asks which game he wants, and he chooses Ann's.
TEST(AccountConflict, APurchaseThatWaitsForGemsIsNotPaidByTheOtherAccount) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  const Platform::SocialToken annsToken{.tokenString = game.User().FacebookToken.tokenString,
                                        .userId = game.User().PlayFabFacebookId};
  const int annsGems = game.GemsOnBackend();
  ASSERT_TRUE(game.Begin("bob", /*level=*/20));
  ASSERT_TRUE(game.EnterLevel());
  game.User().ConsumeGems(game.User().Gems);
  ASSERT_TRUE(game.EmptyQueue());

  bool isPurchaseContinued = false;
  PurchaseFlow::CheckCurrencyPurchase(ItemType::Diamonds, static_cast<unsigned>(annsGems),
                                      [&] { isPurchaseContinued = true; });
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  ASSERT_TRUE(game.Tap("Gems1/Buy"));
  ASSERT_TRUE(game.Until([] { return AccountGame::CanTap("PurchaseStatusUI/Ok"); }));
  game.User().UpdateFacebookToken(annsToken);
  SocialAccount::Instance().LinkFacebookAccount(annsToken, {});
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  ASSERT_TRUE(game.ConfirmSwitch());
  ASSERT_TRUE(game.Until([&] { return game.User().PlayFabUserId() == ann; }));
  ASSERT_TRUE(game.Until([] { return ServiceLocator::GetUIService()->PopupCount() == 0; }));
  EXPECT_FALSE(isPurchaseContinued);
}

// Cleo, who has never played, connects on Ann's device. The game warns that she will begin anew.
TEST(AccountConflict, ANewGameForAnotherPersonBeginsOnlyAfterConsentAndALogin) {
  Friend game;
  const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/3);
  const std::string deviceId = game.User().DeviceId();
  EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  game.LogOut();

  // She declines.
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Warning());
  ASSERT_TRUE(game.Tap("Buttons/Cancel"));
  game.ExpectGameAlsoAfterAKill(annsGame, /*isConnected=*/false);

  // She agrees, but the login to a new account fails.
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  game.FailTheNextLogin();
  game.Pass(40);
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  Faults::Clear();
  EXPECT_EQ(game.User().DeviceId(), deviceId);
  game.ExpectGameAlsoAfterAKill(annsGame, /*isConnected=*/false);
}

// Cleo connects on Ann's device, and begins a new game there.
TEST(AccountConflict, ANewGameKeepsTheDevicesSettingsButNothingOfThePlayerBefore) {
  Friend game;
  const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/3);
  const std::string deviceId = game.User().DeviceId();
  game.User().PlayMusic = false;
  game.User().EnergySaverModeEnabled = true;
  game.User().CollectionEventLevelIndex = 7;
  game.User().LatestUnlockedPet = "Pet20";
  game.User().hasRated = true;
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  game.LogOut();
  ASSERT_TRUE(game.Restart("ann"));
  const std::string playersSettings[] = {"LatestPurchasedPet",          "unlockedExperiments",
                                         "CollectionEventItems",        "LastCollectionEventId",
                                         "CE_WelcomeUI_Has_Been_Shown", "CE_FTUE_UI_Has_Been_Shown"};
  for (const std::string& key : playersSettings) Engine::Settings::SetText(key, "Ann's");

  EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  game.Play(3);
  for (const std::string& key : playersSettings) EXPECT_NE(Engine::Settings::Text(key), "Ann's") << key;
  EXPECT_EQ(game.User().CollectionEventLevelIndex, 0);
  EXPECT_EQ(game.User().LatestUnlockedPet, "");
  EXPECT_FALSE(game.User().hasRated);
  EXPECT_EQ(game.User().softNotificationOptIn, SoftNotificationOptIn::notYetAsked);
  EXPECT_NE(game.User().DeviceId(), deviceId) << "the old id would log in to Ann's account";
  EXPECT_EQ(game.User().PlayFabFacebookId, "77");
  const SavedGame cleosGame{.account = game.User().PlayFabUserId(), .level = 0, .majorUpgrades = 0};
  EXPECT_NE(cleosGame.account, annsGame.account);
  game.ExpectGameAlsoAfterAKill(cleosGame, /*isConnected=*/true);
  EXPECT_FALSE(game.User().PlayMusic) << "the device's music must stay off";
  EXPECT_TRUE(game.User().EnergySaverModeEnabled);

  // On a new device, Ann can go on with her own game.
  ASSERT_TRUE(game.Begin("anns_new_device"));
  ASSERT_TRUE(game.ChooseGameOf("Ann"));
  ASSERT_TRUE(game.ConfirmSwitch());
  game.Play(3);
  game.ExpectGame(annsGame, /*isConnected=*/true);
}

// Ann and Bob are both connected to Facebook. On Bob's device, the player changes to Ann and back.
TEST(AccountConflict, ConnectingAsAnotherPersonLoadsTheirGameAndKeepsTheOther) {
  Friend game;
  const SavedGame annsGame = game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  const SavedGame bobsGame = game.BeginConnectedGame("bob", /*level=*/10, /*majorUpgrades=*/2);
  for (const auto& [name, expectedGame] : {std::pair("Ann", annsGame), {"Bob", bobsGame}}) {
    SCOPED_TRACE(name);
    game.LogOut();
    ASSERT_TRUE(game.ConnectAs(name));
    EXPECT_EQ(game.DialogHeadline(), Terms::Error::Warning());
    ASSERT_TRUE(game.Tap("Buttons/Confirm"));
    game.Play(3);
    game.ExpectGameAlsoAfterAKill(expectedGame, /*isConnected=*/true);
  }
}

// Bob has connected as Ann, but the game was killed before he could choose between the two games. So his save
// has her token.
TEST(AccountConflict, ATokenOfAnotherAccountIsDroppedAtTheNextStart) {
  Friend game;
  game.BeginConnectedGame("ann", /*level=*/20, /*majorUpgrades=*/1);
  const auto annsToken = game.User().FacebookToken;
  const SavedGame bobsGame = game.BeginConnectedGame("bob", /*level=*/10, /*majorUpgrades=*/2);
  game.User().FacebookToken = annsToken;
  game.User().SaveUserData({.onlySaveOffline = true});
  game.Kill();
  ASSERT_TRUE(game.Restart("bob"));
  game.ExpectGame(bobsGame, /*isConnected=*/false);
}

// Ann asks Bob twice for a life. His game sends it at its next start. The start after that, two days later,
// must not send another.
TEST(Friends, SendOnlyOneLifeWhenTheyAreAskedTwice) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("bob"));
  ASSERT_TRUE(game.BeginConnected("ann"));
  ASSERT_TRUE(game.AskForLives("Bob"));
  ASSERT_TRUE(game.AskForLives("Bob"));
  for (int start = 0; start < 2; ++start) {
    ASSERT_TRUE(game.Restart("bob"));
    ASSERT_TRUE(game.EmptyQueue());
    game.Quit();
    game.Wait(2 * Friend::day);
  }

  ASSERT_TRUE(game.Restart("ann"));
  auto& lives = LivesService::Instance();
  lives.SetLives(1);
  EXPECT_EQ(game.LivesWaiting(), 1);
  // Ann accepts the life while the backend is slow.
  Faults::Of(Service::Backend).SetDelay(12);  // longer than the spinner shows
  lives.AcceptAndSendLivesBack(/*onDone=*/{});
  ASSERT_TRUE(game.EmptyQueue());
  Faults::Clear();
  EXPECT_EQ(game.DialogHeadline(), "") << "a late answer must not cause an error message";
  EXPECT_EQ(game.Lives(), 2);
  EXPECT_EQ(game.LivesWaiting(), 0);
}

// Ann and Bob play at the same time, in two windows. When Bob changes to his, Ann's request must reach it.
TEST(Friends, SendALifeThoughTheyHaveBeenPlayingSinceBeforeTheyWereAsked) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  const std::string ann = game.User().PlayFabFacebookId;
  const std::string request = FacebookService::AppRequestData("ask_for_lives");
  ASSERT_TRUE(game.BeginConnected("bob"));
  EmbeddedSocial::Current()->People().SendRequest(/*sender=*/ann, {game.User().PlayFabFacebookId}, request);
  Engine::App::OnFocus()(true);
  game.Play(1);
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.Restart("ann"));
  EXPECT_EQ(game.LivesWaiting(), 1);
}

// Pippa is a character of the game. Everybody has her as a friend.
TEST(Friends, ACharacterOfTheGameSendsOneLifeADayWhenSheIsAsked) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(game.AskForLives("Pippa"));
    game.Pass(/*seconds=*/25);
    EXPECT_EQ(game.LivesWaiting(), 1) << "she must answer only one request a day";
  }
  Engine::App::SimulateBackground(Friend::day);
  game.Play(1);
  EXPECT_EQ(game.LivesWaiting(), 2) << "the second request must be answered on the next day";

  // Her messages show her name and picture, like those of other friends.
  auto& facebook = FacebookService::Instance();
  const char* pippasId = "1001";
  EXPECT_TRUE(facebook.GetProfilePicture(pippasId)) << "it must have been loaded for her message";
  facebook.LoadFirstNamesBasedOnIds({pippasId});
  game.Play(0.1);
  EXPECT_EQ(facebook.GetFbFirstNameById(pippasId), "Pippa");
}

TEST(Friends, ACharacterAnswersWithinADayThoughSheWasAskedWhileTheClockWasAhead) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  const std::int64_t now = Engine::Clock::TrueUtcMilliseconds();
  Engine::Clock::SetServerUtc(now + 30 * 86'400'000ll);
  ASSERT_TRUE(game.AskForLives("Pippa"));
  game.Pass(/*seconds=*/25);               // she answers
  ASSERT_TRUE(game.AskForLives("Pippa"));  // she will answer this a day later

  Engine::Clock::SetServerUtc(now);
  ASSERT_TRUE(game.AskForLives("Pippa"));
  Engine::App::SimulateBackground(Friend::day);
  game.Pass(/*seconds=*/25);
  EXPECT_EQ(game.LivesWaiting(), 2);
}

// The friend with the id 1001 sends all three requests. The sender's id is also in a request's data (`fbId`),
// which can be forged.
TEST(Friends, ForgedAndGarbledRequestsAreDeletedAndNeverProcessed) {
  struct Listener : Engine::Tracked {
    void Processed(const std::string&, const FbAppRequestVO& request) { processed += request.pfId + ' '; }
    std::string processed;
  } listener;
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  FacebookService::Instance().OnAppRequestProcessed.RegisterListener(
      Engine::Listen<&Listener::Processed>(&listener));
  auto& people = EmbeddedSocial::Current()->People();
  const std::string ann = game.User().PlayFabFacebookId;
  const auto sendFrom1001 = [&](const char* data) { return people.SendRequest("1001", {ann}, data); };
  const std::string honest = sendFrom1001(R"({"type":"other","fbId":"1001","pfId":"honest"})");
  const std::string forged = sendFrom1001(R"({"type":"other","fbId":"1002","pfId":"forged"})");
  const std::string garbled = sendFrom1001("no JSON");

  Engine::App::SimulateBackground(1);  // the game looks for requests when the player returns
  game.Play(1);
  EXPECT_EQ(listener.processed, "honest ");
  EXPECT_TRUE(people.FindRequest(honest, ann)) << "only a listener may delete it";
  EXPECT_FALSE(people.FindRequest(forged, ann));
  EXPECT_FALSE(people.FindRequest(garbled, ann));
}

// A player who taps a friend's request opens the game with a link to it.
TEST(Friends, ARequestStaysWhenItCanNotBeFetchedOrThePlayerIsNotConnected) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  auto& people = EmbeddedSocial::Current()->People();
  const std::string ann = game.User().PlayFabFacebookId;
  const std::string request =
      people.SendRequest("1001", {ann}, R"({"type":"other","fbId":"1001","pfId":"friend"})");
  const auto openLinkToRequest = [&] {
    EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#request_ids=" + request);
    FacebookService::Instance().ProcessAppLink();
    game.Play(0.2);
  };

  Faults::Of(Service::Social).FailNext(1);
  openLinkToRequest();
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 0) << "the game must have tried to fetch the request";
  EXPECT_TRUE(people.FindRequest(request, ann));

  game.LogOut();
  Faults::Of(Service::Social).FailNext(1);
  openLinkToRequest();
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 1) << "without a connection, the game must not even try";
  EXPECT_TRUE(people.FindRequest(request, ann));
  EXPECT_TRUE(FacebookService::Instance().ShowNeedToConnectToFacebookWarning);
}

// The ids of people and requests come from other players, and become parts of the addresses that are called.
TEST(Friends, AnIdWithOtherCharactersThanDigitsCausesNoCall) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  Faults::Of(Service::Social).FailNext(1);  // stays pending while nothing is called

  FacebookService& service = FacebookService::Instance();
  EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#request_ids=me/permissions%3Fx=,../1");
  service.ProcessAppLink();
  service.DeleteAppRequest("1/../me");
  service.LoadAndCachedProfilePictures({"", "me/friends?"}, /*size=*/100);
  service.LoadFirstNamesBasedOnIds({"1001/feed#"});
  game.Play(0.2);
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 1);
}

// The link that opens the game can contain a second one, `target_url`. Then the ids in that one count.
TEST(AppLink, ItsRequestIdsAreReadFromTheAddress) {
  using Ids = std::vector<std::string>;
  const std::string innerLink = "https://a/?ref=b&request_ids=" + Engine::EscapeForAddress("5,6");
  const std::pair<std::string, Ids> cases[] = {
      {"game://authorize#access_token=x&request_ids=1,2", {"1", "2"}},
      {"game://authorize#request_ids=9&target_url=" + Engine::EscapeForAddress(innerLink), {"5", "6"}},
      {"game://authorize#target_url=&request_ids=3,,4x,%34", {"3", "4"}},  // "4x" is no id, and %34 is a 4
      {"game://open?other_request_ids=1&request_ids=%", {}},
      {"", {}}};
  for (const auto& [url, expectedIds] : cases) EXPECT_EQ(RequestIdsOfAppLink(url), expectedIds) << url;
}

// Uses all services that have secrets, then searches the log and all files. Salted files are only Base64, so
// the test decodes them, too.
TEST(Secrets, AreInNoLogCrashReportOrUnencryptedFile) {
  struct LogText : Engine::Tracked {
    void Add(const Engine::LogLine& line) { text += line.text + '\n'; }
    std::string text;
  } log;
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  game.Launch("ann");
  Engine::Log::OnLine().Add(Engine::Listen<&LogText::Add>(&log));
  Faults::Of(Service::Analytics).FailNext(3, 400);
  Faults::Of(Service::Experiments).FailNext(1);
  ASSERT_TRUE(game.Ready());
  ConfirmUI::OnSoftNotificationOptIn().CallListeners(SoftNotificationOptIn::softOptIn);
  ASSERT_TRUE(game.Connect());
  const std::string token = game.User().FacebookToken.tokenString;
  EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#access_token=" + token + "&request_ids=1");
  Engine::App::SimulateBackground(1);
  HelpshiftService::Instance().ShowConversation();
  game.Pass(100);
  // Leaves a link request waiting in the queue file.
  Faults::Of(Service::Backend).FailNext(1000);
  SocialAccount::Instance().LinkFacebookAccount({.tokenString = token}, {});
  game.Play(2);
  const std::pair<const char*, std::string> secrets[] = {
      {"access token", token},
      {"push token", NotificationService::AndroidDeviceToken()},
      {"analytics key", BackendSettings::Instance().DcApiKey()},
      {"level secret", BackendSettings::Instance().TuningApiSecret()},
      {"receipt key", Platform::ReceiptKey()},
      {"token key", Platform::SocialTokenKey()}};
  game.Quit();

  std::vector<std::pair<std::string, std::string>> texts{{"the log", log.text}};
  for (const auto& entry : std::filesystem::recursive_directory_iterator(game.Home())) {
    if (!entry.is_regular_file() || entry.path().filename() == "services.txt")
      continue;  // where keys are set
    std::ifstream file(entry.path(), std::ios::binary);
    const std::string content(std::istreambuf_iterator<char>(file), {});
    constexpr std::size_t saltLength = 32;
    texts.emplace_back(entry.path(), content);
    if (const auto plain = Engine::Crypto::FromBase64(content.substr(std::min(saltLength, content.size()))))
      texts.emplace_back(entry.path(), *plain);
  }
  const auto holders = [&](std::string_view text) {
    std::string names;
    for (const auto& [name, content] : texts)
      if (content.find(text) != content.npos) names += name + ' ';
    return names;
  };
  // The search must be able to find something.
  EXPECT_NE(holders("currentLevel").find("user_data.dat"), std::string::npos);
  EXPECT_NE(holders("HTTP Error").find("crash_reports.txt"), std::string::npos);
  EXPECT_NE(holders("HTTP Error").find("the log"), std::string::npos);
  for (const auto& [name, secret] : secrets) EXPECT_EQ(holders(secret), "") << name;
}

// The same button first connects the player to Facebook, and then asks friends for lives.
TEST(OutOfLivesUI, AsksFriendsOnceThePlayerHasConnectedFromIt) {
  Friend game;
  ASSERT_TRUE(game.Begin("anna", /*level=*/10));
  LivesService::Instance().SetLives(0);
  auto& dialog = ServiceLocator::GetUIService()->GetUIContainer<OutOfLivesUI>();
  dialog.Show({});
  const Engine::Text& label = *dialog.Object().Find("Panel/AskFriends/Label")->Get<Engine::Text>();
  EXPECT_EQ(label.Value(), Terms::Facebook::Connect());
  dialog.AskForLives();
  ASSERT_TRUE(game.Answer(Friend::Kind::Login, "accept", {}));
  game.Play(1);
  EXPECT_EQ(label.Value(), Terms::AskForLives::AskButton());

  dialog.AskForLives();
  ASSERT_TRUE(game.Answer(Friend::Kind::Request, "send", {}));
  game.Play(1);
  EXPECT_FALSE(dialog.InitializedOrOpen());
  EXPECT_EQ(game.DialogHeadline(), Terms::OutOfLives::FacebookAskedFriendsHeadline());
}

}  // namespace
}  // namespace QIV::Backend
