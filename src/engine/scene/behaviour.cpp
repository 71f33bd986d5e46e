#include "engine/scene/behaviour.h"

#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Engine {

ENGINE_REGISTER(Behaviour);

std::string Behaviour::Where() const {
  return object ? object->Where() + ' ' + std::string(info->name) : std::string(info ? info->name : "");
}

void Behaviour::SetEnabled(bool value) {
  enabled = value;
  Refresh();
}

void Behaviour::Refresh() {
  if (!created) return;  // Enabled() must not be called before Created()
  if (!object->active && std::exchange(hosting, false)) Routines::Running().StopAll(*this);
  const bool now = object->active && enabled;
  if (now == on) return;
  on = now;
  Guarded(this, [&] { now ? Enabled() : Disabled(); });
  if (Alive() && on && !started && !std::exchange(aboutToStart, true))
    World::Current().starting.push_back(this);
}

RoutineHandle Behaviour::StartRoutine(Routine routine) {
  if (!object->active) {
    Log::Error(Where() + ": can't start a routine, as the object is inactive");
    return {};
  }
  hosting = true;
  return Routines::Running().Start(*this, std::move(routine));
}
void Behaviour::StopRoutine(RoutineHandle handle) { Routines::Running().Stop(handle); }
void Behaviour::StopRoutines() { Routines::Running().StopAll(*this); }

void Behaviour::CallLater(const Listener<>& call, float seconds, float every) {
  World::Current().calls.push_back({this, call, Frame::Time() + double(seconds), every});
}
void Behaviour::CancelCalls(const Listener<>& call) {
  for (auto& c : World::Current().calls)
    if (c.owner.Get() == this && c.call == call) c.owner = nullptr;
}
void Behaviour::CancelCalls() {
  for (auto& c : World::Current().calls)
    if (c.owner.Get() == this) c.owner = nullptr;
}

}  // namespace Engine
