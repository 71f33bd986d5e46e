/*
 * Hands routines to a RoutineExecuter, which the constructor puts on an object of its own. A plain
 * function can be delayed too, as ExecuteWithDelay wraps it in a routine.
 */
#include "game/core/routine_service.h"

#include "engine/scene/world.h"

namespace com::kvib::lib::routine {

ENGINE_REGISTER(RoutineExecuter);

RoutineService::RoutineService() {
  auto& world = Engine::World::Current();
  Engine::SceneObject& object = world.Make("RoutineExecuter");
  executer = &object.Add<RoutineExecuter>();
  world.KeepForever(object);
}

Engine::RoutineHandle RoutineService::StartRoutine(Engine::Routine routine) {
  return executer->StartRoutine(std::move(routine));
}
void RoutineService::StopRoutine(Engine::RoutineHandle handle) {
  if (executer) executer->StopRoutine(handle);
}
Engine::RoutineHandle RoutineService::ExecuteWithDelay(std::function<void()> action, float delay) {
  return StartRoutine(Delayed(std::move(action), delay));
}
// Takes the function by value, so that the coroutine owns a copy during the wait. A reference
// could dangle by then.
Engine::Routine RoutineService::Delayed(std::function<void()> action, float delay) {
  co_await Engine::Seconds(delay);
  if (action) action();
}

}  // namespace com::kvib::lib::routine
