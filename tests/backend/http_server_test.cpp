/*
 * Checks that the game gets the same answers from the servers inside it and from an HttpServer
 * behind a socket. The fixture's parameter picks the transport by leaving Platform::Addresses
 * alone or pointing it at a new server, and the test bodies don't know which one they use. Their
 * calls go through Ask, which joins address and path and steps the world once to get the reply.
 */
#include "backend/http_server.h"

#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "platform/addresses.h"
#include "platform/backend/backend_client_for_tests.h"
#include "platform/backend/friend_calls.h"
#include "platform/backend/refusal.h"

namespace {

std::unique_ptr<Served::HttpServer> Serve(int port) {
  const std::string& folder = Engine::Files::SharedFolder();
  return std::make_unique<Served::HttpServer>(port, Platform::EmbeddedBackend::Options::For(folder),
                                              Platform::EmbeddedLevelServer::Options::For(folder));
}

/// Runs each test twice: against the embedded servers, and over a socket.
class BothTransports : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    Engine::OpenContent();
    if (!GetParam()) return;
    server = Serve(/*port=*/0);
    Platform::Addresses::UseServer(server->Address());
  }
  // `call.address` comes in as a path and is sent with the server's address in front. On both
  // transports the reply must be missing at first and there after a single Step, so callers can
  // use it like a plain return value.
  Engine::HttpReply Ask(const std::string& address, Engine::HttpCall call) {
    call.address = address + call.address;
    const auto request = Engine::HttpRequest::Start(std::move(call));
    EXPECT_FALSE(request.Done());
    world.Step();
    EXPECT_TRUE(request.Done());
    return request.Reply();
  }

  Engine::TestWorld world;
  // Declared after `world`, so it is destroyed first.
  std::unique_ptr<Served::HttpServer> server;
};

// Runs twice: with the backend inside the game, and with one that is reached over a network connection.
TEST_P(BothTransports, CarryTheBackendsAnswersErrorsAndHeaders) {
  const BackendClientForTests player(
      [&](const Engine::HttpCall& call) { return Ask(Platform::Addresses::Backend(), call); },
      /*device=*/"phone");
  const int coins = player.Balance("CO");
  // The text is built once and sent twice, so both requests carry the action id "once".
  const std::string addCoins =
      player.Script("addCurrencyV2", {{"Currency", "CO"}, {"Amount", 10}}, /*actionId=*/"once").dump();
  player.SendText("ExecuteCloudScript", addCoins);
  EXPECT_EQ(player.SendText("ExecuteCloudScript", addCoins).Header(Platform::EmbeddedBackend::repeatedHeader),
            "1")
      << "a header must say that the answer to an action with the same id is only repeated";
  // Starting from 50 coins, the balance must be 60 and not 70.
  EXPECT_EQ(player.Balance("CO"), coins + 10) << "the repeated action must not add coins again";

  EXPECT_EQ(player.Buy("FireballBundle", /*price=*/9999)["errorCode"],
            int(Platform::Backend::ErrorCode::WrongPrice));
  // 10 << 20 is 10,485,760 spaces. The sender must still get a readable refusal, not just a broken
  // connection.
  const Engine::HttpReply tooLarge = player.SendText("UpdateUserData", std::string(10 << 20, ' '));
  EXPECT_EQ(tooLarge.Status(), 400);
  EXPECT_NE(tooLarge.body.find("BodyTooLarge"), std::string::npos);

  const std::string friendsFacebookId = "1001";
  // For a player with the id A1, the argument is {"playfabIds":["A1"]}.
  Platform::RunAsFriend(friendsFacebookId, "sendLives", R"({"playfabIds":[")" + player.id + "\"]}");
  world.Play(0.1);
  EXPECT_NE(player.Info()["UserData"]["Messages"].dump().find(friendsFacebookId), std::string::npos)
      << "the friend's lives must arrive as a message";
}

// Runs twice: with the servers inside the game, and with servers that are reached over a network connection.
TEST_P(BothTransports, ReachTheServersOfLevelSeedsAndTuning) {
  const std::string levelServer = Platform::Addresses::LevelServer();
  // Compares just the start of the body, so the seeds themselves may change.
  EXPECT_TRUE(Ask(levelServer, {.address = "/qiv/levels/Levels.php?getSeeds&list=12"})
                  .body.starts_with(R"({"level":12,)"));
  EXPECT_TRUE(
      Ask(Platform::Addresses::Tuning(), {.address = "/tuning.json"}).body.starts_with(R"({"version":)"));

  // 6001 characters with the slash. A 404 shows that the address was read to the end and looked
  // up.
  const std::string longUnknownAddress = '/' + std::string(6000, 'a');
  EXPECT_EQ(Ask(levelServer, {.address = longUnknownAddress}).Status(), 404)
      << "a long address must be looked up like any other, and not be refused for its length";
}

TEST(HttpServer, ThrowsIfItsPortIsInUse) {
  const Engine::TestWorld world;
  const auto first = Serve(/*port=*/0);  // takes any free port
  const std::string address = first->Address();
  // The port follows the last colon, as the address may contain others: from ":8123" the test
  // takes 8123. `first` is still alive here and holds that port.
  EXPECT_THROW(Serve(std::stoi(address.substr(address.rfind(':') + 1))), std::runtime_error);
}

// Bool() yields false and true, and the names tell in the test results which transport has failed.
INSTANTIATE_TEST_SUITE_P(Backend, BothTransports, testing::Bool(),
                         [](const auto& info) { return info.param ? "Served" : "Embedded"; });

}  // namespace
