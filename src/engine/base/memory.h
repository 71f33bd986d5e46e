// The size of the heap, and the number of allocations.
#pragma once
#include <cstddef>
#include <cstdint>

namespace Engine::Memory {

std::size_t HeapInUse();
/// The memory of the process that is in RAM, in bytes.
std::size_t Resident();
/// Gives free pages back to the system.
void Trim();
/// Number of allocations by the calling thread. 0 in programs that don't link engine/counter.
std::uint64_t Allocations();

}  // namespace Engine::Memory
