#include "game/core/listeners/event_list.h"

EventListCore::EventListCore(int capacity) : listeners(capacity) {}

EventListCore::EventListCore(const EventListCore& other)
    : Tracked(), listeners(other.listeners), waitingForDelayedRemoval(other.waitingForDelayedRemoval) {}

EventListCore::~EventListCore() {
  // Calls that are still running stop after their current listener.
  for (RunningCall* running = innermostCall; running; running = running->outer) {
    running->remaining = 0;
    running->list = nullptr;
  }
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
  if (!IsCalling()) return RemoveAt(i);
  listeners[i].deregistered = true;
  waitingForDelayedRemoval = true;
}

void EventListCore::CheckSanity() {
  if (IsCalling() || !waitingForDelayedRemoval) return;
  for (int i = listeners.Count(); i-- > 0;)
    if (listeners[i].deregistered) RemoveAt(i);
  waitingForDelayedRemoval = false;
}

EventListCore::EventListener EventListCore::ListenerToCall(int position) {
  if (position >= listeners.Count()) return {};  // a listener has cleared the list
  EventListener entry = listeners.At(position);
  if (entry.deregistered) return {};
  if (entry.once || entry.listener.Dead()) RemoveAt(position);
  return entry;
}

bool EventListCore::RunningCall::Next(AnyListener& next) {
  // Releases the function of the previous listener, which has returned. A function also owns what it has
  // captured. That may include the owner of this list, so this line can destroy the list.
  function.reset();
  if (!list) return false;  // set to null when the list was destroyed
  while (remaining > 0 && !list->propagationHalted) {
    --remaining;
    const EventListener entry = list->ListenerToCall(remaining);
    if (entry.listener.Dead()) continue;
    next = entry.listener;
    function = entry.function;  // keeps the function alive during its call
    return true;
  }
  return false;
}
