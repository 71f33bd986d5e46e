// Listener lists: how the game's parts report events to each other.
#pragma once
#include <functional>
#include <memory>

#include "engine/base/listener.h"
#include "game/collections/ordered_list.h"

/// The part of listener lists that doesn't depend on the argument types, so it is compiled once. Listeners
/// may do anything to the list that calls them, even destroy it.
class EventListCore : public Engine::Tracked {
 public:
  ~EventListCore() override;
  /// Listeners whose object is gone don't count.
  int ListenerCount() const;
  /// If a listener calls this and then registers new listeners, the running call may still reach them.
  virtual void Clear();

 protected:
  /// Stands for a listener with any argument types, as all listeners have the same memory layout.
  using AnyListener = Engine::Listener<>;
  struct EventListener {
    AnyListener listener;
    std::shared_ptr<void> function = nullptr;  // the function that the listener calls, if the list owns it
    bool once = false, deregistered = false;
  };
  /// A running call, which goes from the last listener to the first.
  struct RunningCall {
    explicit RunningCall(EventListCore& list)
        : list(&list), outer(list.innermostCall), remaining(list.listeners.Count()) {
      list.innermostCall = this;
    }
    ~RunningCall() {
      if (list) list->innermostCall = outer;
    }
    /// Moves on to the next listener that is alive, and stores it in `next`. Returns false when there is
    /// none, or when a listener has skipped the others.
    bool Next(AnyListener& next);
    EventListCore* list;
    RunningCall* outer;
    int remaining;                        // listeners below this position are still to be called
    std::shared_ptr<void> function = {};  // keeps the called function alive
  };
  explicit EventListCore(int capacity);
  EventListCore(const EventListCore& other);
  /// Whether the list is calling its listeners now.
  bool IsCalling() const { return innermostCall; }
  /// Returns the listener's position, or -1.
  int FindListener(const AnyListener& listener) const;
  void AddListener(EventListener listener, int order);
  /// During a call, only marks the listener as deregistered. CheckSanity removes it later.
  void DeregisterSafely(const AnyListener& listener);
  void RemoveAt(int position);
  /// Returns the listener at this position, or a dead one if there is none to call. If it won't be called
  /// again, removes it from the list.
  EventListener ListenerToCall(int position);
  /// Removes the listeners that were deregistered during a call, if no call is running any more.
  void CheckSanity();

  OrderedList<int, EventListener> listeners;
  bool propagationHalted = false, waitingForDelayedRemoval = false;

 private:
  RunningCall* innermostCall = nullptr;
};

template <class... A>
class BaseEventList : public EventListCore {
 public:
  using Listener = Engine::Listener<A...>;
  virtual void CallListeners(A... arguments) = 0;
  /// Returns a listener that calls this list, for example to register it with another list.
  Listener CachedAction_CallListeners() { return Engine::Listen<&BaseEventList::CallListeners>(this); }

 protected:
  using EventListCore::EventListCore;
  static AnyListener AsAnyListener(const Listener& listener) {
    return __builtin_bit_cast(AnyListener, listener);
  }
  int Find(const Listener& listener) const { return FindListener(AsAnyListener(listener)); }
  void AddTypedListener(const Listener& listener, int order, bool once = false) {
    AddListener({.listener = AsAnyListener(listener), .once = once}, order);
  }
  void ForEachListener(const auto& call) {
    RunningCall running(*this);
    for (AnyListener next; running.remaining > 0 && running.Next(next);)
      call(__builtin_bit_cast(Listener, next));
  }
  void CallEachListener(A... arguments) {
    ForEachListener([&](const Listener& listener) { listener(arguments...); });
  }
};

/// Calls the newest listener first.
template <class... A>
class EventList : public BaseEventList<A...> {
  using Base = BaseEventList<A...>;

 public:
  using typename Base::Listener;
  explicit EventList(int capacity = 4) : Base(capacity) {}

  /// Ignores a listener that is already registered. A listener added during a call isn't called until the
  /// next call.
  void RegisterListener(const Listener& listener) {
    this->CheckSanity();
    this->AddTypedListener(listener, /*order=*/0);
  }
  /// Removes the listener before calling it, so that it may register itself again for the next call.
  void RegisterOnce(const Listener& listener) {
    this->CheckSanity();
    this->AddTypedListener(listener, /*order=*/0, /*once=*/true);
  }
  /// The list owns the function, which can't be deregistered. Empty functions are ignored.
  void RegisterListener(std::function<void(A...)> function) { this->RegisterFunction(std::move(function)); }
  void RegisterOnce(std::function<void(A...)> function) {
    this->RegisterFunction(std::move(function), /*once=*/true);
  }
  /// A listener that is deregistered during a call isn't called any more, but stays in the list until the
  /// call ends. Registering it again before that has no effect.
  void DeregisterListener(const Listener& listener) { this->DeregisterSafely(Base::AsAnyListener(listener)); }
  void CallListeners(A... arguments) override {
    this->CheckSanity();
    this->CallEachListener(arguments...);
  }

 private:
  void RegisterFunction(std::function<void(A...)> function, bool once = false) {
    using Function = std::function<void(A...)>;
    if (!function) return;
    // All listeners are plain function pointers. This one gets the function as its target, and calls it.
    const auto callFunction = [](void* target, std::uint64_t, A... arguments) {
      (*static_cast<const Function*>(target))(std::forward<A>(arguments)...);
    };
    auto owned = std::make_shared<Function>(std::move(function));
    const Listener listener(owned.get(), /*tracked=*/nullptr, callFunction, /*bound=*/0);
    this->CheckSanity();
    this->AddListener({.listener = Base::AsAnyListener(listener), .function = std::move(owned), .once = once},
                      /*order=*/0);
  }
};
