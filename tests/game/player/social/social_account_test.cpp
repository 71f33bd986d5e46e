// Connecting, the two conflicts, and lives between friends: profiles that share one backend.
#include "game/player/social/social_account.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <set>

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/settings.h"
#include "game/backend/actions/account_actions.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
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

namespace QIV::Backend {
namespace {

using Platform::EmbeddedSocial, Platform::Faults, Platform::Service;
namespace Terms = Loc::ScriptLocalization;

struct Friend : ServicesGame {
  /// Begins as a new player who is connected under the profile's name.
  testing::AssertionResult BeginConnected(const std::string& profile, int level = 10) {
    if (auto begun = Begin(profile, level); !begun) return begun;
    if (auto connected = Connect(); !connected) return connected;
    return EmptyQueue();
  }
  /// Waits for the save that comes before a switch of account, and fails the login after it.
  void FailTheNextLogin() {
    ASSERT_TRUE(Until([] { return Queue().GetActionQueueEntriesAsString().empty(); }));
    Faults::Of(Service::Backend).FailNext(1000);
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
  static auto& Islands() { return IslandUpgradeService::Instance().Model(); }
  /// Builds majors on the first island, as if the player had bought them.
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
    built[User().PlayFabUserId()] = count;
    EXPECT_TRUE(EmptyQueue());
  }
  void ExpectAccount(const std::string& id, int level, bool connected) {
    EXPECT_EQ(User().PlayFabUserId(), id);
    EXPECT_EQ(Islands().FindEntry(0)->Major.size(), built[id]) << Islands().UserIslandUpgradeDataJson();
    EXPECT_EQ(User().CurrentLevel, level);
    EXPECT_EQ(FacebookService::Instance().IsLoggedIn(), connected);
    EXPECT_EQ(User().FacebookToken.tokenString.empty(), !connected);
    EXPECT_EQ(User().Coins.Value(), CoinsOnBackend());
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
  }
  void ExpectAccountAlsoAfterAKill(const std::string& profile, const std::string& id, int level,
                                   bool connected) {
    ExpectAccount(id, level, connected);
    Kill();
    ASSERT_TRUE(Restart(profile));
    ExpectAccount(id, level, connected);
  }

  std::map<std::string, std::size_t> built;  // by account
};

// A player who connects to Facebook for the first time gets coins.
TEST(Connect, ConnectsFromTheStartScreenAndPaysTheRewardOnce) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  const std::string id = game.User().PlayFabUserId();
  const int coins = game.User().Coins.Value();
  ASSERT_TRUE(game.Tap("StartScreen/Connect"));
  ASSERT_TRUE(game.Answer(Friend::Kind::Login, "cancel"));
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  game.ExpectAccount(id, /*level=*/10, /*isConnected=*/false);
  ServiceLocator::GetUIService()->CloseAllPopups();

  ASSERT_TRUE(game.Tap("StartScreen/Connect"));
  Faults::Of(Service::Backend).LoseNextAnswers(1);  // the game must ask again
  ASSERT_TRUE(game.Answer(Friend::Kind::Login, "accept"));
  game.Play(3);
  EXPECT_FALSE(game.CanTap("StartScreen/Play")) << "once connected, the game must start by itself";
  EXPECT_EQ(game.User().FacebookName, "Ann");
  const int rewarded = game.User().Coins.Value();
  EXPECT_GT(rewarded, coins);
  game.ExpectAccountAlsoAfterAKill("ann", id, /*level=*/10, /*isConnected=*/true);
  EXPECT_FALSE(game.CanTap("StartScreen/Connect"));

