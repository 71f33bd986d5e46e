#include "game/core/listeners/event_list.h"

EventListCore::EventListCore(int capacity) : listeners(capacity) {}

EventListCore::EventListCore(const EventListCore& other)
    : Tracked(), listeners(other.listeners), waitingForDelayedRemoval(other.waitingForDelayedRemoval) {}

EventListCore::~EventListCore() {
  for (RunningCall* running = innermostCall; running; running = running->outer)
    running->left = 0, running->list = nullptr;
}

int EventListCore::ListenerCount() const {
  int count = 0;
  for (const auto& entry : listeners) count += !entry.listener.Dead();
  return count;
}

void EventListCore::Clear() { listeners.Clear(); }

int EventListCore::FindAny(const Any& listener) const {
  for (int i = listeners.Count(); i-- > 0;)
    if (listeners.At(i).listener == listener) return i;
  return -1;
}

void EventListCore::RegisterAny(EventListener listener, int order) {
  for (int i = listeners.Count(); i-- > 0;) {
    if (listeners[i].listener == listener.listener) return;
    if (listeners[i].listener.Dead()) RemoveAt(i);
  }
  const int position = listeners.Add(order, std::move(listener));
  for (RunningCall* running = innermostCall; running; running = running->outer)
    running->left += position < running->left;
}

void EventListCore::RemoveAt(int position) {
  listeners.RemoveAt(position);
  for (RunningCall* running = innermostCall; running; running = running->outer)
    running->left -= position < running->left;
}

void EventListCore::DeregisterLater(const Any& listener) {
  CheckSanity();
  const int i = FindAny(listener);
  if (i < 0) return;
  if (Calling())
    listeners[i].deregistered = waitingForDelayedRemoval = true;
  else
    RemoveAt(i);
}

void EventListCore::CheckSanity() {
  if (Calling() || !waitingForDelayedRemoval) return;
  for (int i = listeners.Count(); i-- > 0;)
    if (listeners[i].deregistered) RemoveAt(i);
  waitingForDelayedRemoval = false;
}

bool EventListCore::RunningCall::Next(Any& next) {
  function.reset();  // may destroy the list, whose destructor sets `left` to 0
  while (left > 0 && !list->propagationHalted) {
    const int i = --left;
    if (i >= list->listeners.Count()) continue;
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
