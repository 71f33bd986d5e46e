// Lets a robot play the levels that have changed, to see how hard they are. Options: --tune, --picture FILE
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <limits>
#include <regex>

#include "bot/game.h"
#include "engine/app/command_line.h"
#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "levels/figures.h"
#include "levels/level_files.h"
#include "levels/opening.h"
#include "levels/picture.h"

namespace Levels {

using QIV::Gameplay::HopperData, QIV::Gameplay::LevelData;

static constexpr int maxShots = 100;

/// What one game of the robot tells about the level. `Figures` explains the last three numbers.
struct GameResult {
  int shotsNeeded;  // maxShots + 1 if the game wasn't won
  double fractionFreedByThreeShots;
  int shotsWhenNearlyWon, idleShotsInARow;
};
using Games = std::vector<GameResult>;  // sorted by shotsNeeded
using GamesBySeed = std::map<int, Games>;

/// Lets the robot play the level with all its random seeds. For a seed in `knownGames`, copies these games
/// instead of playing again. If there are none, also sets figures.secondsPerShot.
static GamesBySeed PlayLevel(Bot::Game& game, const LevelFile& file, int runs, Figures& figures,
                             const GamesBySeed& knownGames = {}) {
  const Engine::Asset<LevelData> level = LevelData::Read(file.text, file.path).release();
  const std::vector<int> seeds = level->Seeds();
  if (seeds.empty()) throw std::runtime_error(file.path + ": missing line \"seeds\"");
  // Give the robot more shots than it needs, to see how many it needs.
  level->HopperData() = HopperData(maxShots, level->HopperData().Bubbles());
  GamesBySeed gamesBySeed;
  Bot::Result all;
  runs = std::max(runs, static_cast<int>(seeds.size()));  // at least one game for each seed
  for (int run = 0; run < runs; ++run) {
    const int seed = seeds[static_cast<std::size_t>(run) % seeds.size()];
    if (knownGames.contains(seed)) {
      gamesBySeed[seed] = knownGames.at(seed);
      continue;
    }
    const Bot::Result result = game.Play(level, seed, /*maxTurns=*/2 * maxShots);
    gamesBySeed[seed].push_back({result.won ? result.hopperNeeded : maxShots + 1,
                                 result.fractionFreedByThreeTurns, result.turnsWhenNearlyWon,
                                 result.idleTurnsInARow});
    all += result;
  }
  for (auto& [seed, games] : gamesBySeed) std::ranges::sort(games, {}, &GameResult::shotsNeeded);
  if (knownGames.empty()) figures.secondsPerShot = all.MedianTurn();
  return gamesBySeed;
}

/// Returns the games of all seeds, sorted by the shots that they needed.
static Games SortAllGames(const GamesBySeed& gamesBySeed) {
  Games all;
  for (const auto& [seed, games] : gamesBySeed) all.insert(all.end(), games.begin(), games.end());
  std::ranges::sort(all, {}, &GameResult::shotsNeeded);
  return all;
}

/// Returns the percentage of games that the robot would have won with this number of shots.
static int PercentWonWith(const Games& games, int shots) {
  const auto won = std::ranges::upper_bound(games, shots, {}, &GameResult::shotsNeeded) - games.begin();
  return static_cast<int>(100 * won / static_cast<std::ptrdiff_t>(games.size()));
}

template <class T>
static double Average(const Games& games, T GameResult::*value) {
  double sum = 0;
  for (const GameResult& result : games) sum += result.*value;
  return sum / double(games.size());
}

static int ReadNumberOfShots(const LevelFile& file) {
  return LevelData::Read(file.text, file.path)->HopperData().HopperSize();
}

/// Replaces the first match of the pattern in the level's file.
static void ReplaceInFile(LevelFile& file, const std::string& pattern, const std::string& text) {
  file.text =
      std::regex_replace(file.text, std::regex(pattern), text, std::regex_constants::format_first_only);
  if (!Engine::Files::Write(file.path, file.text)) throw std::runtime_error("can't write " + file.path);
}

/// Returns the number of shots with which the robot's win rate is closest to the middle of the target.
static int FindShotsForWinRate(const Range& target, const Games& games) {
  const auto distanceFromMiddle = [&](int shots) {  // doubled, as the middle may not be a whole number
    return std::abs(2 * PercentWonWith(games, shots) - (target.least + target.most));
  };
  int bestShots = 3;  // no level should get fewer
  for (int shots = bestShots + 1; shots <= maxShots; ++shots)
    if (distanceFromMiddle(shots) < distanceFromMiddle(bestShots)) bestShots = shots;
  return bestShots;
}

/// Sets the number of shots in the level's file, so that the robot's win rate is close to the target.
static void TuneShots(LevelFile& file, int level, const Games& games) {
  const Range target = TargetWinRate(level);
  int shots = FindShotsForWinRate(target, games);
  constexpr int shotsOfFirstLevel = 20;  // enough for players who aim only where the tutorial points
  if (level == 1) shots = std::max(shots, shotsOfFirstLevel);
  // A level should have at least allowedShots.least, unless the robot would then win too often.
  const bool wouldBeTooEasy = PercentWonWith(games, allowedShots.least) > target.most;
  if (!wouldBeTooEasy) shots = std::max(shots, allowedShots.least);
  ReplaceInFile(file, "\n[ \t]*shots[ \t]+[0-9]+", "\nshots " + std::to_string(shots));
}

/// Replaces random seeds with which the robot wins too rarely by new ones. Returns false if no seed is too
/// hard.
static bool ReplaceHardSeeds(LevelFile& file, int level, const GamesBySeed& gamesBySeed) {
  const int shots = ReadNumberOfShots(file), highestSeed = gamesBySeed.rbegin()->first;
  int newestSeed = highestSeed;  // counts on from there, so that no replaced seed comes back
  std::string keptSeeds, newSeeds;
  for (const auto& [seed, games] : gamesBySeed)
    if (PercentWonWith(games, shots) >= LeastWinRateOfSeed(level))
      keptSeeds += ' ' + std::to_string(seed);
    else
      newSeeds += ' ' + std::to_string(++newestSeed);
  if (!newSeeds.empty())
    ReplaceInFile(file, "\n[ \t]*seeds[ \t][0-9 \t]*[0-9]", "\nseeds" + keptSeeds + newSeeds);
  return !newSeeds.empty();
}

/// Corrects the shots and the seeds in the level's file until no seed is too hard, but at most 20 times.
/// Returns the games of the last round.
static GamesBySeed PlayAndTune(Bot::Game& game, LevelFile& file, int level, int runs, Figures& figures) {
  constexpr int maxRounds = 20;
  GamesBySeed gamesBySeed;
  for (int round = 1;; ++round) {
    gamesBySeed =
        PlayLevel(game, file, runs, figures, gamesBySeed);  // after the first round, only plays new seeds
    TuneShots(file, level, SortAllGames(gamesBySeed));
    if (round == maxRounds || !ReplaceHardSeeds(file, level, gamesBySeed)) return gamesBySeed;
  }
}

/// Says if the robot wins too often or too rarely, and which command helps. Returns an empty text if all is
/// well.
static std::string DescribeWinRateFault(int level, const Figures& figures) {
  const char* fault = figures.percentWon < TargetWinRate(level).least  ? "too hard"
                      : figures.percentWon > TargetWinRate(level).most ? "too easy"
                      : figures.percentWonWithHardestSeed < LeastWinRateOfSeed(level)
                          ? "too hard with one seed"
                          : nullptr;
  return fault ? std::string(fault) + ": run ./dev levels --level " + std::to_string(level) + " --tune" : "";
}

/// Writes these rows into the table's file, and removes the rows of deleted levels. Called after each level,
/// so that no results are lost when the run is stopped.
static void UpdateTable(Table table) {
  table.merge(ReadTable());
  const auto levels = ReadLevelsForPlayers();
  std::erase_if(table, [&](const auto& row) { return !levels.contains(row.first); });
  if (!WriteTable(table)) throw std::runtime_error(std::string("can't write ") + tableFile);
}

/// Returns how similar two racks are: of the fields with a bubble in either rack, the percentage with one in
/// both.
static int PercentAlike(const std::vector<QIV::Gameplay::BubbleData>& first,
                        const std::vector<QIV::Gameplay::BubbleData>& second) {
  const auto isFilled = [](const auto& fields, std::size_t i) {
    return i < fields.size() && fields[i].BubbleType() != QIV::Gameplay::BubbleType::None;
  };
  int filledInBoth = 0, filledInEither = 0;
  for (std::size_t i = 0; i < std::max(first.size(), second.size()); ++i) {
    filledInBoth += isFilled(first, i) && isFilled(second, i);
    filledInEither += isFilled(first, i) || isFilled(second, i);
  }
  return 100 * filledInBoth / std::max(1, filledInEither);
}

/// Prints the pairs of levels whose racks have nearly the same outline, and returns their number.
static int ReportSimilarLevels(const std::map<int, LevelFile>& levels) {
  constexpr int maxPercentAlike = 80;
  std::map<int, Engine::Asset<LevelData>> levelsSoFar;
  int faultCount = 0;
  for (const auto& [level, file] : levels) {
    const auto& levelData = levelsSoFar[level] = LevelData::Read(file.text, file.path).release();
    for (const auto& [earlierNumber, earlierLevel] : levelsSoFar)
      if (earlierNumber != level && PercentAlike(levelData->RackData().Content(),
                                                 earlierLevel->RackData().Content()) > maxPercentAlike) {
        std::fprintf(
            stderr,
            "levels %d and %d have too similar outlines: they share more than %d %% of their filled fields\n",
            earlierNumber, level, maxPercentAlike);
        ++faultCount;
      }
  }
  return faultCount;
}

static bool HasBoss(const LevelFile& file) {
  return LevelData::Read(file.text, file.path)->GameMode() == QIV::Gameplay::GameMode::BeatTheBoss;
}

/// Prints the levels that are too short, too long or slow to end, if there are more of them than allowed.
/// Returns how many there are too many.
static int ReportLengthFaults(const std::map<int, LevelFile>& levels, const Table& table) {
  int levelsChecked = 0, faultyLevels = 0;
  std::string faults;
  for (const auto& [level, figures] : table) {
    if (!levels.contains(level) || HasBoss(levels.at(level))) continue;  // has no limits
    ++levelsChecked;
    const std::string fault = DescribeLengthFaults(figures);
    if (fault.empty()) continue;
    faults += "level " + std::to_string(level) + ' ' + fault + '\n';
    ++faultyLevels;
  }
  const int allowed = levelsChecked / levelsPerAllowedFault;
  if (faultyLevels <= allowed) return 0;
  std::fprintf(stderr, "%s%d levels exceed these limits, but at most %d may\n", faults.c_str(), faultyLevels,
               allowed);
  return faultyLevels - allowed;
}

/// Prints the levels whose row in the table is missing, out of date or shows a wrong win rate. Returns how
/// many there are.
static int ReportTableFaults(const std::map<int, LevelFile>& levels, const Table& table) {
  int faultCount = 0;
  const auto report = [&](int level, const std::string& fault) {
    std::fprintf(stderr, "level %d %s\n", level, fault.c_str());
    ++faultCount;
  };
  for (const auto& [level, file] : levels) {
    const auto row = table.find(level);
    if (row == table.end() || row->second.checksum != Figures::ChecksumOf(file.text))
      report(level, "has changed: run ./dev levels to measure it again");
  }
  for (const auto& [level, figures] : table) {
    const std::string fault = DescribeWinRateFault(level, figures);
    if (!levels.contains(level))
      report(level, "was deleted: run ./dev levels to update the table");
    else if (!fault.empty())
      report(level, "is " + fault);
  }
  return faultCount;
}

/// Returns the exit code of `--check`: 1 if there is a fault.
static int CheckTableAndLevels(const Table& table) {
  const Engine::TestWorld world;
  Engine::OpenContent();
  const auto levels = ReadLevelsForPlayers();
  const int faultCount = ReportSimilarLevels(levels) + ReportUselessFirstShots(levels) +
                         ReportLengthFaults(levels, table) + ReportTableFaults(levels, table);
  return faultCount > 0 ? 1 : 0;
}

/// Returns the percentage of games that the robot wins with the hardest random seed.
static int PercentWonWithHardestSeed(const GamesBySeed& gamesBySeed, int shots) {
  int leastWon = 100;
  for (const auto& [seed, games] : gamesBySeed) leastWon = std::min(leastWon, PercentWonWith(games, shots));
  return leastWon;
}

/// Lets a robot play the level. If `tune` is true, also corrects the shots and the seeds in the level's file.
static Figures MeasureLevel(int level, LevelFile& file, int runs, bool tune) {
  Bot::Game game(/*secondsPerFrame=*/1 / 60., QIV::Debug::Handicap::Of("casual"));
  Figures figures;  // PlayLevel() sets secondsPerShot, and the lines below the rest
  const GamesBySeed gamesBySeed =
      tune ? PlayAndTune(game, file, level, runs, figures) : PlayLevel(game, file, runs, figures);
  figures.description = file.Description();
  figures.checksum = Figures::ChecksumOf(file.text);
  figures.shots = ReadNumberOfShots(file);

  const Games games = SortAllGames(gamesBySeed);
  const GameResult& medianGame = games[games.size() / 2];  // as the games are sorted by shotsNeeded
  figures.shotsNeeded = medianGame.shotsNeeded;
  figures.percentWon = PercentWonWith(games, figures.shots);
  figures.percentWonWithHardestSeed = PercentWonWithHardestSeed(gamesBySeed, figures.shots);
  figures.percentFreedByThreeShots =
      static_cast<int>(std::lround(100 * Average(games, &GameResult::fractionFreedByThreeShots)));
  // Round as WriteTable does, so that a later --check finds the same faults.
  const auto roundToTenths = [](double value) { return std::round(10 * value) / 10; };
  figures.shotsWhenNearlyWon = roundToTenths(Average(games, &GameResult::shotsWhenNearlyWon));
  figures.idleShotsInARow = roundToTenths(Average(games, &GameResult::idleShotsInARow));
  return figures;
}

static void PrintHead() {
  std::printf("%5s %6s %6s %5s %5s %6s %6s %5s %6s\n", "level", "shots", "needed", "won", "seed", "early",
              "ending", "idle", "turn");
}

/// Prints the figures as a row below PrintHead(), followed by what is wrong with the level.
static void PrintFiguresAndFaults(int level, const LevelFile& file, const Figures& figures) {
  // A level with a boss has no limits for its length: it ends when the boss is beaten, however many bubbles
  // are left.
  std::string faults = HasBoss(file) ? "" : DescribeLengthFaults(figures);
  const std::string winRateFault = DescribeWinRateFault(level, figures);
  if (!faults.empty() && !winRateFault.empty()) faults += "; ";
  faults += winRateFault;
  std::printf("%5d %6d %6d %4d%% %4d%% %5d%% %6.1f %5.1f %5.1fs  %s\n", level, figures.shots,
              figures.shotsNeeded, figures.percentWon, figures.percentWonWithHardestSeed,
              figures.percentFreedByThreeShots, figures.shotsWhenNearlyWon, figures.idleShotsInARow,
              figures.secondsPerShot, faults.c_str());
  std::fflush(stdout);
}

}  // namespace Levels

