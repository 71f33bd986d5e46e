// Lets a robot play the whole game. Options: --until level:10 --mishaps --runs N --seed S --watch
#include <cstdio>

#include "engine/app/command_line.h"
#include "engine/base/stack.h"
#include "game/debug/journey/journey.h"
#include "game/debug/journey/mishap_deck.h"
#include "runs.h"

int main(int count, char** words) {
  using Engine::Takes;
  QIV::Debug::JourneyOptions options;
  int runs = 1, jobs = 1;
  bool namesUnmet = false;
  if (!Engine::ReadCommandLine(
          {Takes("--seed", "S", "of the first run; the next ones count on", options.seed),
           Takes("--runs", "N", "so many journeys, each on a new device", runs),
           Takes("--jobs", "N", "so many at a time", jobs),
           Takes("--until", "GOAL", "where each ends; at first level:3", options.goal),
           Takes("--player", "casual", "misses sometimes; or careful, or careless", options.player),
           {"--mishaps", "", "what happens to a player: offline spells, lost answers, kills, days away …",
            [&](auto&) { options.mishaps = "all"; }},
           Takes("--mishap", "NAMES", "of these alone: " + QIV::Debug::MishapDeck::AllNames(),
                 options.mishaps),
           Takes("--stray-taps", "it also taps anywhere and presses the back key", options.strayTaps),
           Takes("--kill-at-steps", "a kill at each step of the tutorials", options.killAtEachStep),
           Takes("--unmet", "names the screens, steps, purchases and backend functions that no run has met",
                 namesUnmet),
           Takes("--figures", "FILE", "with --until end: what it has earned and spent, and a picture",
                 options.figures),
           Takes("--backend", "ADDRESS", "of ./dev backend, in place of the embedded one", options.backend),
           Takes("--shots", "FOLDER", "a picture of each screen when it first stands", options.shots),
           Takes("--width", "PIXELS", "of those pictures", options.width),
           Takes("--height", "PIXELS", "of those pictures", options.height),
           Takes("--notch", "PIXELS", "how deep a notch reaches into them", options.notch),
           Takes("--watch", "in a window", options.watch),
           Takes("--log", "prints the game's log and all that the robot does", options.log)},
          count, words))
    return 2;

  Engine::ReportCrashes();
  QIV::Debug::JourneyReport all;
  int faults = 0;
  try {
    if (runs < 1 || jobs < 1 || options.seed < 0)
      throw std::invalid_argument("--runs and --jobs begin at 1, and --seed at 0.");
    if (options.width < 1 || options.notch < 0 || options.height <= options.notch)
      throw std::invalid_argument("--width, --height and --notch leave no room for a picture.");
    Journeys::Run(options, runs, jobs, [&](const QIV::Debug::JourneyReport& report) {
      all.levels += report.levels;
      all.days += report.days;
      all.kills += report.kills;
      for (const auto& [name, met] : report.met) all.met[name] |= met;
      faults += !report.fault.empty();
      std::fputs(report.fault.c_str(), stdout);
      std::fflush(stdout);
    });
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
  }
  for (const auto& [name, met] : all.met)
    if (namesUnmet && !met) std::printf("never met: %s\n", name.c_str());
  std::printf("%d runs, %d levels, %.1f game days, %d kills, %d faults\n", runs, all.levels, all.days,
              all.kills, faults);
  return faults ? 1 : 0;
}
