/*
 * Loads the game's settings on first use and lists their fields for the engine's descriptions.
 */
#include "game/player/records/game_data.h"

#include "engine/base/state.h"

namespace QIV {

ENGINE_REGISTER(GameData);

namespace {
struct LoadedGameData {
  Engine::Asset<GameData> asset;
  GameData defaults;
};
}  // namespace

void GameData::Describe(Engine::Description<GameData>& d) {
  using T = GameData;
  d.Base<Resource>()
      .Fields<&T::scheduleFullLivesLocalNotificationIfUnderThisAmount, &T::registerForNotificationsAfterLevel,
              &T::desperateBuyIcon, &T::delayDesperateBuy>();
}

const GameData& GameData::Instance() {
  auto& loaded = Engine::State::Get<LoadedGameData>();
  // While the asset is missing, each call tries to load it again. The defaults live in the same
  // state object, so the returned reference does not point to a temporary.
  if (!loaded.asset) loaded.asset = Engine::Load<GameData>("Configurations/GameData");
  return loaded.asset ? *loaded.asset : loaded.defaults;
}

}  // namespace QIV
