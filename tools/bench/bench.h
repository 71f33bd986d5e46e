// Measures figures such as speed and memory, and compares them with their limits. To add a figure, declare it
// in a file of this folder:
//   static const Bench::Figure call("one call of a listener", "ns", Bench::AtMost(20), [] { return … });
// Where a time would depend on the machine, measure a ratio.
#pragma once
#include <algorithm>
#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "engine/base/memory.h"

namespace Bench {

struct Limit {
  bool isMaximum;
  double value;
  bool Allows(double measured) const { return isMaximum ? measured <= value : measured >= value; }
};
inline Limit AtMost(double value) { return {.isMaximum = true, .value = value}; }
inline Limit AtLeast(double value) { return {.isMaximum = false, .value = value}; }

/// `Own` measures the figure in a new process, so that earlier measurements can't change it.
enum class Process { Shared, Own };

/// A value to measure, such as a time. Registers itself. `measure` runs in an engine state of its own.
struct Figure {
  Figure(std::string name, std::string unit, Limit limit, std::function<double()> measure,
         Process process = Process::Shared);

  std::string name, unit;
  Limit limit;
  std::function<double()> measure;
  Process process;
};

/// Measures seven runs, each with this many calls. Returns the average time of a call in the fastest run, as
/// other programs slow down some runs.
template <class F>
double MicrosecondsPerCall(int calls, F&& call) {
  double best = 1e30;
  for (int run = 0; run < 7; ++run) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) call();
    const std::chrono::duration<double, std::micro> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count() / calls);
  }
  return best;
}

template <class F>
double MillisecondsPerCall(int calls, F&& call) {
  return MicrosecondsPerCall(calls, call) / 1e3;
}
template <class F>
double SecondsPerCall(int calls, F&& call) {
  return MicrosecondsPerCall(calls, call) / 1e6;
}

/// Returns the average number of heap allocations of a call, after a first call that isn't counted.
template <class F>
double AllocationsPerCall(int calls, F&& call) {
  call();
  const std::uint64_t before = Engine::Memory::Allocations();
  for (int i = 0; i < calls; ++i) call();
  return double(Engine::Memory::Allocations() - before) / calls;
}

}  // namespace Bench