  game.LogOut();
  game.ExpectAccount(id, /*level=*/10, /*isConnected=*/false);
  ASSERT_TRUE(game.ConnectAs("Ann"));
  game.ExpectAccount(id, /*level=*/10, /*isConnected=*/true);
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
  EXPECT_FALSE(hasNewTokenAfter(40, /*failures=*/0));
  EXPECT_TRUE(hasNewTokenAfter(10, /*failures=*/0));
  const std::string facebookId = game.User().PlayFabFacebookId;
  EXPECT_FALSE(hasNewTokenAfter(50, /*failures=*/1000)) << "a token that is still valid must be kept";
  game.Pass(10);
  // The game must not try again and again: fewer than 10 of the 1000 failures were used.
  EXPECT_GT(Faults::Of(Service::Social).Pending(), 990);
  EXPECT_FALSE(Platform::Prompts::Current()) << "the player must not be asked to log in";
  EXPECT_EQ(game.User().PlayFabFacebookId, facebookId);
}

// The account gets connected, but both answers that say so are lost.
TEST(Connect, PaysTheRewardAtTheNextStartIfTheAnswerWasLost) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  std::vector<int> coins{game.User().Coins.Value()};
  Faults::Of(Service::Backend).LoseNextAnswers(2);
  ASSERT_TRUE(game.Connect());
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  EXPECT_EQ(game.User().Coins.Value(), coins[0]);
  for (int start = 0; start < 2; ++start) {
    game.Quit();
    ASSERT_TRUE(game.Restart("ann"));
    game.Play(3);
    coins.push_back(game.User().Coins.Value());
  }
  EXPECT_GT(coins[1], coins[0]);
  EXPECT_EQ(coins[2], coins[1]);
}

// Ann's account gets connected, but the answers are lost. Then Cleo tries to connect on the same device.
TEST(Connect, StillPaysTheRewardAfterALostAnswerAndARefusedOtherPerson) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  EmbeddedSocial::Current()->People().Join({.id = "77", .name = "Cleo"});
  const int coins = game.User().Coins.Value();
  Faults::Of(Service::Backend).LoseNextAnswers(2);
  ASSERT_TRUE(game.Connect());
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
  EXPECT_GT(rewarded, coins);
  ASSERT_TRUE(game.ConnectAs("Ann"));
  game.Play(3);
  EXPECT_EQ(game.User().Coins.Value(), rewarded);
}

TEST(Connect, StillPaysTheRewardAfterAKillBeforeTheAnswer) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  EmbeddedSocial::Current()->People().Join({.id = "77", .name = "Cleo"});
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

// Ann's account gets connected, but the answers are lost, so her reward is still due. Cleo's account must not
// get it.
TEST(Connect, PaysEachAccountItsOwnReward) {
  Friend game;
  ASSERT_TRUE(game.Begin("ann"));
  const std::string ann = game.User().PlayFabUserId();
  EmbeddedSocial::Current()->People().Join({.id = "77", .name = "Cleo"});
  const int coins = game.User().Coins.Value();
  Faults::Of(Service::Backend).LoseNextAnswers(2);
  ASSERT_TRUE(game.Connect());
  ServiceLocator::GetUIService()->CloseAllPopups();
  for (const char* name : {"Cleo", "Ann"}) {  // Cleo begins a new game, whose link is paid at once
    game.LogOut();
    ASSERT_TRUE(game.ConnectAs(name));
    ASSERT_TRUE(game.Tap("Buttons/Confirm"));
    game.Play(5);
  }
  EXPECT_EQ(game.User().PlayFabUserId(), ann);
  EXPECT_GT(game.User().Coins.Value(), coins);
}

// The login has been answered, but the game hasn't imported the account's data yet. So it doesn't know that
// the reward was paid before.
TEST(Connect, PaysTheRewardOnlyOnceWhenThePlayerConnectsAgainDuringTheLogin) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  const int coins = game.User().Coins.Value();
  game.Launch("ann");
  Faults::Of(Service::Backend).SetDelay(8);
  ASSERT_TRUE(game.Ready());
  ASSERT_TRUE(game.Until([] { return Friend::Backend().IsOnlineAndLoggedIn(); }));
  game.LogOut();
  ASSERT_TRUE(game.ConnectAs("Ann"));
  Faults::Clear();
  game.Play(20);
  EXPECT_EQ(game.User().Coins.Value(), coins);
}

