// The picture of each game mode's objective.
#pragma once
#include "engine/render/sprite.h"
#include "game/collections/dictionary.h"
#include "game/gameplay/contracts/game_mode.h"

namespace QIV::Gameplay {

class GameModeConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<GameModeConfiguration>& d);
  /// None when the mode has no picture.
  Engine::Asset<Engine::Sprite> PictureOf(GameMode mode) const;

 private:
  Vexo::GCFree::Dictionary<GameMode, Engine::Asset<Engine::Sprite>> dictionary;
};

}  // namespace QIV::Gameplay
