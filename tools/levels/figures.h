// The table that tells how hard each level is.
#pragma once
#include <map>
#include <string>
#include <string_view>

namespace Levels {

/// The results of 200 games that a robot played on a level.
struct Figures {
  std::string idea;  // the first line of the level's file
  int shots = 0;
  int needed = 0;       // shots with which the robot wins half of the games
  int won = 0;          // percent of games won with `shots`
  int hardestSeed = 0;  // percent of games won with the hardest random seed
  int goneEarly = 0;    // percent of the level's bubbles that are gone after three shots, on average
  double ending = 0;    // turns played while the level is nearly won (see Game::IsNearlyWon), on average
  double idle = 0;      // longest series of shots that free nothing, averaged over all games
  double turn = 0;      // seconds from shot to shot, the median
  std::string sum;      // checksum of the level's file

  static std::string SumOf(std::string_view file);
};

using Table = std::map<int, Figures>;  // by level
inline constexpr const char* tableFile = "content/commons_leveldata/Levels/figures.md";

/// Empty when there is no file.
Table ReadTable();
/// False when the file can't be written.
bool WriteTable(const Table& table);

/// The win rate, in per cent, that a level should have.
struct Aim {
  int least, most;
  int LeastOfASeed() const { return least / 3; }
};
Aim AimOf(int level);
inline constexpr Aim shotsOfALevel{14, 26};

/// Returns what is wrong with the level's length or ending, or an empty text. Not for levels with a boss.
std::string LengthFault(const Figures& figures);
/// One level in six may have a LengthFault, as some levels allow a clever shot that clears much of the rack.
inline constexpr int levelsForOneCleverShot = 6;

}  // namespace Levels
