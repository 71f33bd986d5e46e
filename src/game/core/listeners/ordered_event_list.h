// Listener lists that call their listeners in a given order. A listener can skip the remaining ones.
#pragma once
#include "game/core/listeners/event_list.h"

/// Calls the listener with the highest order first. If listeners have the same order, calls the newest first.
template <class... A>
class OrderedEventList : public BaseEventList<A...> {
  using Base = BaseEventList<A...>;

 public:
  using typename Base::Listener;
  explicit OrderedEventList(int capacity = 4) : Base(capacity) {}

  /// Ignores a listener that is already registered, even with another order. A listener that is registered
  /// while CallListeners runs may be called, too.
  void RegisterListener(const Listener& listener, int order = -1) { this->AddTypedListener(listener, order); }
  /// Removes the listener before calling it.
  void RegisterOnce(const Listener& listener, int order = -1) {
    this->AddTypedListener(listener, order, /*once=*/true);
  }
  void DeregisterListener(const Listener& listener) {
    if (const int i = this->Find(listener); i >= 0) this->RemoveAt(i);
  }
  void Clear() override {
    Base::Clear();
    this->propagationHalted = false;
  }
  void CallListeners(A... arguments) override {
    this->propagationHalted = false;
    this->CallEachListener(arguments...);
  }

  /// Skips the remaining listeners of the running call.
  virtual void HaltEventPropagation() { this->propagationHalted = true; }
  /// Whether a listener has halted the latest CallListeners.
  bool PropagationHalted() const { return this->propagationHalted; }
};
