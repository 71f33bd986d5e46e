// The pools for an island's pets and effects.
#pragma once
#include <functional>

#include "game/core/pools/particle_pool_item.h"
#include "game/metagame/islands/pet.h"
#include "game/metagame/islands/speech_bubble.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "game/util/key_value_pair.h"

namespace QIV::Metagame {

class PetSpawnPoint;

enum class ParticleKind : std::int32_t {
  Fireworks = 0,
  WaterSplash = 1,
  Dust = 2,
  XP = 3,  // flies to a counter of the island screen
  Coins = 4,
  MiniFireworks = 5,
  CollectionEventItem = 6,
  MetaBarStar = 7,
  CI = 8,  // shows the collectible of the running event
};
Engine::Enum<ParticleKind::Fireworks, ParticleKind::CI> Names(ParticleKind);

/// Spawns the pets and effects of the islands. The pools are set up in content/game/islands/Pools.tree. They
/// belong to the MetagameService, so they outlive the islands.
class MetaGameElementPools : public Vexo::SceneBehaviour {
 public:
  using PetId = Backend::Data::PetData::PetId;
  using ParticlePool = Vexo::PoolSystem::ScenePool<Vexo::PoolSystem::PFX::ParticlePoolItem>;
  static void Describe(Engine::Description<MetaGameElementPools>& d);

  /// May be called again at no cost.
  void Initialize(IGameService& game);
  Metagame::PetGraphicsPools& PetGraphicsPools() const { return *petGraphicsPool; }
  Vexo::PoolSystem::EmptySceneObjectPool& EmptySceneObjectPool() const;

  /// Returns null for a pet without a model. Also logs an error if the pet isn't in PetConfiguration.
  Pet* SpawnPet(PetSpawnPoint& spawnPoint, PetId id, bool randomizeWelcomeAnimation);
  /// Returns all pets and their parts to the pools.
  void Clear();

  /// Spawns one effect from every pool of that kind.
  void SpawnParticle(ParticleKind kind, Engine::Vec3 position);
  /// Returns the last pool of that kind in `metagameParticlePools`, or null if there is none.
  ParticlePool* GetParticlePool(ParticleKind kind);
  /// Calls back once, when the flash is over.
  void SpawnCameraFlash(std::function<void()> onDespawn, Engine::Vec3 position);

 private:
  using MetagameParticlePool = Vexo::Data::KeyValuePair<ParticleKind, Engine::Ref<ParticlePool>>;
  void UpdateCollectibleSprite(ParticleKind kind);
  Engine::Routine AwaitCameraFlash(Engine::Ref<Vexo::PoolSystem::PFX::ParticlePoolItem> flash,
                                   std::function<void()> onDespawn);

  std::vector<MetagameParticlePool> metagameParticlePools;
  Engine::Asset<PetConfiguration> petConfig;
  Engine::Ref<DooberEmitterPool> dooberEmitterPool;
  Engine::Ref<SpeechBubblePool> speechBubblePool;
  Engine::Ref<PetHolderPool> petHolderPool;
  Engine::Ref<ParticlePool> cameraFlashPool;
  Engine::Ref<Metagame::PetGraphicsPools> petGraphicsPool;

  std::vector<Engine::Ref<PetSpawnPoint>> usedSpawnPoints;  // the places of all spawned pets
  Engine::Ref<IGameService> gameService;
};

}  // namespace QIV::Metagame
