#include "engine/scene/routine.h"

#include <memory>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
// Allocates coroutine frames in multiples of 64 bytes, with a free list for each size. Shared by all engine
// states, since a routine that was never started may outlive the state in which it was created.
class FramePool {
 public:
  void* Allocate(std::size_t size) {
    const std::size_t sizeClass = SizeClass(size);
    if (sizeClass >= sizeClassCount) return ::operator new(size);
    if (!freeFrames[sizeClass]) AddFrames(sizeClass);
    return std::exchange(freeFrames[sizeClass], freeFrames[sizeClass]->next);
  }
  void Free(void* frame, std::size_t size) {
    const std::size_t sizeClass = SizeClass(size);
    if (sizeClass >= sizeClassCount)
      ::operator delete(frame);
    else
      freeFrames[sizeClass] = ::new (frame) FreeFrame{freeFrames[sizeClass]};
  }

 private:
  static constexpr std::size_t unit = 64, sizeClassCount = 64;
  struct FreeFrame {
    FreeFrame* next;
  };
  static std::size_t SizeClass(std::size_t size) { return (size + unit - 1) / unit; }
  void AddFrames(std::size_t sizeClass) {
    constexpr std::size_t count = 16;
    const std::size_t bytes = sizeClass * unit;
    std::byte* block = blocks.emplace_back(std::make_unique<std::byte[]>(bytes * count)).get();
    for (std::size_t i = 0; i < count; ++i)
      freeFrames[sizeClass] = ::new (block + i * bytes) FreeFrame{freeFrames[sizeClass]};
  }
  FreeFrame* freeFrames[sizeClassCount] = {};  // a list for each size
  std::vector<std::unique_ptr<std::byte[]>> blocks;
};
FramePool& CoroutineFrames() {
  static FramePool pool;
  return pool;
}

bool IsHostedBy(const Routines::Entry& routine, const Tracked& object) {
  return routine.hostSlot == object.Slot() && routine.hostGeneration == object.Generation();
}
bool IsMemberFunctionOf(const Routines::Entry& routine, const Tracked& object) {
  const auto& promise = routine.coroutine.promise();
  return promise.selfSlot == object.Slot() && promise.selfGeneration == object.Generation();
}
}  // namespace

void* Routine::promise_type::operator new(std::size_t size) { return CoroutineFrames().Allocate(size); }
void Routine::promise_type::operator delete(void* p, std::size_t size) { CoroutineFrames().Free(p, size); }

void Routine::promise_type::unhandled_exception() {
  Log::Exception(IsOrphaned() ? nullptr : Detail::slots[selfSlot].object);
}

Routines& Routines::Current() { return State::Get<Routines>(); }

// Returns the index of an unused entry. Adds an entry if all are in use.
std::uint32_t Routines::TakeFreeEntry() {
  if (freeEntries.empty()) {
    entries.emplace_back();
    return static_cast<std::uint32_t>(entries.size() - 1);
  }
  const std::uint32_t index = freeEntries.back();
  freeEntries.pop_back();
  return index;
}

RoutineHandle Routines::Start(const Tracked& host, Routine&& routine) {
  const std::uint32_t index = TakeFreeEntry();
  Entry& e = entries[index];
  e.coroutine = routine.Release();
  e.hostSlot = host.Slot();
  e.hostGeneration = host.Generation();
  e.number = ++lastNumber;  // tells it from routines that had the same index before
  const RoutineHandle handle{index, e.number};
  startOrder.push_back(handle);
  Resume(index);
  return handle;
}

void Routines::Stop(RoutineHandle handle) {
  if (Find(handle)) End(handle.index);
}

void Routines::StopAll(const Tracked& host) { EndEach(&IsHostedBy, host); }

void Routines::EndRoutinesOf(const Tracked& object) {
  EndEach(&IsHostedBy, object);
  EndEach(&IsMemberFunctionOf, object);  // these may have another host
}

// Ends all routines that belong to the object in the way that `belongsTo` tests.
void Routines::EndEach(bool (*belongsTo)(const Entry& routine, const Tracked& object),
                       const Tracked& object) {
  // By index, as the end of a routine may start others, which are then added to the list.
  for (std::size_t i = 0; i < startOrder.size(); ++i) {
    const Entry* routine = Find(startOrder[i]);  // null if it has ended already
    if (routine && belongsTo(*routine, object)) End(startOrder[i].index);
  }
}

