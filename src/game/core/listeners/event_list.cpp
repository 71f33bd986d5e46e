#include "game/core/listeners/event_list.h"

EventListCore::EventListCore(int capacity) : listeners(capacity) {}

EventListCore::EventListCore(const EventListCore& other)
    : Tracked(), listeners(other.listeners), waitingForDelayedRemoval(other.waitingForDelayedRemoval) {}

EventListCore::~EventListCore() {
  // Calls that are still running stop after their current listener.
  for (RunningCall* running = innermostCall; running; running = running->outer)
    running->remaining = 0, running->list = nullptr;
}

int EventListCore::ListenerCount() const {
  int count = 0;
  for (const auto& entry : listeners) count += !entry.listener.Dead();
  return count;
}

void EventListCore::Clear() { listeners.Clear(); }

int EventListCore::FindListener(const AnyListener& listener) const {
  for (int i = listeners.Count(); i-- > 0;)
    if (listeners.At(i).listener == listener) return i;
  return -1;
}

void EventListCore::AddListener(EventListener listener, int order) {
  for (int i = listeners.Count(); i-- > 0;) {
    if (listeners[i].listener == listener.listener) return;  // registered already
    if (listeners[i].listener.Dead()) RemoveAt(i);
  }
  const int position = listeners.Add(order, std::move(listener));
  // A running call goes from the last listener to the first: those below `remaining` are still to be called.
  // If the new listener was inserted among them, they are one more.
  for (RunningCall* running = innermostCall; running; running = running->outer)
    if (position < running->remaining) ++running->remaining;
}

void EventListCore::RemoveAt(int position) {
  listeners.RemoveAt(position);
  for (RunningCall* running = innermostCall; running; running = running->outer)
    if (position < running->remaining) --running->remaining;
}

void EventListCore::DeregisterSafely(const AnyListener& listener) {
  CheckSanity();  // removes what was deregistered during an earlier call
  const int i = FindListener(listener);
  if (i < 0) return;
  if (IsCalling())
    listeners[i].deregistered = waitingForDelayedRemoval = true;
  else
    RemoveAt(i);
}

void EventListCore::CheckSanity() {
  if (IsCalling() || !waitingForDelayedRemoval) return;
  for (int i = listeners.Count(); i-- > 0;)
    if (listeners[i].deregistered) RemoveAt(i);
  waitingForDelayedRemoval = false;
}

bool EventListCore::RunningCall::Next(AnyListener& next) {
  // The previous listener has returned, so its function may go. This may destroy the list, whose destructor
  // sets `remaining` to 0.
  function.reset();
  while (remaining > 0 && !list->propagationHalted) {
    const int i = --remaining;
    if (i >= list->listeners.Count()) continue;  // a listener has cleared the list
    const EventListener entry = list->listeners.At(i);
    if (entry.deregistered) continue;
    if (entry.once || entry.listener.Dead()) list->RemoveAt(i);
    if (entry.listener.Dead()) continue;
    next = entry.listener;
    function = entry.function;
    return true;
  }
  return false;
}