// The spinner belongs to a purchase. Two connections that no player waits for are refused: they must neither
// hide it nor show an error.
TEST(Connect, ARefusedConnectionInTheBackgroundHidesNoOtherSpinner) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  game.User().PlayFabFacebookId.clear();  // as after a link whose answer was lost
  const Engine::HttpRoute refusal = Friend::Refusing("LinkFacebookAccount");
  const auto spinnerOfPurchase = Vexo::LoadingScreen::HoldSpinner(60);
  game.User().LoginToFacebook();
  game.Play(3);
  const auto& token = game.User().FacebookToken;
  const auto expiredSpinner = Vexo::LoadingScreen::HoldSpinner(0.01f);
  game.Play(0.1);
  SocialAccount::Instance().LinkFacebookAccount({.tokenString = token.tokenString, .userId = token.userId},
                                                {}, expiredSpinner);
  game.Play(3);
  EXPECT_TRUE(Vexo::LoadingScreen::IsSpinnerActive());
  EXPECT_EQ(game.DialogHeadline(), "");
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

TEST(Connect, StaysConnectedWhenALoginFailsForAWhile) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  const std::string id = game.User().PlayFabUserId();
  game.Launch("ann");
  Faults::Of(Service::Backend).FailNext(2, 403);  // for example by a firewall
  ASSERT_TRUE(game.Ready());
  EXPECT_EQ(Faults::Of(Service::Backend).Pending(), 0) << "both failures must have happened by now";
  game.ExpectAccountAlsoAfterAKill("ann", id, /*level=*/10, /*isConnected=*/true);
}

// Ann's account has level 20 and is connected to Facebook. Bob's has level 10. On Bob's device, the player
// connects as Ann, and is asked which game to continue.
TEST(AccountConflict, LetsThePlayerKeepEitherGameAndAFailedLoginChangesNeither) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  const Platform::SocialToken token{.tokenString = game.User().FacebookToken.tokenString,
                                    .userId = game.User().PlayFabFacebookId};
  game.BuildMajorUpgrades(1);
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  const std::string bob = game.User().PlayFabUserId();
  game.BuildMajorUpgrades(2);

  // The player keeps Bob's game.
  ASSERT_TRUE(game.ConnectAs("Ann"));
  SocialAccount::Instance().LinkFacebookAccount(token, {});
  game.Play(1);
  Engine::SceneObject& question = Engine::World::Current().Find<FacebookConflictUI>()->Object();
  EXPECT_THAT(question.Find("Panel/Body")->Get<Engine::Text>()->Value(), testing::HasSubstr("level 11"))
      << "Bob's level must be shown as 11: CurrentLevel counts from 0, and players count from 1";
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Continue"));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("FacebookConflictUI/Continue"))
      << "two refused links must cause only one question";
  game.ExpectAccountAlsoAfterAKill("bob", bob, /*level=*/10, /*isConnected=*/false);

  // The question closes when the player leaves the game, and nothing changes.
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.CanTap("FacebookConflictUI/Restore"));
  Engine::App::SimulateBackground(5);
  game.Play(1);
  EXPECT_FALSE(game.CanTap("FacebookConflictUI/Restore"));
  game.ExpectAccountAlsoAfterAKill("bob", bob, /*level=*/10, /*isConnected=*/false);

  // The player takes Ann's game. If the backend fails on the way, Bob's game stays.
  enum class Outage { BeforeTheSave, AtTheLogin, None };
  for (const Outage outage : {Outage::BeforeTheSave, Outage::AtTheLogin, Outage::None}) {
    SCOPED_TRACE(static_cast<int>(outage));
    const bool fails = outage != Outage::None;
    ASSERT_TRUE(game.ConnectAs("Ann"));
    ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
    if (outage == Outage::BeforeTheSave) Faults::Of(Service::Backend).FailNext(1000);
    ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
    if (outage == Outage::AtTheLogin) game.FailTheNextLogin();
    game.Pass(40);
    EXPECT_EQ(game.DialogHeadline(), fails ? Terms::Error::Text() : "");
    Faults::Clear();
    game.Pass(40);  // the account must not change later either
    game.ExpectAccountAlsoAfterAKill("bob", fails ? bob : ann, /*level=*/fails ? 10 : 20,
                                     /*isConnected=*/!fails);
  }
  game.LogOut();
  ASSERT_TRUE(game.Restart("bob"));
  game.ExpectAccount(ann, /*level=*/20, /*isConnected=*/false);
  EXPECT_EQ(game.CountInFile("crash_reports.txt", "wrong password"), 0);
}

