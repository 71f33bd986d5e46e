/*
 * Calls the embedded level server's Answer directly, without a network, and checks its replies to
 * requests for seeds, tuning and level reports. The fixture's world provides the level files and
 * the tuning, and Report builds addresses signed as the server expects. The tests then alter such
 * addresses, repeat them, damage the database or mutate the text at random, to see what is
 * accepted and what is refused.
 */
#include "platform/level_server/embedded_level_server.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "platform/mutations.h"
#include "platform/service_settings.h"

namespace Platform {
namespace {

class EmbeddedLevelServerTest : public testing::Test {
 protected:
  // Puts a host before the path, while other checks pass Answer a bare path: the server must
  // understand both.
  std::string Get(const std::string& path) { return server.Answer({.address = "http://levels" + path}).body; }
  /// The two kinds of games, as the address of a report names them.
  static constexpr const char *ofDevGame = "dev&", *ofLiveGame = "";
  // Signs the secret, level, seed, time and version, joined without separators: "57-1034" is level
  // 57 followed by seed -1034. The status and the user aren't signed, so changing them leaves the
  // hash right.
  static std::string Report(const std::string& game, const std::string& secret, int secondsOff = 0) {
    // Clock milliseconds become seconds, and the added constant moves their start from 1970 to
    // 1900, from which the report counts.
    const std::string time =
        std::to_string(Engine::Clock::TrueUtcMilliseconds() / 1000 + 2'208'988'800 + secondsOff);
    const std::string signedText =
        ServiceSettings::Secret("level_report_secret_" + secret) + "57-1034" + time + '3';
    return "/qiv/levels/played.php?" + game + "level=57&seed=-1034&status=1&time=" + time +
           "&version=3&user=AB12&desp=2&hash=" + Engine::Crypto::Hex(Engine::Crypto::Md5(signedText));
  }

  // Must stay above the server: members are constructed in this order, and the server's options
  // ask for the shared folder that this world sets up. The remarks after # check that the reader
  // skips them, so level 5 must not turn into level 9.
  Engine::TestWorld world{
      {"Levels/5.level", "# level 9\nlevel 5  clear 11\nseeds 51 52  # two\n"},
      {"Levels/6.level", "level 6  rescue 1\nseeds 61\n"},
      {"Levels/7.level", "level 7  rescue 1\n"},
      {"backend/tuning.tree", "version 20270301100000\nlevel 6 hopper=24 expertSeeds=[62 63]\n"}};
  EmbeddedLevelServer server{EmbeddedLevelServer::Options::For(Engine::Files::SharedFolder())};
};

// Level 5 has the seeds 51 and 52, and level 6 has 61, or 62 and 63 for experts. Level 7 has none, and there
// are no others. The tuning gives level 6 ("l") a hopper ("h") of 24 bubbles.
TEST_F(EmbeddedLevelServerTest, SendsTheSeedsOfLevelsAndTunedHopperSizes) {
  const std::string seeds = "/qiv/levels/Levels.php?getSeeds&list=";
  // Level 7 without seeds, the missing level 9 and a number too large for 32 bits are left out,
  // without spoiling the answer for the others.
  EXPECT_EQ(Get(seeds + "5,6,7,9,99999999999"), R"({"level":5,"seeds":[51,52]}|{"level":6,"seeds":[61]})");
  // The answers follow the order of the list. Level 5 has no seeds for experts, so it falls back
  // to its usual ones.
  EXPECT_EQ(Get(seeds + "6,5&expert"), R"({"level":6,"seeds":[62,63]}|{"level":5,"seeds":[51,52]})");
  EXPECT_EQ(Get(seeds), "");
  EXPECT_EQ(server.Answer({.address = seeds + "5;DROP"}).Status(), 400);
  EXPECT_EQ(Get("/tuning.json"), R"({"version":"20270301100000","hopper":[{"l":6,"h":24}]})");
  EXPECT_EQ(EmbeddedLevelServer({}).Answer({.address = "/tuning.json"}).body,
            R"({"version":"00000000000000","hopper":[{"l":0,"h":0}]})");
}

// Report returns the address of a report from a live or dev game, signed with the secret for "live" or "dev"
// games. The answer "1" means that the report was accepted.
TEST_F(EmbeddedLevelServerTest, AcceptsAReportOnlyOnceAndOnlyWithTheRightHash) {
  // Alters the address after it was signed. If the text to change isn't there, replace throws, so
  // a case can't pass unchanged by mistake.
  const auto changed = [](std::string report, const std::string& from, const std::string& to) {
    return report.replace(report.find(from), from.size(), to);
  };
  EXPECT_EQ(Get(Report(ofLiveGame, "dev")), "hash doesn't match the report");
  EXPECT_EQ(Get(Report(ofDevGame, "live")), "hash doesn't match the report");
  EXPECT_EQ(Get(changed(Report(ofLiveGame, "live"), "level=57", "level=58")),
            "hash doesn't match the report");
  // The hash still matches here and in the next check, because neither user nor status is signed.
  // The server has to check these values themselves.
  EXPECT_EQ(Get(changed(Report(ofLiveGame, "live"), "AB12", "A');--")), "user must be a player's id");
  EXPECT_EQ(Get(changed(Report(ofLiveGame, "live"), "status=1", "status=2")),
            "status must be a number from 0 to 1");
  // The time is signed too, so the hash is right and only the comparison with the clock can refuse
  // a report that is a day old.
  EXPECT_EQ(Get(Report(ofLiveGame, "live", /*secondsOff=*/-24 * 3600)),
            "time differs too much from the server's clock");
  EXPECT_EQ(Get(Report(ofLiveGame, "live")), "1");
  // Another status doesn't make it a new report, since the signed values are the same as before.
  EXPECT_EQ(Get(changed(Report(ofLiveGame, "live"), "status=1", "status=0")),
            "the report was already received");
  EXPECT_EQ(Get(Report(ofDevGame, "dev", /*secondsOff=*/1)), "1") << "this is another report";
}

TEST_F(EmbeddedLevelServerTest, StartsWithAnEmptyDatabaseIfTheOldOneIsDamaged) {
  const std::string path = Engine::Files::SharedFolder() + "/level_server.db";
  // The server already exists when its file is overwritten, so it has to notice the damage when
  // the report comes in, not in its constructor.
  ASSERT_TRUE(Engine::Files::Write(path, std::string(5000, 'x')));
  EXPECT_EQ(Get(Report(ofLiveGame, "live")), "1") << "the report of a level must be accepted";
  EXPECT_TRUE(Engine::Files::Exists(path + ".broken"));
}

TEST_F(EmbeddedLevelServerTest, MutatedAddressesAreAnsweredOrRefused) {
  const std::string addresses[] = {Report(ofDevGame, "dev"),
                                   "/qiv/levels/Levels.php?getSeeds&list=5,6,7&expert"};
  Engine::Random random;
  // A fixed seed gives the same mutations in each run, so a failure can be repeated. The loop
  // takes the two addresses in turn.
  random.Seed(1);
  for (int i = 0; i < MutationCount(); ++i) {
    const std::string address = Mutated(addresses[i % 2], random);
    const int status = server.Answer({.address = address}).Status();
    ASSERT_TRUE(status == 200 || status == 400 || status == 404) << address;
  }
}

}  // namespace
}  // namespace Platform
