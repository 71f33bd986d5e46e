#include "game/backend/queue/action_service.h"

#include <filesystem>
#include <fstream>

#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "engine/system/temporary_folder.h"
#include "game/backend/actions/account_actions.h"
#include "game/backend/actions/catalog_actions.h"
#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/scripted_backend.h"
#include "game/player/store/paid_continue.h"
#include "platform/mutations.h"

namespace com::kvib::qiv::action {
namespace {

using Names = std::vector<std::string>;
using util::ActionFactory;

auto AddCoins(int amount) { return ActionFactory::CreateActionForVO(vo::PlayFabAddCoinsVO{amount}); }
auto Spend(int amount) {
  return ActionFactory::CreateActionForVO(vo::PlayFabConsumeCurrencyVO{"CO", amount});
}
auto SaveOf(const char* text) {
  return ActionFactory::CreateActionForVO(vo::PlayFabSaveUserDataAndIslandProgressVO("{}", text));
}
auto AskForCatalog() { return std::make_shared<QIV::Backend::PlayFabGetCatalogItemsAction>(); }

// Additions of 10 and 15 coins become one of 25, and the second save replaces the first. The queue sends its
// actions one after another, but changes of coins don't wait for their turn.
TEST(ActionService, CombinesActionsThatWaitForTheLogin) {
  ScriptedBackend backend;
  auto& queue = backend.Queue();
  queue.ExecuteImmediate(SaveOf("first"));
  queue.ExecuteImmediate(AddCoins(10));
  queue.EnqueueAction(AskForCatalog());
  queue.EnqueueAction(AddCoins(15));
  queue.EnqueueAction(SaveOf("second"));
  backend.world.Play(1);
  EXPECT_EQ(backend.OpenRequests(), Names{}) << "nothing may be sent before the login";
  EXPECT_EQ(queue.ActionQueueCount(), 3) << "the save, the coins and the question for the catalog";

  backend.LogIn();
  EXPECT_EQ(backend.OpenRequestsAfterAWhile(), (Names{"UpdateUserData", "addCurrencyV2 25"}));
  const auto save = backend.AnswerNextRequest();
  EXPECT_EQ(save.Body()["Data"]["UserData"], "second");
  EXPECT_EQ(backend.OpenRequests(), (Names{"addCurrencyV2 25", "GetCatalogItems"}))
      << "the next request must be sent in the frame of the answer";

  backend.AnswerNextScript();
  backend.AnswerNextRequest({{"Catalog", ScriptedBackend::Json::array()}});
  backend.world.Play(0.3);
  EXPECT_EQ(queue.ActionQueueCount(), 0);
  EXPECT_FALSE(Engine::Files::Exists(backend.QueueFile()));
}

// With the id of a change, the backend can tell whether it has carried it out already.
TEST(ActionService, GivesEachChangeItsOwnIdAndQuestionsNone) {
  ScriptedBackend backend;
  backend.LogIn();
  backend.Queue().ExecuteImmediate(SaveOf("save"));
  const std::string idOfSave = backend.AnswerNextRequest().ActionId();
  backend.Queue().ExecuteImmediate(AddCoins(10));
  const std::string idOfCoins = backend.AnswerNextScript().ActionId();
  EXPECT_NE(idOfSave, "");
  EXPECT_NE(idOfCoins, "");
  EXPECT_NE(idOfCoins, idOfSave);

  backend.Queue().ExecuteImmediate(AskForCatalog());
  EXPECT_EQ(backend.AnswerNextRequest({{"Catalog", ScriptedBackend::Json::array()}}).ActionId(), "");
}

// The ticket, which the backend gives at the login, proves who the player is.
TEST(ActionService, SendsItsTicketToNoOtherServer) {
  ScriptedBackend backend;
  backend.LogIn();
  backend.Queue().ExecuteImmediate(SaveOf("save"));
  const auto save = backend.AnswerNextRequest();
  EXPECT_EQ(save.call.Header("X-Authorization"), "ticket");
  EXPECT_FALSE(save.call.followsRedirects) << "a redirect might lead to another server";
}

TEST(ActionService, RetriesTemporaryFailuresLaterAndLaterWithoutTellingTheCaller) {
  ScriptedBackend backend;
  backend.LogIn();
  int done = 0, errors = 0;
  auto purchase = Spend(30);
  purchase->RegisterOnDoneCallback([&] { ++done; });
  purchase->RegisterErrorEvent([&](const std::string&) { ++errors; });
  backend.Queue().ExecuteImmediate(purchase);

  const Engine::HttpReply failures[] = {
      Engine::HttpReply::Failure("connection lost"),
      Engine::HttpReply::WithStatus(403, "<html>a hotel's login page"),
      Engine::HttpReply::WithStatus(200, "{\"code\":2"),
      Engine::HttpReply::WithStatus(200, std::string(100000, '[') + std::string(100000, ']')),
      Engine::HttpReply::WithStatus(429, R"({"code":429,"errorCode":1199})")};
  double waited = 0;
  for (const auto& failure : failures) {
    EXPECT_EQ(backend.ReplyToNextRequest(failure).ActionId(), purchase->ActionId());
    waited = backend.WaitForRequest();
  }
  EXPECT_NEAR(waited, 4, 0.3) << "the waits must double: 0.25, 0.5, 1, 2 and 4 s";
  backend.AnswerNextScript();
  EXPECT_EQ(done, 1);
  EXPECT_EQ(errors, 0);

  purchase = Spend(40);
  purchase->RegisterErrorEvent([&](const std::string& text) { errors += text == "refused"; });
  backend.Queue().ExecuteImmediate(purchase);
  backend.RefuseNextRequest(400);
  EXPECT_EQ(errors, 1);
  EXPECT_EQ(backend.Queue().ActionQueueCount(), 0)
      << "an action that has reported an error must leave the queue";
}

TEST(ActionService, WritesItsFileAsSoonAsAFullDiskHasRoom) {
  ScriptedBackend backend;
  Engine::Log::Quiet(true);
  Engine::Simulation::FillDisk(true);
  backend.Queue().ExecuteImmediate(AddCoins(5));
  backend.world.Play(1);
  EXPECT_EQ(backend.crashes.Take().size(), 1u) << "the failure must be reported";
  ASSERT_FALSE(Engine::Files::Exists(backend.QueueFile()));

  Engine::Simulation::FillDisk(false);
  backend.world.Play(10);
  EXPECT_TRUE(Engine::Files::Exists(backend.QueueFile()));
}

// The disk is written in the background, so a write can return success and fail later.
TEST(ActionService, WritesItsFileAgainIfTheDiskHasFailedInTheBackground) {
  ScriptedBackend backend;
  Engine::Log::Quiet(true);
  std::filesystem::create_directory(backend.QueueFile());  // can't be replaced by a file
  backend.Queue().ExecuteImmediate(AddCoins(5));
  backend.world.Play(1);
  ASSERT_FALSE(Engine::Files::Exists(backend.QueueFile()));

  std::filesystem::remove(backend.QueueFile());
  backend.world.Play(10);
  EXPECT_TRUE(Engine::Files::Exists(backend.QueueFile()));
  EXPECT_EQ(backend.crashes.Take().size(), 0u)
      << "the call itself had succeeded, so there was nothing to report";
}

TEST(ActionService, KeepsAnActionWhoseSessionWasLostForTheNextLogin) {
  ScriptedBackend backend;
  backend.LogIn();
  backend.Queue().ExecuteImmediate(AddCoins(5));
  // The backend no longer knows the session.
  const std::string id = backend.RefuseNextRequest(401, 1074).ActionId();
  backend.LogIn(/*playFabId=*/"");
  EXPECT_FALSE(QIV::Backend::BackendClient::Instance().IsClientLoggedIn())
      << "a login without a player id must be refused";
  EXPECT_EQ(backend.OpenRequestsAfterAWhile(), Names{}) << "without a login, nothing may be sent";

  backend.LogIn();
  EXPECT_EQ(backend.OpenRequestsAfterAWhile(), Names{"addCurrencyV2 5"});
  EXPECT_EQ(backend.AnswerNextScript().ActionId(), id) << "it must be the same action";
}

// The answer to the first change is lost, so the backend may have carried it out. It is sent again as it was:
// coins that are earned later must not be added to it, and the purchase must not overtake it.
TEST(ActionService, SendsChangesOfCoinsInOrderAndAltersNoneThatMayHaveArrived) {
  ScriptedBackend backend;
  backend.LogIn();
  backend.Queue().ExecuteImmediate(AddCoins(100));
  backend.Queue().ExecuteImmediate(Spend(100));
  backend.ReplyToNextRequest(Engine::HttpReply::Failure("the answer is lost"));
  backend.Queue().ExecuteImmediate(AddCoins(7));
  Names sent;
  for (backend.WaitForRequest(); !backend.open.empty();) {
    EXPECT_EQ(backend.open.size(), 1u);
    sent.push_back(backend.AnswerNextScript().Name());
  }
  EXPECT_EQ(sent, (Names{"addCurrencyV2 100", "subtractCurrency 100", "addCurrencyV2 7"}));
}

TEST(ActionService, NeverSendsAFailedSaveAfterANewerOne) {
  ScriptedBackend backend;
  backend.LogIn();
  backend.Queue().ExecuteImmediate(SaveOf("old"));
  backend.Queue().EnqueueAction(SaveOf("new"));
  backend.RefuseNextRequest(503);  // the old save: a temporary failure, after which an action is tried again
  backend.WaitForRequest();
  const auto nextSave = backend.AnswerNextRequest();
  EXPECT_EQ(nextSave.Body()["Data"]["UserData"], "new");
  EXPECT_EQ(backend.OpenRequestsAfterAWhile(), Names{}) << "the old save must not follow";
}

TEST(ActionService, IsNotStalledByActionsThatSendNothingOrThrow) {
  ScriptedBackend backend;
  auto& queue = backend.Queue();
  // None of these can be sent: an amount of 0, too many lives, no pet, an empty save, and no item.
  queue.EnqueueAction(AddCoins(0));
  queue.EnqueueAction(ActionFactory::CreateActionForVO(vo::PlayFabSetLivesVO{7}));
  queue.EnqueueAction(ActionFactory::CreateActionForVO(vo::PlayFabPurchasePetVO{""}));
  queue.EnqueueAction(ActionFactory::CreateActionForVO(vo::PlayFabSaveUserDataAndIslandProgressVO()));
  queue.EnqueueAction(ActionFactory::CreateActionForVO(vo::PlayFabPurchaseItemVO{.price = 5}));
  queue.EnqueueAction(Spend(3));  // can be sent
  backend.LogIn();
  std::optional<bool> flushed;
  queue.FlushActionQueue([&](bool hasFlushed) { flushed = hasFlushed; });
  ASSERT_EQ(backend.OpenRequests(), Names{"subtractCurrency 3"});
  EXPECT_EQ(backend.crashes.Take().size(), 1u) << "the purchase without an item must be reported";
  backend.AnswerNextScript("no balance");
  EXPECT_EQ(flushed, true) << "an answer that can't be read must end its action, too";
  queue.FlushActionQueue([&](bool hasFlushed) { flushed = hasFlushed; });
  EXPECT_EQ(flushed, false) << "nothing was left to send";
}

TEST(ActionService, ReportsEachActionThatFails) {
  ScriptedBackend backend;
  backend.Queue().EnqueueAction(AskForCatalog());
  backend.Queue().EnqueueAction(AddCoins(1));
  backend.LogIn();
  backend.WaitForRequest();
  while (!backend.open.empty()) backend.RefuseNextRequest(400);
  EXPECT_EQ(backend.crashes.Take().size(), 2u) << "one report for each action";
}

// A flush sends all that waits, and then calls back. Here the backend fails for now, so the action is tried
// again until the network is gone.
TEST(ActionService, EndsAFlushWhenItsChangesHaveArrivedOrTheNetworkIsGone) {
  ScriptedBackend backend;
  backend.Queue().EnqueueAction(AddCoins(1));
  backend.LogIn();
  int flushes = 0;
  backend.Queue().FlushActionQueue([&](bool) { ++flushes; });
  backend.RefuseNextRequest(503);  // the first attempt fails
  backend.WaitForRequest();        // for the second attempt
  EXPECT_EQ(flushes, 0);
  Engine::Device::SetNetwork(Engine::Reachability::None);
  backend.RefuseNextRequest(503);
  EXPECT_EQ(flushes, 1);
  EXPECT_TRUE(backend.Queue().IsInQueue<PlayFabAddCoinsAction>());
}

TEST(ActionService, SendsTheChangesThatAKillHasInterruptedAtTheNextStart) {
  const Engine::TemporaryFolder home;
  std::string idInFlight;
  {
    ScriptedBackend backend(home.Path());
    backend.LogIn();
    backend.Queue().ExecuteImmediate(AddCoins(1));
    backend.AnswerNextScript();
    backend.Queue().ExecuteImmediate(AddCoins(2));  // is sent, but not answered
    idInFlight = backend.open.front().ActionId();
    backend.Queue().EnqueueAction(AskForCatalog());
    backend.Queue().EnqueueAction(ActionFactory::CreateActionForVO(vo::PlayFabPurchasePetVO{"Pet20"}));
    backend.Queue().EnqueueAction(SaveOf("latest"));
    backend.world.Kill();
  }
  ScriptedBackend backend(home.Path());
  EXPECT_EQ(backend.Queue().ActionQueueCount(), 3) << "the coins, the pet and the save, but not the catalog";
  Engine::Settings::SetText("PlayfabId", "A1");   // the game knows its account from the last login
  backend.Queue().ExecuteImmediate(AddCoins(7));  // earned before the new login
  backend.LogIn();
  backend.Queue().FlushActionQueue([](bool) {});
  ASSERT_EQ(backend.OpenRequests(), Names{"addCurrencyV2 2"})
      << "new coins must not be added to an action that the backend may have carried out, or they are lost";
  EXPECT_EQ(backend.AnswerNextScript().ActionId(), idInFlight)
      << "the id must stay the same, so that the backend doesn't add the coins twice";
  // The backend refuses the pet for good. This must not hold up the save behind it.
  const auto purchaseOfPet = backend.RefuseNextRequest(400);
  EXPECT_EQ(purchaseOfPet.Body()["FunctionParameter"]["ItemId"], "Pet20");
  const auto save = backend.AnswerNextRequest();
  EXPECT_EQ(save.Body()["Data"]["UserData"], "latest");
  EXPECT_EQ(backend.AnswerNextScript().Name(), "addCurrencyV2 7");
  backend.world.Play(0.3);
  EXPECT_EQ(backend.OpenRequests(), Names{});
  EXPECT_FALSE(Engine::Files::Exists(backend.QueueFile()));
}

// Two accounts, A1 and B2, take turns on the device, and the game is killed between their turns.
TEST(ActionService, KeepsTheChangesOfEachAccountUntilItLogsInAgain) {
  const Engine::TemporaryFolder home;
  {
    // A1 gets 2 coins and saves, but the game is killed before the backend answers.
    ScriptedBackend backend(home.Path());
    backend.LogIn("A1");
    backend.Queue().ExecuteImmediate(AddCoins(2));
    backend.Queue().EnqueueAction(SaveOf("of A1"));
    backend.world.Kill();
  }
  {
    ScriptedBackend backend(home.Path());
    backend.LogIn("B2");
    std::optional<bool> flushed;
    backend.Queue().FlushActionQueue([&](bool hasFlushed) { flushed = hasFlushed; });
    EXPECT_EQ(flushed, false) << "nothing that waits belongs to B2";
    EXPECT_EQ(backend.Queue().ActionQueueCount(), 0);
    EXPECT_FALSE(backend.Queue().HasPendingInventoryChanges());
    backend.Queue().ExecuteImmediate(SaveOf("of B2"));
    EXPECT_EQ(backend.AnswerNextRequest().Body()["Data"]["UserData"], "of B2");

    // B2 gets 4 coins, which the backend refuses for now.
    backend.Queue().ExecuteImmediate(AddCoins(4));
    backend.LogIn("A1");  // before the backend has answered
    EXPECT_EQ(backend.RefuseNextRequest(503).Name(), "addCurrencyV2 4");
    backend.world.Play(0.1);
    backend.world.Kill();
  }
  // Each account sends its own changes when it is back.
  ScriptedBackend backend(home.Path());
  backend.LogIn("A1");
  backend.Queue().FlushActionQueue([](bool) {});
  EXPECT_EQ(backend.AnswerNextScript().Name(), "addCurrencyV2 2");
  EXPECT_EQ(backend.AnswerNextRequest().Body()["Data"]["UserData"], "of A1");
  backend.world.Play(0.3);
  EXPECT_EQ(backend.OpenRequests(), Names{}) << "the coins of B2 must wait";

  backend.LogIn("B2");
  backend.WaitForRequest();
  EXPECT_EQ(backend.AnswerNextScript().Name(), "addCurrencyV2 4");
  backend.world.Play(0.3);
  EXPECT_FALSE(Engine::Files::Exists(backend.QueueFile()));
}

// A continue is an offer of more shots in a lost level ("DesperateBuy"). Once the level is over, it must no
// longer be bought. But the player gets one that was paid, so the game asks the backend by repeating the
// order with a price of 0.
TEST(ActionService, AsksWhetherAnOldContinueWasPaidButNeverBuysItLate) {
  using Order = vo::PlayFabPurchaseItemVO;
  const auto kept = [](const std::string& itemId) {
    return ScriptedBackend::Json{
        {"type", Engine::ClassOf<Order>().name},
        {"actionId", itemId},
        {"accountId", "A1"},
        {"record",
         Engine::ToJsonText(Order{.itemId = itemId, .currency = QIV::ItemType::Diamonds, .price = 10})}};
  };
  const struct {
    int refusal;
    bool wasPaid;
  } answers[] = {{1053, false},  // the price is wrong, so the order is new to the backend
                 {9006, true}};  // the action was done long ago
  for (const auto& answer : answers) {
    SCOPED_TRACE(answer.refusal);
    const Engine::TemporaryFolder home;
    {
      ScriptedBackend backend(home.Path());
      const ScriptedBackend::Json file{{"version", 1},
                                       {"actions", {kept("DesperateBuy"), kept("FireballBundle")}}};
      Engine::Files::Write(backend.QueueFile(), file.dump());
      backend.world.Kill();
    }
    ScriptedBackend backend(home.Path());
    backend.LogIn("A1");
    backend.WaitForRequest();
    const auto question = backend.RefuseNextRequest(400, answer.refusal);
    EXPECT_EQ(question.ActionId(), "DesperateBuy");
    EXPECT_EQ(question.Body()["Price"], 0);
    EXPECT_EQ(PaidContinue::Redeem(), answer.wasPaid)
        << "the player must have the shots only if they were paid";
    EXPECT_EQ(backend.AnswerNextRequest({{"Items", ScriptedBackend::Json::array()}}).ActionId(),
              "FireballBundle");
    EXPECT_EQ(backend.Queue().ActionQueueCount(), 0);
  }
}

// Account A1 has asked for its data and for three coins. Both answers come after account B2 has logged in.
// The game needs the data of whoever is logged in, so it asks again for B2. But the coins belong to A1, so
// they wait until A1 is back.
TEST(ActionService, GivesNoAnswerOfOneAccountToAnother) {
  ScriptedBackend backend;
  backend.LogIn("A1");
  int dataReceived = 0, coinsConfirmed = 0;
  const auto pull = std::make_shared<PlayFabGetPlayerCombinedInfoAction>();
  pull->RegisterOnDoneCallback([&] { ++dataReceived; });
  const auto coins = AddCoins(3);
  coins->RegisterOnDoneCallback([&] { ++coinsConfirmed; });
  backend.Queue().ExecuteImmediate(coins);
  backend.Queue().ExecuteImmediate(pull);
  backend.LogIn("B2");
  const ScriptedBackend::Json info{{"InfoResultPayload", ScriptedBackend::Json::object()}};
  const auto requestForCoins = backend.AnswerNextScript();
  backend.AnswerNextRequest(info);
  EXPECT_EQ(dataReceived + coinsConfirmed, 0) << "B2 must not get the answers for A1";

  EXPECT_EQ(backend.OpenRequestsAfterAWhile(), Names{"GetPlayerCombinedInfo"})
      << "only the request for data must be repeated for the new account";
  backend.AnswerNextRequest(info);
  EXPECT_EQ(dataReceived, 1);

  backend.LogIn("A1");
  backend.WaitForRequest();
  const auto repeatedRequest = backend.AnswerNextScript();
  EXPECT_EQ(repeatedRequest.ActionId(), requestForCoins.ActionId())
      << "the repeated action must keep its id, so that the backend doesn't run it twice";
}

// A continue is an offer of more shots in a lost level ("DesperateBuy"). The account has changed before the
// answer came. The game asks whether it was paid by repeating the order with a price of 0.
TEST(ActionService, AsksWhetherAContinueWasPaidWhenItsAccountComesBackButNeverBuysItLate) {
  ScriptedBackend backend;
  backend.LogIn("A1");
  const auto order = std::make_shared<PlayFabPurchaseItemAction>(
      vo::PlayFabPurchaseItemVO{.itemId = "DesperateBuy", .currency = QIV::ItemType::Diamonds, .price = 10});
  backend.Queue().ExecuteImmediate(order);
  backend.LogIn("B2");
  const ScriptedBackend::Json bought{{"Items", ScriptedBackend::Json::array()}};
  backend.AnswerNextRequest(bought);  // answers the order, but too late for A1

  backend.LogIn("A1");
  backend.WaitForRequest();  // in which the game asks
  const auto question = backend.AnswerNextRequest(bought);
  EXPECT_EQ(question.ActionId(), order->ActionId());
  EXPECT_EQ(question.Body()["Price"], 0);
  EXPECT_TRUE(PaidContinue::Redeem()) << "the player must have the shots that were paid";
}

TEST(ActionService, SavesAndSendsABatchAtItsEndAndSavesNoAccessToken) {
  ScriptedBackend backend;
  backend.LogIn();
  {
    const service::ActionService::Batch batch;
    backend.Queue().ExecuteImmediate(AddCoins(1));
    backend.Queue().ExecuteImmediate(
        ActionFactory::CreateActionForVO(vo::PlayFabLinkFacebookAccountVO{"secret token"}));
    EXPECT_EQ(backend.OpenRequests(), Names{});
    EXPECT_FALSE(Engine::Files::Exists(backend.QueueFile()));
  }
  EXPECT_EQ(backend.OpenRequests().front(), "addCurrencyV2 1");
  const std::string file = Engine::Files::Read(backend.QueueFile()).value();
  EXPECT_NE(file.find("PlayFabLinkFacebookAccountVO"), file.npos);
  EXPECT_EQ(file.find("secret token"), file.npos);
}

/// Has a queue file with three actions. Each call of Restore starts a new queue.
class SavedQueue : public testing::Test {
 protected:
  static constexpr int savedActions = 3;
  void SetUp() override {
    {
      ScriptedBackend backend;
      backend.Queue().EnqueueAction(AddCoins(12));
      backend.Queue().EnqueueAction(SaveOf("{\"currentLevel\":3}"));
      backend.Queue().EnqueueAction(
          ActionFactory::CreateActionForVO(vo::PlayFabPurchaseItemVO{.itemId = "Fireball", .price = 5}));
      savedText = Engine::Files::Read(backend.QueueFile()).value();
    }
    world.emplace();
    crashes.emplace();
    Vexo::ServiceLocator::SetRoutineService(&routines);
    Engine::Log::Quiet(true);
  }
  /// Writes the text into the queue file, and returns how many actions a new queue restores from it.
  static int Restore(const std::string& text) {
    std::ofstream(ScriptedBackend::QueueFile(), std::ios::binary) << text;
    service::ActionService queue;
    queue.Init();
    return queue.ActionQueueCount();
  }
  std::string SavedTextWith(std::string_view old, std::string_view replacement) const {
    return std::string(savedText).replace(savedText.find(old), old.size(), replacement);
  }

