/*
 * Checks that a simulated device carries its clock and id from its folder, profile and seed, and
 * that a kill stops its output. The first test plays short runs and compares the times and ids
 * they return. The second kills a world in the middle of its writes, then reads the files once
 * that world is gone.
 */
#include "engine/system/simulation.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(Simulation, TimeGoesOnInTheSameFolderAndEqualSeedsGiveEqualDevices) {
  struct Run {
    std::int64_t began, ended;
    std::string id;
  };
  const auto run = [](const std::string& home, const char* profile, int seed) {
    TestWorld world({.home = home, .profile = profile, .simulation = {.seed = seed}});
    const std::int64_t began = Clock::UtcMilliseconds();
    world.Play(10, 0.02);
    App::SimulateBackground(50);
    world.Kill();
    Log::Quiet(true);
    return Run{began, Clock::UtcMilliseconds(), Device::Id()};
  };
  const TemporaryFolder home, other;
  // The two runs share a folder and are initialised from left to right, so the second finds the
  // time that the first has left.
  const Run first = run(home.Path(), "a", 1), second = run(home.Path(), "b", 1);
  EXPECT_EQ(first.ended - first.began, 60'000) << "10 s played, and 50 s in the background";
  EXPECT_EQ(second.began, first.ended) << "the second run must begin when the first has ended";
  EXPECT_NE(second.id, first.id) << "two profiles must not have the same id";
  EXPECT_EQ(run(other.Path(), "a", 1).id, first.id)
      << "the first runs in two new folders must get the same id from the same seed";
  EXPECT_NE(run("", "a", 2).id, first.id) << "another seed must give another id";
}

TEST(Simulation, WritesAndSendsNothingAfterAKill) {
  const TemporaryFolder home;
  const std::string file = home.Path() + "/player/save";
  // Declared before the world's block, so that its counts can still be read after the world has
  // ended.
  struct Saver : Tracked {
    void Paused(bool) { ++pauses; }
    int pauses = 0, requests = 0;
  } saver;
  {
    TestWorld world({.home = home.Path()});
    App::OnPause().Add(Listen<&Saver::Paused>(&saver));
    const HttpRoute route("http://server", [&](auto&, auto) { ++saver.requests; });
    // Two more writes succeed: 1 is written, then 2 replaces it and 1 becomes the older copy. The
    // write of 3, the deletion and the request come too late.
    Simulation::Kill(/*afterWrites=*/2);
    for (const char* text : {"1", "2", "3"}) Files::WriteKeepingOlderCopy(file, text);
    EXPECT_FALSE(Files::Delete(file));
    HttpRequest::Start({"http://server"});
  }
  EXPECT_EQ(saver.pauses + saver.requests, 0) << "a killed game isn't told of its end, and sends nothing";
  EXPECT_EQ(Files::Read(file), "2") << "the third write came after the kill";
  EXPECT_EQ(Files::Read(Files::OlderCopy(file)), "1");
  EXPECT_TRUE(Files::Write(file, "4")) << "a kill must not affect the next world";
}

}  // namespace
}  // namespace Engine
