// Runs routines for classes that are not behaviours. The routines survive scene changes.
#pragma once
#include <functional>

#include "game/core/scene_behaviour.h"

namespace com::kvib::lib::routine {

class IRoutineService {
 public:
  virtual ~IRoutineService() = default;
  /// Runs the routine up to its first wait before returning.
  virtual Engine::RoutineHandle StartRoutine(Engine::Routine routine) = 0;
  virtual void StopRoutine(Engine::RoutineHandle handle) = 0;
};

/// All routines of RoutineService run on this behaviour.
class RoutineExecuter : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<RoutineExecuter>& d) { d.Base<Vexo::SceneBehaviour>(); }
};

class RoutineService : public Engine::Tracked, public IRoutineService {
 public:
  RoutineService();

  Engine::RoutineHandle StartRoutine(Engine::Routine routine) override;
  void StopRoutine(Engine::RoutineHandle handle) override;
  /// `delay` is in seconds of game time.
  Engine::RoutineHandle ExecuteWithDelay(std::function<void()> action, float delay);

 private:
  static Engine::Routine Delayed(std::function<void()> action, float delay);
  Engine::Ref<RoutineExecuter> executer;
};

}  // namespace com::kvib::lib::routine

namespace QIV {
using com::kvib::lib::routine::RoutineService;
}
