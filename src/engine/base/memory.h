// What the heap holds, and how often it was asked.
#pragma once
#include <cstddef>
#include <cstdint>

namespace Engine::Memory {

std::size_t HeapInUse();
/// Gives free pages back to the system.
void Trim();
/// How often this thread has asked so far: workers save files beside the frame. 0 in programs that are not
/// linked with the counter.
std::uint64_t Allocations();

}  // namespace Engine::Memory
