/*
 * Keeps counters of simulated faults for each service, and uses them up one call at a time.
 */
#include "platform/faults.h"

#include <array>

#include "engine/base/state.h"

namespace Platform {

namespace {
struct FaultsOfServices {
  std::array<Faults, std::size(allServices)> all;
};
}  // namespace

Faults& Faults::Of(Service service) {
  // The service is the index, so a new one must also be added to allServices, which sets the size
  // of the array.
  return Engine::State::Get<FaultsOfServices>().all[static_cast<std::size_t>(service)];
}

void Faults::Clear() { Engine::State::Get<FaultsOfServices>() = {}; }

Fault Faults::TakeNext() {
  Fault fault{.delay = delay};
  // Counted apart from the failures below, so one call can use up both a late answer and a
  // failure.
  if (answersToDelay > 0) {
    --answersToDelay;
    fault.answerDelay = answerDelay;
  }
  // At most one of these applies to a call: after FailNext(1) and LoseNextAnswers(1), the first
  // call fails and the second loses its answer.
  if (callsToFail > 0) {
    --callsToFail;
    fault.kind = Fault::Kind::Fails;
    fault.status = failureStatus;
  } else if (answersToLose > 0) {
    --answersToLose;
    fault.kind = Fault::Kind::LosesAnswer;
  } else if (answersToCut > 0) {
    --answersToCut;
    fault.kind = Fault::Kind::CutsAnswer;
  }
  return fault;
}

}  // namespace Platform
