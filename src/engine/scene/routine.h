// Routines are coroutines: member functions that can wait. Each belongs to a host object and ends with it.
//
//   Routine Gate::Wait(float seconds) {
//     co_await Seconds(seconds);                        // game time
//     co_await Until([this] { return answer; });        // checks now, and then in each frame
//     co_await Ended(StartRoutine(Show()));             // another routine
//     co_await EndOfFrame();
//   }
#pragma once
#include <concepts>
#include <coroutine>
#include <cstddef>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/tracked.h"

namespace Engine {

/// Can be copied and kept, and is still safe to use when the routine has ended.
struct RoutineHandle {
  std::uint32_t index = 0, number = 0;
  friend bool operator==(const RoutineHandle&, const RoutineHandle&) = default;
};

/// What a routine function returns. It does nothing until it is passed to StartRoutine.
class [[nodiscard]] Routine {
 public:
  struct promise_type {
    std::uint32_t selfSlot = 0, selfGeneration = 1;  // the object on which the routine was called
    template <class... A>
    promise_type(A&&... a) {  // g++ 12 would call a default constructor instead, so there is none
      SetSelf(a...);
    }
    void SetSelf() {}
    template <class F, class... A>
    void SetSelf(F& first, A&...) {
      if constexpr (std::derived_from<std::remove_cvref_t<F>, Tracked>)
        selfSlot = first.Slot(), selfGeneration = first.Generation();
    }
    Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();
    /// Whether the object on which the routine was called is destroyed.
    bool IsOrphaned() const { return Detail::slots[selfSlot].generation != selfGeneration; }
    static void* operator new(std::size_t size);
    static void operator delete(void* p, std::size_t size);
  };
  Routine(Routine&& other) noexcept : coroutine(std::exchange(other.coroutine, {})) {}
  ~Routine() {
    if (coroutine) coroutine.destroy();
  }
  std::coroutine_handle<promise_type> Release() { return std::exchange(coroutine, {}); }

 private:
  explicit Routine(std::coroutine_handle<promise_type> coroutine) : coroutine(coroutine) {}
  std::coroutine_handle<promise_type> coroutine;
};

namespace Detail {
// What a routine may take as an argument: values. A reference or a view would dangle after the first wait.
template <class T>
concept SafeArgument = std::same_as<T, std::string> ||
    (!std::is_reference_v<T> && !std::convertible_to<T, std::string_view>);
template <class... A>
constexpr bool validArguments = (SafeArgument<A> && ...);
template <class F, class... A>
constexpr bool validArguments<F&, A...> = requires {
  sizeof(F);
  requires std::derived_from<F, Tracked>;
}
&&(SafeArgument<A>&&...);
}  // namespace Detail

}  // namespace Engine

template <class... A>
struct std::coroutine_traits<Engine::Routine, A...> {
  static_assert(Engine::Detail::validArguments<A...>,
                "a routine must be a static function or a member function of a Tracked class, not a lambda, "
                "and take its arguments by value");
  using promise_type = Engine::Routine::promise_type;
};

namespace Engine {

/// Runs the routines, in the order in which they were started.
class Routines {
 public:
  static Routines& Current();

  /// Runs the routine up to its first wait before returning.
  RoutineHandle Start(const Tracked& host, Routine&& routine);
  /// Does nothing if the routine has ended. A routine that stops itself runs on to its next wait and ends
  /// there.
  void Stop(RoutineHandle handle);
  void StopAll(const Tracked& host);
  /// Called when an object is destroyed. Ends the routines that it hosts, and those that are its member
  /// functions.
  void EndRoutinesOf(const Tracked& object);
  bool IsRunning(RoutineHandle handle) const { return Find(handle) != nullptr; }
  std::size_t Count() const { return entries.size() - freeEntries.size() - 1; }

  /// Called after the updates, and again after drawing for routines that wait for the end of the frame.
  void Step(bool endOfFrame);

  enum class Wait : std::uint8_t { Frame, EndOfFrame, Time, Condition, Routine };
  struct Entry {
    std::coroutine_handle<Routine::promise_type> coroutine;
    std::uint32_t hostSlot = 0, hostGeneration = 0, number = 0;
    Wait wait = Wait::Frame;
    bool running = false, stopRequested = false, isAwaited = false;
    /// The frame in which the wait began. In this frame, Step only resumes routines that wait for EndOfFrame.
    std::uint32_t waitingSince = 0;
    double until = 0;
    bool (*testCondition)(void*) = nullptr;
    void* condition = nullptr;
    RoutineHandle awaitedRoutine;  // the routine this one waits for
    /// Whether its host, or the object on which it was called, is destroyed.
    bool IsOrphaned() const {
      return Detail::slots[hostSlot].generation != hostGeneration || coroutine.promise().IsOrphaned();
    }
  };
  /// The routine that is running, for the awaitables below.
  Entry& RunningEntry() { return entries[runningIndex]; }
  Entry* Find(RoutineHandle handle) const;

 private:
  void Resume(std::uint32_t index);
  std::uint32_t TakeFreeEntry();
  void End(std::uint32_t index);
  void EndEach(bool (*belongsTo)(const Entry& routine, const Tracked& object), const Tracked& object);
  void Remove(std::uint32_t index, bool stopped);
  void ResumeOrEndWaitingFor(RoutineHandle ended, bool stopped);
  bool ConditionHolds(RoutineHandle handle);

  std::vector<Entry> entries = std::vector<Entry>(1);  // the first one is never used
  std::vector<std::uint32_t> freeEntries;
  std::vector<RoutineHandle> startOrder;
  std::uint32_t runningIndex = 0;  // 0 while no routine runs
  std::uint32_t lastNumber = 0;
};

struct Await {
  Routines::Wait wait;
  double until = 0;
  RoutineHandle awaitedRoutine{};
  bool await_ready() const noexcept { return false; }
  void await_suspend(std::coroutine_handle<>) const;
  void await_resume() const noexcept {}
};
inline Await NextFrame() { return {Routines::Wait::Frame}; }
inline Await EndOfFrame() { return {Routines::Wait::EndOfFrame}; }
/// Waits for some seconds of game time.
Await Seconds(float seconds);

struct AwaitRoutine : Await {
  bool await_ready() const noexcept { return !Routines::Current().IsRunning(awaitedRoutine); }
};
/// Waits until another routine ends. If the other routine is stopped, this one is stopped, too.
inline AwaitRoutine Ended(RoutineHandle handle) { return {{Routines::Wait::Routine, 0, handle}}; }

/// Needs no allocation, as the condition is stored in the coroutine's frame.
template <class F>
struct AwaitCondition {
  F condition;
  bool await_ready() { return condition(); }
  void await_suspend(std::coroutine_handle<> coroutine) {
    Await{Routines::Wait::Condition}.await_suspend(coroutine);
    auto& entry = Routines::Current().RunningEntry();
    entry.condition = this;
    entry.testCondition = [](void* self) -> bool { return static_cast<AwaitCondition*>(self)->condition(); };
  }
  void await_resume() const noexcept {}
};
template <class F>
AwaitCondition<F> Until(F condition) {
  return {std::move(condition)};
}

}  // namespace Engine
