/*
 * Writes, damages, deletes and reads back files, then compares the results, the content on disk
 * and the crash reports. One pair of functions puts a salt before Base64, the other encrypts, and
 * a read needs the same salt or password as the write. Both keep the save before as an older copy,
 * which a read falls back on when the newer file is damaged. One test kills a real child process
 * to check that a save survives a write that is cut short.
 */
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
  void WriteFile(std::string_view content) { ASSERT_TRUE(Engine::Files::Write(path, content)); }
  // A missing file gives "nothing", so a failed comparison shows that there was no file rather
  // than an empty one.
  std::string FileContent() { return Engine::Files::Read(path).value_or("nothing"); }

  const std::string path = Engine::Files::DataFolder() + "/save.dat";
  // Take hands over the reports made since its last call, so a check isn't disturbed by damage
  // that an earlier step has already accounted for.
  CrashReportsForTests reports;
};

TEST_F(SaveFiles, KeepTheirFormatSoThatOldSavesCanBeRead) {
  EXPECT_TRUE(WriteSaltedBase64JsonFile(json, salt, path));
  const std::string jsonInBase64 = "eyJMZXZlbCI6MTIsIk5hbWUiOiJNaW1pIn0=";
  // There is no separator between the two parts, so the reader has to know the salt to find where
  // the Base64 begins.
  EXPECT_EQ(FileContent(), salt + jsonInBase64);
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), json);

  EXPECT_TRUE(WriteEncryptedJsonFile(json, password, path));
  // The command "openssl enc -aes-256-cbc" has made this text. crypto_helper.cpp derives the key for it.
  const std::string jsonEncryptedByOpenssl = "qu9nYlFUv22MqNrk6dfZ96O7s+rOHFsujgFqAiz56FE=";
  // The 26 bytes of JSON are padded to two blocks of 16, and 32 bytes make 44 characters in
  // Base64.
  EXPECT_EQ(FileContent(), jsonEncryptedByOpenssl);
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), json);
  EXPECT_THAT(reports.Take(), IsEmpty());
}

TEST_F(SaveFiles, CanHoldAnEmptyText) {
  // The padding always adds at least one byte, so even an empty text is encrypted to a whole
  // block.
  EXPECT_TRUE(WriteEncryptedJsonFile("", password, path));
  EXPECT_EQ(FileContent().size(), 24u) << "an empty text must become one block of 16 bytes, in Base64";
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "");

  EXPECT_TRUE(WriteSaltedBase64JsonFile("", salt, path));
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), "");
  EXPECT_FALSE(WriteSaltedBase64JsonFile("", /*salt=*/"", path)) << "an empty file must not be written";
  EXPECT_THAT(reports.Take(), IsEmpty());
}

TEST_F(SaveFiles, AMissingEmptyOrForeignFileIsNotReported) {
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt)) << "there is no file yet";
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  WriteFile("");
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  // It is as long as the real salt, so the file is refused for its content. A file shorter than
  // the salt counts as damaged instead and is reported, as the next test shows.
  const std::string otherSalt(salt.size(), 'x');
  WriteFile(otherSalt + "AAAA");
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt)) << "another kind of file must not be read";
  EXPECT_THAT(reports.Take(), IsEmpty());
}

TEST_F(SaveFiles, ADamagedFileIsReported) {
  const std::string restOfAFile = "short";  // not even the salt is whole
  // The second text has the right salt, so reading gets as far as the Base64 and fails there, at
  // the space.
  for (const std::string& damaged : {restOfAFile, salt + "no Base64"}) {
    WriteFile(damaged);
    EXPECT_FALSE(ReadSaltedBase64JsonFile(path, salt));
    EXPECT_THAT(reports.Take(),
                ElementsAre(testing::AllOf(HasSubstr("ReadSaltedBase64JsonFile | exceptionMessage: "),
                                           HasSubstr("saveFilePath: " + path))));
  }
  // This is valid Base64, but its three bytes are less than one block of the cipher.
  WriteFile("AAAA");  // not encrypted
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password));
  EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("ReadEncryptedJsonFile | ")));
}

