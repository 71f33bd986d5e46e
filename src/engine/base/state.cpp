/*
 * Keeps each thread's States as a chain linked through `outer`, with parts in slots numbered by
 * type for the whole program, so nested States must be destroyed in reverse order of creation.
 */
#include "engine/base/state.h"

#include <stdexcept>

namespace Engine {

State::State() : outer(current) { current = this; }

State::~State() {
  while (!createdParts.empty()) {
    // Copied and popped before the call, as a part's destructor may create further parts, which
    // this loop then destroys too.
    const CreatedPart last = createdParts.back();
    createdParts.pop_back();
    last.destroy(parts[last.index]);
    parts[last.index] = nullptr;  // only now, as the destructor may call code that uses this part
  }
  current = outer;
}

State& State::Current() {
  if (!current) throw std::logic_error("the engine is not running: start it with Run or TestWorld");
  return *current;
}

std::size_t State::NextIndex() {
  static std::size_t next = 0;
  return next++;
}

void* State::AddPart(std::size_t index, void* part, void (*destroy)(void*)) {
  if (index >= parts.size()) parts.resize(index + 1);
  parts[index] = part;
  createdParts.push_back({index, destroy});
  return part;
}

}  // namespace Engine
