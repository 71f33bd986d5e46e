#include "engine/system/simulation.h"

#include <algorithm>
#include <atomic>
#include <fstream>

#include "engine/base/random.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Engine {

namespace {
constexpr int noKill = -1;

// Global, since worker threads read them, and can't use the engine's State.
std::atomic<int> simulations = 0;  // number of running simulations: nested States can each have one
std::atomic<int> writesUntilKill = noKill;
std::atomic<bool> diskIsFull = false;

/// Stores what the next simulation in the same folder needs to continue this one.
struct SimulationRecord {
  SimulationRecord() { ++simulations; }
  ~SimulationRecord() {
    Store();
    writesUntilKill = noKill;
    diskIsFull = false;
    if (--simulations > 0) return;
    Clock::FollowFrames(std::nullopt);
    Crypto::SeedRandomBytes(std::nullopt);
  }
  /// Doesn't use Files::Write, which writes nothing after a simulated kill.
  void Store() const {
    if (!path.empty()) std::ofstream(path) << runCount << ' ' << Clock::TrueUtcMilliseconds() << '\n';
  }
  std::string path;
  std::int32_t runCount = 0;
};
}  // namespace

void Simulation::Begin(const Options& options) {
  const bool mayContinueEarlier = !Files::IsTemporary();
  // Created after the first use of Files, and so destroyed before Files: its destructor still writes a file.
  auto& record = State::Get<SimulationRecord>();
  std::int64_t lastEnd = 0;
  if (mayContinueEarlier) {
    record.path = Files::SharedFolder() + "/simulation.txt";
    std::ifstream(record.path) >> record.runCount >> lastEnd;
  }
  // Time must not run backwards for the files of an earlier simulation.
  Clock::FollowFrames(std::max(options.utcMilliseconds, lastEnd));
  if (options.seed) {
    Random::Gameplay().Seed(*options.seed);
    Random::Visuals().Seed(*options.seed);
    // The number of the run makes new ids differ from those of earlier runs.
    Crypto::SeedRandomBytes(std::to_string(*options.seed) + ' ' + std::to_string(record.runCount));
  }
  ++record.runCount;
  record.Store();
}

bool Simulation::Running() { return simulations > 0; }

void Simulation::Kill(int afterWrites) {
  Require(Running(), "Kill works only in a simulation");
  if (!Killed()) writesUntilKill = afterWrites;
}

bool Simulation::Killed() { return writesUntilKill == 0; }

bool Simulation::AllowsWrite() {
  if (writesUntilKill == noKill) return true;
  if (Killed()) return false;
  --writesUntilKill;
  return true;
}

void Simulation::FillDisk(bool full) {
  Require(Running(), "FillDisk works only in a simulation");
  diskIsFull = full;
}

bool Simulation::DiskIsFull() { return diskIsFull; }

}  // namespace Engine
