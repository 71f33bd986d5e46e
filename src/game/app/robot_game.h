// The whole game for robots, which bring a hand of their own.
#pragma once
#include "engine/scene/template.h"
#include "game/app/game_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time.h"

namespace QIV {

/// Behind the start screen: the first call of StartLevel begins to play.
inline Gameplay::GameplayService& OpenGameFor(Vexo::Input::IEventInput& hand,
                                              Engine::SceneObject* parent = nullptr) {
  Vexo::TimeManager::Instance();
  ServiceLocator::SetInputService(&hand);
  const auto game = Engine::Template<GameService>::Load("GameService");
  return *game.Instantiate({.parent = parent}).Object().GetBelow<Gameplay::GameplayService>(true);
}

}  // namespace QIV
