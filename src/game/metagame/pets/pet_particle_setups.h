// A pet's particle effects, such as sparks. Each environment shows some of them.
#pragma once
#include "engine/render/renderer.h"

namespace QIV {

enum class PetDisplayEnvironment { Uninitialized, Island, GenericUI, PetList, InGame };

/// The particle systems that a pet shows in each environment. Some belong to several environments.
class PetParticleSetups {
 public:
  class PetParticleSetup;
  static void Describe(Engine::Description<PetParticleSetups>& d);

  bool Initialized() const { return initialized; }
  void Initialize();
  /// Shows the effects of this environment, and hides all others. Screens (GenericUI and PetList) need the
  /// layer and order at which they draw. On the island and in a level, the effects use their own.
  void SetSorting(PetDisplayEnvironment environment, int sortingLayerId, int sortingOrder);
  void SetSortingForIsland() { SetSorting(PetDisplayEnvironment::Island, 0, 0); }

  /// One effect.
  class PetParticleSetup {
   public:
    static void Describe(Engine::Description<PetParticleSetup>& d);
    /// Takes the renderer's sorting as the default.
    void Initialize();
    /// Shows or hides the effect, with its default sorting.
    void SetSorting(bool shown);
    /// Shows or hides the effect, on another layer. `sortingOrder` is added to the default order.
    void SetSorting(bool shown, int sortingLayerId, int sortingOrder);

   private:
    Engine::Ref<Engine::Renderer> pfx;
    int defaultSortingLayerId = 0, defaultSortingOrder = 0;
  };

 private:
  bool initialized = false;
  std::vector<PetParticleSetup> onIsland, onUI, inPetList, inGame;
};

}  // namespace QIV
