// What a pet's model shows beside its body in each place: sparks, halo, the shadow on the ground.
#pragma once
#include "engine/render/renderer.h"

namespace QIV {

enum class PetDisplayEnvironment { Uninitialized, Island, GenericUI, PetList, InGame };

/// One renderer may stand in several of the lists.
class PetParticleSetups {
 public:
  class PetParticleSetup {
   public:
    static void Describe(Engine::Description<PetParticleSetup>& d);
    /// Takes the renderer's sorting as the default.
    void Initialize();
    void SetSorting(bool shown);
    /// `sortingOrder` counts from the default.
    void SetSorting(bool shown, int sortingLayerId, int sortingOrder);

   private:
    Engine::Ref<Engine::Renderer> pfx;
    int defaultSortingLayerId = 0, defaultSortingOrder = 0;
  };

  static void Describe(Engine::Description<PetParticleSetups>& d);

  bool Initialized() const { return initialized; }
  void Initialize();
  /// Shows the environment's list alone. Those of screens sort with the given layer and order.
  void SetSorting(PetDisplayEnvironment environment, int sortingLayerId, int sortingOrder);
  void SetSortingForIsland() { SetSorting(PetDisplayEnvironment::Island, 0, 0); }

 private:
  bool initialized = false;
  std::vector<PetParticleSetup> onIsland, onUI, inPetList, inGame;
};

}  // namespace QIV
