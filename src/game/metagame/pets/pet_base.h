// The base class of pets on islands and in levels. It plays idle motions.
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/i_gameplay_component.h"
#include "game/core/pools/pool_item.h"
#include "game/metagame/pets/pet_animation.h"

namespace QIV {

class PetBase : public Vexo::PoolSystem::ScenePoolItem,
                public Vexo::PoolSystem::IPoolable,
                public Gameplay::IGameplayComponent {
 public:
  static void Describe(Engine::Description<PetBase>& d);

  void Spawned() override {}
  void Despawned() override { Clear(); }
  void Update() override;
  void Clear() override {}

 protected:
  /// True while the pet rolls over or walks, so that a tap doesn't interrupt that.
  bool IgnoresTappedAnimation() const;
  /// Plays one of the animations in the table. Some of them let the pet lie down on its back, or get up
  /// again.
  void PlayRandomAnimation(Metagame::PetAnimationSettings::PetAnimationProbabilityRange& table);

  Engine::Ref<Engine::Animator> animator;  // belongs to the pet's model
  Engine::Asset<Metagame::PetAnimationSettings> settings;
  /// One of the tables of `settings`.
  Metagame::PetAnimationSettings::PetAnimationProbabilityRange* randomAnimationProbabilities = nullptr;
  bool petIsPlayingOnBackAnimations = false;  // whether the pet lies on its back
  IGameService* gameService = nullptr;

 private:
  std::vector<std::string> ignoreTappedAnimationWhileInThisAnimation{"cat_roll_exit", "cat_roll_enter",
                                                                     "cat_walk_fwd"};
  Metagame::IdleAnimationTimer idleTimer;
};

}  // namespace QIV
