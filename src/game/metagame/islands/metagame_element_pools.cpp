/*
 * Assembles pets on spawn points from pooled parts, and plays particles and camera flashes from
 * further pools. Initialize must run before SpawnPet, which passes the stored game service on to
 * the pet. SpawnPet nests the parts, with a holder under the spawn point and the other parts in
 * the holder's container, and records the point so that Clear can empty it later. The particle
 * functions search a list of pools by kind, after bringing the sprite of CI particles up to date.
 */
#include "game/metagame/islands/metagame_element_pools.h"

#include "game/metagame/islands/pet_spawn_point.h"
#include "game/ui/sprite_configuration.h"

namespace QIV::Metagame {

using Vexo::PoolSystem::PFX::ParticlePoolItem;

ENGINE_REGISTER(MetaGameElementPools);

namespace {
/// Gives the item the position, rotation and scale of its parent.
template <class Item>
Item& FitToParent(Item& item) {
  Engine::Transform& transform = item.GetTransform();
  // These values are relative to the parent, so the item must already be attached to it.
  transform.SetLocalPosition(Engine::Vec3(0));
  transform.SetLocalAngles(Engine::Vec3(0));
  transform.SetLocalScale(1);
  return item;
}
}  // namespace

void MetaGameElementPools::Describe(Engine::Description<MetaGameElementPools>& d) {
  using Self = MetaGameElementPools;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::metagameParticlePools, &Self::petConfig, &Self::dooberEmitterPool,
              &Self::speechBubblePool, &Self::petHolderPool, &Self::cameraFlashPool,
              &Self::petGraphicsPool>();
}

// May be called again: pools that are already initialized are skipped, but the game service is
// replaced.
void MetaGameElementPools::Initialize(IGameService& game) {
  gameService = &game;
  const auto initializeOnce = [](auto& pool) {
    if (!pool->Initialized()) pool->Initialize();
  };
  initializeOnce(dooberEmitterPool);
  initializeOnce(speechBubblePool);
  initializeOnce(petHolderPool);
  initializeOnce(cameraFlashPool);
  for (MetagameParticlePool& entry : metagameParticlePools) initializeOnce(entry.Value);
  petGraphicsPool->Initialize(petConfig);  // does nothing if it is initialized already
}

Vexo::PoolSystem::EmptySceneObjectPool& MetaGameElementPools::EmptySceneObjectPool() const {
  return petGraphicsPool->EmptySceneObjectPool();
}

Pet* MetaGameElementPools::SpawnPet(PetSpawnPoint& spawnPoint, PetId id, bool randomizeWelcomeAnimation) {
  // Checked before anything is taken from a pool, so a null result leaves nothing to give back.
  // IslandService::PlacePet then frees the spawn point.
  if (!petGraphicsPool->HasPetTemplate(id)) {
    if (!petConfig->HasPet(id))  // known pets may lack a model
      Engine::Log::Error("Pet" + std::to_string(static_cast<int>(id)) + " has no model, so it is not placed");
    return nullptr;
  }
  Pet& holder = FitToParent(petHolderPool->Spawn(&spawnPoint.SpawnContainer()));
  Engine::SceneObject* container = &holder.Container();
  // FitToParent overwrites the position and rotation that are passed here.
  PetGraphicsTemplate& graphics =
      FitToParent(*petGraphicsPool->Spawn(id, /*position=*/{0, 0, 0}, /*rotation=*/{1, 0, 0, 0}, container));
  graphics.Initialize(petConfig->Scaling());
  DooberEmitter& emitter = FitToParent(dooberEmitterPool->Spawn(container));
  SpeechBubble& bubble = FitToParent(speechBubblePool->Spawn(container));
  // Comes after the other spawns, as the holder needs the emitter and the state machine of the
  // graphics.
  holder.Initialize(*gameService, petConfig->Scaling().IslandScale(), id, &emitter,
                    graphics.AnimationStateMachine(), randomizeWelcomeAnimation);
  spawnPoint.PlacePet(graphics, holder, emitter, bubble);
  usedSpawnPoints.push_back(&spawnPoint);
  return &holder;
}

void MetaGameElementPools::Clear() {
  for (const auto& spawnPoint : usedSpawnPoints)
    if (spawnPoint) spawnPoint->Clear();
  usedSpawnPoints.clear();
}

/// Does nothing unless `kind` is CI. These particles show the item that players collect in the current event,
/// so their sprite changes from event to event.
void MetaGameElementPools::UpdateCollectibleSprite(ParticleKind kind) {
  if (kind != ParticleKind::CI) return;
  const Engine::Asset<Engine::Sprite> sprite = SpriteConfiguration::Instance()->GetItemSprite(ItemType::CI);
  // Without a sprite for the item, the particles keep the one they have.
  if (!sprite) return;
  for (MetagameParticlePool& entry : metagameParticlePools) {
    if (entry.Key != kind) continue;
    // Particles that are already playing aren't changed, so the update has to come before a spawn.
    const auto setSprite = [&](ParticlePoolItem& item) {
      item.Get<Engine::ParticleSystem>()->SetSprite(sprite);
    };
    setSprite(*entry.Value->Template());                       // for items that the pool makes later
    entry.Value->ExcecuteActionOnAllInactiveItems(setSprite);  // for those that wait in the pool
  }
}

void MetaGameElementPools::SpawnParticle(ParticleKind kind, Engine::Vec3 position) {
  UpdateCollectibleSprite(kind);
  // Spawns one particle for each entry of this kind: two entries give two particles, and none
  // gives nothing.
  for (MetagameParticlePool& entry : metagameParticlePools)
    if (entry.Key == kind) entry.Value->Spawn(position);
}

MetaGameElementPools::ParticlePool* MetaGameElementPools::GetParticlePool(ParticleKind kind) {
  UpdateCollectibleSprite(kind);
  // Stays null if no entry has this kind. If several do, the last one wins.
  ParticlePool* lastPool = nullptr;
  for (MetagameParticlePool& entry : metagameParticlePools)
    if (entry.Key == kind) lastPool = entry.Value.Get();
  return lastPool;
}

void MetaGameElementPools::SpawnCameraFlash(std::function<void()> onDespawn, Engine::Vec3 position) {
  StartRoutine(AwaitCameraFlash(&cameraFlashPool->Spawn(position), std::move(onDespawn)));
}

// Takes its parameters by value, so they live in the coroutine's frame during the wait.
Engine::Routine MetaGameElementPools::AwaitCameraFlash(Engine::Ref<ParticlePoolItem> flash,
                                                       std::function<void()> onDespawn) {
  co_await Engine::Until(
      [&] { return !flash || flash->CurrentState() == ParticlePoolItem::State::Despawned; });
  if (onDespawn) onDespawn();
}

}  // namespace QIV::Metagame
