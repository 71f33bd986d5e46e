// Draws the pictures of pets for ./dev world: how they look, and how they move.
#include <map>

#include "game/metagame/pets/pet_animation.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "world/sheets.h"

namespace WorldTool {

namespace {

using Engine::Bitmap;
using QIV::PetGraphicsTemplate;
using QIV::Metagame::AnimationParameter;
using PetId = QIV::PetConfiguration::PetId;
namespace Parameters = QIV::Metagame::AnimationParameterExtension;

const std::map<int, std::string> islandNames{{8, "KettleCove"}, {2, "Mistwood"},        {1, "LanternBay"},
                                             {7, "Hushpeak"},   {9, "CloverSteps"},     {10, "Nightmarket"},
                                             {11, "Snorewell"}, {12, "WhistlingSands"}, {13, "Emberfield"},
                                             {14, "Moonmill"},  {15, "LastLantern"}};
constexpr int petsPerRow = 6, picturesPerStrip = 8;

/// The pools of pet models, and a camera to photograph them.
class PetStudio {
 public:
  explicit PetStudio(Engine::TestWorld& world)
      : pools(
            *world.Place("Pets from=pets/Pools +DelayedEventCaller").Get<QIV::Metagame::PetGraphicsPools>()),
        camera(*world.Place("Camera +Camera fieldOfView=12 samples=4 background=#5a60a4 enabled=no")
                    .Get<Engine::Camera>()) {
    pools.Initialize(Engine::Load<QIV::PetConfiguration>(QIV::PetConfiguration::path));
  }

  /// From where the camera looks at the pet.
  struct View {
    float degreesAbove, degreesAside;
    float visibleHeight;  // in units
  };
  void Aim(const View& view) {
    const float distance = view.visibleHeight / 2 / std::tan(glm::radians(camera.FieldOfView() / 2));
    camera.GetTransform().SetAngles({view.degreesAbove, view.degreesAside, 0});
    camera.GetTransform().SetPosition(Engine::Vec3(0, view.visibleHeight * 0.42f, 0) -
                                      camera.GetTransform().Forward() * distance);
  }

  PetGraphicsTemplate& Spawn(PetId id) {
    PetGraphicsTemplate& pet = *pools.Spawn(id);
    pet.AnimationStateMachine()->Play("Idle");
    return pet;
  }

