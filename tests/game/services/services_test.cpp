// Notifications, support, experiments, rate-us and sharing, with the embedded services.
#include <filesystem>

#include "engine/system/http.h"
#include "engine/system/post.h"
#include "engine/system/temporary_folder.h"
#include "game/core/time/time_provider_service.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/native_share_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/rate_us_service.h"
#include "game/services/services_game.h"
#include "game/util/script_localization.h"
#include "platform/analytics/experiment_server.h"
#include "platform/notifications/embedded_notifications.h"
#include "platform/permissions.h"
#include "platform/service_settings.h"

namespace com::kvib::lib {
namespace {

using namespace std::chrono_literals;
using Platform::EmbeddedNotifications;
namespace Texts = Loc::ScriptLocalization;

// The night is from 22:30 to 7:45. The times count from midnight, so 24h + 7h is seven o'clock the next day.
TEST(Notifications, AtNightWaitForTheMorningOrAreDiscarded) {
  const struct {
    std::chrono::minutes wanted, expected;
  } cases[] = {{23h + 10min, 24h + 7h + 45min}, {22h + 30min, 24h + 7h + 45min}, {22h + 29min, 22h + 29min},
               {7h + 40min, 7h + 45min},        {7h + 45min, 7h + 45min},        {0min, 7h + 45min}};
  Engine::TestWorld world;
  notification::NotificationService service({vo::MomentVO{22, 30}, vo::MomentVO{7, 45}});
  const Vexo::DateTime midnight = std::chrono::sys_days(2030y / 1 / 1);
  for (const auto& c : cases)
    for (const bool discard : {false, true}) {
      SCOPED_TRACE(c.wanted.count());
      service.CancelAndClearLocalNotifications();
      service.ScheduleLocalNotification(midnight + c.wanted, "text", discard);
      const auto& scheduled = EmbeddedNotifications::Current()->Scheduled();
      ASSERT_EQ(scheduled.size(), discard && c.wanted != c.expected ? 0u : 1u);
      if (scheduled.empty()) continue;
      EXPECT_EQ(scheduled[0].id, 0);
      EXPECT_EQ(scheduled[0].localTime, (midnight + c.expected).time_since_epoch().count());
    }
}

// A notification for 23:00 comes at that time unless the night is set. Only the last case sets it, from 22:00
// to 0:30, so there the notification waits until 0:30.
TEST(Notifications, ContentSetsTheNightOnlyIfItHasBothBeginningAndEnd) {
  const struct {
    const char* content;
    std::chrono::minutes expected;
  } cases[] = {
      {"localNotificationSleepTimeStart hour=22", 23h},
      {"localNotificationSleepTimeEnd hour=8", 23h},
      {"localNotificationSleepTimeStart hour=22\nlocalNotificationSleepTimeEnd minute=30", 24h + 30min}};
  Engine::TestWorld world;
  const Vexo::DateTime midnight = std::chrono::sys_days(2030y / 1 / 1);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.content);
    const Engine::Tree tree("settings", c.content);
    vo::NotificationSettingsVO settings;
    Engine::ReadFields(&settings, Engine::ClassOf<vo::NotificationSettingsVO>(), {}, tree.Lines(), {tree});
    notification::NotificationService service(settings);
    service.ScheduleLocalNotification(midnight + 23h, "text");
    EXPECT_EQ(EmbeddedNotifications::Current()->Scheduled().at(0).localTime,
              (midnight + c.expected).time_since_epoch().count());
  }
}

/// Counts the notifications with this text whose time has come.
std::ptrdiff_t CountFired(const std::string& text) {
  return std::ranges::count(EmbeddedNotifications::Current()->Fired(), text, &Platform::Notification::text);
}

void ExpectNoneAtNight() {
  for (const auto& fired : EmbeddedNotifications::Current()->Fired()) {
    const auto hour = fired.localTime / 3'600'000 % 24;
    EXPECT_TRUE(hour >= 8 && hour < 22) << fired.text << " at " << hour;
  }
}

