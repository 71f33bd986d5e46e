// An island's scene without a game round it, to be looked at: by the gallery, ./dev world and the bench.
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

  /// As the player meets them.
  static std::vector<Engine::Asset<QIV::Metagame::IslandData>> All();

  /// Opens its bundle and shows it neglected, with a camera of its own. Throws when the bundle is missing.
  explicit IslandShow(Engine::Asset<QIV::Metagame::IslandData> data, Engine::SceneObject* parent = nullptr);
  ~IslandShow();
  IslandShow(const IslandShow&) = delete;
  IslandShow& operator=(const IslandShow&) = delete;

  const QIV::Metagame::IslandData& Data() const { return *data; }
  Engine::SceneObject& Root() const { return *root; }
  Engine::Camera& Camera() const { return *camera; }
  /// In an order in which they can be built: each minor after the major that it waits for.
  const std::vector<Engine::SceneObject*>& Upgrades() const { return upgrades; }
  /// Those that are there from the start, and those of all upgrades.
  std::vector<Engine::SceneObject*> Places() const;

  /// Puts so many pets on the places, and begins again at the first when there are too few.
  void AddPets(std::size_t count);

  int Built() const { return built; }
  /// The first so many stand at once.
  void SetBuilt(int count);
  /// Plays the building of the next one.
  void BuildNext();

  /// As the game has it at rest.
  Orbit Resting() const;
  /// Near an upgrade, from its front.
  Orbit Before(Engine::SceneObject& upgrade) const;
  void LookFrom(const Orbit& orbit);

 private:
  Engine::Asset<QIV::Metagame::IslandData> data;
  std::shared_ptr<Engine::Bundle> bundle;
  Engine::Ref<Engine::SceneObject> root;
  Engine::Ref<Engine::Camera> camera;
  std::vector<Engine::SceneObject*> upgrades;
  std::map<const Engine::SceneObject*, float> cameraDistances;  // of the flights to the upgrades
  int built = 0;
};

}  // namespace Gallery
