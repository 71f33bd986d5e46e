#include "engine/base/tracked.h"

#include <algorithm>
#include <vector>

#include "engine/base/stack.h"

namespace Engine {

MissingObject::MissingObject(const std::type_info& type)
    : std::runtime_error("a missing " + FullNameOf(type)) {}
UntrackedObject::UntrackedObject(const std::type_info& type)
    : std::logic_error(FullNameOf(type) + " must be derived from Engine::Tracked") {}

// The table of slots must work before the first constructor of a static object runs, and after the last
// destructor. So it starts as a constant-initialised array, and is never freed.
namespace Detail {
namespace {
constinit Slot first[64] = {{nullptr, 1}};
}
constinit Slot* slots = first;
}  // namespace Detail

namespace {
constinit std::uint32_t used = 1, room = 64;
// The index of the first free slot, or 0. In a free slot, `object` isn't a pointer, but the index of the next
// free slot.
constinit std::uint32_t freed = 0;
}  // namespace

Tracked::Tracked() {
  using Detail::slots;
  if (freed) {
    slot = freed;
    freed = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(slots[slot].object));
  } else {
    if (used == room) {
      auto* more = new Detail::Slot[room * 2];
      std::copy(slots, slots + used, more);
      if (room > 64) delete[] slots;
      slots = more;
      room *= 2;
    }
    slot = used++;
    slots[slot].generation = 1;
  }
  slots[slot].object = this;
  generation = slots[slot].generation;
}

void Tracked::Retire() {
  if (!Alive()) return;
  auto& mine = Detail::slots[slot];
  ++mine.generation;
  mine.object = reinterpret_cast<Tracked*>(static_cast<std::uintptr_t>(freed));
  freed = slot;
}

}  // namespace Engine