// Five lives take 2.5 hours. So from 23:00 on, the last one comes back at 1:30, in the night.
TEST(Notifications, DoNotComeAtNight) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  const std::int64_t utc = Engine::Clock::UtcMilliseconds() / 1000;
  const std::int64_t secondsSinceMidnight = (utc + Engine::Clock::LocalOffsetSeconds(utc)) % 86400;
  Engine::App::SimulateBackground((24 + 23) * 3600 - secondsSinceMidnight);  // until 23:00 on the next day
  game.Play(1);
  const auto firedBefore = CountFired(Texts::Notifications::FullLives());
  qiv::service::LivesService::Instance().SetLives(0);
  Engine::App::SimulateBackground(8 * 3600);
  EXPECT_EQ(CountFired(Texts::Notifications::FullLives()), firedBefore);
  EXPECT_TRUE(EmbeddedNotifications::Current()->Scheduled().empty())
      << "it must not come later either, as the player is back";
  ExpectNoneAtNight();
}

TEST(Notifications, ComeWhileThePlayerIsAway) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  const auto fullLivesBefore = CountFired(Texts::Notifications::FullLives());
  const auto feedingsBefore = CountFired(Texts::Notifications::PetFeeding());
  qiv::service::LivesService::Instance().SetLives(0);
  Engine::App::SimulateBackground(game.day);
  EXPECT_EQ(CountFired(Texts::Notifications::FullLives()), fullLivesBefore + 1);
  EXPECT_LE(CountFired(Texts::Notifications::PetFeeding()), feedingsBefore + 1) << "pets are fed once a day";
  EXPECT_EQ(CountFired(Texts::Notifications::Day7Return()), 0);

  game.Quit();
  game.Wait(8 * game.day);
  ASSERT_TRUE(game.Restart());
  EXPECT_EQ(CountFired(Texts::Notifications::Day7Return()), 1);
  EXPECT_EQ(CountFired(Texts::Notifications::Day14Return()), 0);
  EXPECT_TRUE(EmbeddedNotifications::Current()->Scheduled().empty())
      << "a player who is back needs none of the others";
  ExpectNoneAtNight();
}

// With the token, the backend can send notifications to this device.
TEST(Notifications, GetTheDevicesTokenAtEveryStartOnceThePlayerHasAgreed) {
  using notification::NotificationService;
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  EXPECT_EQ(NotificationService::AndroidDeviceToken(), "");
  QIV::ConfirmUI::OnSoftNotificationOptIn().CallListeners(QIV::SoftNotificationOptIn::softOptIn);
  game.Play(0.2);
  const std::string token = NotificationService::AndroidDeviceToken();
  EXPECT_NE(token, "");
  ASSERT_TRUE(game.Restart());
  EXPECT_EQ(NotificationService::AndroidDeviceToken(), token);
}

TEST(Notifications, StopAfterThePlayerHasRefusedThem) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  // Answers the question for notifications, and returns how many come in the next 8 days.
  const auto firedAfter = [&](QIV::SoftNotificationOptIn answer) {
    QIV::ConfirmUI::OnSoftNotificationOptIn().CallListeners(answer);
    const auto before = EmbeddedNotifications::Current()->Fired().size();
    Engine::App::SimulateBackground(8 * game.day);
    return EmbeddedNotifications::Current()->Fired().size() - before;
  };
  QIV::ServiceLocator::GetNotificationService()->ScheduleLocalNotification(
      com::kvib::lib::time::TimeProviderService::Instance().DeviceTimeNow() + 10min, "before the no");
  EXPECT_EQ(firedAfter(QIV::SoftNotificationOptIn::softOptOut), 0u);
  EXPECT_GT(firedAfter(QIV::SoftNotificationOptIn::softOptIn), 0u);

  const auto before = EmbeddedNotifications::Current()->Fired().size();
  game.User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptOut;
  game.User().SaveUserData();
  ASSERT_TRUE(game.Restart());
  Engine::App::SimulateBackground(8 * game.day);
  EXPECT_EQ(EmbeddedNotifications::Current()->Fired().size(), before)
      << "a refusal in the saved record must still count after a restart";
}