  QIV::Metagame::PetGraphicsPools& pools;
  Engine::Camera& camera;
};

struct PetPictures {
  std::vector<Bitmap> onScreens;
  std::vector<Bitmap> locked;  // dark, as in the list of pets
  std::vector<Bitmap> small;   // from above, and from two sides
};

/// Adds pictures of the pet to all lists: from above and two sides, as on screens, and as a locked pet.
void PhotographPet(Engine::TestWorld& world, PetStudio& studio, PetId id, PetPictures& pictures) {
  PetGraphicsTemplate& pet = studio.Spawn(id);
  world.Step();
  for (const float degreesAside : {20.f, 140.f}) {
    studio.Aim({.degreesAbove = 33, .degreesAside = degreesAside, .visibleHeight = 2.75f});
    pictures.small.push_back(Photograph(studio.camera, 165, 200));
  }

  pet.SetupForEnvironment(QIV::PetDisplayEnvironment::GenericUI, /*sortingLayerId=*/0, /*sortingOrder=*/0);
  world.Step();
  studio.Aim({.degreesAbove = 7, .degreesAside = 12, .visibleHeight = 2.6f});
  pictures.onScreens.push_back(Photograph(studio.camera, 330, 420));

  const QIV::PetShadowingColors usualDarkColours{};
  pet.Inject(usualDarkColours);  // for LockedShadowing below
  pet.SetupForEnvironment(QIV::PetDisplayEnvironment::PetList, /*sortingLayerId=*/0, /*sortingOrder=*/0,
                          /*cutoffs=*/{}, QIV::PetShadowing::LockedShadowing);
  world.Play(0.05);
  studio.Aim({.degreesAbove = 4, .degreesAside = 0, .visibleHeight = 2.75f});
  pictures.locked.push_back(Photograph(studio.camera, 220, 280));
  pet.Despawn();
}

/// Draws three sheets with the pets of each island: pets-ISLAND.png, pets-ISLAND-shadow.png (as locked pets)
/// and pets-ISLAND-small.png.
void DrawPets(Engine::TestWorld& world, const Request& request) {
  PetStudio studio(world);
  for (const auto& [island, name] : islandNames) {
    if (!request.Includes(name)) continue;
    PetPictures pictures;
    for (const auto& [id, config] : studio.pools.Configuration().Config())
      if (config.islandId == island) PhotographPet(world, studio, id, pictures);
    request.Save("pets-" + name, ArrangeInGrid(pictures.onScreens, petsPerRow));
    request.Save("pets-" + name + "-shadow", ArrangeInGrid(pictures.locked, petsPerRow));
    request.Save("pets-" + name + "-small", ArrangeInGrid(pictures.small, 2 * petsPerRow));
  }
}

/// A row of pictures that shows an animation. Some animations need another one before them: a pet must lie
/// down before it can get up. This one isn't shown.
struct Strip {
  AnimationParameter animation;
  float seconds;  // how much of the animation is shown
  AnimationParameter playedBefore = AnimationParameter::none;
};

/// Lets a pet play the strip's animation, and adds pictures of it.
void AddStrip(Engine::TestWorld& world, PetStudio& studio, PetId id, const Strip& strip,
              std::vector<Bitmap>& pictures) {
  PetGraphicsTemplate& pet = studio.Spawn(id);
  Engine::Animator& animator = *pet.AnimationStateMachine();
  Parameters::TriggerAnimation(strip.playedBefore, animator);
  world.Play(strip.playedBefore == AnimationParameter::none ? 0.1 : 1.5);
  Parameters::TriggerAnimation(strip.animation, animator);
  for (int i = 0; i < picturesPerStrip; ++i) {
    world.Play(strip.seconds / picturesPerStrip);
    pictures.push_back(Photograph(studio.camera, 240, 310));
  }
  pet.Despawn();
}

/// A picture file with a row for each animation, such as motions-rest.png.
struct MotionSheet {
  std::string name;
  std::vector<Strip> strips;
};

/// Returns which animations each sheet shows, and for how many seconds.
std::vector<MotionSheet> MotionSheets() {
  using enum AnimationParameter;
  return {{"rest",
           {{breathe_lookAround, 2.6f},
            {breathe_turnAround, 1.9f},
            {breathe_Sway, 2.4f},
            {onBack_enter, 1.6f},
            {onBack_exit, 1.1f, /*playedBefore=*/onBack_enter},
            {walk_fwd, 0.8f},
            {sleeping, 3}}},
          {"player",
           {{welcomeBack_wave, 1.2f, /*playedBefore=*/welcomeBack_loop},
            {feeding_enter, 1.5f},
            {feeding_exit, 1.6f, /*playedBefore=*/feeding_enter},
            {breathe_tapped_A, 1.1f},
            {breathe_tapped_A, 1, /*playedBefore=*/onBack_enter},
            {scared_sky, 2},
            {scared_med, 1.6f}}},
          {"level",
           {{shooter_jumpIn, 1.1f},
            {shooter_look_up, 2.2f},
            {shooter_goodHit, 1},
            {shooter_nose_boop, 1.5f},
            {jig_loop, 0.9f},
            {welcomeBack_instant, 1.1f},
            {ufo_abduct, 2.4f}}}};
}

/// Draws sheets with a row for each animation. The pets take turns. In motions-tricks.png, a pet of each
/// animal is tapped.
void DrawMotions(Engine::TestWorld& world, const Request& request) {
  PetStudio studio(world);
  studio.Aim({.degreesAbove = 16, .degreesAside = 10, .visibleHeight = 2.8f});
  std::map<QIV::PetAnimalType, PetId> onePetOfEachAnimal;
  std::vector<PetId> pets;
  for (const auto& [id, config] : studio.pools.Configuration().Config()) {
    if (!request.Includes(islandNames.at(config.islandId))) continue;
    onePetOfEachAnimal.try_emplace(config.animalType, id);
    pets.push_back(id);
  }
  if (pets.empty()) return;
  std::size_t nextPet = 0;
  for (const auto& [name, strips] : MotionSheets()) {
    std::vector<Bitmap> pictures;
    for (const Strip& strip : strips) {
      AddStrip(world, studio, pets[nextPet], strip, pictures);
      nextPet = (nextPet + 1) % pets.size();
    }
    request.Save("motions-" + name, ArrangeInGrid(pictures, picturesPerStrip));
  }
  std::vector<Bitmap> tappedPets;
  for (const auto& [kind, id] : onePetOfEachAnimal)
    AddStrip(world, studio, id, {AnimationParameter::breathe_tapped_B, 1.75f}, tappedPets);
  request.Save("motions-tricks", ArrangeInGrid(tappedPets, picturesPerStrip));
}

const SheetKind petSheets("pets", &DrawPets);
const SheetKind motionSheets("motions", &DrawMotions);

}  // namespace

}  // namespace WorldTool
