// Counts heap allocations. Linked only into tests and tools.
#include <cstdlib>
#include <new>

#include "engine/base/memory.h"

// Each thread has its own count. It needs no constructor, so allocations made while static objects
// are built are counted too.
static constinit thread_local std::uint64_t allocations = 0;

namespace Engine::Memory {
std::uint64_t Allocations() { return allocations; }
}  // namespace Engine::Memory

[[gnu::noinline]] void* operator new(std::size_t size) {
  ++allocations;
  // malloc(0) may return null, which would look like a failure, so an empty request takes one
  // byte.
  if (void* p = std::malloc(size ? size : 1)) return p;
  throw std::bad_alloc();
}
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  ++allocations;
  return std::malloc(size ? size : 1);
}
[[gnu::noinline]] void operator delete(void* p) noexcept { std::free(p); }
[[gnu::noinline]] void operator delete(void* p, std::size_t) noexcept { std::free(p); }
