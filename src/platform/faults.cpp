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
  return Engine::State::Part<FaultsOfServices>().all[static_cast<std::size_t>(service)];
}

void Faults::Clear() { Engine::State::Part<FaultsOfServices>() = {}; }

Fault Faults::Take() {
  Fault fault{.delay = delay};
  if (delayed > 0) {
    --delayed;
    fault.answerDelay = answerDelay;
  }
  if (failures > 0) {
    --failures;
    fault.kind = Fault::Kind::Fails;
    fault.status = failureStatus;
  } else if (losses > 0) {
    --losses;
    fault.kind = Fault::Kind::LosesAnswer;
  } else if (cuts > 0) {
    --cuts;
    fault.kind = Fault::Kind::CutsAnswer;
  }
  return fault;
}

}  // namespace Platform