int main(int count, char** words) {
  using namespace Levels;
  std::string picture;
  int onlyLevel = 0, from = 0, to = std::numeric_limits<int>::max(), runs = 200;
  bool all = false, tune = false, check = false;
  const std::vector<Engine::Option> options{
      Engine::MakeOption("--level", "N", "plays only this level, even if it hasn't changed", onlyLevel),
      Engine::MakeOption("--all", "plays all levels. Use it after a change of the robot or the rules", all),
      Engine::MakeOption("--from", "N", "leaves out the levels before this one", from),
      Engine::MakeOption("--to", "N", "leaves out the levels after this one", to),
      Engine::MakeOption("--runs", "N",
                         "how many times each level is played. Each of its seeds is used at least once",
                         runs),
      Engine::MakeOption(
          "--tune", "also corrects the number of shots in the levels, and replaces seeds that are too hard",
          tune),
      Engine::MakeOption("--picture", "FILE", "saves a picture of the levels, and plays none", picture),
      Engine::MakeOption(
          "--check",
          "only checks that the table is up to date, and that all levels are fair, long enough and different",
          check)};
  if (!Engine::ReadCommandLine(options, count, words)) return 2;
  if (tune + check + !picture.empty() > 1) {
    std::fputs("--tune, --picture and --check can't be combined\n", stderr);
    return 2;
  }

  try {
    const Table tableBefore = ReadTable();
    if (check) return CheckTableAndLevels(tableBefore);
    if (onlyLevel && !ReadLevelsForPlayers().contains(onlyLevel))
      throw std::runtime_error("unknown level " + std::to_string(onlyLevel) +
                               " (levels for tests are left out)");
    if (!picture.empty())
      return DrawLevels(picture, onlyLevel ? onlyLevel : from, onlyLevel ? onlyLevel : to) ? 0 : 1;
    PrintHead();
    for (auto& [level, file] : ReadLevelsForPlayers()) {
      if (level < from || level > to) continue;
      const auto rowBefore = tableBefore.find(level);
      const bool hasRow = rowBefore != tableBefore.end();
      const bool hasChanged = !hasRow || rowBefore->second.checksum != Figures::ChecksumOf(file.text);
      const bool needsTuning = tune && hasRow && !DescribeWinRateFault(level, rowBefore->second).empty();
      const bool isChosen = onlyLevel ? level == onlyLevel : all || hasChanged || needsTuning;
      if (!isChosen) continue;
      Engine::TestWorld world;  // a new one for each level: earlier games have no effect
      Engine::OpenContent();
      const Figures figures = MeasureLevel(level, file, runs, tune);
      PrintFiguresAndFaults(level, file, figures);
      UpdateTable({{level, figures}});
    }
    UpdateTable({});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
