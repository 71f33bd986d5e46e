#include "engine/system/post.h"

#include <gtest/gtest.h>

#include <atomic>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/clock.h"

namespace Engine {
namespace {

TEST(Post, RunsInALaterFrameInOrderAndOnTheMainThread) {
  std::vector<int> ran;
  const auto main = std::this_thread::get_id();
  StartWorker([&] { Post([&] { ran.push_back(std::this_thread::get_id() == main ? 1 : -1); }); }).join();
  Post([&] {
    ran.push_back(2);
    Post([&] { ran.push_back(4); });
  });
  Post([&] { throw std::runtime_error("one call fails"); });
  Post([&] { ran.push_back(3); });
  EXPECT_TRUE(ran.empty());
  Log::Quiet(true);
  RunPosted();
  EXPECT_EQ(ran, (std::vector{1, 2, 3}));
  RunPosted();
  EXPECT_EQ(ran, (std::vector{1, 2, 3, 4}));
}

TEST(Post, AWorkerThatOutlivesItsEngineReachesNoOther) {
  std::atomic<bool> ended = false, ran = false;
  std::thread worker;
  {
    const State engine;
    worker = StartWorker([&] {
      while (!ended) std::this_thread::yield();
      Post([&] { ran = true; });
      Log::Info("a worker says goodbye to nobody");
    });
  }
  ended = true;
  worker.join();
  RunPosted();
  EXPECT_FALSE(ran);
}

TEST(Clock, GameTimeIsScaledAndTheDeviceCanBeMovedOn) {
  Clock::Advance(0.5);
  Clock::SetScale(0.5);
  Clock::Advance(0.5);
  EXPECT_EQ(Clock::Seconds(), 0.75);
  EXPECT_EQ(Clock::FrameSeconds(), 0.25);
  EXPECT_EQ(Clock::Frame(), 2);

  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  const auto near = [](std::int64_t from, std::int64_t to, std::int64_t apart) {
    return to - from >= apart && to - from < apart + 5000;
  };
  EXPECT_TRUE(near(boot, Clock::BootMilliseconds(), 0));
  Clock::Skip(3600);
  EXPECT_TRUE(near(boot, Clock::BootMilliseconds(), 3600000));
  EXPECT_TRUE(near(utc, Clock::UtcMilliseconds(), 3600000));
  EXPECT_TRUE(near(utc, Clock::TrueUtcMilliseconds(), 3600000));
  Clock::SetDeviceError(-7200000, -boot);
  EXPECT_TRUE(near(utc, Clock::UtcMilliseconds(), -3600000));
  EXPECT_TRUE(near(utc, Clock::TrueUtcMilliseconds(), 3600000));
  EXPECT_TRUE(near(0, Clock::BootMilliseconds(), 3600000));
}

TEST(Clock, LocalTimeFollowsTheZoneWithItsSummer) {
  setenv("TZ", "Europe/Berlin", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), 3600);  // January 2024
  EXPECT_EQ(Clock::LocalOffsetSeconds(1719792000), 7200);  // July
  setenv("TZ", "America/St_Johns", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), -12600);
  unsetenv("TZ");
}

}  // namespace
}  // namespace Engine
