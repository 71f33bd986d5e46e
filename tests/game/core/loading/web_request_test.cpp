#include "game/core/loading/web_request.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/core/app.h"
#include "local_server.h"

namespace com::kvib::lib::webrequest {
namespace {

struct Caller : Engine::Tracked {
  void Done(const std::string& text) { heard += "done " + text + ' '; }
  void Fail(WebRequestErrorEnum error, const std::string& text) {
    heard += std::string(Engine::NamesOf<WebRequestErrorEnum>::Name(error)) + ' ' + text + ' ';
  }
  void Progress(float part) { progress.push_back(part); }
  void Throw(const std::string&) { throw std::runtime_error("a listener's fault"); }
  std::string heard;
  std::vector<float> progress;
};

class WebRequests : public testing::Test {
 protected:
  WebRequests() {
    Engine::Log::Quiet(true);
    world.Place("Game").Add<Vexo::App>();
    world.Step();
  }
  WebRequest& Ask(const std::string& address) {
    WebRequest& request = WebRequestFactory::GetWebRequest();
    request.OnDone.RegisterListener(Engine::Listen<&Caller::Done>(&caller));
    request.OnError.RegisterListener(Engine::Listen<&Caller::Fail>(&caller));
    request.OnProgressChange.RegisterListener(Engine::Listen<&Caller::Progress>(&caller));
    request.Download(address);
    return request;
  }
  /// Up to its end.
  std::string Answer(const std::string& address) {
    Ask(address);
    Wait();
    return std::exchange(caller.heard, "");
  }
  void Wait(double frame = 0.01) {
    for (int i = 0; i < 5000 && caller.heard.empty(); ++i, usleep(1000)) world.Step(frame);
  }
  Engine::TestWorld world;
  Caller caller;
};

TEST_F(WebRequests, EndWithATextOrOneError) {
  const LocalServer good("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  const LocalServer empty("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
  const LocalServer bad("HTTP/1.1 503 Busy\r\nContent-Length: 2\r\n\r\nno");
  EXPECT_EQ(Answer(good.Address()), "done hello ");
  EXPECT_EQ(caller.progress.at(0), 0) << "said inside the call";
  EXPECT_EQ(Answer(empty.Address()), "DownloadedResultIsNull  ");
  EXPECT_EQ(Answer(bad.Address()), "WebRequestError 503 Busy ");
}

TEST_F(WebRequests, GiveUpAStandstillOnceAndCanBeTriedAgain) {
  std::atomic<int> calls = 0;
  LocalServer* self = nullptr;
  LocalServer server([&](int client) {
    LocalServer::Request(client);
    LocalServer::Say(client, "HTTP/1.1 200 OK\r\nContent-Length: 200000\r\n\r\n" + std::string(100'000, '.'));
    if (++calls > 1) LocalServer::Say(client, std::string(100'000, '.'));
    while (calls == 1 && !self->Ending()) usleep(1000);
  });
  self = &server;
  WebRequest& request = Ask(server.Address());
  Wait(0.1);
  world.Play(20, 0.5);
  EXPECT_EQ(std::exchange(caller.heard, ""), "ConnectionTimeOut  ");
  EXPECT_EQ(request.OnError.ListenerCount(), 0) << "it is free again";
  EXPECT_EQ(Answer(server.Address()), "done " + std::string(200'000, '.') + ' ');
}

TEST_F(WebRequests, GoBackToTheirPoolWhateverAListenerDoes) {
  const LocalServer server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  WebRequest& request = WebRequestFactory::GetWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Done>(&caller));
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Throw>(&caller));  // called first
  request.Download(server.Address());
  EXPECT_THROW(request.Download(server.Address()), std::logic_error);
  for (int i = 0; i < 5000 && request.OnDone.ListenerCount(); ++i, usleep(1000)) world.Step();
  EXPECT_EQ(&WebRequestFactory::GetWebRequest(), &request);
}

}  // namespace
}  // namespace com::kvib::lib::webrequest
