// The application object: from its first scene to the end of the program.
#pragma once
#include "engine/scene/template.h"
#include "game/core/listeners/event_list.h"
#include "game/core/routine_service.h"
#include "game/core/singleton.h"

namespace Vexo {

/// A derived class calls this one's Created and Started.
class App : public SceneSingleton<App> {
 public:
  static void Describe(Engine::Description<App>& d);
  App();
  ~App() override;

  /// True when the game goes to the background, false when it is back.
  static EventList<bool>& OnApplicationPauseEvent() { return Instance().onApplicationPause; }
  static EventList<>& OnApplicationQuitEvent() { return Instance().onApplicationQuit; }
  /// From here on the services that everything uses are there.
  static bool InitializationDone();

  void Created() override;
  void Started() override;

 private:
  EventList<bool> onApplicationPause{2};
  EventList<> onApplicationQuit{2};
  std::unique_ptr<QIV::RoutineService> routineService;
};

/// Puts copies of templates below itself.
class Bootstrap : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<Bootstrap>& d);
  static bool InitializationDone();

  void Created() override {
    if (initializeOnCreation) Initialize();
  }
  /// All of its own, once in a run.
  void Initialize();
  /// That one, however often it is asked.
  void Initialize(const Engine::Template<Engine::SceneObject>& original);

 private:
  bool initializeOnCreation = true;
  std::vector<Engine::Template<Engine::SceneObject>> templatesToInitialize;
};

}  // namespace Vexo
