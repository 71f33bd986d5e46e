#include "backend/http_server.h"

#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "platform/addresses.h"
#include "platform/backend/backend_client_for_tests.h"
#include "platform/backend/friend_calls.h"

namespace {

/// Runs each test twice: against the embedded servers, and over a socket.
class BothTransports : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    Engine::OpenContent();
    if (!GetParam()) return;
    server = Serve(0);
    Platform::Addresses::UseServer(server->Address());
  }
  static std::unique_ptr<Served::HttpServer> Serve(int port) {
    const std::string& folder = Engine::Files::SharedFolder();
    return std::make_unique<Served::HttpServer>(port, Platform::EmbeddedBackend::Options::For(folder),
                                                Platform::EmbeddedLevelServer::Options::For(folder));
  }
  Engine::HttpReply Ask(const std::string& address, Engine::HttpCall call) {
    call.address = address + call.address;
    const auto request = Engine::HttpRequest::Start(std::move(call));
    EXPECT_FALSE(request.Done());
    world.Step();
    EXPECT_TRUE(request.Done());
    return request.Reply();
  }

  Engine::TestWorld world;
  std::unique_ptr<Served::HttpServer> server;
};

// Runs twice: with the servers inside the game, and over a network connection.
TEST_P(BothTransports, SendTheSameAnswersErrorsAndHeaders) {
  const BackendClientForTests ada(
      [&](const Engine::HttpCall& call) { return Ask(Platform::Addresses::Backend(), call); }, "phone");
  const int coins = ada.Balance("CO");
  const std::string addCoins =
      ada.Script("addCurrencyV2", {{"Currency", "CO"}, {"Amount", 10}}, "once").dump();
  // The second call is the same action, so the backend repeats its answer, and says so in a header.
  ada.SendText("ExecuteCloudScript", addCoins);
  EXPECT_EQ(ada.SendText("ExecuteCloudScript", addCoins).Header(Platform::EmbeddedBackend::repeatedHeader),
            "1");
  EXPECT_EQ(ada.Balance("CO"), coins + 10);
  EXPECT_EQ(ada.Buy("FireballBundle", 9999)["errorCode"], 1053) << "the price is wrong";
  const Engine::HttpReply tooLarge = ada.SendText("UpdateUserData", std::string(10 << 20, ' '));
  EXPECT_EQ(tooLarge.Status(), 400);
  EXPECT_NE(tooLarge.body.find("BodyTooLarge"), std::string::npos);

  // 1001 is the Facebook id of a friend who is a character of the game.
  Platform::RunAsFriend("1001", "sendLives", R"({"playfabIds":[")" + ada.id + "\"]}");
  world.Play(0.1);
  EXPECT_NE(ada.Info()["UserData"]["Messages"].dump().find("1001"), std::string::npos);

  const std::string levels = Platform::Addresses::LevelServer();
  EXPECT_TRUE(Ask(levels, {.address = "/qiv/levels/Levels.php?getSeeds&list=12"})
                  .body.starts_with(R"({"level":12,)"));
  EXPECT_TRUE(
      Ask(Platform::Addresses::Tuning(), {.address = "/tuning.json"}).body.starts_with(R"({"version":)"));
  EXPECT_EQ(Ask(levels, {.address = '/' + std::string(6000, 'a')}).Status(), 404);
  if (server) {  // a second server can't use the port of the first
    EXPECT_THROW(Serve(std::stoi(levels.substr(levels.rfind(':') + 1))), std::runtime_error);
  }
}

INSTANTIATE_TEST_SUITE_P(Backend, BothTransports, testing::Bool(),
                         [](const auto& info) { return info.param ? "Served" : "Embedded"; });

}  // namespace
