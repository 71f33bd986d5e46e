#include "platform/embedded_server.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/device.h"

namespace Platform {
namespace {

using Engine::HttpReply, Engine::HttpRequest;

TEST(EmbeddedServer, AnswersInALaterFrameAndSimulatesFaults) {
  const auto faults = [] { return &Faults::Of(Service::Backend); };
  const struct {
    const char* name;
    std::function<void()> before, meanwhile;
    int frames;      // until the request is done
    int status;      // 0: no answer
    int carriedOut;  // how often the server has handled the request
    const char* body = "hi";
  } cases[] = {
      {"no fault", {}, {}, 1, 200, 1},
      {"another service fails", [] { Faults::Of(Service::Store).FailNext(1); }, {}, 1, 200, 1},
      {"slow", [&] { faults()->SetDelay(0.5); }, {}, 6, 200, 1},
      {"slower than the caller waits", [&] { faults()->SetDelay(3); }, {}, 20, 0, 1},
      {"one answer comes after the caller has given up",
       [&] { faults()->DelayNextAnswers(1, 3); },
       {},
       20,
       0,
       1},
      {"fails", [&] { faults()->FailNext(1); }, {}, 1, 503, 0, "<!DOCTYPE html>"},
      {"a page in place of the answer",
       [&] { faults()->FailNext(1, 200); },
       {},
       1,
       200,
       0,
       "<!DOCTYPE html>"},
      {"answer cut off", [&] { faults()->CutNextAnswers(1); }, {}, 1, 200, 1, "h"},
      {"no connection", [&] { faults()->FailNext(1, 0); }, {}, 1, 0, 0},
      {"answer lost", [&] { faults()->LoseNextAnswers(1); }, {}, 1, 0, 1},
      {"offline", [] { Engine::Device::SetNetwork(Engine::Reachability::None); }, {}, 1, 0, 0},
      {"goes offline before the answer",
       {},
       [] { Engine::Device::SetNetwork(Engine::Reachability::None); },
       1,
       0,
       1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    int carriedOut = 0, answers = 0, frames = 0;
    EmbeddedServer server(Service::Backend, "http://echo.invalid/", [&](const Engine::HttpCall& call) {
      ++carriedOut;
      return HttpReply::WithStatus(200, *call.body);
    });
    if (c.before) c.before();
    const auto request =
        HttpRequest::Start({.address = "http://echo.invalid/a", .body = "hi", .secondsInAll = 2},
                           {&server, [&](auto&) { ++answers; }});
    if (c.meanwhile) c.meanwhile();
    for (; !request.Done() && frames < 100; ++frames) world.Step(0.1);
    world.Play(5, 0.1);
    EXPECT_EQ(frames, c.frames);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(carriedOut, c.carriedOut);
    EXPECT_EQ(request.Reply().Status(), c.status);
    EXPECT_EQ(request.Reply().error.empty(), c.status == 200);
    EXPECT_TRUE(request.Reply().body.starts_with(c.status ? c.body : ""));
    EXPECT_EQ(faults()->Pending(), 0);
  }
}

TEST(EmbeddedServer, AnswersWithAnErrorWhenTheHandlerThrowsEvenIfTheCallerKeepsNoRequest) {
  Engine::TestWorld world;
  Engine::Log::Quiet(true);
  EmbeddedServer server(Service::Backend, "http://broken.invalid/",
                        [](auto&) -> HttpReply { throw std::runtime_error("a fault"); });
  std::string error;
  HttpRequest::Start({"http://broken.invalid/"}, {&server, [&](auto& reply) { error = reply.error; }});
  world.Step();
  EXPECT_EQ(error, "500 Internal Server Error");
}

}  // namespace
}  // namespace Platform
