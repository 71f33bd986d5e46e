// The table that tells how hard each level is.
#pragma once
#include <map>
#include <string>
#include <string_view>

namespace Levels {

/// The results of 200 games that a robot played on a level.
struct Figures {
  std::string description;  // the first line of the level's file
  int shots = 0;
  int shotsNeeded = 0;                // with these, the robot wins half of the games
  int percentWon = 0;                 // of the games with `shots`
  int percentWonWithHardestSeed = 0;  // of the games with the hardest random seed
  int percentFreedByThreeShots = 0;   // of the level's bubbles that are gone after three shots, on average
  double shotsWhenNearlyWon = 0;  // shots while the level is nearly won (see Game::IsNearlyWon), on average
  double idleShotsInARow = 0;     // longest series of shots that free nothing, averaged over all games
  double secondsPerShot = 0;      // the median
  std::string checksum;           // of the level's file

  static std::string ChecksumOf(std::string_view file);
};

using Table = std::map<int, Figures>;  // by level
inline constexpr const char* tableFile = "content/commons_leveldata/Levels/figures.md";

/// Reads the table from its file. Returns an empty table if there is no file.
Table ReadTable();
/// Returns false if the file can't be written.
bool WriteTable(const Table& table);

struct Range {
  int least, most;
};
/// The percentage of games that the robot should win on a level.
Range TargetWinRate(int level);
/// The percentage of games that the robot must win with each random seed of the level.
inline int LeastWinRateOfSeed(int level) { return TargetWinRate(level).least / 3; }
/// How many shots a level may give.
inline constexpr Range allowedShots{14, 26};

/// Says if the level gives too few or too many shots, or is slow to end. Returns an empty text if all is
/// well, or else a text such as "gives 30 shots (limit: 14 to 26)". Don't call it for levels with a boss.
std::string DescribeLengthFaults(const Figures& figures);
/// One level in six may have such a fault, as some levels allow a clever shot that clears much of the rack.
inline constexpr int levelsPerAllowedFault = 6;

}  // namespace Levels
