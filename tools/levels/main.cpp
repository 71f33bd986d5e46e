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

static constexpr int mostShots = 100;

struct Played {
  int needed;  // shots; mostShots + 1 when the game wasn't won
  double goneEarly;
  int ending, longestIdle;
};
using Games = std::vector<Played>;  // the shortest first
using GamesBySeed = std::map<int, Games>;

/// Seeds that are `known` are not played again.
static GamesBySeed Play(Bot::Game& game, const LevelFile& file, int runs, Figures& figures,
                        const GamesBySeed& known = {}) {
  const Engine::Asset<LevelData> level = LevelData::Read(file.text, file.path).release();
  const std::vector<int> seeds = level->Seeds();
  if (seeds.empty()) throw std::runtime_error(file.path + ": missing line \"seeds\"");
  level->HopperData() = HopperData(mostShots, level->HopperData().Bubbles());
  GamesBySeed bySeed;
  Bot::Result all;
  runs = std::max(runs, static_cast<int>(seeds.size()));  // at least one game for each seed
  for (int run = 0; run < runs; ++run) {
    const int seed = seeds[static_cast<std::size_t>(run) % seeds.size()];
    if (known.contains(seed)) {
      bySeed[seed] = known.at(seed);
      continue;
    }
    const Bot::Result result = game.Play(level, seed, 2 * mostShots);
    bySeed[seed].push_back({result.won ? result.hopperNeeded : mostShots + 1, result.goneEarly,
                            result.endings, result.longestIdle});
    all += result;
  }
  for (auto& [seed, games] : bySeed) std::ranges::sort(games, {}, &Played::needed);
  if (known.empty()) figures.turn = all.MedianTurn();
  return bySeed;
}

static Games AllSeeds(const GamesBySeed& bySeed) {
  Games all;
  for (const auto& [seed, games] : bySeed) all.insert(all.end(), games.begin(), games.end());
  std::ranges::sort(all, {}, &Played::needed);
  return all;
}

static int Won(const Games& games, int shots) {
  const auto won = std::ranges::upper_bound(games, shots, {}, &Played::needed) - games.begin();
  return static_cast<int>(100 * won / static_cast<std::ptrdiff_t>(games.size()));
}

template <class T>
static double Average(const Games& games, T Played::*figure) {
  double sum = 0;
  for (const Played& played : games) sum += played.*figure;
  return sum / double(games.size());
}

static int ShotsOf(const LevelFile& file) {
  return LevelData::Read(file.text, file.path)->HopperData().HopperSize();
}

static void ReplaceInLevel(LevelFile& file, const std::string& pattern, const std::string& text) {
  file.text =
      std::regex_replace(file.text, std::regex(pattern), text, std::regex_constants::format_first_only);
  if (!Engine::Files::Write(file.path, file.text)) throw std::runtime_error("can't write " + file.path);
}

/// Sets the number of shots in the level's file, so that the robot's win rate is close to AimOf(level).
static void TuneShots(LevelFile& file, int level, const Games& games) {
  const Aim aim = AimOf(level);
  const auto away = [&](int shots) { return std::abs(2 * Won(games, shots) - aim.least - aim.most); };
  int shots = 3;
  for (int more = shots; more <= mostShots; ++more)
    if (away(more) < away(shots)) shots = more;
  constexpr int shotsOfFirstLevel = 20;  // enough for players who aim only where the tutorial points
  if (level == 1) shots = std::max(shots, shotsOfFirstLevel);
  if (Won(games, shotsOfALevel.least) <= aim.most) shots = std::max(shots, shotsOfALevel.least);
  ReplaceInLevel(file, "\n[ \t]*shots[ \t]+[0-9]+", "\nshots " + std::to_string(shots));
}

