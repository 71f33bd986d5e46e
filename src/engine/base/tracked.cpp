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
constexpr std::uint32_t initialCapacity = 64;
constinit Slot initialSlots[initialCapacity] = {{nullptr, 1}};
}  // namespace
constinit Slot* slots = initialSlots;
}  // namespace Detail

namespace {
constinit std::uint32_t slotCount = 1, capacity = Detail::initialCapacity;
constinit std::uint32_t firstFreeSlot = 0;  // 0: all slots up to `slotCount` are in use

void GrowTable() {
  auto* larger = new Detail::Slot[capacity * 2];
  std::copy(Detail::slots, Detail::slots + slotCount, larger);
  if (Detail::slots != Detail::initialSlots) delete[] Detail::slots;
  Detail::slots = larger;
  capacity *= 2;
}

/// Returns the index of a free slot, for a new object.
std::uint32_t TakeSlot() {
  if (firstFreeSlot) {
    const std::uint32_t slot = firstFreeSlot;
    // In a free slot, `object` holds the index of the next free one.
    firstFreeSlot = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(Detail::slots[slot].object));
    return slot;
  }
  if (slotCount == capacity) GrowTable();
  Detail::slots[slotCount].generation = 1;
  return slotCount++;
}
}  // namespace

Tracked::Tracked() : slot(TakeSlot()), generation(Detail::slots[slot].generation) {
  Detail::slots[slot].object = this;
}

void Tracked::MarkDestroyed() {
  if (!Alive()) return;
  Detail::Slot& freed = Detail::slots[slot];
  ++freed.generation;  // makes all Refs to this object null
  // Puts the slot into the list of free ones, where `object` holds the index of the next.
  freed.object = reinterpret_cast<Tracked*>(static_cast<std::uintptr_t>(firstFreeSlot));
  firstFreeSlot = slot;
}

}  // namespace Engine
