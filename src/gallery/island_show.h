// Shows an island's scene without the game, for the gallery, ./dev world and ./dev bench.
#pragma once
#include <map>

#include "engine/render/camera.h"
#include "game/player/islands/island_data.h"

namespace Gallery {

class IslandShow {
 public:
  struct Orbit {
    Engine::Vec3 around{0};
    float turn = 0, pitch = 27, distance = 40;
  };

  /// All islands, in the order in which the player reaches them.
  static std::vector<Engine::Asset<QIV::Metagame::IslandData>> All();

  /// Opens the island's bundle, and shows the island with no upgrade built yet. Creates a camera for it.
  /// Throws when the bundle is missing.
  explicit IslandShow(Engine::Asset<QIV::Metagame::IslandData> data, Engine::SceneObject* parent = nullptr);
  ~IslandShow();
  IslandShow(const IslandShow&) = delete;
  IslandShow& operator=(const IslandShow&) = delete;

  const QIV::Metagame::IslandData& Data() const { return *data; }
  Engine::SceneObject& Root() const { return *root; }
  Engine::Camera& Camera() const { return *camera; }
  /// In an order in which they can be built: each minor upgrade after the major upgrade that it depends on.
  const std::vector<Engine::SceneObject*>& Upgrades() const { return upgrades; }
  /// The places for pets: the island's own, and those of all upgrades.
  std::vector<Engine::SceneObject*> Places() const;

  /// Puts pets on the places, starting again at the first when there are too few places.
  void AddPets(std::size_t count);

  int Built() const { return built; }
  /// Shows the first `count` upgrades as built, without animations.
  void SetBuilt(int count);
  /// Plays the animation that builds the next upgrade.
  void BuildNext();

  /// The same view as in the game when the camera is at rest.
  Orbit RestingView() const;
  /// A close view of the upgrade's front.
  Orbit FrontViewOf(Engine::SceneObject& upgrade) const;
  void LookFrom(const Orbit& orbit);

 private:
  void ListUpgrades();

  Engine::Asset<QIV::Metagame::IslandData> data;
  std::shared_ptr<Engine::Bundle> bundle;
  Engine::Ref<Engine::SceneObject> root;
  Engine::Ref<Engine::Camera> camera;
  std::vector<Engine::SceneObject*> upgrades;
  std::map<const Engine::SceneObject*, float> cameraDistances;  // from each upgrade, for FrontViewOf
  int built = 0;
};

}  // namespace Gallery
