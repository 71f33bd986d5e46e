#include "engine/system/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <random>
#include <set>

#include "engine/app/test_world.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/settings.h"
#include "engine/system/simulation.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

/// All variables of the engine. The newest RunningGame is the current one, so a test can restart the game, or
/// run two at a time.
using RunningGame = State;

// Each save repeats one letter, and its length says which.
std::string ContentOfSave(int n) {
  const int letter = n % 26;
  return std::string(static_cast<std::size_t>(100000 + letter * 5000), static_cast<char>('a' + letter));
}
bool IsWholeSave(const std::string& save) { return !save.empty() && save == ContentOfSave(save[0] - 'a'); }

// A child process saves new content again and again until it is killed. After each save, it writes a byte
// into a pipe.
TEST(Files, AKilledSaveLeavesTheOldFileOrTheNewOne) {
  // in memory where possible: a disk would only be slower
  char folder[] = "/dev/shm/data-XXXXXX";
  const std::string path = (mkdtemp(folder) ? folder : Files::DataFolder()) + "/player.dat";
  ASSERT_TRUE(Files::Write(path, ContentOfSave(0)));
  int progress[2];
  ASSERT_EQ(pipe(progress), 0);
  std::mt19937 chance(1);
  int saves = 0, kills = 0;
  for (; saves < 1000 || kills < 20; ++kills) {
    const pid_t child = fork();
    if (child == 0)
      for (int n = saves;; ++n) {
        const bool saved = Files::Write(path, ContentOfSave(n));
        if (write(progress[1], "x", 1) != 1 || !saved) _exit(1);
      }
    char buffer[4096];
    saves += static_cast<int>(read(progress[0], buffer, 1));  // waits for the first save
    usleep(chance() % 10000);
    kill(child, SIGKILL);
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status)) << "the child must be ended by the kill, not by a failed save";
    const auto save = Files::Read(path);
    ASSERT_TRUE(save && IsWholeSave(*save)) << "after " << kills << " kills";
    int bytesLeft = 0;
    if (ioctl(progress[0], FIONREAD, &bytesLeft) == 0 && bytesLeft > 0)
      saves += static_cast<int>(read(progress[0], buffer, sizeof buffer));
  }
  close(progress[0]), close(progress[1]);
  std::filesystem::remove_all(folder);
}

/// Returns the files that hold changes until the disk has caught up with them, the oldest first.
std::vector<std::filesystem::path> FindPendingChanges(const std::string& folder) {
  std::vector<std::filesystem::path> found;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    if (entry.path().filename().string().starts_with("fresh.")) found.push_back(entry);
  std::ranges::sort(found);
  return found;
}

/// Simulates a power cut before the disk has caught up: the last change but one is missing, or any one is
/// damaged.
void LoseAPendingChange(const std::vector<std::filesystem::path>& changes, bool isMissing, std::size_t any) {
  if (isMissing && changes.size() > 2)
    std::filesystem::remove(changes[changes.size() - 2]);
  else if (!changes.empty())
    std::filesystem::resize_file(changes[any % changes.size()], 0);
}

