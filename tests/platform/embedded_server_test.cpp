/*
 * Sends requests to an EmbeddedServer inside a TestWorld, whose time moves only when the test
 * steps it. A table pairs each simulated fault with the frames, status, handler calls and body
 * that must follow. Every case sets its fault, starts one request, steps until it is done, then
 * plays on to catch an answer that comes too late. A second test covers a handler that throws.
 */
#include "platform/embedded_server.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/device.h"

namespace Platform {
namespace {

using Engine::HttpReply, Engine::HttpRequest;

TEST(EmbeddedServer, AnswersInALaterFrameAndSimulatesFaults) {
  // Looked up again on each use, because the table is built before any case has its TestWorld.
  const auto faults = [] { return &Faults::Of(Service::Backend); };
  const struct {
    const char* name;
    std::function<void()> before = {}, meanwhile = {};
    int frames;      // of 0.1 s, until the request is done
    int status;      // 0: no answer
    int carriedOut;  // how often the server has handled the request
    const char* body = "hi";
  } cases[] = {
      {.name = "no fault", .frames = 1, .status = 200, .carriedOut = 1},
      {.name = "another service fails",
       .before = [] { Faults::Of(Service::Store).FailNext(1); },
       .frames = 1,
       .status = 200,
       .carriedOut = 1},
      {.name = "slow",
       .before = [&] { faults()->SetDelay(0.5); },
       .frames = 6,
       .status = 200,
       .carriedOut = 1},
      {.name = "slower than the caller waits",
       .before = [&] { faults()->SetDelay(3); },
       .frames = 20,
       .status = 0,
       .carriedOut = 1},
      {.name = "one answer comes after the caller has given up",
       .before = [&] { faults()->DelayNextAnswers(1, 3); },
       .frames = 20,
       .status = 0,
       .carriedOut = 1},
      {.name = "fails",
       .before = [&] { faults()->FailNext(1); },
       .frames = 1,
       .status = 503,
       .carriedOut = 0,
       .body = "<!DOCTYPE html>"},
      {.name = "a page in place of the answer",
       .before = [&] { faults()->FailNext(1, 200); },
       .frames = 1,
       .status = 200,
       .carriedOut = 0,
       .body = "<!DOCTYPE html>"},
      {.name = "answer cut off",
       .before = [&] { faults()->CutNextAnswers(1); },
       .frames = 1,
       .status = 200,
       .carriedOut = 1,
       .body = "h"},
      {.name = "no connection",
       .before = [&] { faults()->FailNext(1, 0); },
       .frames = 1,
       .status = 0,
       .carriedOut = 0},
      {.name = "answer lost",
       .before = [&] { faults()->LoseNextAnswers(1); },
       .frames = 1,
       .status = 0,
       .carriedOut = 1},
      {.name = "offline",
       .before = [] { Engine::Device::SetNetwork(Engine::Reachability::None); },
       .frames = 1,
       .status = 0,
       .carriedOut = 0},
      {.name = "goes offline before the answer",
       .meanwhile = [] { Engine::Device::SetNetwork(Engine::Reachability::None); },
       .frames = 1,
       .status = 0,
       .carriedOut = 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    // Declared before the server, whose handler refers to carriedOut, so that the counter outlives
    // the handler.
    int carriedOut = 0, answers = 0, frames = 0;
    EmbeddedServer server(Service::Backend, "http://echo.invalid/", [&](const Engine::HttpCall& call) {
      ++carriedOut;
      return HttpReply::WithStatus(200, *call.body);
    });
    if (c.before) c.before();
    // With secondsInAll = 2 and frames of 0.1 s, the caller gives up after 20 frames. That is why
    // the cases with a delay of 3 s expect 20 frames and status 0, although the handler has run.
    const auto request =
        HttpRequest::Start({.address = "http://echo.invalid/a", .body = "hi", .secondsInAll = 2},
                           {&server, [&](auto&) { ++answers; }});
    // Runs between the start of the request and the first frame, so the network is lost when the
    // request is already on its way: the handler still runs once, but no answer arrives.
    if (c.meanwhile) c.meanwhile();
    // The limit of 100 frames ends the loop if a request never gets done. No case expects 100, so
    // the check of the frames then fails.
    for (; !request.Done() && frames < 100; ++frames) world.Step(0.1);
    // An answer delayed by 3 s is due one second after the caller gave up. Playing on for 5 s
    // would let it call the callback again, and answers would be 2.
    world.Play(5, 0.1);
    EXPECT_EQ(frames, c.frames);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(carriedOut, c.carriedOut);
    EXPECT_EQ(request.Reply().Status(), c.status);
    EXPECT_EQ(request.Reply().error.empty(), c.status == 200);
    EXPECT_TRUE(request.Reply().body.starts_with(c.status ? c.body : ""));
    // The request must have used up the faults set for the Backend. The one set for the Store
    // isn't counted here.
    EXPECT_EQ(faults()->Pending(), 0);
  }
}

TEST(EmbeddedServer, AnswersWithAnErrorWhenTheHandlerThrowsEvenIfTheCallerKeepsNoRequest) {
  Engine::TestWorld world;
  Engine::Log::Quiet(true);
  EmbeddedServer server(Service::Backend, "http://broken.invalid/",
                        [](auto&) -> HttpReply { throw std::runtime_error("a fault"); });
  std::string error;
  // The returned request is dropped at once, so only the callback can bring the error to the test.
  HttpRequest::Start({"http://broken.invalid/"}, {&server, [&](auto& reply) { error = reply.error; }});
  world.Step();
  EXPECT_EQ(error, "500 Internal Server Error");
}

}  // namespace
}  // namespace Platform
