#include "engine/base/memory.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>

namespace Engine::Memory {

std::size_t HeapInUse() {
  const auto info = mallinfo2();
  return info.uordblks + info.hblkhd;
}
std::size_t Resident() {
  std::size_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages >> pages;  // the second number counts the pages in RAM
  return pages * static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

void Trim() { malloc_trim(0); }

[[gnu::weak]] std::uint64_t Allocations() { return 0; }

}  // namespace Engine::Memory