TEST_F(SaveFiles, AFailedWriteIsReportedWithoutTheSavedText) {
  const std::string nowhere = Engine::Files::DataFolder() + "/missing/save.dat";  // the folder doesn't exist
  EXPECT_FALSE(WriteSaltedBase64JsonFile(json, salt, nowhere));
  EXPECT_THAT(reports.Take(), ElementsAre("WriteSaltedBase64JsonFile | exceptionMessage: can't write "
                                          "the file, saveFilePath: " +
                                          nowhere));

  EXPECT_FALSE(WriteEncryptedJsonFile(json, password, nowhere));
  EXPECT_THAT(reports.Take(), ElementsAre(testing::Not(HasSubstr("Mimi"))))
      << "the report must not have the player's name, Mimi, which is in the text";
}

// After three writes the file holds "third" and the older copy "second". WriteFile changes the
// file alone and leaves that copy as it is, so the read below finds "second".
TEST_F(SaveFiles, ADamagedSaveIsReplacedByTheOneBeforeButNotByADeletedOne) {
  for (const char* state : {"first", "second", "third"})
    ASSERT_TRUE(WriteEncryptedJsonFile(state, password, path));
  WriteFile("damaged");
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "second");
  EXPECT_EQ(reports.Take().size(), 1u) << "the damage must be reported";
  WriteFile("");
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), "second");

  Engine::Files::Delete(path);
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password))
      << "a deleted file must not come back from an older copy";
  // This is the first save after the deletion, so it has no predecessor. If the write had kept the
  // old copy, the read below would return "second", a save of the deleted player.
  ASSERT_TRUE(WriteEncryptedJsonFile("new player", password, path));
  WriteFile("damaged");
  EXPECT_FALSE(ReadEncryptedJsonFile(path, password)) << "the save that was deleted must not come back";
}

// The child writes numbered saves without end and reports each number after its write has
// returned. The parent kills it at a varying moment, then opens the folder as the next run would
// and checks which save it finds.
TEST_F(SaveFiles, AKillWhileWritingLosesNoCompletedSave) {
  const std::string padding(20'000, '.');
  const Engine::TemporaryFolder home;
  // This hides the fixture's path, because parent and child must both use the temporary folder.
  const std::string path = home.Path() + "/player/save.dat";
  int known = 0;  // the number in the last save that the child process reported as complete
  for (int kill = 0; kill < 30; ++kill) {
    int reported[2];  // a pipe through which the child reports each complete save
    ASSERT_EQ(pipe(reported), 0);
    const pid_t child = fork();
    if (child == 0) {
      const Engine::State game;
      Engine::Files::UseFolder(home.Path());
      // Numbers go on from the last save found, so a save left over from an earlier round can't
      // pass for a new one.
      for (int n = known + 1;; ++n)
        if (!WriteSaltedBase64JsonFile(std::to_string(n) + padding, salt, path) ||
            write(reported[1], &n, sizeof n) != sizeof n)
          _exit(1);
    }
    // The parent must close its writing end. Otherwise the loop that empties the pipe would wait
    // forever, since a pipe ends only when no writer is left.
    close(reported[1]);
    // Waits for the first complete save of this round, so there is a file to find even if the kill
    // follows at once.
    ASSERT_EQ(read(reported[0], &known, sizeof known), static_cast<ssize_t>(sizeof known));
    // The waits are 0, 37, 74 and so on up to 999 microseconds, then 36 and 73, so no two rounds
    // wait equally long.
    usleep(static_cast<useconds_t>(kill * 37 % 1000));  // so that each kill hits another step of the writing
    ::kill(child, SIGKILL);
    // Reports that the child wrote before it died are still in the pipe. At its end, read returns
    // 0 and leaves the last number in `known`.
    while (read(reported[0], &known, sizeof known) > 0) {}  // until the last report before the kill
    close(reported[0]);
    waitpid(child, nullptr, 0);
    const Engine::State nextRun;
    CrashReportsForTests reports;
    ASSERT_EQ(Engine::Files::UseFolder(home.Path()), Engine::Files::ProfileResult::Opened);
    const auto found = ReadSaltedBase64JsonFile(path, salt);
    ASSERT_TRUE(found);
    const int last = std::stoi(*found);
    // The kill may fall between a finished write and its report. If 7 was the last report, save 8
    // may already be in place, but 6 would mean that a completed save was lost.
    ASSERT_TRUE(last == known || last == known + 1)
        << "read save " << last << ", but " << known << " was complete";
    // A save that was cut short could still begin with the right number, so its length is checked,
    // too.
    ASSERT_EQ(found->size(), std::to_string(last).size() + padding.size());
    known = last;
    ASSERT_THAT(reports.Take(), IsEmpty());
  }
}

TEST_F(SaveFiles, PlainTextFilesCanBeDeletedAfterReading) {
  EXPECT_TRUE(WriteToFile(path, "plain"));
  EXPECT_FALSE(WriteToFile(path, "")) << "an empty text must be refused";
  EXPECT_FALSE(WriteToFile("", "text"));
  EXPECT_EQ(ReadFromFile(path, /*deleteIfReadSuccess=*/true), "plain");
  EXPECT_FALSE(ReadFromFile(path, false)) << "the file must be deleted after it was read";
  WriteFile("");
  EXPECT_EQ(ReadFromFile(path, true), "");
  EXPECT_TRUE(Engine::Files::Exists(path)) << "an empty file must not be deleted";
}

// Developers can ask for saves that people can read. The builds that players get from the store refuse that.
TEST_F(SaveFiles, StoreBuildsNeitherWriteNorReadPlainJson) {
  // The test runs in both kinds of builds, and this decides which outcome it expects.
  const bool allowsPlainJson = QIV::BuildInfo::Environment() != QIV::BuildEnvironment::Store;
  std::string withDigest = json;
  JsonDigest::Append(withDigest);
  Platform::ServiceSettings::Set("plain_saves", "yes");
  EXPECT_TRUE(WriteSaltedBase64JsonFile(withDigest, salt, path));
  // A plain file is written without the digest, and indented.
  EXPECT_EQ(FileContent() == "{\n  \"Level\": 12,\n  \"Name\": \"Mimi\"\n}", allowsPlainJson);
  EXPECT_TRUE(WriteEncryptedJsonFile(json, password, path));
  // Base64 has no brace among its characters, so a file that starts with one can't be encrypted.
  EXPECT_EQ(FileContent().starts_with('{'), allowsPlainJson);

  // Builds for developers read plain files even without the setting.
  Platform::ServiceSettings::Set("plain_saves", "no");
  Engine::Files::Delete(Engine::Files::OlderCopy(path));  // would be read instead of a file that is refused
  WriteFile(json);
  const auto expected = allowsPlainJson ? std::optional(json) : std::nullopt;
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), expected);
  EXPECT_EQ(ReadEncryptedJsonFile(path, password), expected);
}

