/*
 * Lets listeners receive an object's pointer events, whether these come from a pointer or from a
 * call to Send.
 */
#include "engine/ui/event_trigger.h"

namespace Engine {

ENGINE_REGISTER(EventTrigger);

void EventTrigger::Describe(Description<EventTrigger>& d) {
  d.Base<PointerTarget>()
      .Fields<&EventTrigger::OnDown, &EventTrigger::OnUp, &EventTrigger::OnClick, &EventTrigger::OnEnter,
              &EventTrigger::OnExit, &EventTrigger::OnDrag>();
}

bool EventTrigger::HasListeners() const {
  for (auto* event : {&OnDown, &OnUp, &OnClick, &OnEnter, &OnExit, &OnDrag})
    if (!event->Empty()) return true;
  return false;
}

// `kind` is used as an index without a check, so it must be one of the enumerators.
void EventTrigger::Send(Kind kind, const Pointer& pointer) {
  // In the order of Kind.
  Event<const Pointer&>* events[] = {&OnDown, &OnUp, &OnClick, &OnEnter, &OnExit, &OnDrag};
  (*events[static_cast<int>(kind)])(pointer);
}

}  // namespace Engine
