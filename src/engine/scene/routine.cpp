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
  void* Take(std::size_t size) {
    const std::size_t c = (size + step - 1) / step;
    if (c >= classes) return ::operator new(size);
    if (!free[c]) {
      constexpr std::size_t count = 16;
      const std::size_t bytes = c * step;
      blocks.push_back(std::make_unique<std::byte[]>(bytes * count));
      for (std::size_t i = 0; i < count; ++i) free[c] = ::new (blocks.back().get() + i * bytes) Free{free[c]};
    }
    return std::exchange(free[c], free[c]->next);
  }
  void Give(void* p, std::size_t size) {
    const std::size_t c = (size + step - 1) / step;
    if (c >= classes)
      ::operator delete(p);
    else
      free[c] = ::new (p) Free{free[c]};
  }

 private:
  static constexpr std::size_t step = 64, classes = 64;
  struct Free {
    Free* next;
  };
  Free* free[classes] = {};
  std::vector<std::unique_ptr<std::byte[]>> blocks;
};
FramePool& Frames() {
  static FramePool pool;
  return pool;
}
}  // namespace

void* Routine::promise_type::operator new(std::size_t size) { return Frames().Take(size); }
void Routine::promise_type::operator delete(void* p, std::size_t size) { Frames().Give(p, size); }

void Routine::promise_type::unhandled_exception() {
  Log::Exception(Orphaned() ? nullptr : Detail::slots[own].object);
}

Routines& Routines::Running() { return State::Part<Routines>(); }

RoutineHandle Routines::Start(const Tracked& host, Routine&& routine) {
  std::uint32_t i;
  if (freeEntries.empty()) {
    i = static_cast<std::uint32_t>(entries.size());
    entries.emplace_back();
  } else {
    i = freeEntries.back();
    freeEntries.pop_back();
  }
  Entry& e = entries[i];
  e.frame = routine.Release();
  e.host = host.Slot();
  e.hostGeneration = host.Generation();
  e.number = ++lastNumber;
  const RoutineHandle handle{i, e.number};
  order.push_back(handle);
  Resume(i);
  return handle;
}

void Routines::Stop(RoutineHandle handle) {
  if (Find(handle)) End(handle.index);
}

void Routines::StopAll(const Tracked& host) {
  for (std::size_t k = 0; k < order.size(); ++k)
    if (Entry* e = Find(order[k]); e && e->host == host.Slot() && e->hostGeneration == host.Generation())
      End(order[k].index);
}

void Routines::Forget(const Tracked& object) {
  StopAll(object);
  for (std::size_t k = 0; k < order.size(); ++k)
    if (Entry* e = Find(order[k]))
      if (auto& own = e->frame.promise();
          own.own == object.Slot() && own.ownGeneration == object.Generation())
        End(order[k].index);
}

Routines::Entry* Routines::Find(RoutineHandle handle) const {
  if (!handle.number || entries[handle.index].number != handle.number) return nullptr;
  return const_cast<Entry*>(&entries[handle.index]);
}

void Routines::Step(bool endOfFrame) {
  const std::size_t n = order.size();  // routines started from now on wait for the next step
  for (std::size_t k = 0; k < n; ++k) {
    Entry* e = Find(order[k]);
    if (!e || e->running) continue;
    if (e->Orphaned()) {
      End(order[k].index);
      continue;
    }
    if (e->since == Frame::Number() && e->wait != Wait::EndOfFrame) continue;
    bool due = false;
    switch (e->wait) {
      case Wait::Frame: due = !endOfFrame; break;
      case Wait::EndOfFrame: due = endOfFrame; break;
      case Wait::Time: due = !endOfFrame && Frame::Time() >= e->until; break;
      case Wait::Condition:
        if (endOfFrame) break;
        try {
          due = e->test(e->condition);
        } catch (...) {
          Entry* const failed = Find(order[k]);  // the condition may have moved the entries
          if (!failed) break;
          failed->frame.promise().unhandled_exception();
          End(order[k].index);
        }
        break;
      case Wait::Other: break;  // the other routine resumes or ends this one
    }
    if (due && Find(order[k])) Resume(order[k].index);
  }
  if (endOfFrame) std::erase_if(order, [this](RoutineHandle h) { return !Find(h); });
}

void Routines::Resume(std::uint32_t i) {
  const std::uint32_t outer = std::exchange(current, i);
  entries[i].running = true;
  const auto frame = entries[i].frame;  // entries may grow while the routine runs
  frame.resume();
  entries[i].running = false;
  current = outer;
  if (frame.done() || entries[i].stop) Free(i, entries[i].stop && !frame.done());
}

// A routine that is running is only stopped at its next wait.
void Routines::End(std::uint32_t i) {
  if (entries[i].running)
    entries[i].stop = true;
  else
    Free(i, true);
}

void Routines::Free(std::uint32_t i, bool stopped) {
  const RoutineHandle gone{i, entries[i].number};
  const bool awaited = entries[i].awaited;
  const auto frame = std::exchange(entries[i].frame, {});
  entries[i] = {};
  freeEntries.push_back(i);
  frame.destroy();  // comes after freeing the entry, as destructors may start other routines
  if (!awaited) return;
  // Routines that waited for this one continue now. If it was stopped, they end too.
  for (std::uint32_t w = 1; w < entries.size(); ++w) {
    if (!entries[w].frame || entries[w].wait != Wait::Other || entries[w].other != gone) continue;
    if (stopped || entries[w].Orphaned())
      End(w);
    else
      Resume(w);
  }
}

void Await::await_suspend(std::coroutine_handle<>) const {
  auto& routines = Routines::Running();
  auto& e = routines.Current();
  e.wait = wait;
  e.until = until;
  e.other = other;
  e.since = Frame::Number();
  if (auto* o = routines.Find(other)) o->awaited = true;
}

Await Seconds(float seconds) { return {Routines::Wait::Time, Frame::Time() + double(seconds)}; }

}  // namespace Engine
