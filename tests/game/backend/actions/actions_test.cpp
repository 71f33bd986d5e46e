// What single actions send, and what they make of answers that the embedded backend never gives.
#include "game/backend/actions/account_actions.h"
#include "game/backend/actions/catalog_actions.h"
#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/actions/reward_actions.h"
#include "game/backend/actions/slack_messenger.h"
#include "game/backend/actions/tuning_actions.h"
#include "game/backend/scripted_backend.h"
#include "game/core/build_info.h"
#include "game/core/time/date_utilities.h"
#include "game/player/user_service/user_service.h"
#include "game/util/string_extension.h"
#include "platform/service_settings.h"

namespace com::kvib::qiv::action {
namespace {

using QIV::Backend::ActionPtr;
using TestJson = ScriptedBackend::Json;

template <class VO>
ActionPtr ActionOf(VO record) {
  return util::ActionFactory::CreateActionForVO(std::move(record));
}

/// Executes the action. `heard` collects "done" or the error text from each callback.
void Start(const ActionPtr& action, std::string& heard) {
  action->RegisterOnDoneCallback([&] { heard += "done"; });
  action->RegisterErrorEvent([&](const std::string& text) { heard += text; });
  ScriptedBackend::Queue().ExecuteImmediate(action);
}

// The backend can answer "OK" and still refuse, in a different way for each function.
TEST(Actions, TellARefusalFromASuccess) {
  ScriptedBackend backend;
  backend.LogIn();
  const vo::PlayFabRewardVO reward{.Id = "r", .ItemId = "Gift", .RequestDate = "2027-03-01"};
  const TestJson noResult = nullptr;
  const struct {
    ActionPtr action;
    TestJson functionResult;
    const char* outcome;  // "done" or the error
  } cases[] = {
      // A function that grants items returns them. If it returns a Status instead, with any value, it
      // refuses.
      {ActionOf(vo::PlayFabGrantItemVO{"Fireball"}), {{"Status", false}}, "Error granting item Fireball"},
      {ActionOf(vo::PlayFabPurchasePetVO{"Pet3"}), {{"Status", 0}}, "Error granting pet Pet3"},
      {ActionOf(vo::PlayFabGrantTreasureChestVO{"Chest"}), {{"Status", true}}, "Error granting item Chest"},
      {std::make_shared<PlayFabGrantFTUEReward>(), {{"Status", 1}}, "Error granting FTUE reward!"},
      // A reward is refused with this text.
      {ActionOf(reward), "NotAllowed", "NotAllowed"},
      // All functions but sendLives return something, so an answer without a result is a refusal.
      {std::make_shared<PlayFabClaimRewardAction>(reward), noResult, "NotAllowed"},
      {ActionOf(vo::PlayFabConvertCoinsVO{500, 12}), noResult, "Cloud Script error"},
      {ActionOf(vo::PlayFabAddXPVO{1}), noResult, "Cloud Script error"},
      {ActionOf(vo::PlayFabRemoveMessagesVO{{"m"}}), noResult, "Message removal failed!"},
      {ActionOf(vo::PlayFabSendLivesVO{{"B2"}}), noResult, "done"},
      // The status of the daily gems must be true, or false if the player has already got them.
      {std::make_shared<PlayFabGrantDailyFreeDiamondsAction>(),
       {{"status", "yes"}},
       "Couldn't grant the daily diamonds!"},
      {std::make_shared<PlayFabGrantDailyFreeDiamondsAction>(), {{"status", false}}, "done"},
      // A list of pets may also contain values that are no names.
      {std::make_shared<QIV::Backend::PlayFabGetDropTableContentAction>(), {{"1", {"Pet2", 20}}}, "done"},
  };
  auto& user = QIV::Backend::UserService::Instance();
  const Vexo::DateTime lastGems = user.LastDailyDiamondsGrantedTimestamp = Vexo::ParseDateTime("2027-03-01");
  for (const auto& c : cases) {
    std::string heard;
    Start(c.action, heard);
    backend.AnswerNextScript(c.functionResult);
    EXPECT_EQ(heard, c.outcome) << c.action->GetName();
  }
  EXPECT_EQ(user.Coins.Value(), 0) << "a refused action must not change the coins";
  EXPECT_TRUE(user.LastDailyDiamondsGrantedTimestamp == lastGems)
      << "daily gems that weren't granted must not count as today's";
}

// Most actions are tried again after each temporary failure. These have a limit of their own: two or three
// tries. Each case fails with the same HTTP code until the action gives up.
TEST(Actions, ThatHaveALimitOfTriesReportTheErrorAfterTheLastOne) {
  ScriptedBackend backend;
  backend.LogIn();
  constexpr int errorCode = 1012;
  const std::string errorMessage = "refused";
  const struct {
    ActionPtr action;
    int httpCode, expectedTries;
    std::string expectedError;
  } cases[] = {
      {std::make_shared<PlayFabLoginAndroidAction>("device"), 503, 3, errorMessage},
      {std::make_shared<PlayFabLoginFacebookAction>("token"), 503, 2, errorMessage},
      // With code 400, the backend rejects the token, and would reject it again.
      {std::make_shared<PlayFabLoginFacebookAction>("token"), 400, 1, errorMessage},
      // The caller of this one needs to tell apart its errors, so it gets their code.
      {ActionOf(vo::PlayFabLinkFacebookAccountVO{"token"}), 400, 1, std::to_string(errorCode)},
      {std::make_shared<PlayFabGetPlayerCombinedInfoAction>(), 400, 3, errorMessage},
      {ActionOf(vo::PlayFabUpdateUserDataVO{.remove = {"Key"}}), 400, 3, errorMessage},
      // These two report the whole answer, as their servers have no format for errors. The second one fails
      // even with code 200, because the server accepts a level's report with the answer "1" only.
      {ActionOf(vo::PlayFabFetchTuningVO{}), 404, 3, "HTTP response: {"},
      {ActionOf(vo::TuningSystemLevelEndVO{}), 200, 3, "{"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.action->GetName());
    std::string error;
    Start(c.action, error);
    int tries = 0;
    for (; !backend.open.empty() && tries < 10; backend.WaitForRequest(2), ++tries) {
      EXPECT_EQ(error, "");
      backend.RefuseNextRequest(c.httpCode, errorCode);
    }
    EXPECT_EQ(tries, c.expectedTries);
    EXPECT_TRUE(error.starts_with(c.expectedError)) << error;
  }
}

TEST(Actions, BuyByIdByTypeOrByPet) {
  ScriptedBackend backend;
  backend.LogIn();
  using QIV::ItemType;
  const std::pair<vo::PlayFabPurchaseItemVO, const char*> cases[] = {
      {{.itemType = ItemType::PowerUpFireball, .itemId = "DesperateBuy"}, "DesperateBuy"},
      {{.itemType = ItemType::PowerUpFireball}, "Fireball"},
      {{.itemType = ItemType::PowerUpFireball, .buyAsBundle = true}, "FireballBundle"},
      {{.petId = QIV::Backend::Data::PetData::PetId{20}}, "Pet20"}};
  for (auto [record, itemId] : cases) {
    record.currency = ItemType::Diamonds;
    record.price = 9;
    backend.Queue().ExecuteImmediate(ActionOf(record));
    TestJson request = backend.AnswerNextRequest().Body();
    request.erase("CustomTags");
    EXPECT_EQ(request, (TestJson{{"ItemId", itemId},
                                 {"VirtualCurrency", "GE"},
                                 {"Price", 9},
                                 {"CatalogVersion", "Dev Catalog Meta3"}}));
  }
}

TEST(Actions, SignTheReportOfALevelWithAHash) {
  ScriptedBackend backend;
  backend.LogIn();
  using gen::buildsystem::BuildInfo;
  const bool isStoreBuild = BuildInfo::Environment() == gen::buildsystem::BuildEnvironment::Store;
  const std::string secret = "secret";
  Platform::ServiceSettings::Set(isStoreBuild ? "level_report_secret_live" : "level_report_secret_dev",
                                 secret);
  QIV::Backend::UserService::Instance().SetPlayFabUserId("A&1");
  backend.Queue().ExecuteImmediate(
      ActionOf(vo::TuningSystemLevelEndVO{.level = 57, .seed = 1034, .version = 3, .desperateBuy = 2}));

  const std::string level = "57", seed = "1034", version = "3";
  const std::string time = std::to_string(Vexo::DateUtilities::GetCurrentTimestamp());
  const std::string hash = Vexo::StringExtension::Md5Sum(secret + level + seed + time + version);
  EXPECT_EQ(backend.ReplyToNextRequest(Engine::HttpReply::WithStatus(200, "1")).Name(),
            std::string(isStoreBuild ? "played.php?" : "played.php?dev&") + "level=" + level + "&seed=" +
                seed + "&status=0&time=" + time + "&version=" + version + "&user=A%261&desp=2&hash=" + hash);
}

// The server can change the hopper size of each level, which is the number of bubbles to shoot.
TEST(Actions, IgnoreImpossibleHopperSizes) {
  ScriptedBackend backend;
  backend.LogIn();
  std::vector<int> changedLevels;
  auto tuning = std::make_shared<PlayFabFetchTuningAction>();
  tuning->OnDone().RegisterListener([&](const auto& hoppers) {
    for (const auto& hopper : hoppers) changedLevels.push_back(hopper.l);
  });
  backend.Queue().ExecuteImmediate(tuning);
  // "l" is the level, and "h" its hopper size.
  backend.ReplyToNextRequest(Engine::HttpReply::WithStatus(
      200, R"({"version":"1","hopper":[{"l":1,"h":-4},{"l":2,"h":30},{"l":3,"h":9999}]})"));
  EXPECT_EQ(changedLevels, std::vector{2});
}

TEST(Actions, PostAlertsOnlyWhereAWebhookIsSet) {
  ScriptedBackend backend;
  const auto messenger = std::make_shared<QIV::Backend::SlackMessenger>();
  messenger->AddError("unheard").Execute();
  Platform::ServiceSettings::Set("slack_webhook", "http://scripted.invalid/hook");
  Platform::ServiceSettings::Set("slack_channel", "@ann");
  messenger->AddWarning("Queue stuck").AddMessage("plain").Execute();
  ASSERT_EQ(backend.open.size(), 2u);
  EXPECT_EQ(
      backend.open[0].call.body,
      R"({"username":"LanternGuard","channel":"@ann","text":"[*Warning*] Queue stuck","icon_emoji":":fearful:"})");
  EXPECT_EQ(backend.open[1].Body()["text"], "plain");
}

}  // namespace
}  // namespace com::kvib::qiv::action
