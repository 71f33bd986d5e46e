#include "engine/scene/world.h"

#include "bench/bench.h"
#include "engine/scene/frame.h"

namespace {

using namespace Engine;

class Patient : public Behaviour {
 public:
  static void Describe(Description<Patient>& d) { d.Base<Behaviour>(); }
  Routine Wait() { co_await Seconds(1e6f); }
};

const Bench::Figure waiting("a frame of 1,000 waiting routines", "us", Bench::AtMost(20), [] {
  auto& patient = World::Current().Make("Patient").Add<Patient>();
  for (int i = 0; i < 1000; ++i) patient.StartRoutine(patient.Wait());
  return Bench::Microseconds(100, [] {
    Frame::Advance(0.01);
    Routines::Running().Step(false);
  });
});

}  // namespace
