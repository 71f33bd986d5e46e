#include "game/util/file_helper.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/log.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "game/core/build_info.h"
#include "game/util/json_digest.h"
#include "platform/crash_reports_for_tests.h"
#include "platform/service_settings.h"

namespace com::kvib::lib::util::FileHelper {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const std::string salt = "Jx7#-mark-of-player-records-0001", password = "Mq8#Vd4nRw7!Lp2xGt5&Hy9kBs6^Fc3";
const std::string json = R"({"Level":12,"Name":"Mimi"})";

class SaveFiles : public testing::Test {
 protected:
  SaveFiles() { Engine::Log::Quiet(true); }
  void Put(std::string_view content) { ASSERT_TRUE(Engine::Files::Write(path, content)); }
  std::string Content() { return Engine::Files::Read(path).value_or("nothing"); }

  const std::string path = Engine::Files::DataFolder() + "/save.dat";
  CrashReportsForTests reports;
};

// The second text comes from the openssl command line: enc -aes-256-cbc, with the 48 bytes of
// kdf … PBKDF2 over the password's SHA-256 as key and start.
TEST_F(SaveFiles, HaveTheFormThatPlayersHaveOnTheirDisks) {
  EXPECT_TRUE(WriteSaltedBase64JsonFile(json, salt, path));
  EXPECT_EQ(Content(), salt + "eyJMZXZlbCI6MTIsIk5hbWUiOiJNaW1pIn0=");
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), json);

  EXPECT_TRUE(WriteEncryptedJsonFile(json, password, path));
  EXPECT_EQ(Content(), "qu9nYlFUv22MqNrk6dfZ96O7s+rOHFsujgFqAiz56FE=");
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), json);

  EXPECT_TRUE(WriteEncryptedJsonFile("", password, path));
  EXPECT_EQ(Content().size(), 24u);
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "");
  EXPECT_TRUE(WriteSaltedBase64JsonFile("", salt, path));
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), "");
  EXPECT_FALSE(WriteSaltedBase64JsonFile("", "", path));
  EXPECT_THAT(reports.Take(), IsEmpty());
}

TEST_F(SaveFiles, ReportWhatIsDamagedAndNotWhatIsMissing) {
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt));
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  Put("");
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  Put(std::string(salt.size(), 'x') + "AAAA");
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt)) << "another kind of file must not be read";
  EXPECT_THAT(reports.Take(), IsEmpty());

  Put("short");
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt));
  Put(salt + "no Base64");
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt));
  EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("ReadSaltedBase64JsonFile | exceptionMessage: "),
                                          HasSubstr("saveFilePath: " + path)));
  Put("AAAA");
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("ReadEncryptedJsonFile | ")));

  const std::string nowhere = Engine::Files::DataFolder() + "/missing/save.dat";
  EXPECT_FALSE(WriteSaltedBase64JsonFile(json, salt, nowhere));
  EXPECT_FALSE(WriteEncryptedJsonFile(json, password, nowhere));
  EXPECT_THAT(reports.Take(), ElementsAre("WriteSaltedBase64JsonFile | exceptionMessage: can't write "
                                          "the file, saveFilePath: " +
                                              nowhere,
                                          testing::Not(HasSubstr("Mimi"))));
}

TEST_F(SaveFiles, FallBackOnTheSaveBeforeADamagedOne) {
  for (const char* state : {"first", "second", "third"})
    ASSERT_TRUE(WriteEncryptedJsonFile(state, password, path));
  Put("damaged");
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "second");
  EXPECT_EQ(reports.Take().size(), 1u);
  Put("");
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "second");

  Engine::Files::Delete(path);
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password))
      << "a deleted file must not come back from an older copy";
  ASSERT_TRUE(WriteEncryptedJsonFile("new player", password, path));
  Put("damaged");
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password)) << "the save that was deleted must not come back";
}

