#include "engine/base/state.h"

#include <stdexcept>

namespace Engine {

State::State() : before(current) { current = this; }

State::~State() {
  while (!made.empty()) {
    const Made last = made.back();
    made.pop_back();
    last.destroy(parts[last.place]);
    parts[last.place] = nullptr;  // only now, as the destructor may call code that uses this part
  }
  current = before;
}

State& State::Current() {
  if (!current) throw std::logic_error("the engine is not running: start it with Run or TestWorld");
  return *current;
}

std::size_t State::NextPlace() {
  static std::size_t next = 0;
  return next++;
}

void* State::Keep(std::size_t place, void* part, void (*destroy)(void*)) {
  if (place >= parts.size()) parts.resize(place + 1);
  parts[place] = part;
  made.push_back({place, destroy});
  return part;
}

}  // namespace Engine
