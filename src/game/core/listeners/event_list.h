// Listener lists: how the game's parts report events to each other.
#pragma once
#include "engine/base/listener.h"
#include "game/collections/ordered_list.h"

/// What all listener lists share, whatever their arguments: compiled once. Listeners may do anything to the
/// list that calls them, even destroy it.
class EventListCore : public Engine::Tracked {
 public:
  ~EventListCore() override;
  /// Listeners whose object is gone don't count.
  int ListenerCount() const;
  /// A running call goes on with those that are registered later in it.
  virtual void Clear();

 protected:
  using Any = Engine::Listener<>;  // listeners have one layout, whatever their arguments
  struct EventListener {
    Any listener;
    bool deregistered = false;
  };
  /// A call on its way from the last listener to the first.
  struct Walk {
    explicit Walk(EventListCore& list) : list(&list), outer(list.walks), left(list.listeners.Count()) {
      list.walks = this;
    }
    ~Walk() {
      if (list) list->walks = outer;
    }
    /// False when no listener is left.
    bool Next(Any& next);
    EventListCore* list;
    Walk* outer;
    int left;  // positions below it are still to come
  };
  explicit EventListCore(int capacity);
  EventListCore(const EventListCore& other);
  bool Calling() const { return walks; }
  int FindAny(const Any& listener) const;
  void RegisterAny(const Any& listener, int order);
  void DeregisterLater(const Any& listener);
  void RemoveAt(int position);
  /// Removes those that were deregistered during a call.
  void CheckSanity();

  OrderedList<int, EventListener> listeners;
  bool propagationHalted = false, waitingForDelayedRemoval = false;

 private:
  Walk* walks = nullptr;  // the innermost
};

template <class... A>
class BaseEventList : public EventListCore {
 public:
  using Listener = Engine::Listener<A...>;
  virtual void CallListeners(A... arguments) = 0;
  /// Calls this list, for all that take a listener, such as another list.
  Listener CachedAction_CallListeners() { return Engine::Listen<&BaseEventList::CallListeners>(this); }

 protected:
  using EventListCore::EventListCore;
  static Any Erased(const Listener& listener) { return __builtin_bit_cast(Any, listener); }
  int Find(const Listener& listener) const { return FindAny(Erased(listener)); }
  void Register(const Listener& listener, int order) { RegisterAny(Erased(listener), order); }
  void CallOwnListeners(A... arguments) {
    Walk walk(*this);
    for (Any next; walk.left > 0 && walk.Next(next);) __builtin_bit_cast(Listener, next)(arguments...);
  }
};

/// Calls the newest listener first.
template <class... A>
class EventList : public BaseEventList<A...> {
  using Base = BaseEventList<A...>;

 public:
  using typename Base::Listener;
  explicit EventList(int capacity = 4) : Base(capacity) {}

  /// Nothing happens when an equal one is there. One that comes during a call waits for the next.
  void RegisterListener(const Listener& listener) {
    this->CheckSanity();
    this->Register(listener, 0);
  }
  /// During a call it stays in the list, but is called no more; so registering it again in that call is in
  /// vain.
  void DeregisterListener(const Listener& listener) { this->DeregisterLater(Base::Erased(listener)); }
  void CallListeners(A... arguments) override {
    this->CheckSanity();
    this->CallOwnListeners(arguments...);
  }
};
