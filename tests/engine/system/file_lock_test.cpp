/*
 * Checks that a second FileLock on the same path blocks in its constructor until the first one is
 * destroyed.
 */
#include "engine/system/file_lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <optional>
#include <thread>

#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(FileLock, ASecondOneWaitsForTheFirst) {
  const TemporaryFolder folder;
  const std::string file = folder.Path() + "/turn";
  std::optional<FileLock> first(file);
  std::atomic<bool> began = false;
  std::thread other([&] {
    const FileLock second(file);
    began = true;
  });
  // Gives the thread time to reach the lock; otherwise `began` could be false merely because it
  // had not run yet.
  std::this_thread::sleep_for(std::chrono::milliseconds(30));
  EXPECT_FALSE(began);
  first.reset();
  other.join();
  EXPECT_TRUE(began);
}

}  // namespace
}  // namespace Engine