TEST_F(SaveFiles, SurviveAKillAtAnyMoment) {
  const std::string padding(20'000, '.');
  const Engine::TemporaryFolder home;
  const std::string path = home.Path() + "/player/save.dat";
  int known = 0;
  for (int kill = 0; kill < 30; ++kill) {
    int said[2];
    ASSERT_EQ(pipe(said), 0);
    const pid_t child = fork();
    if (child == 0) {
      const Engine::State game;
      Engine::Files::UseFolder(home.Path());
      for (int n = known + 1;; ++n)
        if (!WriteSaltedBase64JsonFile(std::to_string(n) + padding, salt, path) ||
            write(said[1], &n, sizeof n) != sizeof n)
          _exit(1);
    }
    close(said[1]);
    ASSERT_EQ(read(said[0], &known, sizeof known), static_cast<ssize_t>(sizeof known));
    usleep(static_cast<useconds_t>(kill * 37 % 1000));
    ::kill(child, SIGKILL);
    while (read(said[0], &known, sizeof known) > 0) {}
    close(said[0]);
    waitpid(child, nullptr, 0);
    const Engine::State next;
    CrashReportsForTests reports;
    ASSERT_EQ(Engine::Files::UseFolder(home.Path()), Engine::Files::ProfileResult::Opened);
    const auto found = ReadSaltedBase64JsonFile(path, salt);
    ASSERT_TRUE(found);
    const int last = std::stoi(*found);
    ASSERT_TRUE(last == known || last == known + 1)
        << "read save " << last << ", but " << known << " was complete";
    ASSERT_EQ(found->size(), std::to_string(last).size() + padding.size());
    known = last;
    ASSERT_THAT(reports.Take(), IsEmpty());
  }
}

TEST_F(SaveFiles, MayBePlainText) {
  EXPECT_TRUE(WriteToFile(path, "plain"));
  EXPECT_FALSE(WriteToFile(path, ""));
  EXPECT_FALSE(WriteToFile("", "text"));
  EXPECT_EQ(ReadFromFile(path, true), "plain");
  EXPECT_FALSE(ReadFromFile(path, false)) << "the file must be deleted after it was read";
  Put("");
  EXPECT_EQ(ReadFromFile(path, true), "");
  EXPECT_TRUE(Engine::Files::Exists(path));
}

TEST_F(SaveFiles, ArePlainForDevelopersAndNeverInAStoreBuild) {
  const bool forStore = QIV::BuildInfo::Environment() == QIV::BuildEnvironment::Store;
  std::string withDigest = json;
  JsonDigest::Append(withDigest);
  Platform::ServiceSettings::Set("plain_saves", "yes");
  EXPECT_TRUE(WriteSaltedBase64JsonFile(withDigest, salt, path));
  EXPECT_EQ(Content() == "{\n  \"Level\": 12,\n  \"Name\": \"Mimi\"\n}", !forStore);
  EXPECT_TRUE(WriteEncryptedJsonFile(json, password, path));
  EXPECT_EQ(Content().starts_with('{'), !forStore);

  Platform::ServiceSettings::Set("plain_saves", "no");
  Engine::Files::Delete(Engine::Files::OlderCopy(path));
  Put(json);
  const auto taken = forStore ? std::nullopt : std::optional(json);
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), taken);
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), taken);
}

TEST_F(SaveFiles, FallBackToTheOlderCopyWhenTheSaltIsDamaged) {
  WriteSaltedBase64JsonFile(json, salt, path);
  WriteSaltedBase64JsonFile("{}", salt, path);
  Put(std::string(Content().size(), '\0'));
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), json);
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, std::string(salt.size(), 'x')));
}

struct Basket {
  static void Describe(Engine::Description<Basket>& d) { d.Fields<&Basket::apples>(); }
  int apples = 0;
};
struct Crate {
  static void Describe(Engine::Description<Crate>& d) { d.Fields<&Crate::apples>(); }
  int apples = 0;
};

TEST_F(SaveFiles, GiveBackAnObjectOnlyAsItsOwnType) {
  ASSERT_TRUE(SerializeToFile(Basket{7}, path));
  EXPECT_FALSE(DeserializeFromFile<Crate>(path, true));
  EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("DeserializeFromFile")));
  EXPECT_EQ(DeserializeFromFile<Basket>(path, true).value().apples, 7);
  EXPECT_FALSE(DeserializeFromFile<Basket>(path, true));
  EXPECT_THAT(reports.Take(), IsEmpty());
}

}  // namespace
}  // namespace com::kvib::lib::util::FileHelper
