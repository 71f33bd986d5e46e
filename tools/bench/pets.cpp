#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/base/state.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/skinned_renderer.h"
#include "engine/scene/world.h"
#include "game/metagame/pets/pet_animation.h"
#include "game/metagame/pets/pet_graphics_pools.h"

namespace {

using QIV::PetConfiguration;
using QIV::Metagame::PetGraphicsPools;

Engine::Asset<PetConfiguration> OpenPets() {
  Engine::OpenContent();
  return Engine::Load<PetConfiguration>(PetConfiguration::path);
}

PetGraphicsPools& NewPetPools() {
  return Engine::Template<PetGraphicsPools>::Load("pets/Pools").Instantiate();
}

/// Calls `measure` with the renderer of each pet, and returns the largest result.
template <class F>
double LargestOfAnyPet(F&& measure) {
  const auto pets = OpenPets();
  double largest = 0;
  for (const auto& entry : pets->Config())
    largest =
        std::max<double>(largest, measure(*entry.Value.graphicsTemplate->Get<Engine::SkinnedRenderer>()));
  return largest;
}

/// Returns how many milliseconds it takes to read the pets' templates and make the pools.
double MillisecondsToMakePools() {
  return Bench::MillisecondsPerCall(/*calls=*/1, [] {
    const Engine::State state;
    const auto pets = OpenPets();
    NewPetPools().Initialize(pets);
  });
}

/// Counts each pet's meshes that are on the GPU although no pet has been shown yet. Returns the largest
/// count.
double MeshesUploadedTooEarly() {
  const Engine::OffscreenGraphics graphics(108, 192);
  Engine::World::Current().Make("Camera").Add<Engine::Camera>();
  const auto pets = OpenPets();
  NewPetPools().Initialize(pets);
  Engine::StepFrame(1 / 60., /*draw=*/true);
  const auto countUploadedMeshes = [](auto& renderer) {
    return renderer.Mesh()->IsUploaded() + renderer.CoarseMesh()->IsUploaded();
  };
  return LargestOfAnyPet(countUploadedMeshes);
}

/// Returns the heap allocations when twenty pets are tapped, and then drawn for 50 frames.
double AllocationsOfDrawnPets() {
  const Engine::OffscreenGraphics graphics(108, 192);
  Engine::World::Current().Make("Camera").Add<Engine::Camera>();
  const auto pets = OpenPets();
  PetGraphicsPools& pools = NewPetPools();
  pools.Initialize(pets);
  std::vector<Engine::Animator*> animators;
  for (std::size_t i = 0; i < 20; ++i)
    animators.push_back(pools.Spawn(pets->Config()[i].Key, {0, 0, 5})->AnimationStateMachine());
  const auto tapAllAndDraw = [&] {
    for (Engine::Animator* animator : animators)
      QIV::Metagame::AnimationParameterExtension::TriggerAnimation(
          QIV::Metagame::AnimationParameter::breathe_tapped_B, *animator);
    for (int frame = 0; frame < 50; ++frame) Engine::StepFrame(1 / 20., /*draw=*/true);
  };
  for (int i = 0; i < 4; ++i) tapAllAndDraw();  // until the draw list has its full size
  return Bench::AllocationsPerCall(/*calls=*/2, tapAllAndDraw);
}

const Bench::Figure finePet("pets: triangles of the largest detailed model", "", Bench::AtMost(8000), [] {
  return LargestOfAnyPet([](auto& renderer) { return renderer.Mesh()->TriangleCount(); });
});
const Bench::Figure coarsePet("pets: triangles of the largest simple model", "", Bench::AtMost(2500), [] {
  return LargestOfAnyPet([](auto& renderer) { return renderer.CoarseMesh()->TriangleCount(); });
});
const Bench::Figure petPools("pets: time to create all pools", "ms", Bench::AtMost(50),
                             MillisecondsToMakePools);
const Bench::Figure petUploads("pets: meshes uploaded before they are shown", "", Bench::AtMost(0),
                               MeshesUploadedTooEarly);
const Bench::Figure petHeap("pets: allocations when 20 are tapped", "", Bench::AtMost(0),
                            AllocationsOfDrawnPets);

}  // namespace