// A game keeps changing files until it is killed. Each change is first saved in a file of its own, a pending
// change, and a little later made in the changed file. The next start makes the changes that are still
// pending. Every second round simulates a power cut, too: one pending change is damaged or missing.
//
// For each number n, the game writes `temporary` and `early`, deletes `temporary`, and writes `late`.
TEST(Files, AKillLosesNoChangeAndAPowerCutOnlyTheLatestOnes) {
  const TemporaryFolder home;
  const auto open = [&] { ASSERT_EQ(Files::UseFolder(home.Path()), Files::ProfileResult::Opened); };
  const auto path = [](const char* name) { return Files::DataFolder() + '/' + name; };
  const auto number = [&](const std::string& file) { return std::stoi(Files::Read(file).value_or("0")); };
  // shared by both processes: the last number for which the game has made all four changes
  auto& lastFinished = *static_cast<std::atomic<int>*>(
      mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  std::mt19937 chance(1);
  int killsWithPendingChanges = 0;
  for (int round = 0; round < 16; ++round) {
    SCOPED_TRACE(round);
    const int before = lastFinished;
    const pid_t child = fork();
    if (child == 0) {
      const RunningGame game;
      open();
      for (int n = before + 1;; lastFinished = n++) {
        Files::Write(path("temporary"), std::to_string(n));
        Files::Write(path("early"), std::to_string(n));
        Files::Delete(path("temporary"));
        Files::WriteKeepingOlderCopy(path("late"), std::to_string(n));
      }
    }
    while (lastFinished == before) usleep(100);
    usleep(chance() % 1000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);

    const auto pendingChanges = FindPendingChanges(home.Path() + "/player");
    killsWithPendingChanges += !pendingChanges.empty();
    const bool losesPower = round % 2 == 1;
    if (losesPower) LoseAPendingChange(pendingChanges, /*isMissing=*/round % 4 == 1, chance());

    // After the next start, the files must be as they were between two of the changes.
    const RunningGame next;
    open();
    const int early = number(path("early")), late = number(path("late"));
    EXPECT_TRUE(losesPower || late >= lastFinished) << "a kill must lose no change";
    EXPECT_TRUE(early == late || early == late + 1)
        << "`early` has " << early << ", and `late`, which is written after it, has " << late;
    if (Files::Exists(path("temporary"))) {
      EXPECT_EQ(number(path("temporary")), late + 1) << "it is deleted before its number is in `late`";
    }
    // Usually, the older copy has the number before. It has the same number as `late` if the kill came while
    // `late` was being replaced.
    const int olderCopy = number(Files::OlderCopy(path("late")));
    EXPECT_GE(olderCopy, late - 1) << "the copy must be no older than the previous content";
    lastFinished = late;
  }
  EXPECT_GT(killsWithPendingChanges, 0) << "at least one kill must come before the disk has caught up";
}

TEST(Files, AFailedWriteSaysSoAndKeepsTheOldFile) {
  Log::Quiet(true);
  const std::string path = Files::DataFolder() + "/player.dat";
  ASSERT_TRUE(Files::Write(path, "old"));
  // a full disk: only so much of the new file fits
  const auto before = signal(SIGXFSZ, SIG_IGN);
  rlimit room{};
  getrlimit(RLIMIT_FSIZE, &room);
  const rlimit little{1000, room.rlim_max};
  setrlimit(RLIMIT_FSIZE, &little);
  EXPECT_FALSE(Files::Write(path, std::string(5000, 'n')));
  EXPECT_FALSE(Files::WriteNew(Files::DataFolder() + "/picture.jpg", std::string(5000, 'n')));
  setrlimit(RLIMIT_FSIZE, &room);
  signal(SIGXFSZ, before);
  EXPECT_EQ(Files::Read(path), "old");

  EXPECT_FALSE(Files::Write(Files::DataFolder() + "/nowhere/player.dat", "new")) << "the folder is missing";
  EXPECT_FALSE(Files::Write(Files::DataFolder(), "new")) << "this is a folder";
  std::size_t left = 0;
  for ([[maybe_unused]] auto& entry : std::filesystem::directory_iterator(Files::DataFolder())) ++left;
  EXPECT_EQ(left, 1u) << "only player.dat may be left: a failed write must delete what it has begun";
}

TEST(Files, AFailedWriteDoesNotReplaceANewerOneAtTheNextStart) {
  if (geteuid() == 0) GTEST_SKIP() << "root can write to every folder";
  const auto path = [] { return Files::DataFolder() + "/player.dat"; };
  for (const bool inTransaction : {false, true}) {
    SCOPED_TRACE(inTransaction);
    const TemporaryFolder home;
    {
      const RunningGame game;
      ASSERT_EQ(Files::UseFolder(home.Path()), Files::ProfileResult::Opened);
      Log::Quiet(true);
      Files::Write(path(), std::string(10'000'000, 'x'));  // keeps the disk busy until the folder is locked
      chmod(Files::DataFolder().c_str(), 0500);
      Files::WhenSaved().wait();  // the write has failed
      chmod(Files::DataFolder().c_str(), 0700);
      std::optional<Files::Transaction> transaction;
      if (inTransaction) transaction.emplace();
      Files::Write(path(), "new");
      ASSERT_TRUE(!transaction || transaction->Commit());
    }
    const RunningGame next;
    ASSERT_EQ(Files::UseFolder(home.Path()), Files::ProfileResult::Opened);
    EXPECT_TRUE(Files::Read(path()) == "new") << "the content of the failed write must not come back";
  }
}

TEST(Files, OnlyAFullDiskIsAWarning) {
  TestWorld world;
  Log::Quiet(true);
  struct Lines : Tracked {
    void Add(const LogLine& line) { kinds.push_back(line.kind); }
    std::vector<LogKind> kinds;
  } lines;
  Log::OnLine().Add(Listen<&Lines::Add>(&lines));
  Simulation::FillDisk(true);
  EXPECT_FALSE(Files::Write(Files::DataFolder() + "/player.dat", "new"));
  Simulation::FillDisk(false);
  EXPECT_FALSE(Files::Write(Files::DataFolder() + "/nowhere/player.dat", "new"));  // a missing folder
  EXPECT_EQ(lines.kinds, (std::vector{LogKind::Warning, LogKind::Error}));
}

TEST(Files, ATransactionHappensWhollyOrNotAtAll) {
  using Files::Transaction;
  const std::string noChange = "changed=2 changed.before=1 gone=3 added=missing ",
                    allChanges = "changed=4 changed.before=2 gone=missing added=5 ";
  std::set<std::string> outcomes;
  for (int writes = 0; writes < 14; ++writes) {  // each round kills the game one write later
    SCOPED_TRACE(writes);
    const TemporaryFolder home;
    const auto path = [](const char* name) { return Files::DataFolder() + '/' + name; };
    const auto content = [&] {
      std::string all;
      for (const char* name : {"changed", "changed.before", "gone", "added"})
        all += std::string(name) + '=' + Files::Read(path(name)).value_or("missing") + ' ';
      return all;
    };
    {
      const TestWorld world(TestWorld::Options{.home = home.Path()});
      for (const char* text : {"1", "2"}) Files::WriteKeepingOlderCopy(path("changed"), text);
      Files::Write(path("gone"), "3");
      Transaction transaction;
      EXPECT_TRUE(Files::WriteKeepingOlderCopy(path("changed"), "4"));
      EXPECT_TRUE(Files::Delete(path("gone")) && !Files::Exists(path("gone")));
      EXPECT_TRUE(Files::Write(path("added"), "5"));
      EXPECT_EQ(content(), allChanges) << "the game itself must see its changes at once";
      EXPECT_TRUE(std::filesystem::exists(path("gone"))) << "on the disk, nothing may change before Commit";
      Simulation::Kill(/*afterWrites=*/writes);
      transaction.Commit();
    }
    const TestWorld world(TestWorld::Options{.home = home.Path()});
    outcomes.insert(content());
  }
  EXPECT_EQ(outcomes, (std::set{noChange, allChanges}));
}

TEST(Files, ADamagedListOfATransactionDoesNotStopTheNextStart) {
  const TemporaryFolder home;
  const auto path = [](const char* name) { return Files::DataFolder() + '/' + name; };
  {
    const TestWorld world(TestWorld::Options{.home = home.Path()});
    // as after a kill during Commit: the new file is staged, and the list says what to do with it. The list's
    // first two lines are damaged, as they name no file.
    Files::Write(path("added.staged"), "5");
    Files::Write(path("transaction"), "\n+\n+added\n");
  }
  const TestWorld world(TestWorld::Options{.home = home.Path()});
  EXPECT_EQ(Files::Read(path("added")), "5");
  EXPECT_FALSE(Files::Exists(path("transaction")));
}

TEST(Files, ATransactionThatCannotBeFinishedIsNotPutOverNewerFiles) {
  const TemporaryFolder home;
  const auto path = [](const char* name) { return Files::DataFolder() + '/' + name; };
  const auto open = [&] { return TestWorld(TestWorld::Options{.home = home.Path()}); };
  {
    const TestWorld world = open();
    // as after a kill during Commit: the new file is staged, and the list says what to do with it
    Files::Write(path("record.staged"), "old");
    Files::Write(path("transaction"), "+record\n");
    std::filesystem::create_directory(path("record"));  // stands in the way
  }
  {
    Log::Quiet(true);
    const TestWorld world = open();
    std::filesystem::remove(path("record"));
    Files::Write(path("record"), "new");
  }
  const TestWorld world = open();
  EXPECT_EQ(Files::Read(path("record")), "new") << "the transaction must have been given up";
}

TEST(Files, ATransactionThatFailedCanBeCommittedAgain) {
  const std::string path = Files::DataFolder() + "/player.dat";
  Files::Write(path, "old");
  Files::Transaction transaction;
  Files::Write(path, "new");
  std::filesystem::create_directory(path + ".staged.new");  // stands in the way of the write
  Log::Quiet(true);
  EXPECT_FALSE(transaction.Commit());
  Log::Quiet(false);
  EXPECT_EQ(Files::Read(path), "new") << "the change must be kept for another try";
  std::filesystem::remove(path + ".staged.new");
  EXPECT_TRUE(transaction.Commit());
  EXPECT_EQ(Files::Read(path), "new");
  EXPECT_FALSE(Files::Exists(path + ".staged"));
}

TEST(Files, AreReadAsTheLastChangeLeftThemWhileTheDiskIsBusy) {
  const auto path = [](const char* name) { return Files::DataFolder() + '/' + name; };
  for (const char* name : {"changed", "gone", "back", "from"}) Files::Write(path(name), "old");
  Files::Delete(path("back"));
  {
    Files::Transaction transaction;
    for (const char* name : {"changed", "back"}) Files::Write(path(name), "new");
    Files::Delete(path("gone"));
    ASSERT_TRUE(transaction.Commit());
  }
  const std::string large(10'000'000, 'x');  // keeps the disk busy
  Files::Write(path("large"), large);
  EXPECT_EQ(Files::Read(path("changed")), "new");
  EXPECT_FALSE(Files::Exists(path("gone")));
  EXPECT_TRUE(Files::Delete(path("back")));

  Files::Write(path("from"), "newer");
  ASSERT_TRUE(Files::Rename(path("from"), path("changed")));
  Files::Write(path("large"), large);
  EXPECT_EQ(Files::Read(path("changed")), "newer");
  EXPECT_FALSE(Files::Exists(path("from")));
}

TEST(Files, AreReadWholeAndDeleted) {
  const std::string path = Files::DataFolder() + "/some";
  EXPECT_FALSE(Files::Exists(path) || Files::Read(path) || Files::Delete(path)) << "there is no file yet";
  for (const std::string& bytes : {std::string(), std::string(3, '\0'), std::string(1 << 20, 'x')}) {
    ASSERT_TRUE(Files::Write(path, bytes));
    EXPECT_EQ(Files::Read(path), bytes);
  }
  EXPECT_TRUE(Files::Exists(path) && Files::Delete(path) && !Files::Exists(path));
  EXPECT_FALSE(Files::Exists(Files::DataFolder()) || Files::Read(Files::DataFolder()))
      << "a folder must not count as a file";
}

// Has a home folder of its own, so that tests can open real profiles.
class Profile : public testing::Test {
 protected:
  void SetUp() override { setenv("XDG_DATA_HOME", Files::DataFolder().c_str(), 1); }
  void TearDown() override { unsetenv("XDG_DATA_HOME"); }
  static std::string SettingsFile() { return Files::DataFolder() + "/settings.json"; }
};

TEST_F(Profile, KeepsSavedSettingsWithTheirTypes) {
  {
    const RunningGame run;
    ASSERT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
    EXPECT_EQ(Settings::Int("none", 7), 7);
    Settings::SetInt("int", std::int64_t{1} << 60);
    Settings::SetFloat("float", 2);
    Settings::SetText("text", "Grüße \"\n");
    Settings::SetInt("gone", 1);
    Settings::Delete("gone");
    EXPECT_TRUE(Settings::Save());
    for (int frame = 0; frame < 1000; ++frame) {  // more often than a disk can write
      Settings::SetInt("frame", frame);
      Settings::SaveUnlessBusy();
    }
    EXPECT_TRUE(Settings::Save());
    Files::WhenSaved().wait();
    Settings::SetInt("late", 1);
    Settings::SaveUnlessBusy();
    Settings::SetInt("too late", 1);  // never saved
  }
  {
    const RunningGame run;
    ASSERT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
    EXPECT_EQ(Settings::Int("int"), std::int64_t{1} << 60);
    EXPECT_EQ(Settings::Int("frame"), 999);
    EXPECT_EQ(Settings::Float("float"), 2.f);
    EXPECT_EQ(Settings::Text("text"), "Grüße \"\n");
    EXPECT_TRUE(Settings::Has("late") && !Settings::Has("gone") && !Settings::Has("too late"));
    // a setting of another type counts as missing
    EXPECT_EQ(Settings::Int("float", 5), 5);
    EXPECT_EQ(Settings::Float("int", 5), 5.f);
    EXPECT_EQ(Settings::Text("int", "5"), "5");
  }
  const RunningGame other;
  ASSERT_EQ(Files::OpenProfile("game", "b"), Files::ProfileResult::Opened);
  EXPECT_FALSE(Settings::Has("int"));
}

TEST_F(Profile, SavesSettingsWithinAFewFramesEvenIfTheDiskIsBusy) {
  Files::Write(Files::DataFolder() + "/large", std::string(10'000'000, 'x'));  // keeps the disk busy
  Settings::SetInt("level", 1);
  Settings::SaveUnlessBusy();

  Settings::SetInt("level", 2);
  for (int frame = 0; frame < 10; ++frame) Settings::SaveUnlessBusy();
  EXPECT_THAT(Files::Read(SettingsFile()).value_or(""), testing::HasSubstr("\"level\": 2"));
}

TEST_F(Profile, SavesSettingsAgainIfTheLastSaveHasFailed) {
  Files::Write(Files::DataFolder() + "/large", std::string(10'000'000, 'x'));  // keeps the disk busy
  Settings::SetInt("level", 2);
  EXPECT_TRUE(Settings::Save());
  // The save fails after all: its change is lost before the disk has written it into the settings file.
  Log::Quiet(true);
  for (const auto& change : FindPendingChanges(Files::DataFolder())) std::filesystem::remove(change);
  Files::WhenSaved().wait();

  EXPECT_TRUE(Settings::Save());
  Files::WhenSaved().wait();
  EXPECT_THAT(Files::Read(SettingsFile()).value_or(""), testing::HasSubstr("\"level\": 2"));
}

TEST_F(Profile, GoesBackToTheOlderSettingsAndKeepsDamagedOnesAside) {
  const struct {
    const char* name;
    std::string text;
    bool readable = true;
  } cases[] = {{"cut", "{\"level\": 3"},
               {"empty", ""},
               {"nested", "{\"a\":" + std::string(200'000, '[') + std::string(200'000, ']') + '}'},
               {"forbidden", "{\"level\": 3}", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (!c.readable && geteuid() == 0) continue;  // root can read everything
    std::string file;
    {
      const RunningGame run;
      Files::OpenProfile("game", c.name);
      for (const int level : {16, 17, 18}) Settings::SetInt("level", level), Settings::Save();
      Files::Write(file = Files::DataFolder() + "/settings.json", c.text);
    }
    if (!c.readable) chmod(file.c_str(), 0);
    for (int start = 0; start < 2; ++start) {  // nothing is saved between the two starts
      const RunningGame run;
      Log::Quiet(true);
      Files::OpenProfile("game", c.name);
      EXPECT_EQ(Settings::Int("level"), 17) << "the settings from before the last save must be used";
    }
    chmod((file + ".broken").c_str(), 0600);
    EXPECT_TRUE(Files::Read(file + ".broken") == c.text);
  }
}

TEST_F(Profile, CanBeOpenInOneGameAtATime) {
  {
    const RunningGame first;
    EXPECT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
    const RunningGame second;
    EXPECT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::InUse);
  }
  const RunningGame later;  // both others have ended
  EXPECT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
  EXPECT_FALSE(Files::HasFailedToSave());
}

// Each RunningGame stands for a process of its own, so two games run here at a time.
TEST_F(Profile, SharesAFolderWithOtherProfiles) {
  const std::string sharedFolderOfTests = Files::SharedFolder();
  const RunningGame first;
  EXPECT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
  const std::string shared = Files::SharedFolder();
  const RunningGame second;
  EXPECT_EQ(Files::OpenProfile("game", "b"), Files::ProfileResult::Opened);
  EXPECT_EQ(Files::SharedFolder(), shared);
  EXPECT_NE(shared, sharedFolderOfTests) << "without a profile, a test must have its own shared folder";
}

TEST_F(Profile, LogsARepeatedExceptionOnlyOnceAndWithItsStackTrace) {
  std::string path;
  {
    const RunningGame run;
    Log::Quiet(true);
    ASSERT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
    path = Files::DataFolder() + "/log.txt";
    const volatile int times = 2;  // volatile, as an unrolled loop would throw in two places
    for (int i = 0; i < times; ++i)
      CatchAndLog(nullptr, [] { throw std::runtime_error("the rack is on fire"); });
    Log::Warning("and so is the launcher");
  }
  const std::string log = Files::Read(path).value_or("");
  EXPECT_NE(log.find(" warning: and so is the launcher\n"), std::string::npos);
  const std::string message = "exception: the rack is on fire\n";
  const auto first = log.find(message);
  ASSERT_NE(first, std::string::npos);
  EXPECT_EQ(log.find("on fire", first + message.size()), std::string::npos)
      << "the exception must be logged only once";
  EXPECT_THAT(log.substr(first), testing::HasSubstr("LogsARepeatedExceptionOnlyOnceAndWithItsStackTrace"))
      << "the stack trace must name this test";
}

TEST_F(Profile, KeepsTheLogOfThePreviousRun) {
  Log::Quiet(true);
  std::string path;
  {
    const RunningGame run;
    Log::Quiet(true);
    ASSERT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
    path = Files::DataFolder() + "/log.txt";
    Log::Warning("the rack is on fire");
  }
  const std::string log = Files::Read(path).value_or("");
  ASSERT_THAT(log, testing::HasSubstr("the rack is on fire"));

  const RunningGame next;
  Log::Quiet(true);
  ASSERT_EQ(Files::OpenProfile("game", "a"), Files::ProfileResult::Opened);
  EXPECT_EQ(Files::Read(path + ".before"), log);
}

TEST_F(Profile, RefusesANameThatLeadsOutOfTheGamesFolder) {
  const RunningGame run;
  Log::Quiet(true);
  EXPECT_EQ(Files::OpenProfile("game", "../b"), Files::ProfileResult::BadName);
}

}  // namespace
}  // namespace Engine
