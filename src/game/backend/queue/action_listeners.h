// Listeners for an action's outcome.
#pragma once
#include "game/core/listeners/event_list.h"

namespace QIV::Backend {

/// An exception is logged and ends only the listener that threw it: it doesn't turn a success into a failure.
template <class... A>
class ActionListeners : public EventList<A...> {
 public:
  ActionListeners() : EventList<A...>(/*capacity=*/0) {}

  void CallListeners(A... arguments) override {
    this->CheckSanity();
    this->CallEach([&](const auto& listener) { Engine::Guarded(nullptr, [&] { listener(arguments...); }); });
  }
};

}  // namespace QIV::Backend
