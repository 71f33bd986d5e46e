// Pools of pet models: ServiceLocator::GetPetGraphicsPools(). To return a model, call its Despawn.
#pragma once
#include "game/core/pools/pool.h"
#include "game/metagame/pets/pet_graphics_template.h"

namespace QIV::Metagame {

/// A pool of one pet's models. They all share the same materials.
class PetGraphicsPool : public Vexo::PoolSystem::ScenePool<PetGraphicsTemplate> {
 public:
  static void Describe(Engine::Description<PetGraphicsPool>& d);
  using ScenePool::Initialize;
  void Initialize() override;

 private:
  void ItemAdded(PetGraphicsTemplate* item);

  PetGraphicsTemplate::MaterialList materialInstances;
};

class PetGraphicsPools : public Vexo::SceneBehaviour {
 public:
  using PetId = Backend::Data::PetData::PetId;
  enum class PetImageSize { Small, Medium, Large };
  static void Describe(Engine::Description<PetGraphicsPools>& d);

  /// Makes a pool with one model for each pet that has a template. Only the first call counts.
  void Initialize(Engine::Asset<PetConfiguration> petConfig);
  /// Throws before Initialize.
  const PetConfiguration& Configuration() const { return *configuration; }

  /// Returns a model set up for the island, at scale 1; null for a pet without a model, and before
  /// Initialize. Without `parent` it is a child of the pools, so that it outlives an island's scene.
  PetGraphicsTemplate* Spawn(PetId id, Engine::Vec3 position = {0, 0, 0},
                             Engine::Quat rotation = {1, 0, 0, 0}, Engine::SceneObject* parent = nullptr);
  bool HasPetTemplate(PetId id) const { return petGraphicsPoolDictionary.ContainsKey(id); }
  Engine::Asset<Engine::Sprite> GetDefaultPetImage() const;
  /// Empty objects for screens to hang a model on.
  Vexo::PoolSystem::EmptySceneObjectPool& EmptySceneObjectPool() const { return *emptySceneObjectPool; }

 private:
  using PetGraphicsPoolDictionary = Vexo::GCFree::Dictionary<PetId, PetGraphicsPool*>;

  Engine::Ref<Vexo::PoolSystem::EmptySceneObjectPool> emptySceneObjectPool;
  Engine::Asset<PetConfiguration> configuration;
  PetGraphicsPoolDictionary petGraphicsPoolDictionary;
};

}  // namespace QIV::Metagame