struct Customer : ServicesGame {
  static helpshift::HelpshiftService& Support() { return helpshift::HelpshiftService::Instance(); }
  /// Shows the icon from now on. Call this again after a restart.
  void ShowIcon() {
    Support().OnConversationUpdated.RegisterListener(Engine::Listen<&Customer::UpdateIcon>(this));
    Support().GetConversationStatusAsync();
    Play(0.2);
  }
  void UpdateIcon(helpshift::ConversationStatus status) {
    icon = !status.active ? "none" : status.isNew ? "new" : std::to_string(status.unreadCount) + " unread";
  }
  /// Opens the list of questions, and from there the chat.
  testing::AssertionResult OpenChatFromSettings() {
    auto& root = *QIV::ServiceLocator::GetGameService();
    root.UI()->GetUIContainer<QIV::SettingsUI>().Show(root, false);
    if (auto tapped = Tap("SettingsUI/Help"); !tapped) return tapped;
    if (auto answered = Answer(Kind::Help, "contact"); !answered) return answered;
    return UntilPrompt(Kind::Chat);
  }
  std::string icon;  // what the icon for the player's conversation shows
};

// The icon says "new" when the player has just begun a conversation, and later how many answers are unread.
// The answer to a message depends on the words in it: Answer3 is for messages about payments.
TEST(Support, AnswersAMessageAndShowsTheAnswerAsUnread) {
  Customer game;
  ASSERT_TRUE(game.Begin());
  game.ShowIcon();
  EXPECT_EQ(game.icon, "none");
  ASSERT_TRUE(game.OpenChatFromSettings());
  Platform::Prompts::Answer({.choice = "send", .text = "Did I really PAY money?"});
  game.Play(0.2);
  EXPECT_EQ(game.icon, "new");

  game.Kill();  // before the answer
  ASSERT_TRUE(game.Restart());
  game.ShowIcon();
  EXPECT_EQ(game.icon, "0 unread");
  game.Pass(10);
  game.ShowIcon();
  EXPECT_EQ(game.icon, "1 unread");

  game.Support().ShowConversation();
  game.Play(0.2);
  EXPECT_EQ(game.icon, "0 unread");
  ASSERT_EQ(game.Prompt().items.size(), 2u) << "the chat must show the message and its answer";
  EXPECT_EQ(game.Prompt().items[1].text, Texts::Support::Automatic() + ' ' + Texts::Support::Answer3());
  ASSERT_TRUE(game.Answer(Customer::Kind::Chat, "resolve"));
  game.Play(0.2);
  EXPECT_EQ(game.icon, "none");
}

TEST(Support, ShowsCommonQuestionsAndInDebugBuildsThePlayerDataThatIsSentWithAMessage) {
  Customer game;
  ASSERT_TRUE(game.Begin("player", /*level=*/10));
  Engine::App::SetDebugBuild(true);
  game.Support().ShowFAQ();
  ASSERT_TRUE(game.UntilPrompt(Customer::Kind::Help));
  EXPECT_GE(game.Prompt().items.size(), 5u) << "the common questions";

  ASSERT_TRUE(game.Answer(Customer::Kind::Help, "contact"));
  ASSERT_TRUE(game.UntilPrompt(Customer::Kind::Chat));
  EXPECT_NE(game.Prompt().detail.find("Current Level: 10"), std::string::npos) << game.Prompt().detail;
}

TEST(Support, OpensNoWindowWithoutThePermissionOrTheNetworkThatItNeeds) {
  Customer game;
  ASSERT_TRUE(game.Begin());
  Platform::DenyPermission(Platform::IPermissions::writeStorage);
  game.Support().ShowConversation();
  game.Play(0.2);
  EXPECT_EQ(Platform::Prompts::Current(), nullptr) << "the window of the support must not open";

  game.SetOnline(false);
  game.Support().ShowFAQ();
  game.Play(0.2);
  EXPECT_EQ(Platform::Prompts::Current(), nullptr) << "the window of the support must not open";
  EXPECT_NE(game.DialogHeadline(), "") << "the player must read why nothing opens";
}

