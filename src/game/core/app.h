// The application object, which lives from the start of its scene until the program ends.
#pragma once
#include "engine/scene/template.h"
#include "game/core/listeners/event_list.h"
#include "game/core/routine_service.h"
#include "game/core/singleton.h"

namespace Vexo {

/// Derived classes that override Created or Started must call the inherited ones.
class App : public SceneSingleton<App> {
 public:
  static void Describe(Engine::Description<App>& d);
  App();
  ~App() override;

  /// Called with true when the game goes to the background, and with false when it is back.
  static EventList<bool>& OnApplicationPauseEvent() { return Instance().onApplicationPause; }
  static EventList<>& OnApplicationQuitEvent() { return Instance().onApplicationQuit; }
  /// Whether Started has run and created the routine service.
  static bool InitializationDone();

  void Created() override;
  void Started() override;

 private:
  EventList<bool> onApplicationPause{2};
  EventList<> onApplicationQuit{2};
  std::unique_ptr<QIV::RoutineService> routineService;
};

/// Instantiates templates as its children.
class Bootstrap : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<Bootstrap>& d);
  static bool InitializationDone();

  void Created() override {
    if (initializeOnCreation) Initialize();
  }
  /// Instantiates all templatesToInitialize. Only the first call of a run does anything.
  void Initialize();
  /// Each call instantiates `original` again.
  void Initialize(const Engine::Template<Engine::SceneObject>& original);

 private:
  bool initializeOnCreation = true;
  std::vector<Engine::Template<Engine::SceneObject>> templatesToInitialize;
};

}  // namespace Vexo