// The game is killed after the import, while it writes the new account's files.
TEST(AccountConflict, AfterAKillDuringTheSwitchOneOfTheTwoGamesIsThereWhole) {
  struct Killer : Engine::Tracked {
    void Kill() { Engine::Simulation::Kill(writes); }
    int writes = 0;
  };
  std::set<std::string> outcomes;
  for (const int writes : {3, 16}) {  // how many files are still written before the kill
    SCOPED_TRACE(writes);
    Friend game;
    ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
    const std::string ann = game.User().PlayFabUserId();
    game.BuildMajorUpgrades(1);
    ASSERT_TRUE(game.Begin("bob", /*level=*/10));
    const std::string bob = game.User().PlayFabUserId();
    game.BuildMajorUpgrades(2);
    ASSERT_TRUE(game.ConnectAs("Ann"));
    ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
    Killer killer;
    killer.writes = writes;
    game.User().OnProgressLoaded.RegisterListener(Engine::Listen<&Killer::Kill>(&killer));
    ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
    game.Play(3);
    ASSERT_TRUE(game.Restart("bob"));
    // Both accounts must keep their own level and upgrades.
    const bool changed = game.User().PlayFabUserId() == ann;
    game.ExpectAccount(changed ? ann : bob, /*level=*/changed ? 20 : 10, /*isConnected=*/changed);
    outcomes.insert(game.User().PlayFabUserId());
  }
  EXPECT_EQ(outcomes.size(), 2u) << "one kill must come before the change, and one during it";
}

// Bob switches to Ann's account. The session is lost while the login to her account is refused, and then
// again while it succeeds.
TEST(AccountConflict, ALostSessionNeverBringsTheOldAccountBackAfterASwitch) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  game.BuildMajorUpgrades(1);
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  const std::string bob = game.User().PlayFabUserId();
  game.BuildMajorUpgrades(2);
  const auto loseSession = [] {
    BackendClient::Instance().ForgetAllCredentials();
    Friend::Backend().ReLoginToPlayFab(/*showSpinner=*/false);
  };
  {
    ASSERT_TRUE(game.ConnectAs("Ann"));
    ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
    const Engine::HttpRoute refused(
        Platform::Addresses::Backend() + "/Client/LoginWithFacebook",
        [&](const Engine::HttpCall&, const Engine::HttpRoute::Respond& respond) {
          loseSession();
          // Error 1000: invalid parameters.
          respond(Engine::HttpReply::WithStatus(400, R"({"code":400,"errorCode":1000})"));
        });
    ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
    game.Play(3);
    EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
    EXPECT_TRUE(game.Backend().IsOnlineAndLoggedIn());
    game.ExpectAccount(bob, /*level=*/10, /*isConnected=*/false);
  }
  ServiceLocator::GetUIService()->CloseAllPopups();
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
  using Login = PlayFabLoginFacebookAction;
  ASSERT_TRUE(game.Until([] { return !Friend::Queue().Running<Login>().empty(); }));
  loseSession();
  game.Play(2);
  Faults::Clear();
  game.Play(5);
  EXPECT_EQ(BackendClient::Instance().PlayFabId(), ann);
  game.ExpectAccountAlsoAfterAKill("bob", ann, /*level=*/20, /*isConnected=*/true);
}

