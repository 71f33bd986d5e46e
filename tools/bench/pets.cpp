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

/// Returns the largest `measure` of any pet's renderer.
template <class F>
double MostOfAnyPet(F&& measure) {
  const auto pets = OpenPets();
  double most = 0;
  for (const auto& entry : pets->Config())
    most = std::max<double>(most, measure(*entry.Value.graphicsTemplate->Get<Engine::SkinnedRenderer>()));
  return most;
}

/// Returns how many milliseconds it takes to read the pets' templates and make the pools.
double MakePetPools() {
  return Bench::Microseconds(1,
                             [] {
                               const Engine::State state;
                               const auto pets = OpenPets();
                               NewPetPools().Initialize(pets);
                             }) /
         1000;
}

double PetMeshesUploadedAtTheStart() {
  const Engine::OffscreenGraphics graphics(108, 192);
  Engine::World::Current().Make("Camera").Add<Engine::Camera>();
  const auto pets = OpenPets();
  NewPetPools().Initialize(pets);
  Engine::StepFrame(1 / 60., true);
  return MostOfAnyPet(
      [](auto& renderer) { return renderer.Mesh()->IsUploaded() + renderer.CoarseMesh()->IsUploaded(); });
}

/// Heap allocations of twenty pets that are drawn, and tapped now and then.
double HeapOfBusyPets() {
  const Engine::OffscreenGraphics graphics(108, 192);
  Engine::World::Current().Make("Camera").Add<Engine::Camera>();
  const auto pets = OpenPets();
  PetGraphicsPools& pools = NewPetPools();
  pools.Initialize(pets);
  std::vector<Engine::Animator*> machines;
  for (std::size_t i = 0; i < 20; ++i)
    machines.push_back(pools.Spawn(pets->Config()[i].Key, {0, 0, 5})->AnimationStateMachine());
  const auto tapAll = [&] {
    for (Engine::Animator* machine : machines)
      QIV::Metagame::AnimationParameterExtension::TriggerAnimation(
          QIV::Metagame::AnimationParameter::breathe_tapped_B, *machine);
    for (int frame = 0; frame < 50; ++frame) Engine::StepFrame(1 / 20., true);
  };
  for (int i = 0; i < 4; ++i) tapAll();  // until the draw list has its full size
  return Bench::Allocations(2, tapAll);
}

const Bench::Figure finePet("pets: triangles of the largest detailed model", "", Bench::AtMost(8000), [] {
  return MostOfAnyPet([](auto& renderer) { return renderer.Mesh()->TriangleCount(); });
});
const Bench::Figure coarsePet("pets: triangles of the largest simple model", "", Bench::AtMost(2500), [] {
  return MostOfAnyPet([](auto& renderer) { return renderer.CoarseMesh()->TriangleCount(); });
});
const Bench::Figure petPools("pets: time to create all pools", "ms", Bench::AtMost(50), MakePetPools);
const Bench::Figure petUploads("pets: meshes uploaded before they are shown", "", Bench::AtMost(0),
                               PetMeshesUploadedAtTheStart);
const Bench::Figure petHeap("pets: allocations when 20 are tapped", "", Bench::AtMost(0), HeapOfBusyPets);

}  // namespace
