/*
 * Keeps a pool of models for each pet that has a template, so that models are reused and those of
 * one pet share a set of materials. Initialize builds the pools from the configuration, and Spawn
 * looks up the pet's pool and places a model from it. Each pool hands its own copies of the
 * materials to the models added to it.
 */
#include "game/metagame/pets/pet_graphics_pools.h"

#include "game/util/enum_service.h"

namespace QIV::Metagame {

void PetGraphicsPool::Describe(Engine::Description<PetGraphicsPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(PetGraphicsPool, PetGraphicsPools);

void PetGraphicsPool::Initialize() {
  // Listens before the base class initializes, so that models added during that call are not
  // missed. The condition keeps a later call from registering the listener again.
  if (!Initialized()) OnPoolExpanded().RegisterListener(Engine::Listen<&PetGraphicsPool::ItemAdded>(this));
  ScenePool::Initialize();
}

void PetGraphicsPool::ItemAdded(PetGraphicsTemplate* item) {
  // Only the first model's materials are cloned. Later models get the same clones in the same slot
  // order, which fits because they come from one template.
  if (materialInstances.empty())
    for (const auto& material : item->Materials()) materialInstances.push_back(material->Clone());
  item->SetMaterialInstances(materialInstances);
}

void PetGraphicsPools::Describe(Engine::Description<PetGraphicsPools>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&PetGraphicsPools::emptySceneObjectPool>();
}

void PetGraphicsPools::Initialize(Engine::Asset<PetConfiguration> petConfig) {
  if (configuration) return;
  configuration = std::move(petConfig);
  petGraphicsPoolDictionary.EnsureCapacity(static_cast<int>(configuration->Config().size()));
  // Must bind by reference: the check for duplicates compares addresses, and a copy would never
  // match. If a pet is at positions 3 and 7, GetPetConfig returns the entry at 3, so the one at 7
  // is skipped.
  for (const auto& [id, pet] : configuration->Config()) {
    if (&configuration->GetPetConfig(id) != &pet) {  // GetPetConfig returns the pet's first entry
      Engine::Log::Error(std::string(Vexo::EnumService::ToName(id)) +
                         " is listed twice: only the first entry is used");
      continue;
    }
    auto* model = pet.graphicsTemplate ? pet.graphicsTemplate->Get<PetGraphicsTemplate>() : nullptr;
    if (!model) continue;
    auto& pool = Object().Add<PetGraphicsPool>();
    pool.Initialize(*model, /*capacity=*/1);
    petGraphicsPoolDictionary.Add(id, &pool);
  }
}

PetGraphicsTemplate* PetGraphicsPools::Spawn(PetId id, Engine::Vec3 position, Engine::Quat rotation,
                                             Engine::SceneObject* parent) {
  PetGraphicsPool* pool = nullptr;
  if (!petGraphicsPoolDictionary.TryGetValue(id, pool)) return nullptr;
  PetGraphicsTemplate& model = pool->Spawn(parent ? parent : &Object(), position, rotation);
  // Resets the scale first, as a scale of 0 would spoil position and rotation.
  model.GetTransform().SetLocalScale(1);
  model.GetTransform().SetPosition(position);
  model.GetTransform().SetRotation(rotation);
  return &model;
}

// Before Initialize, this returns an empty asset.
Engine::Asset<Engine::Sprite> PetGraphicsPools::GetDefaultPetImage() const {
  return configuration ? configuration->DefaultPetSprite() : nullptr;
}

}  // namespace QIV::Metagame