// Bob switches to Ann's account. His device still has an unsent save of hers with level 23, which the backend
// fails to take. That save is newer than the backend's, so it counts.
TEST(AccountConflict, SwitchesThoughTheBackendFailsToTakeAnUnsentSaveOfTheAccount) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  game.BuildMajorUpgrades(1);
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  game.Quit();
  using Save = PlayFabSaveUserDataAndIslandProgressVO;
  const Save save({}, R"({"savedAt":9999999999,"currentLevel":23,"lostLevels":4})");
  const Engine::Json waiting{{"type", Engine::ClassOf<Save>().name},
                             {"actionId", "a1"},
                             {"accountId", ann},
                             {"record", Engine::ToJsonText(save)}};
  const Engine::Json queue{{"version", 1}, {"actions", Engine::Json::array({waiting})}};
  ASSERT_TRUE(Engine::Files::Write(game.Home() + "/bob/actions.dat", queue.dump()));
  ASSERT_TRUE(game.Restart("bob"));
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
  using Login = PlayFabLoginFacebookAction;
  ASSERT_TRUE(game.Until([] { return !Friend::Queue().Running<Login>().empty(); }));
  {
    const Engine::HttpRoute failing = Friend::Answering("UpdateUserData", 503);
    game.Pass(25);
    EXPECT_FALSE(Vexo::LoadingScreen::IsSpinnerActive());
    EXPECT_EQ(game.User().PlayFabUserId(), ann);
    EXPECT_EQ(game.User().CurrentLevel, 23);
    EXPECT_EQ(game.User().LostLevels, 4);
  }
  Faults::Clear();
  ASSERT_TRUE(game.EmptyQueue());
  game.ExpectAccountAlsoAfterAKill("bob", ann, /*level=*/23, /*isConnected=*/true);
}

// Ann is still in the tutorials, and Bob has finished them and used up his lives. Bob switches to her
// account.
TEST(AccountConflict, AfterASwitchTheGameGoesOnWithTheTutorialsAndLivesOfThatAccount) {
  using QIV::FTUE::DurationExtensions, QIV::FTUE::FTUEStep;
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/6));
  const int annsLives = game.LivesOnBackend();
  game.withTutorials = true;
  ASSERT_TRUE(game.Begin("bob", /*level=*/10));
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([] { return Friend::CanTap("MetagameUI/Play"); }));
  EXPECT_TRUE(DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE));

  auto& lives = LivesService::Instance();
  lives.SetLives(0);
  ServiceLocator::GetUIService()->GetUIContainer<OutOfLivesUI>().Show({});
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  Faults::Of(Service::Backend).SetDelay(1);
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
  using Login = PlayFabLoginFacebookAction;
  ASSERT_TRUE(game.Until([] { return !Friend::Queue().Running<Login>().empty(); }));
  Engine::Clock::Skip(lives.NextLifeGainInSeconds() - 1);  // Bob regains a life before Ann's game loads
  game.Play(10);
  Faults::Clear();
  EXPECT_EQ(game.LivesOnBackend(), annsLives);
  EXPECT_EQ(game.Lives(), annsLives);
  EXPECT_FALSE(Friend::CanTap("OutOfLivesUI/Refill"))
      << "the offer must not open: it would spend Ann's gems for nothing";
  EXPECT_EQ(game.User().CurrentLevel, 6);
  EXPECT_FALSE(DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE));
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
  ASSERT_TRUE(game.ConnectAs("Ann"));
  bool isShown = false;
  ServiceLocator::GetMetagameService()->WhenAtRest([&] { isShown = true; });
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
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

  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
  ASSERT_TRUE(game.Until([&] { return game.User().PlayFabUserId() == ann; }));
  ASSERT_TRUE(game.Until([] {
    ServiceLocator::GetUIService()->CloseAllPopups();
    return ServiceLocator::GetMetagameService()->IsAtRest();
  }));
  ASSERT_TRUE(game.EnterLevel());
  game.Play(2);
  EXPECT_FALSE(armed());
}

