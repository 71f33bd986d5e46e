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
  /// Returns null if the mode has no picture. In the mode RescueAnimals, returns the picture of the largest
  /// animal in `rack`, if that is given.
  Engine::Asset<Engine::Sprite> PictureOf(GameMode mode, const RackData* rack = nullptr) const;
  /// Like PictureOf, but for an objective that is complete.
  Engine::Asset<Engine::Sprite> ReachedPictureOf(GameMode mode, const RackData* rack) const;
  /// Returns the animal's picture without the bubble around it, as large as in the rack. Null for bubbles
  /// without an animal.
  Engine::Asset<Engine::Sprite> FreedPictureOf(BubbleType animal) const;

 private:
  Vexo::GCFree::Dictionary<GameMode, Engine::Asset<Engine::Sprite>> dictionary, reached;
  Vexo::GCFree::Dictionary<BubbleType, Engine::Asset<Engine::Sprite>> animals, freedAnimals;
};

}  // namespace QIV::Gameplay
