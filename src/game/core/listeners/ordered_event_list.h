// Listener lists with an order, in which a listener may halt the call.
#pragma once
#include "game/core/listeners/event_list.h"

/// Calls the listener with the highest order first, among equals the newest.
template <class... A>
class OrderedEventList : public BaseEventList<A...> {
  using Base = BaseEventList<A...>;

 public:
  using typename Base::Listener;
  explicit OrderedEventList(int capacity = 4) : Base(capacity) {}

  /// Nothing happens when an equal one is there, whatever its order. One that comes during a call is called
  /// in it if a listener with a higher order is still to come.
  void RegisterListener(const Listener& listener, int order = -1) { this->Register(listener, order); }
  /// Takes the listener out before it calls it.
  void RegisterOnce(const Listener& listener, int order = -1) {
    this->Register(listener, order, /*once=*/true);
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
    this->CallOwnListeners(arguments...);
  }

  /// Those still to come in this call are left out.
  virtual void HaltEventPropagation() { this->propagationHalted = true; }
  /// Whether a listener halted the call that runs, or the last one.
  bool PropagationHalted() const { return this->propagationHalted; }
};