// Ann logs out, and Cleo, who has never played, connects on the same device. The game warns that she will
// begin anew.
TEST(AccountConflict, ANewGameForAnotherPersonBeginsOnlyAfterConsentAndALogin) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId(), device = game.User().DeviceId();
  game.BuildMajorUpgrades(3);
  game.User().CollectionEventLevelIndex = 7;
  game.User().LatestUnlockedPet = "Pet20";
  game.User().hasRated = true;
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  game.User().PlayMusic = false;
  game.User().EnergySaverModeEnabled = true;
  const std::string playersSettings[] = {"LatestPurchasedPet",          "unlockedExperiments",
                                         "CollectionEventItems",        "LastCollectionEventId",
                                         "CE_WelcomeUI_Has_Been_Shown", "CE_FTUE_UI_Has_Been_Shown"};
  EmbeddedSocial::Current()->People().Join({.id = "77", .name = "Cleo"});
  game.LogOut();
  ASSERT_TRUE(game.Restart("ann"));

  // She declines, and Ann's game stays.
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Warning());
  ASSERT_TRUE(game.Tap("Buttons/Cancel"));
  game.ExpectAccountAlsoAfterAKill("ann", ann, /*level=*/20, /*isConnected=*/false);

  // She agrees, but the login fails.
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  game.FailTheNextLogin();
  game.Pass(40);
  EXPECT_EQ(game.DialogHeadline(), Terms::Error::Text());
  Faults::Clear();
  EXPECT_EQ(game.User().DeviceId(), device);
  game.ExpectAccountAlsoAfterAKill("ann", ann, /*level=*/20, /*isConnected=*/false);

  // Now it succeeds, and nothing of Ann's may be left.
  for (const std::string& key : playersSettings) Engine::Settings::SetText(key, "Ann's");
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  game.Play(3);
  for (const std::string& key : playersSettings) EXPECT_NE(Engine::Settings::Text(key), "Ann's") << key;
  EXPECT_FALSE(game.User().hasRated);
  EXPECT_EQ(game.User().softNotificationOptIn, SoftNotificationOptIn::notYetAsked);
  const std::string cleo = game.User().PlayFabUserId();
  EXPECT_NE(cleo, ann);
  EXPECT_NE(game.User().DeviceId(), device);
  EXPECT_EQ(game.User().PlayFabFacebookId, "77");
  EXPECT_EQ(game.User().CollectionEventLevelIndex, 0);
  EXPECT_EQ(game.User().LatestUnlockedPet, "");
  game.ExpectAccountAlsoAfterAKill("ann", cleo, /*level=*/0, /*isConnected=*/true);
  EXPECT_FALSE(game.User().PlayMusic) << "the device's music must stay off";
  EXPECT_TRUE(game.User().EnergySaverModeEnabled);

  // Ann's account still has her own game.
  ASSERT_TRUE(game.Begin("bob"));
  ASSERT_TRUE(game.ConnectAs("Ann"));
  ASSERT_TRUE(game.Tap("FacebookConflictUI/Restore"));
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Confirm"));
  game.Play(3);
  game.ExpectAccount(ann, /*level=*/20, /*isConnected=*/true);
}

// Ann has level 20 and Bob level 10, both connected. On Bob's device, the player changes to Ann and back.
TEST(AccountConflict, ConnectingAsAnotherPersonLoadsTheirGameAndKeepsTheOther) {
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann", /*level=*/20));
  const std::string ann = game.User().PlayFabUserId();
  const auto annsToken = game.User().FacebookToken;
  game.BuildMajorUpgrades(1);
  ASSERT_TRUE(game.BeginConnected("bob", /*level=*/10));
  const std::string bob = game.User().PlayFabUserId();
  game.BuildMajorUpgrades(2);
  // The device has Ann's token in Bob's game, as after a kill before the player could choose a game.
  game.User().FacebookToken = annsToken;
  game.User().SaveUserData({.onlySaveOffline = true});
  game.Kill();
  ASSERT_TRUE(game.Restart("bob"));
  game.ExpectAccount(bob, /*level=*/10, /*isConnected=*/false);
  const std::tuple<const char*, std::string, int> changes[] = {{"Ann", ann, 20}, {"Bob", bob, 10}};
  for (const auto& [name, account, level] : changes) {
    SCOPED_TRACE(name);
    game.LogOut();
    ASSERT_TRUE(game.ConnectAs(name));
    EXPECT_EQ(game.DialogHeadline(), Terms::Error::Warning());
    ASSERT_TRUE(game.Tap("Buttons/Confirm"));
    game.Play(3);
    game.ExpectAccountAlsoAfterAKill("bob", account, level, /*isConnected=*/true);
  }
}

