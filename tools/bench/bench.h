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

/// Microseconds per call, averaged over `times` calls. Takes the best of seven runs, as other programs use
/// the machine too.
template <class F>
double Microseconds(int times, F&& call) {
  double best = 1e30;
  for (int run = 0; run < 7; ++run) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) call();
    const std::chrono::duration<double, std::micro> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count() / times);
  }
  return best;
}

template <class F>
double Milliseconds(int times, F&& call) {
  return Microseconds(times, call) / 1e3;
}
template <class F>
double Seconds(int times, F&& call) {
  return Microseconds(times, call) / 1e6;
}

/// Heap allocations of one call, after a warm-up.
template <class F>
double Allocations(int times, F&& call) {
  call();
  const std::uint64_t before = Engine::Memory::Allocations();
  for (int i = 0; i < times; ++i) call();
  return double(Engine::Memory::Allocations() - before) / times;
}

}  // namespace Bench