/// Replaces seeds that are too hard for the robot. Returns false if there is nothing to replace.
static bool ReplaceHardSeeds(LevelFile& file, int level, const GamesBySeed& bySeed) {
  const int shots = ShotsOf(file), highest = bySeed.rbegin()->first;
  int next = highest;
  std::string kept, added;
  for (const auto& [seed, games] : bySeed)
    if (Won(games, shots) >= AimOf(level).LeastOfASeed())
      kept += ' ' + std::to_string(seed);
    else
      added += ' ' + std::to_string(++next);
  if (!added.empty()) ReplaceInLevel(file, "\n[ \t]*seeds[ \t][0-9 \t]*[0-9]", "\nseeds" + kept + added);
  return !added.empty();
}

static GamesBySeed PlayAndTune(Bot::Game& game, LevelFile& file, int level, int runs, Figures& figures) {
  constexpr int mostRounds = 20;
  GamesBySeed bySeed;
  for (int round = 1;; ++round) {
    bySeed = Play(game, file, runs, figures, bySeed);
    TuneShots(file, level, AllSeeds(bySeed));
    if (round == mostRounds || !ReplaceHardSeeds(file, level, bySeed)) return bySeed;
  }
}

/// Returns what is wrong with the level and which command helps; empty when the level is fine.
static std::string Fault(int level, const Figures& figures) {
  const char* fault = figures.won < AimOf(level).least                    ? "too hard"
                      : figures.won > AimOf(level).most                   ? "too easy"
                      : figures.hardestSeed < AimOf(level).LeastOfASeed() ? "too hard with one seed"
                                                                          : nullptr;
  return fault ? std::string(fault) + ": run ./dev levels --level " + std::to_string(level) + " --tune" : "";
}

/// Writes these rows into the table's file, and removes the rows of deleted levels. Called after each level,
/// so that no results are lost when the run is stopped.
static void UpdateTable(Table table) {
  table.merge(ReadTable());
  const auto levels = AllLevels();
  std::erase_if(table, [&](const auto& row) { return !levels.contains(row.first); });
  if (!WriteTable(table)) throw std::runtime_error(std::string("can't write ") + tableFile);
}

/// The percentage of fields covered by both drawings, among those covered by either.
static int Alike(const std::vector<QIV::Gameplay::BubbleData>& one,
                 const std::vector<QIV::Gameplay::BubbleData>& other) {
  const auto covers = [](const auto& fields, std::size_t i) {
    return i < fields.size() && fields[i].BubbleType() != QIV::Gameplay::BubbleType::None;
  };
  int both = 0, either = 0;
  for (std::size_t i = 0; i < std::max(one.size(), other.size()); ++i) {
    both += covers(one, i) && covers(other, i);
    either += covers(one, i) || covers(other, i);
  }
  return 100 * both / std::max(1, either);
}

/// Returns how many pairs of levels have nearly the same outline.
static int CheckOutlines(const std::map<int, LevelFile>& levels) {
  constexpr int mostAlike = 80;
  std::map<int, Engine::Asset<LevelData>> drawings;
  int wrong = 0;
  for (const auto& [level, file] : levels) {
    const auto& drawing = drawings[level] = LevelData::Read(file.text, file.path).release();
    for (const auto& [before, other] : drawings)
      if (before != level && Alike(drawing->RackData().Content(), other->RackData().Content()) > mostAlike)
        std::fprintf(
            stderr,
            "levels %d and %d have too similar outlines: they share more than %d %% of their filled fields\n",
            before, level, mostAlike),
            ++wrong;
  }
  return wrong;
}

static bool HasBoss(const LevelFile& file) {
  return LevelData::Read(file.text, file.path)->GameMode() == QIV::Gameplay::GameMode::BeatTheBoss;
}

/// Prints the levels with a LengthFault, if there are more of them than allowed.
static int CheckLengths(const std::map<int, LevelFile>& levels, const Table& table) {
  int measured = 0, faulty = 0;
  std::string faults;
  for (const auto& [level, figures] : table) {
    if (!levels.contains(level) || HasBoss(levels.at(level))) continue;
    ++measured;
    const std::string fault = LengthFault(figures);
    if (!fault.empty()) faults += "level " + std::to_string(level) + fault + '\n', ++faulty;
  }
  const int allowed = measured / levelsForOneCleverShot;
  if (faulty <= allowed) return 0;
  std::fprintf(stderr, "%s%d levels exceed these limits, but at most %d may\n", faults.c_str(), faulty,
               allowed);
  return faulty - allowed;
}

