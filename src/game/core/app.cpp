/*
 * Connects the scene's application object to the engine: it passes pause and quit events on to
 * listeners, sets the frame rate and publishes the routine service. Independently of that, it
 * instantiates a list of templates once per run. Both parts record that they are done in one
 * shared state, which the static InitializationDone functions can read without an instance.
 */
#include "game/core/app.h"

#include "engine/app/app.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace Vexo {

void App::Describe(Engine::Description<App>& d) { d.Base<SceneSingleton<App>>(); }

void Bootstrap::Describe(Engine::Description<Bootstrap>& d) {
  d.Base<SceneBehaviour>().Fields<&Bootstrap::initializeOnCreation, &Bootstrap::templatesToInitialize>();
}

ENGINE_REGISTER(App, Bootstrap);

namespace {
struct Initialized {
  bool app = false, bootstrap = false;
};
Initialized& InitializedInThisRun() { return Engine::State::Get<Initialized>(); }
}  // namespace

App::App() = default;
App::~App() = default;

bool App::InitializationDone() { return InitializedInThisRun().app; }

void App::Created() {
  SceneSingleton::Created();
  if (&Instance() != this) return;  // the inherited function destroys a second instance
  Engine::App::OnPause().Add(onApplicationPause.CachedAction_CallListeners());
  Engine::App::OnQuit().Add(onApplicationQuit.CachedAction_CallListeners());
}

void App::Started() {
  Engine::App::SetFrameRate(60);
  routineService = std::make_unique<QIV::RoutineService>();
  // The locator gets a bare pointer while App keeps ownership, so the service must exist first.
  // The flag comes last, so that true means the service is registered.
  ServiceLocator::SetRoutineService(routineService.get());
  InitializedInThisRun().app = true;
}

bool Bootstrap::InitializationDone() { return InitializedInThisRun().bootstrap; }

void Bootstrap::Initialize() {
  // The flag belongs to the run, not to the object: a second Bootstrap instantiates nothing here,
  // even if its list differs.
  if (InitializedInThisRun().bootstrap) return;
  for (const auto& original : templatesToInitialize) Initialize(original);
  InitializedInThisRun().bootstrap = true;
}

void Bootstrap::Initialize(const Engine::Template<Engine::SceneObject>& original) {
  original.Instantiate({.parent = &Object()}).SetName(original->Name());
}

}  // namespace Vexo