// Ann asks Bob twice for a life. He sends it when his game starts.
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
  Faults::Of(Service::Backend).SetDelay(12);  // longer than the spinner shows
  lives.AcceptAndSendLivesBack({});
  ASSERT_TRUE(game.EmptyQueue());
  Faults::Clear();
  EXPECT_EQ(game.DialogHeadline(), "");
  EXPECT_EQ(game.Lives(), 2);
  EXPECT_EQ(game.LivesWaiting(), 0);

  // A character of the game sends one life a day.
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(game.AskForLives("Pippa"));
    game.Pass(25);
    EXPECT_EQ(game.LivesWaiting(), 1);
  }
  Engine::App::SimulateBackground(Friend::day);
  game.Play(1);
  EXPECT_EQ(game.LivesWaiting(), 2);
  FacebookService::Instance().LoadFirstNamesBasedOnIds({"1001"});
  game.Play(0.1);
  EXPECT_EQ(FacebookService::Instance().GetFbFirstNameById("1001"), "Pippa");
  EXPECT_TRUE(FacebookService::Instance().GetProfilePicture("1001"));
}

// A friend's request names its sender. The ids in requests and links become parts of addresses, so other
// characters in them are refused.
TEST(Friends, CanNotForgeRequestsOrChangeThePathOfACall) {
  struct Listener : Engine::Tracked {
    void Processed(const std::string&, const FbAppRequestVO& request) { heard += request.pfId + ' '; }
    std::string heard;
  } listener;
  Friend game;
  ASSERT_TRUE(game.BeginConnected("ann"));
  FacebookService& service = FacebookService::Instance();
  service.OnAppRequestProcessed.RegisterListener(Engine::Listen<&Listener::Processed>(&listener));
  auto& people = EmbeddedSocial::Current()->People();
  const std::string me = game.User().PlayFabFacebookId;
  const std::string honest =
      people.SendRequest("1001", {me}, R"({"type":"other","fbId":"1001","pfId":"honest"})");
  const std::string forged =
      people.SendRequest("1001", {me}, R"({"type":"other","fbId":"1002","pfId":"forged"})");
  const std::string garbled = people.SendRequest("1001", {me}, "no JSON");
  Engine::App::SimulateBackground(1);
  game.Play(1);
  EXPECT_EQ(listener.heard, "honest ");
  EXPECT_TRUE(people.FindRequest(honest, me));
  EXPECT_FALSE(people.FindRequest(forged, me));
  EXPECT_FALSE(people.FindRequest(garbled, me));

  Faults::Of(Service::Social).FailNext(1);
  EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#request_ids=" + honest);
  service.ProcessAppLink();
  game.Play(0.2);
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 0);
  EXPECT_TRUE(people.FindRequest(honest, me)) << "a failed connection must not delete the request";

  Faults::Of(Service::Social).FailNext(1);  // stays pending if no call is made
  EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#request_ids=me/permissions%3Fx=,../1");
  service.ProcessAppLink();
  service.DeleteAppRequest("1/../me");
  service.LoadAndCachedProfilePictures({"", "me/friends?"}, 100);
  service.LoadFirstNamesBasedOnIds({"1001/feed#"});
  game.Play(0.2);
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 1);

  game.LogOut();
  EmbeddedSocial::Current()->SetAppLink("pufflewick://authorize#request_ids=" + honest);
  service.ProcessAppLink();
  game.Play(0.2);
  EXPECT_TRUE(service.ShowNeedToConnectToFacebookWarning);
  EXPECT_EQ(Faults::Of(Service::Social).Pending(), 1);
}

TEST(AppLink, ItsRequestIdsAreReadFromTheAddress) {
  using Ids = std::vector<std::string>;
  const std::pair<const char*, Ids> cases[] = {
      {"game://authorize#access_token=x&request_ids=1,2", {"1", "2"}},
      {"game://authorize#request_ids=9&target_url=https%3A%2F%2Fa%2F%3Fref%3Db%26request_ids%3D5%252C6",
       {"5", "6"}},
      {"game://authorize#target_url=&request_ids=3,,4x,%34", {"3", "4"}},
      {"game://open?other_request_ids=1&request_ids=%", {}},
      {"", {}}};
  for (const auto& [url, ids] : cases) EXPECT_EQ(RequestIdsOfAppLink(url), ids) << url;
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
