// Listeners for an action's outcome.
#pragma once
#include "game/core/listeners/event_list.h"

namespace QIV::Backend {

/// If a listener throws, logs the exception and calls the other listeners. The action's outcome stays the
/// same.
template <class... A>
class ActionListeners : public EventList<A...> {
 public:
  ActionListeners() : EventList<A...>(/*capacity=*/0) {}

  void CallListeners(A... arguments) override {
    this->CheckSanity();
    this->ForEachListener(
        [&](const auto& listener) { Engine::CatchAndLog(nullptr, [&] { listener(arguments...); }); });
  }
};

}  // namespace QIV::Backend
