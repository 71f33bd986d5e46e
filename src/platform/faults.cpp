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
  if (failures > 0) {
    --failures;
    return {.kind = Fault::Kind::Fails, .status = failureStatus, .delay = delay};
  }
  if (losses > 0) {
    --losses;
    return {.kind = Fault::Kind::LosesAnswer, .delay = delay};
  }
  return {.delay = delay};
}

}  // namespace Platform
