// The picture of each game mode's objective.
#pragma once
#include "engine/render/sprite.h"
#include "game/collections/dictionary.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/gameplay/contracts/rack_data.h"

namespace QIV::Gameplay {

class GameModeConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<GameModeConfiguration>& d);
  /// None when the mode has no picture. With a rack, a rescue shows the largest animal in it.
  Engine::Asset<Engine::Sprite> PictureOf(GameMode mode, const RackData* rack = nullptr) const;
  /// The same for an objective that is complete.
  Engine::Asset<Engine::Sprite> ReachedPictureOf(GameMode mode, const RackData* rack) const;
  /// Out of its glass, as large as it was in the rack; none for what is no animal.
  Engine::Asset<Engine::Sprite> FreedPictureOf(BubbleType animal) const;

 private:
  Vexo::GCFree::Dictionary<GameMode, Engine::Asset<Engine::Sprite>> dictionary, reached;
  Vexo::GCFree::Dictionary<BubbleType, Engine::Asset<Engine::Sprite>> animals, freedAnimals;
};

}  // namespace QIV::Gameplay