static int Check(const Table& table) {
  const Engine::TestWorld world;
  Engine::OpenContent();
  const auto levels = AllLevels();
  int wrong = CheckOutlines(levels) + CheckOpenings(levels) + CheckLengths(levels, table);
  for (const auto& [level, file] : levels)
    if (const auto row = table.find(level);
        row == table.end() || row->second.sum != Figures::SumOf(file.text))
      std::fprintf(stderr, "level %d has changed: run ./dev levels to measure it again\n", level), ++wrong;
  for (const auto& [level, figures] : table)
    if (!levels.contains(level))
      std::fprintf(stderr, "level %d was deleted: run ./dev levels to update the table\n", level), ++wrong;
    else if (const std::string fault = Fault(level, figures); !fault.empty())
      std::fprintf(stderr, "level %d is %s\n", level, fault.c_str()), ++wrong;
  return wrong > 0;
}

}  // namespace Levels

int main(int count, char** words) {
  using namespace Levels;
  std::string picture;
  int only = 0, from = 0, to = std::numeric_limits<int>::max(), runs = 200;
  bool all = false, tune = false, check = false;
  const std::vector<Engine::Option> options{
      Engine::MakeOption("--level", "N", "plays only this level, even if it hasn't changed", only),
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
    const Table before = ReadTable();
    if (check) return Check(before);
    if (only && !AllLevels().contains(only))
      throw std::runtime_error("unknown level " + std::to_string(only) + " (levels for tests are left out)");
    if (!picture.empty()) return DrawLevels(picture, only ? only : from, only ? only : to) ? 0 : 1;
    std::printf("%5s %6s %6s %5s %5s %6s %6s %5s %6s\n", "level", "shots", "needed", "won", "seed", "early",
                "ending", "idle", "turn");
    for (auto& [level, file] : AllLevels()) {
      if (level < from || level > to) continue;
      Figures figures;
      if (const auto known = before.find(level); known != before.end()) figures = known->second;
      const bool isDue = figures.sum != Figures::SumOf(file.text) || (tune && !Fault(level, figures).empty());
      if (only ? level != only : !all && !isDue) continue;
      Engine::TestWorld world;  // a new one for each level: earlier games have no effect
      Engine::OpenContent();
      Bot::Game game(1 / 60., QIV::Debug::Handicap::Of("casual"));
      const GamesBySeed bySeed =
          tune ? PlayAndTune(game, file, level, runs, figures) : Play(game, file, runs, figures);
      const Games games = AllSeeds(bySeed);
      figures.idea = file.Idea();
      figures.sum = Figures::SumOf(file.text);
      figures.shots = ShotsOf(file);
      figures.needed = games[games.size() / 2].needed;
      figures.won = Won(games, figures.shots);
      figures.hardestSeed = 100;
      for (const auto& [seed, ofSeed] : bySeed)
        figures.hardestSeed = std::min(figures.hardestSeed, Won(ofSeed, figures.shots));
      figures.goneEarly = static_cast<int>(std::lround(100 * Average(games, &Played::goneEarly)));
      // Round as WriteTable does, so that a later --check finds the same faults.
      const auto tenths = [](double value) { return std::round(10 * value) / 10; };
      figures.ending = tenths(Average(games, &Played::ending));
      figures.idle = tenths(Average(games, &Played::longestIdle));
      std::string faults = HasBoss(file) ? "" : LengthFault(figures);
      if (const std::string fault = Fault(level, figures); !fault.empty())
        faults += (faults.empty() ? " " : "; ") + fault;
      std::printf("%5d %6d %6d %4d%% %4d%% %5d%% %6.1f %5.1f %5.1fs %s\n", level, figures.shots,
                  figures.needed, figures.won, figures.hardestSeed, figures.goneEarly, figures.ending,
                  figures.idle, figures.turn, faults.c_str());
      std::fflush(stdout);
      UpdateTable({{level, figures}});
    }
    UpdateTable({});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
