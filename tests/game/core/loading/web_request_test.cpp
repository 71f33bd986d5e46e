#include "game/core/loading/web_request.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/core/app.h"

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

Engine::HttpRoute::Handler Says(int status, const std::string& body) {
  return [=](auto&, auto respond) { respond(Engine::HttpReply::WithStatus(status, body)); };
}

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
    for (int i = 0; i < 500 && caller.heard.empty(); ++i) world.Step(frame);
  }
  Engine::TestWorld world;
  Caller caller;
};

TEST_F(WebRequests, EndWithATextOrOneError) {
  const Engine::HttpRoute good("http://good", Says(200, "hello")), empty("http://empty", Says(200, "")),
      bad("http://bad", Says(503, "no"));
  EXPECT_EQ(Answer("http://good"), "done hello ");
  EXPECT_EQ(caller.progress.at(0), 0) << "said inside the call";
  EXPECT_EQ(Answer("http://empty"), "DownloadedResultIsNull  ");
  EXPECT_EQ(Answer("http://bad"), "WebRequestError 503 Service Unavailable ");
}

TEST_F(WebRequests, GiveUpAStandstillOnceAndCanBeTriedAgain) {
  int calls = 0;
  const Engine::HttpRoute server("http://slow", [&](auto&, auto respond) {
    if (++calls > 1) respond(Engine::HttpReply::WithStatus(200, "at last"));
  });
  WebRequest& request = Ask("http://slow");
  Wait(0.1);
  world.Play(20, 0.5);
  EXPECT_EQ(std::exchange(caller.heard, ""), "ConnectionTimeOut  ");
  EXPECT_EQ(request.OnError.ListenerCount(), 0) << "it is free again";
  EXPECT_EQ(Answer("http://slow"), "done at last ");
}

TEST_F(WebRequests, GoBackToTheirPoolWhateverAListenerDoes) {
  const Engine::HttpRoute server("http://good", Says(200, "hello"));
  WebRequest& request = WebRequestFactory::GetWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Done>(&caller));
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Throw>(&caller));  // called first
  request.Download("http://good");
  EXPECT_THROW(request.Download("http://good"), std::logic_error);
  world.Step();
  EXPECT_EQ(&WebRequestFactory::GetWebRequest(), &request);
}

}  // namespace
}  // namespace com::kvib::lib::webrequest