// The experiment "hopper" gives 5 more bubbles to shoot. "Level funnel" plays the levels in another order.
TEST(Experiments, AreAppliedAfterARestartAndStayWithoutTheirService) {
  ServicesGame game;
  const auto shots = [&] {
    EXPECT_TRUE(game.EnterLevel());
    return game.Level().Hopper().RemainingBubbles();
  };
  ASSERT_TRUE(game.Begin());
  const int usual = shots();
  Platform::ExperimentServer::ForceVariant("hopper_experiment", "hopper_experiment_A");
  ASSERT_TRUE(game.Restart());
  EXPECT_EQ(shots(), usual + 5);

  // At the next start, a hotel's login page answers instead of the service.
  game.Launch();
  {
    Platform::ServiceSettings::Set("experiments_address", "http://hotel.invalid");
    const Engine::HttpRoute hotel("http://hotel.invalid", [](const Engine::HttpCall&, auto respond) {
      respond(Engine::HttpReply::WithStatus(200, "<html>Welcome</html>"));
    });
    ASSERT_TRUE(game.Ready());
  }
  EXPECT_EQ(QIV::ServiceLocator::GetGameService()->GetHopperExperimentGroup(), 1)
      << "a page that is no answer must not end the experiment";

  // At the start after that, the player is offline.
  game.Launch();
  game.SetOnline(false);
  ASSERT_TRUE(game.Ready());
  EXPECT_EQ(shots(), usual + 5);
  // Advertisers (attribution.txt) and analytics hear that the player takes part.
  EXPECT_EQ(game.CountInFile("attribution.txt", "hopper_a"), 1) << "only the first start must report it";
  EXPECT_EQ(game.CountInFile("analytics_records.txt", R"("experiment_name":"hopper_experiment")"), 1);

  // The service ends one experiment, and begins another.
  game.SetOnline(true);
  Platform::ExperimentServer::ForceVariant("hopper_experiment", "control");
  Platform::ExperimentServer::ForceVariant("level_funnel", "show_different_level_A");
  // In this variant of "level_funnel", the eighth level comes one place earlier.
  const int count = game.Backend().GetAllLevelData()->Count();
  const std::string eighth = game.Backend().GetAllLevelData()->At(7)->Path();
  ASSERT_TRUE(game.Restart());
  EXPECT_EQ(shots(), usual);
  EXPECT_EQ(game.Backend().GetAllLevelData()->Count(), count);
  EXPECT_EQ(game.Backend().GetAllLevelData()->At(6)->Path(), eighth);
}

TEST(RateUs, IsDueAfterItsLevelsUntilThePlayerHasRated) {
  struct Dialog : Engine::Tracked {
    void Show() { after += std::to_string(ServicesGame::User().LastFinishedLevel + 1) + ' '; }
    std::string after;
  } dialog;
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  // Returns the levels after which the game asks for a rating.
  const auto levelsBeforeDialog = [&](int first, int delay) {
    auto& service = rateus::RateUsService::Instance();
    // Has an effect only in the first call, and after the restart below.
    service.OnRateUsDue.RegisterListener(Engine::Listen<&Dialog::Show>(&dialog));
    game.Backend().Settings().initialRateUsLevel = first;
    game.Backend().Settings().additionalRateUsDelay = delay;
    for (game.User().LastFinishedLevel = 0; game.User().LastFinishedLevel < 40;
         ++game.User().LastFinishedLevel)
      service.ShowRateUsPopup();
    return std::exchange(dialog.after, {});
  };
  EXPECT_EQ(levelsBeforeDialog(/*first=*/15, /*delay=*/10), "15 25 35 ");
  EXPECT_EQ(levelsBeforeDialog(/*first=*/5, /*delay=*/0), "5 ") << "without a delay, it must ask only once";
  std::string& link = game.Backend().Settings().androidRateUsLink;
  const std::string page = std::exchange(link, "no address");
  rateus::RateUsService::Instance().OpenMarketPage();
  EXPECT_EQ(levelsBeforeDialog(/*first=*/5, /*delay=*/0), "5 ")
      << "the player must not count as having rated if the page did not open";
  link = page;
  rateus::RateUsService::Instance().OpenMarketPage();
  EXPECT_EQ(Engine::Device::LastOpened(), rateus::RateUsService::Instance().GetMarketURL());
  ASSERT_TRUE(game.Restart());
  EXPECT_EQ(levelsBeforeDialog(/*first=*/15, /*delay=*/10), "");
}