TEST_F(SaveFiles, ASaveWhoseSaltIsDamagedIsReplacedByTheOneBefore) {
  WriteSaltedBase64JsonFile(json, salt, path);
  WriteSaltedBase64JsonFile("{}", salt, path);
  // Keeps the length of the real save, so only the content is wrong. Unlike a file with a foreign
  // salt and no older copy, this one must lead back to the first save.
  WriteFile(std::string(FileContent().size(), '\0'));  // the file is now all zeros, its salt, too
  EXPECT_EQ(ReadSaltedBase64JsonFile(path, salt), json);
  const std::string otherSalt(salt.size(), 'x');
  EXPECT_FALSE(ReadSaltedBase64JsonFile(path, otherSalt)) << "the save before has another salt, too";
}

// Basket and Crate have the same field, so nothing but the type itself can tell their files apart.
struct Basket {
  static void Describe(Engine::Description<Basket>& d) { d.Fields<&Basket::apples>(); }
  int apples = 0;
};
struct Crate {
  static void Describe(Engine::Description<Crate>& d) { d.Fields<&Crate::apples>(); }
  int apples = 0;
};

TEST_F(SaveFiles, AreOnlyReadAsTheTypeThatWasWritten) {
  ASSERT_TRUE(SerializeToFile(Basket{7}, path));
  // A failed read must not delete the file, even with deleteIfReadSuccess, or the Basket below
  // couldn't be read from it.
  EXPECT_FALSE(DeserializeFromFile<Crate>(path, /*deleteIfReadSuccess=*/true));
  EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("DeserializeFromFile")));
  EXPECT_EQ(DeserializeFromFile<Basket>(path, /*deleteIfReadSuccess=*/true).value().apples, 7);
  EXPECT_FALSE(DeserializeFromFile<Basket>(path, true)) << "the file must be deleted after it was read";
  EXPECT_THAT(reports.Take(), IsEmpty());
}

}  // namespace
}  // namespace com::kvib::lib::util::FileHelper
