// Plays levels without a window, as fast as possible. Options: --level N --seed S --shots N --log FILE
#include <chrono>
#include <cstdio>

#include "bot/game.h"
#include "engine/app/command_line.h"
#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"

namespace {
// Prints one row below the header that main writes. The percentage is cut off, not rounded: 2 wins
// in 3 games show as 66%. With --runs 0, the divisor 1 avoids a division by zero.
void PrintLevel(const std::string& level, const Bot::Result& result) {
  std::printf("%6s %6d %5d%% %8.1f %7.2fs %7.1fs\n", level.c_str(), result.games,
              100 * result.won / std::max(1, result.games), double(result.shots) / std::max(1, result.games),
              result.MedianTurn(), result.LongestTurn());
  // Shows the row before the next level starts, even if the output goes to a pipe or a file.
  std::fflush(stdout);
}

void PrintSummary(const Bot::Result& all, double seconds) {
  std::printf("%d shots in %.1f s; the wrong bubbles fell or stayed %d times; %d errors logged\n", all.shots,
              seconds, all.dropMistakes, all.errors);
  std::printf("%d blasts missed a bubble in their range; %d games got stuck\n", all.incompleteBlasts,
              all.stuck);
  // The median covers the turns of all levels together, so it isn't an average of the rows above.
  // The percentage is relative to shots and sacrifices, not to shots alone.
  std::printf(
      "%d swaps, %d bubbles put into the charge bar; median turn %.2f s; %.2f %% of the bubbles were "
      "loaded in a colour that had left the rack\n",
      all.swaps, all.sacrifices, all.MedianTurn(), all.DeadColorPercent());
}
}  // namespace

int main(int count, char** words) {
  std::string levels = "all", player = "robot", log, angles;
  int runs = 1, seed = -1, shots = 200;
  double secondsPerFrame = 1 / 60.;
  const std::vector<Engine::Option> options{
      Engine::MakeOption("--level", "N", "plays only this level", levels),
      Engine::MakeOption("--levels", "all", "plays all levels, as without --level", levels),
      Engine::MakeOption("--player", "KIND",
                         "aims like a careful, casual or careless player. By default, aims exactly", player),
      Engine::MakeOption("--runs", "N", "how many times each level is played", runs),
      Engine::MakeOption("--seed", "S", "the random seed of the first run, instead of the level's own seeds",
                         seed),
      Engine::MakeOption("--shots", "N", "the most shots in a game", shots),
      Engine::MakeOption("--dt", "SECONDS", "the game time that passes in each frame", secondsPerFrame),
      Engine::MakeOption("--log", "FILE", "writes a line for each turn into this file", log),
      Engine::MakeOption("--angles", "FILE", "shoots at the angles in this file, in degrees from straight up",
                         angles)};
  if (!Engine::ReadCommandLine(options, count, words)) return 2;

  try {
    Engine::TestWorld world;
    Engine::OpenContent();
    // One Game plays all levels, and its running count of games seeds the aiming errors. So a
    // level that is played third gets other errors than the same level played alone as game 1.
    Bot::Game game(secondsPerFrame, QIV::Debug::Handicap::Of(player));
    if (!log.empty()) game.OpenLog(log);
    if (!angles.empty()) game.ReadAngles(angles);
    const auto start = std::chrono::steady_clock::now();
    Bot::Result all;
    std::printf("%6s %6s %6s %8s %8s %8s\n", "level", "games", "won", "shots", "med.turn", "max.turn");
    for (const std::string& level : levels == "all" ? Bot::Game::AllLevels() : std::vector{levels}) {
      const auto data = Engine::Load<QIV::Gameplay::LevelData>("Levels/" + level);
      if (!data) throw std::runtime_error("unknown level " + level);
      const int testSeedIndex = data->IndexOfTestSeed();
      // With -1, Play doesn't touch the level's own seeds.
      const int testSeed = testSeedIndex < 0 ? -1 : data->Seeds()[std::size_t(testSeedIndex)];
      Bot::Result result;
      // For example, --seed 7 --runs 3 plays with the seeds 7, 8 and 9. Without --seed, each run
      // gets the same test seed if the level has one, and the aiming errors make the runs differ.
      for (int run = 0; run < runs; ++run) result += game.Play(data, seed < 0 ? testSeed : seed + run, shots);
      PrintLevel(level, result);
      all += result;
    }
    const std::chrono::duration<double> duration = std::chrono::steady_clock::now() - start;
    PrintSummary(all, duration.count());
    // Losing a level is no failure here. Warnings in the log are, as they are part of `errors`.
    return all.dropMistakes || all.errors || all.incompleteBlasts || all.stuck ? 1 : 0;
  } catch (const std::exception& error) {
    // An exception, such as for an unknown level, also skips the remaining levels and the summary.
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