Routines::Entry* Routines::Find(RoutineHandle handle) const {
  if (!handle.number || entries[handle.index].number != handle.number) return nullptr;
  return const_cast<Entry*>(&entries[handle.index]);
}

void Routines::Step(bool endOfFrame) {
  const std::size_t n = startOrder.size();  // routines started from now on wait for the next step
  for (std::size_t k = 0; k < n; ++k) {
    const RoutineHandle handle = startOrder[k];
    Entry* e = Find(handle);
    if (!e || e->running) continue;
    if (e->IsOrphaned()) {  // the object that it belongs to is destroyed
      End(handle.index);
      continue;
    }
    const bool beganInThisFrame = e->waitingSince == Frame::Number();
    if (beganInThisFrame && e->wait != Wait::EndOfFrame) continue;  // it waits for the next frame at least
    bool due = false;
    switch (e->wait) {
      case Wait::Frame: due = !endOfFrame; break;
      case Wait::EndOfFrame: due = endOfFrame; break;
      case Wait::Time: due = !endOfFrame && Frame::Time() >= e->until; break;
      case Wait::Condition: due = !endOfFrame && ConditionHolds(handle); break;
      case Wait::Routine: break;  // the other routine resumes or ends this one
    }
    if (due && Find(handle)) Resume(handle.index);  // a condition may have stopped the routine
  }
  if (endOfFrame) std::erase_if(startOrder, [this](RoutineHandle h) { return !Find(h); });
}

// Tests the condition that a routine waits for. If the condition throws, ends the routine.
bool Routines::ConditionHolds(RoutineHandle handle) {
  try {
    const Entry& e = entries[handle.index];
    return e.testCondition(e.condition);
  } catch (...) {
    if (Entry* failed = Find(handle)) {  // the condition may have moved the entries, or stopped the routine
      failed->coroutine.promise().unhandled_exception();  // logs it
      End(handle.index);
    }
    return false;
  }
}

// Runs a routine up to its next wait. If it ends there, removes it.
void Routines::Resume(std::uint32_t index) {
  const std::uint32_t outer = runningIndex;  // the routine that started or resumed this one, if any
  runningIndex = index;
  entries[index].running = true;
  const auto coroutine = entries[index].coroutine;  // entries may grow while the routine runs
  coroutine.resume();
  entries[index].running = false;
  runningIndex = outer;
  // While a routine is running, End() only sets `stopRequested`.
  const bool stopped = entries[index].stopRequested && !coroutine.done();
  if (stopped || coroutine.done()) Remove(index, stopped);
}

// Ends the routine now, or at its next wait if it is running.
void Routines::End(std::uint32_t index) {
  if (entries[index].running)
    entries[index].stopRequested = true;
  else
    Remove(index, /*stopped=*/true);
}

// Destroys the coroutine, and continues or ends the routines that wait for it. `stopped` tells whether it was
// stopped before its end.
void Routines::Remove(std::uint32_t index, bool stopped) {
  const RoutineHandle ended{index, entries[index].number};
  const bool isAwaited = entries[index].isAwaited;
  const auto coroutine = std::exchange(entries[index].coroutine, {});
  entries[index] = {};
  freeEntries.push_back(index);
  coroutine.destroy();  // comes after freeing the entry, as destructors may start other routines
  if (isAwaited) ResumeOrEndWaitingFor(ended, stopped);
}

// Resumes the routines that wait for `ended`. If `ended` was stopped, ends them, too.
void Routines::ResumeOrEndWaitingFor(RoutineHandle ended, bool stopped) {
  for (std::uint32_t i = 1; i < entries.size(); ++i) {  // entry 0 is never used
    if (!entries[i].coroutine || entries[i].wait != Wait::Routine || entries[i].awaitedRoutine != ended)
      continue;
    if (stopped || entries[i].IsOrphaned())
      End(i);
    else
      Resume(i);
  }
}

// Called by `co_await`, before the routine is suspended. Stores what it waits for, so that Routines::Step
// knows when to resume it.
void Await::await_suspend(std::coroutine_handle<>) const {
  auto& routines = Routines::Current();
  auto& e = routines.RunningEntry();
  e.wait = wait;
  e.until = until;
  e.awaitedRoutine = awaitedRoutine;
  e.waitingSince = Frame::Number();
  if (auto* awaited = routines.Find(awaitedRoutine)) awaited->isAwaited = true;
}

Await Seconds(float seconds) { return {Routines::Wait::Time, Frame::Time() + double(seconds)}; }

}  // namespace Engine
