// How the game tells what has happened: who wants to know registers a listener on a list.
#pragma once
#include "engine/base/listener.h"
#include "game/core/ordered_list.h"

/// What all listener lists share. Listeners may do anything to the list that calls them, even destroy it.
template <class... A>
class BaseEventList : public Engine::Tracked {
 public:
  using Listener = Engine::Listener<A...>;

  ~BaseEventList() override {
    for (Walk* walk = walks; walk; walk = walk->outer) walk->left = 0, walk->list = nullptr;
  }

  /// Listeners whose object is gone don't count.
  int ListenerCount() const {
    int count = 0;
    for (const auto& entry : listeners) count += !entry.listener.Dead();
    return count;
  }
  /// A running call goes on with those that are registered later in it.
  virtual void Clear() { listeners.Clear(); }
  virtual void CallListeners(A... arguments) = 0;
  /// Calls this list, for whoever asks for a listener: another list, for one.
  Listener CachedAction_CallListeners() { return Engine::Listen<&BaseEventList::CallListeners>(this); }

 protected:
  struct EventListener {
    Listener listener;
    bool deregistered = false;
  };
  /// A call on its way from the last listener to the first.
  struct Walk {
    explicit Walk(BaseEventList& list) : list(&list), outer(list.walks), left(list.listeners.Count()) {
      list.walks = this;
    }
    ~Walk() {
      if (list) list->walks = outer;
    }
    BaseEventList* list;
    Walk* outer;
    int left;  // positions below it are still to come
  };

  explicit BaseEventList(int capacity) : listeners(capacity) {}
  BaseEventList(const BaseEventList& other) : Tracked(), listeners(other.listeners) {}

  bool Calling() const { return walks; }
  int Find(const Listener& listener) const {
    for (int i = listeners.Count(); i-- > 0;)
      if (listeners.At(i).listener == listener) return i;
    return -1;
  }
  void Register(const Listener& listener, int order) {
    for (int i = listeners.Count(); i-- > 0;) {
      if (listeners[i].listener == listener) return;
      if (listeners[i].listener.Dead()) RemoveAt(i);
    }
    const int position = listeners.Add(order, {listener});
    for (Walk* walk = walks; walk; walk = walk->outer) walk->left += position < walk->left;
  }
  void RemoveAt(int position) {
    listeners.RemoveAt(position);
    for (Walk* walk = walks; walk; walk = walk->outer) walk->left -= position < walk->left;
  }
  void CallOwnListeners(A... arguments) {
    Walk walk(*this);
    while (walk.left > 0 && !propagationHalted) {
      const int i = --walk.left;
      if (i >= listeners.Count()) continue;
      const EventListener entry = listeners.At(i);  // a copy, since the list may grow
      if (entry.listener.Dead())
        RemoveAt(i);
      else if (!entry.deregistered)
        entry.listener(arguments...);
    }
  }

  OrderedList<int, EventListener> listeners;
  bool propagationHalted = false;

 private:
  Walk* walks = nullptr;  // the innermost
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
    CheckSanity();
    this->Register(listener, 0);
  }
  /// During a call it stays in the list, but is called no more; so registering it again in that call is in
  /// vain.
  void DeregisterListener(const Listener& listener) {
    CheckSanity();
    const int i = this->Find(listener);
    if (i < 0) return;
    if (this->Calling())
      this->listeners[i].deregistered = waitingForDelayedRemoval = true;
    else
      this->RemoveAt(i);
  }
  void CallListeners(A... arguments) override {
    CheckSanity();
    this->CallOwnListeners(arguments...);
  }

 private:
  void CheckSanity() {
    if (this->Calling() || !waitingForDelayedRemoval) return;
    for (int i = this->listeners.Count(); i-- > 0;)
      if (this->listeners[i].deregistered) this->RemoveAt(i);
    waitingForDelayedRemoval = false;
  }
  bool waitingForDelayedRemoval = false;
};
