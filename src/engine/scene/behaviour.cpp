/*
 * Tracks whether a behaviour is effectively enabled, and ties its routines and delayed calls to it
 * as their owner. Changes of its own flag go through UpdateEnabled, which combines the flag with
 * the object's state and reports only real transitions. The first activation also queues the
 * behaviour in the World to be started.
 */
#include "engine/scene/behaviour.h"

#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Engine {

ENGINE_REGISTER(Behaviour);

std::string Behaviour::LogName() const {
  return object ? object->LogName() + ' ' + std::string(info->name) : std::string(info ? info->name : "");
}

void Behaviour::SetEnabled(bool value) {
  enabled = value;
  UpdateEnabled();
}

void Behaviour::UpdateEnabled() {
  if (!created) return;  // Enabled() must not be called before Created()
  // Routines end when the object becomes inactive, but go on while only the behaviour is disabled.
  if (!object->active && hasRoutines) {
    hasRoutines = false;
    StopRoutines();
  }
  const bool newValue = object->active && enabled;
  if (newValue == activeAndEnabled) return;
  // Stored before the callback, so that a nested SetEnabled compares with the new state.
  activeAndEnabled = newValue;
  CatchAndLog(this, [&] { newValue ? Enabled() : Disabled(); });
  // The callback may have destroyed or disabled this behaviour, so both are checked again.
  // isWaitingToStart prevents a second entry if it is toggled before it starts.
  if (Alive() && activeAndEnabled && !started && !isWaitingToStart) {
    isWaitingToStart = true;
    World::Current().waitingToStart.push_back(this);
  }
}

RoutineHandle Behaviour::StartRoutine(Routine routine) {
  if (!object->active) {
    Log::Error(LogName() + ": can't start a routine, as the object is inactive");
    return {};
  }
  hasRoutines = true;
  return Routines::Current().Start(*this, std::move(routine));
}
void Behaviour::StopRoutine(RoutineHandle handle) { Routines::Current().Stop(handle); }
void Behaviour::StopRoutines() { Routines::Current().StopAll(*this); }

void Behaviour::CallLater(const Listener<>& call, float seconds, float repeatInterval) {
  World::Current().delayedCalls.push_back({this, call, Frame::Time() + double(seconds), repeatInterval});
}
void Behaviour::CancelDelayedCalls(const Listener<>& call) {
  // Clearing the owner only marks the entry, so the list keeps its length during the loop.
  for (auto& c : World::Current().delayedCalls)
    if (c.owner.Get() == this && c.listener == call) c.owner = nullptr;
}
void Behaviour::CancelDelayedCalls() {
  for (auto& c : World::Current().delayedCalls)
    if (c.owner.Get() == this) c.owner = nullptr;
}

}  // namespace Engine
