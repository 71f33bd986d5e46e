/*
 * Checks that calls queued with Post() wait for RunPosted() and run on its thread.
 */
#include "engine/system/post.h"

#include <gtest/gtest.h>

#include <atomic>

#include "engine/base/log.h"
#include "engine/base/state.h"

namespace Engine {
namespace {

TEST(Post, RunsInALaterFrameInOrderAndOnTheMainThread) {
  std::vector<int> ran;
  const auto main = std::this_thread::get_id();
  // join() gets this call queued before the others, so 1 must come first; -1 would mean that it
  // ran on the worker.
  StartWorker([&] { Post([&] { ran.push_back(std::this_thread::get_id() == main ? 1 : -1); }); }).join();
  Post([&] {
    ran.push_back(2);
    // Queued while RunPosted() is at work, so it must wait for the second RunPosted().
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

TEST(Post, WhatAWorkerPostsAfterTheEndOfItsEngineNeverRuns) {
  Log::Quiet(true);
  std::atomic<bool> engineHasEnded = false, ran = false;
  // Lives outside the block, so that the thread can outlast its engine.
  std::thread worker;
  {
    const State engine;
    worker = StartWorker([&] {
      while (!engineHasEnded) std::this_thread::yield();
      Post([&] { ran = true; });
      Log::Info("a worker says goodbye to nobody");
    });
  }
  engineHasEnded = true;
  worker.join();
  RunPosted();  // in another engine
  EXPECT_FALSE(ran);
}

}  // namespace
}  // namespace Engine