TEST(Sharing, SavesThePictureAndOpensItsFolder) {
  Engine::TestWorld world;
  Engine::Tracked viewer;
  Platform::Prompts::SetViewer(&viewer);
  const std::string picture = Engine::Files::DataFolder() + "/shot.png";
  ASSERT_TRUE(Engine::Files::Write(picture, "pixels"));
  NativeShareService::Share("My island", picture, "Share");
  Platform::Prompts::Choose("save");
  world.Play(0.1);
  const std::string folder = Engine::Files::DataFolder() + "/Shared";
  ASSERT_EQ(Engine::Device::LastOpened(), "file://" + folder);
  EXPECT_EQ(Engine::Files::Read(std::filesystem::directory_iterator(folder)->path()), "pixels");
}

// Runs outside a simulation, which would never write to a player's home. This home is the test's own. The
// share window tells the result on its first button.
TEST(Sharing, SavesThePictureInThePlayersPicturesFolderIfPossible) {
  const Engine::TemporaryFolder home;
  const std::string picturesFolder = home.Path() + "/Our 100% #1";
  std::filesystem::create_directory(picturesFolder);
  const std::string picture = Engine::Files::DataFolder() + "/shot.png";
  Engine::Files::Write(picture, "pixels");
  Engine::Tracked viewer;
  Platform::Prompts::SetViewer(&viewer);
  setenv("XDG_CONFIG_HOME", home.Path().c_str(), 1);
  const auto resultOfSavingIn = [&](const std::string& folder) {
    Engine::Files::Write(home.Path() + "/user-dirs.dirs", "XDG_PICTURES_DIR=\"" + folder + '"');
    NativeShareService::Share("My island", picture, "Share");
    Platform::Prompts::Choose("save");
    Engine::RunPosted();
    const std::string firstButton = Platform::Prompts::Current()->prompt.choices[0].name;
    Platform::Prompts::Choose("close");
    return firstButton;
  };

  EXPECT_EQ(resultOfSavingIn(picturesFolder), "savedInPictures");
  EXPECT_EQ(Engine::Device::LastOpened(), "file://" + home.Path() + "/Our%20100%25%20%231");
  const std::string savedPicture = std::filesystem::directory_iterator(picturesFolder)->path();
  EXPECT_EQ(Engine::Files::Read(savedPicture), "pixels");

  Engine::Log::Quiet(true);
  const std::string folderWithoutWriteAccess = "/proc";
  EXPECT_EQ(resultOfSavingIn(folderWithoutWriteAccess), "saved");
  EXPECT_EQ(Engine::Device::LastOpened(), "file://" + Engine::Files::DataFolder() + "/Shared")
      << "the picture must be saved in the game's folder instead";
  EXPECT_FALSE(Engine::Files::HasFailedToSave())
      << "the failed picture must not count as a failed save of the game";
  unsetenv("XDG_CONFIG_HOME");
}

TEST(Sharing, NeverReplacesAFileOfThePlayer) {
  const Engine::TemporaryFolder picturesFolder;
  const std::string path = picturesFolder.Path() + "/Pufflewick.jpg";
  ASSERT_TRUE(Engine::Files::WriteNew(path, "pixels"));
  Engine::Log::Quiet(true);
  EXPECT_FALSE(Engine::Files::WriteNew(path, "other pixels"));
  EXPECT_EQ(Engine::Files::Read(path), "pixels");
}

}  // namespace
}  // namespace com::kvib::lib
