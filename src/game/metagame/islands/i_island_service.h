// The interface of the loaded island, for screens and tutorials: IGameService::Island().
#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "engine/base/tracked.h"

namespace QIV::Metagame {

class IslandData;
class Pet;
class PetSpawnPoint;

class IIslandService {
 public:
  virtual ~IIslandService() = default;

  virtual const std::vector<Engine::Ref<Pet>>& Pets() const = 0;
  /// Empty when nothing can be recoloured here.
  virtual std::span<const Engine::Colour> ColorsForItemCustomisation() const = 0;
  /// Null except during a feeding.
  virtual PetSpawnPoint* PetFeedingSpawnPoint() const = 0;
  virtual Metagame::IslandData* IslandData() const = 0;

  /// Hides threats and the coins over pets, so that nothing distracts the player.
  virtual void KeepViewClear(bool clear) = 0;
  /// Feeds all pets. The camera flies to one of them, which then waits for a tap.
  virtual void FeedPets() = 0;
  /// Shows the arrival of the pet that was just bought, if there is one.
  virtual void SpawnLatestPurchasedPet() = 0;
  /// If an upgrade's toaster is open, the next tap closes it and does nothing else.
  virtual void IslandUpgradeCompletedForceInput() = 0;
  virtual void InstantlyUpgradeToCurrentIslandUpgrades() = 0;
  virtual void ShowIslandUpgradeCompletedToaster(std::string_view upgradeId) = 0;
};

}  // namespace QIV::Metagame
