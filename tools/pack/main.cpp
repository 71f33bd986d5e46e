// Turns content/ into the bundles that the game reads.
#include <chrono>
#include <cstdio>
#include <exception>

#include "engine/app/command_line.h"
#include "pack/packer.h"

// Runs the packer once with the options from the command line, and reports the outcome. Mistakes
// and exceptions go to stderr, the summary to stdout. The exit code tells callers what happened: 0
// if the run passed, 1 if it didn't or threw, 2 if ReadCommandLine() returned false.
int main(int count, char** words) {
  using Engine::MakeOption;
  Pack::Options options;
  bool check = false;
  if (!Engine::ReadCommandLine(
          {MakeOption("--check", "only checks the content, and leaves the old bundles alone", check),
           {"--checker", "PROGRAM",
            "also lets this program check the new bundles. Can be given several times",
            [&](auto& program) { options.checkers.push_back(program); }},
           MakeOption("--pages", "FOLDER", "saves the texture pages as pictures in this folder",
                      options.pages),
           MakeOption("--content", "FOLDER", "reads the content from this folder, by default content",
                      options.content),
           MakeOption("--assets", "FOLDER", "puts the bundles into this folder, by default assets",
                      options.assets),
           MakeOption("--work", "FOLDER", "keeps intermediate results in this folder, by default build/pack",
                      options.work)},
          count, words))
    return 2;
  // Must come after ReadCommandLine(), which sets `check`.
  options.install = !check;
  try {
    const auto start = std::chrono::steady_clock::now();
    const Pack::Outcome outcome = Pack::Run(options);
    // Printed before the test of `passed`, so that mistakes also show up in a run that passes.
    for (const std::string& mistake : outcome.mistakes) std::fprintf(stderr, "%s\n", mistake.c_str());
    if (!outcome.passed) return 1;
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    // A megabyte is 1e6 bytes here, so 2,500,000 bytes print as 2.5 MB. Zero bundles take the
    // plural.
    std::printf("%s %zu bundle%s (%.1f MB) in %.2f s\n", options.install ? "Packed" : "Checked",
                outcome.bundles, outcome.bundles == 1 ? "" : "s", double(outcome.bytes) / 1e6, time.count());
    return 0;
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
