/*
 * Sets up levels without the rest of the game. OpenGameFor stores the input service, instantiates
 * the scene and initializes it, while the scene's root puts its own services into the
 * ServiceLocator.
 */
#include "game/app/robot_game.h"

#include "engine/scene/template.h"
#include "game/core/service_locator.h"
#include "game/core/time/time.h"

namespace QIV {

ENGINE_REGISTER(RobotGame);

void RobotHost::OfferContinue(const Gameplay::ContinueOffer& offer) {
  offer.waitingLevel.OnCanceledDesperateBuy().CallListeners();
}

void RobotGame::Describe(Engine::Description<RobotGame>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&RobotGame::audioService, &RobotGame::uiService, &RobotGame::cameraService,
              &RobotGame::gameplay>();
}

void RobotGame::Created() {
  ServiceLocator::SetGameService(this);
  ServiceLocator::SetAudioService(audioService.Get());
  ServiceLocator::SetUIService(uiService.Get());
  ServiceLocator::SetCameraService(cameraService.Get());
}

Gameplay::GameplayService& RobotGame::Initialize(Gameplay::ILevelHost* host) {
  uiService->Initialize();
  // ownHost is a member, so it lives as long as this object.
  gameplay->Initialize(*this, host ? *host : ownHost);
  return *gameplay;
}

Vexo::Input::IEventInput* RobotGame::Input() const { return ServiceLocator::GetInputService(); }

void RobotGame::StartGameplay(Action onDoneStarting, Action onDoneLoading, Gameplay::GameplayMode mode) {
  // Nothing is loaded here, so both callbacks run within this call, one on each side of the
  // gameplay listeners. Either may be empty.
  if (onDoneLoading) onDoneLoading();
  onGameplayStarted.CallListeners(mode);
  if (onDoneStarting) onDoneStarting();
}

Gameplay::GameplayService& OpenGameFor(Vexo::Input::IEventInput& input, RobotGameOptions options) {
  Vexo::TimeManager::Instance();  // creates the object that advances the game's clocks
  // Set before the scene exists, so that Input() finds it even during instantiation.
  ServiceLocator::SetInputService(&input);
  const auto scene = Engine::Template<RobotGame>::Load("RobotGame");
  return scene.Instantiate({.parent = options.parent}).Initialize(options.host);
}

}  // namespace QIV
