// Checks that the game is fast and small enough. To check only pets, run ./dev bench pets
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>

#include "bench/bench.h"
#include "engine/base/state.h"

namespace Bench {

/// The figures that the other files of this folder have declared.
static std::vector<const Figure*>& AllFigures() {
  static std::vector<const Figure*> figures;
  return figures;
}

Figure::Figure(std::string name, std::string unit, Limit limit, std::function<double()> measure,
               Process process)
    : name(std::move(name)),
      unit(std::move(unit)),
      limit(limit),
      measure(std::move(measure)),
      process(process) {
  AllFigures().push_back(this);
}

/// Returns whether the measured value is within the figure's limit.
static bool MeasureAndPrint(const Figure& figure) {
  const Engine::State state;  // a fresh engine for each figure
  double value = 0;
  bool isWithinLimit = false;
  try {
    value = figure.measure();
    isWithinLimit = figure.limit.Allows(value);
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s: %s\n", figure.name.c_str(), fault.what());
  }
  std::printf("%-48s %10.4g %-6s %s %-8.4g %s\n", figure.name.c_str(), value, figure.unit.c_str(),
              figure.limit.isMaximum ? "<=" : ">=", figure.limit.value, isWithinLimit ? "ok" : "FAILED");
  std::fflush(stdout);
  return isWithinLimit;
}

/// Starts this program again with the figure's name, so that the new process measures only this figure.
static bool MeasureInNewProcess(const Figure& figure) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  return std::system(("'" + program + "' '" + figure.name + "'").c_str()) == 0;
}

}  // namespace Bench

int main(int count, char** words) {
  auto figures = Bench::AllFigures();
  std::sort(figures.begin(), figures.end(), [](auto* a, auto* b) { return a->name < b->name; });
  if (count >= 2)
    std::erase_if(figures, [&](auto* figure) { return figure->name.find(words[1]) == std::string::npos; });
  if (figures.empty()) {
    std::fprintf(stderr, "no measurement has \"%s\" in its name\n", words[1]);
    return 2;
  }
  bool allAreWithinLimits = true;
  for (const Bench::Figure* figure : figures) {
    // If the option is the figure's whole name, this may be the process that MeasureInNewProcess() started.
    const bool isOnlyFigure = count >= 2 && figure->name == words[1];
    const bool needsNewProcess = figure->process == Bench::Process::Own && !isOnlyFigure;
    const bool isWithinLimit =
        needsNewProcess ? Bench::MeasureInNewProcess(*figure) : Bench::MeasureAndPrint(*figure);
    if (!isWithinLimit) allAreWithinLimits = false;
  }
  return allAreWithinLimits ? 0 : 1;
}
