// Checks that the game is fast and small enough. To check only pets, run ./dev bench pets
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>

#include "bench/bench.h"
#include "engine/base/state.h"

namespace Bench {

static std::vector<const Figure*>& All() {
  static std::vector<const Figure*> figures;
  return figures;
}

Figure::Figure(std::string name, std::string unit, Bound bound, std::function<double()> measure,
               Process process)
    : name(std::move(name)),
      unit(std::move(unit)),
      bound(bound),
      measure(std::move(measure)),
      process(process) {
  All().push_back(this);
}

static bool Report(const Figure& figure) {
  const Engine::State state;
  double value = 0;
  bool holds = false;
  try {
    value = figure.measure();
    holds = figure.bound.Holds(value);
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s: %s\n", figure.name.c_str(), fault.what());
  }
  std::printf("%-48s %10.4g %-6s %s %-8.4g %s\n", figure.name.c_str(), value, figure.unit.c_str(),
              figure.bound.most ? "<=" : ">=", figure.bound.value, holds ? "ok" : "FAILED");
  std::fflush(stdout);
  return holds;
}

static bool ReportFromOwnProcess(const Figure& figure) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  return std::system(("'" + program + "' '" + figure.name + "'").c_str()) == 0;
}

}  // namespace Bench

int main(int count, char** words) {
  auto figures = Bench::All();
  std::sort(figures.begin(), figures.end(), [](auto* a, auto* b) { return a->name < b->name; });
  if (count >= 2)
    std::erase_if(figures, [&](auto* figure) { return figure->name.find(words[1]) == std::string::npos; });
  if (figures.empty()) {
    std::fprintf(stderr, "no measurement has \"%s\" in its name\n", words[1]);
    return 2;
  }
  bool all = true;
  for (const Bench::Figure* figure : figures) {
    const bool alone = count >= 2 && figure->name == words[1];
    const bool apart = figure->process == Bench::Process::Own && !alone;
    all &= apart ? Bench::ReportFromOwnProcess(*figure) : Bench::Report(*figure);
  }
  return all ? 0 : 1;
}
