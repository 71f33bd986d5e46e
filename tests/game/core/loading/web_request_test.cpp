/*
 * Checks what a web request reports to its listeners, how it times out and how it goes back to its
 * pool. Most tests go through a Caller, which takes a request from the factory, registers its
 * listeners, starts the download and gathers what it hears as text. The test then steps frames
 * until that text is no longer empty. The fixture's tests get their replies from routes inside a
 * simulated world, while the last test talks to a local server and waits in real time.
 */
#include "game/core/loading/web_request.h"

#include <gtest/gtest.h>

#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "game/core/app.h"
#include "local_server.h"

namespace com::kvib::lib::webrequest {
namespace {

// Each outcome is appended with a space behind it, so a second callback would make the text longer
// and fail the comparison. An error without a text leaves two spaces, as in "ConnectionTimeOut  ".
struct Caller : Engine::Tracked {
  WebRequest& StartDownload(const std::string& address) {
    WebRequest& request = WebRequestFactory::GetWebRequest();
    request.OnDone.RegisterListener(Engine::Listen<&Caller::Done>(this));
    request.OnError.RegisterListener(Engine::Listen<&Caller::Fail>(this));
    request.OnProgressChange.RegisterListener(Engine::Listen<&Caller::Progress>(this));
    // This must come after the listeners are registered: progress 0 is reported inside the call,
    // and a later listener would miss it.
    request.Download(address);
    return request;
  }
  void Done(const std::string& text) { result += "done " + text + ' '; }
  void Fail(WebRequestErrorEnum error, const std::string& text) {
    result += std::string(Engine::NamesOf<WebRequestErrorEnum>::Name(error)) + ' ' + text + ' ';
  }
  void Progress(float part) { progress.push_back(part); }
  void Throw(const std::string&) { throw std::runtime_error("a listener's fault"); }
  std::string result;
  std::vector<float> progress;
};

Engine::HttpRoute::Handler RespondWith(int status, const std::string& body) {
  return [=](auto&, auto respond) { respond(Engine::HttpReply::WithStatus(status, body)); };
}

class WebRequests : public testing::Test {
 protected:
  WebRequests() {
    Engine::Log::Quiet(true);
    world.Place("Game").Add<Vexo::App>();
    world.Step();
  }
  /// Asks for the address, waits for the end, and returns the result.
  std::string DownloadAndReport(const std::string& address) {
    caller.StartDownload(address);
    Wait();
    // The result must be emptied here, because Wait() stops as soon as there is one. With an old
    // result left, the next download would not be waited for at all.
    return std::exchange(caller.result, "");
  }
  void Wait(double frame = 0.01) {
    // At most 500 frames: 5 s with the default frame, which is too short to reach the time-out of
    // 10 s, and 50 s with frames of 0.1 s.
    for (int i = 0; i < 500 && caller.result.empty(); ++i) world.Step(frame);
  }
  Engine::TestWorld world;
  Caller caller;
};

TEST_F(WebRequests, AReplyGivesItsTextAndAnEmptyReplyOrAFailureAnError) {
  const Engine::HttpRoute good("http://good", RespondWith(200, "hello")),
      empty("http://empty", RespondWith(200, "")), bad("http://bad", RespondWith(503, "no"));
  EXPECT_EQ(DownloadAndReport("http://good"), "done hello ");
  EXPECT_EQ(caller.progress.at(0), 0) << "progress 0 must be reported inside the call";
  EXPECT_EQ(DownloadAndReport("http://empty"), "DownloadedResultIsNull  ") << "the error's text is empty";
  EXPECT_EQ(DownloadAndReport("http://bad"), "WebRequestError 503 Service Unavailable ");
}

TEST_F(WebRequests, ARequestWithoutAnAnswerTimesOutOnceAndCanBeRepeated) {
  int calls = 0;  // the server answers only the second one
  const Engine::HttpRoute server("http://slow", [&](auto&, auto respond) {
    if (++calls > 1) respond(Engine::HttpReply::WithStatus(200, "at last"));
  });
  WebRequest& request = caller.StartDownload("http://slow");
  Wait(0.1);            // until the time-out
  // A second error would be appended to the first one, as the result has not been taken yet.
  world.Play(20, 0.5);  // a second time-out would come in this time
  EXPECT_EQ(std::exchange(caller.result, ""), "ConnectionTimeOut  ")
      << "there must be one error, whose text is empty";
  EXPECT_EQ(request.OnError.ListenerCount(), 0) << "a request that has ended must drop its listeners";
  EXPECT_EQ(DownloadAndReport("http://slow"), "done at last ");
}

TEST_F(WebRequests, ARequestReturnsToItsPoolEvenIfAListenerThrows) {
  const Engine::HttpRoute server("http://good", RespondWith(200, "hello"));
  WebRequest& request = WebRequestFactory::GetWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Done>(&caller));
  request.OnDone.RegisterListener(Engine::Listen<&Caller::Throw>(&caller));  // called first
  request.Download("http://good");
  // No frame has run since the first call, so that download can't have ended yet.
  EXPECT_THROW(request.Download("http://good"), std::logic_error) << "it is downloading already";
  world.Step();
  // A request that was still out could not be handed out again, so the same address shows that it
  // went back despite the exception.
  EXPECT_EQ(&WebRequestFactory::GetWebRequest(), &request) << "the request must be used again";
}

/// Runs frames in real time until `holds`, but for 20 s at most.
void StepInRealTimeUntil(const std::function<bool()>& holds) {
  // The frames have a length of 0, so this wait adds no game time and can't itself bring on the
  // time-out. The sleep of 1 ms keeps the loop from taking the whole processor.
  for (const double end = Engine::Clock::RealSeconds() + 20; !holds() && Engine::Clock::RealSeconds() < end;
       usleep(1000))
    Engine::StepFrame(0, /*draw=*/false);
}

// The four bytes take 24 s of game time in all. A limit on the whole download, rather than on the
// time since the last data, would fail here.
TEST(WebRequestInRealTime, DoesNotTimeOutWhileDataKeepsComing) {
  constexpr int size = 4;          // bytes
  std::atomic<int> mayBeSent = 0;  // how many of them the server may send so far
  const LocalServer slow([&mayBeSent](int client) {
    LocalServer::ReceiveRequest(client);
    LocalServer::Send(client, "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(size) + "\r\n\r\n");
    for (int sent = 0; sent < size; ++sent) {
      // Blocks while the number is still `sent`: the first byte waits until it is no longer 0. If
      // the test has raised it already, this returns at once, so no notification can be missed.
      mayBeSent.wait(sent);
      LocalServer::Send(client, ".");
    }
  });
  Engine::World::Current().Make("Game").Add<Vexo::App>();
  Engine::StepFrame(0, /*draw=*/false);
  Caller caller;
  caller.StartDownload(slow.Address());

  // A request times out after 10 s without data. Here a byte comes every 6 s.
  for (int byte = 1; byte <= size; ++byte) {
    Engine::StepFrame(6, /*draw=*/false);
    // Counted before the byte is released, so only progress that comes after it can end the wait.
    const std::size_t progressBefore = caller.progress.size();
    mayBeSent = byte;
    mayBeSent.notify_one();
    const bool isLast = byte == size;
    StepInRealTimeUntil([&] {
      // Progress doesn't count for the last byte, as the test needs the final result then. An
      // early error also ends the wait, through the result.
      const bool hasArrived = !isLast && caller.progress.size() > progressBefore;
      return hasArrived || !caller.result.empty();
    });
  }
  EXPECT_EQ(caller.result, "done .... ");
}

}  // namespace
}  // namespace com::kvib::lib::webrequest
