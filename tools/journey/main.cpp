// Lets a robot play the whole game. Options: --until level:10 --mishaps --runs N --seed S --watch
#include <cstdio>

#include "engine/app/command_line.h"
#include "engine/base/stack.h"
#include "game/debug/journey/journey.h"
#include "game/debug/journey/mishap_deck.h"
#include "journey/runs.h"

/// Throws if a number that the caller has chosen makes no sense.
static void CheckNumbers(const QIV::Debug::JourneyOptions& options, int runs, int jobs) {
  // The seed may be 0, but not negative. The default values have to pass these checks too, since
  // main calls this whatever options were given.
  if (runs < 1 || jobs < 1 || options.seed < 0)
    throw std::invalid_argument("--runs and --jobs must be at least 1, and --seed at least 0");
  // At least one row of pixels must remain below the notch: with --notch 100, a height of 101 is
  // accepted and 100 is not.
  if (options.width < 1 || options.notch < 0 || options.height <= options.notch)
    throw std::invalid_argument(
        "--width must be at least 1, --notch at least 0, and --height larger than --notch");
}

// Returns 0 if no journey reported a fault, 1 if at least one did, and 2 if the command line was
// refused or an exception ended the run.
int main(int count, char** words) {
  using Engine::MakeOption;
  QIV::Debug::JourneyOptions options;
  int runs = 1, jobs = 1;
  bool listsUnmet = false;
  // --mishaps and --mishap write to the same field, so they don't add up: whichever is handled
  // later replaces the other's value.
  if (!Engine::ReadCommandLine(
          {MakeOption("--seed", "S", "the random seed of the first journey. Each further journey adds 1",
                      options.seed),
           MakeOption("--runs", "N", "the number of journeys, each on a new device", runs),
           MakeOption("--jobs", "N", "how many journeys run at a time", jobs),
           MakeOption("--until", "GOAL",
                      "ends each journey at this goal, by default level:3. \"help\" lists all goals",
                      options.goal),
           MakeOption("--player", "KIND",
                      "aims like a careful, casual or careless player. By default, aims exactly",
                      options.player),
           {"--mishaps", "", "lets all mishaps happen, such as lost connections and a full disk",
            [&](auto&) { options.mishaps = "all"; }},
           MakeOption(
               "--mishap", "NAMES",
               "lets only these mishaps happen, separated by commas: " + QIV::Debug::MishapDeck::AllNames(),
               options.mishaps),
           MakeOption("--stray-taps", "also taps in random places and presses the back key",
                      options.strayTaps),
           MakeOption("--kill-at-steps", "kills the game at each step of the tutorials",
                      options.killAtEachStep),
           MakeOption("--unmet",
                      "lists the screens, tutorial steps, purchases and backend functions that didn't occur",
                      listsUnmet),
           MakeOption("--figures", "FILE",
                      "writes what the robot has earned and spent into this file. Needs --until end",
                      options.figures),
           MakeOption("--backend", "ADDRESS",
                      "uses the backend that ./dev backend --debug runs at this address", options.backend),
           MakeOption("--shots", "FOLDER", "saves a picture of each screen in this folder", options.shots),
           MakeOption("--width", "PIXELS", "the width of these pictures", options.width),
           MakeOption("--height", "PIXELS", "the height of these pictures", options.height),
           MakeOption("--notch", "PIXELS", "the height of the phone's notch in these pictures",
                      options.notch),
           MakeOption("--watch", "shows the journey in a window", options.watch),
           MakeOption("--log", "prints the game's log and all that the robot does", options.log)},
          count, words))
    return 2;

  Engine::ReportCrashes();
  QIV::Debug::JourneyReport all;
  int failures = 0;
  try {
    // Stays inside the try block, so that a bad number ends with its message and status 2 instead
    // of an uncaught exception.
    CheckNumbers(options, runs, jobs);
    // The callback adds each report to `all` and `failures` without a lock. So its calls must not
    // overlap, even when --jobs lets several journeys run at a time.
    Journeys::Run(options, runs, jobs, [&](const QIV::Debug::JourneyReport& report) {
      all.levels += report.levels;
      all.days += report.days;
      all.kills += report.kills;
      // A name counts as met if at least one journey met it: false in the first and true in the
      // second gives true. The index also creates entries for names that weren't met, and --unmet
      // needs these.
      for (const auto& [name, met] : report.met) all.met[name] |= met;
      // Adds 1 for a journey with a fault, however long its text is. An empty text means success
      // and prints nothing below.
      failures += !report.fault.empty();
      std::fputs(report.fault.c_str(), stdout);
      std::fflush(stdout);
    });
  } catch (const std::exception& error) {
    // The summary is skipped in this case, but faults that were already printed stay visible.
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
  }
  // Runs after all journeys, as a later one may still meet what earlier ones missed. Names listed
  // here don't change the exit status.
  for (const auto& [name, met] : all.met)
    if (listsUnmet && !met) std::printf("didn't occur: %s\n", name.c_str());
  std::printf("%d journeys, %d levels, %.1f game days, %d kills, %d failures\n", runs, all.levels, all.days,
              all.kills, failures);
  // Doesn't return the count itself, since many systems keep only the low 8 bits of an exit
  // status: 256 failures would look like 0.
  return failures ? 1 : 0;
}
