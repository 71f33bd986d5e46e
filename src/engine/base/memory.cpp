#include "engine/base/memory.h"

#include <malloc.h>

namespace Engine::Memory {

std::size_t HeapInUse() {
  const auto info = mallinfo2();
  return info.uordblks + info.hblkhd;
}
void Trim() { malloc_trim(0); }

[[gnu::weak]] std::uint64_t Allocations() { return 0; }

}  // namespace Engine::Memory