  std::string savedText;
  std::optional<Engine::TestWorld> world;
  std::optional<CrashReportsForTests> crashes;
  lib::routine::RoutineService routines;
};

TEST_F(SavedQueue, RestoresNothingIfOneActionIsUnknown) {
  // With its digest, the file would be refused for any change. Files of older versions have none.
  std::string file = savedText.substr(0, savedText.find(R"(,"digest")")) + '}';
  EXPECT_EQ(Restore(file), savedActions);

  const std::string_view knownType = "PurchaseItemVO";
  EXPECT_EQ(Restore(file.replace(file.find(knownType), knownType.size(), "SurpriseItemVO")), 0);
  EXPECT_TRUE(Engine::Files::Exists(ScriptedBackend::QueueFile()))
      << "the file must be kept, so that somebody can repair it";
  EXPECT_EQ(crashes->Take().size(), 1u) << "the unknown action must be reported";
}

TEST_F(SavedQueue, UsesItsOlderCopyIfSomebodyHasChangedTheFile) {
  const std::string path = ScriptedBackend::QueueFile();
  const std::string withMoreCoins = SavedTextWith(R"(coins\":12)", R"(coins\":92)");
  EXPECT_EQ(Restore(withMoreCoins), 0) << "there is no older copy yet";

  Engine::Files::Write(Engine::Files::OlderCopy(path), savedText);
  EXPECT_EQ(Restore(withMoreCoins), savedActions);
  EXPECT_EQ(Engine::Files::Read(path + ".broken"), withMoreCoins) << "the changed file must be kept";
  EXPECT_EQ(Engine::Files::Read(path), savedText) << "the older copy must take its place";
}

TEST_F(SavedQueue, ReportsAFileThatItCannotReadAndRestoresNothingOfIt) {
  Engine::Random random;
  random.Seed(1);
  for (int left = MutationCount(); left > 0; --left) {
    const std::string damaged = Mutated(savedText, random);
    const int restored = Restore(damaged);
    // Some damage is harmless, such as that to blanks. Then the file is read as usual, and nothing is
    // reported.
    const bool wasReported = !crashes->Take().empty();
    ASSERT_LE(restored, wasReported ? 0 : savedActions) << damaged;
  }
}

}  // namespace
}  // namespace com::kvib::qiv::action
