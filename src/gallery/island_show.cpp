/*
 * Loads an island's scene from its own bundle, strips it down to what draws, lights or animates,
 * and lets the caller choose how much of it is built. The constructor also adds a camera, which
 * LookFrom places on an orbit. `upgrades` holds the upgrades in building order, and `built` counts
 * how many from its start are built. SetBuilt jumps to any count with the animators off, while
 * BuildNext turns on the animator of just the next upgrade.
 */
#include "gallery/island_show.h"

#include "engine/animate/animator.h"
#include "engine/animate/motion.h"
#include "engine/assets/bundle.h"
#include "engine/render/highlight.h"
#include "engine/render/lamp.h"
#include "engine/scene/template.h"
#include "engine/system/files.h"
#include "engine/ui/volume.h"
#include "game/metagame/islands/camera_target.h"
#include "game/metagame/islands/island_life.h"
#include "game/player/islands/all_island_data.h"
#include "game/ui/rendering/model_icon.h"

namespace Gallery {

namespace {

template <class... Kinds>
bool IsOneOf(const Engine::Behaviour* behaviour) {
  // True if at least one cast succeeds. A dynamic_cast also accepts derived classes, so naming a
  // base class such as Drawable keeps all kinds derived from it.
  return (dynamic_cast<const Kinds*>(behaviour) || ...);
}

/// Receives the events that clips of upgrades, spawn points and chests send to the game, and ignores them.
class IgnoredClipEvents : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<IgnoredClipEvents>& d) {
    using Self = IgnoredClipEvents;
    d.Base<Behaviour>().Operations<&Self::SpawnParticleByIndex, &Self::SpawnPet, &Self::OpenRewardPopup>();
  }
  void SpawnParticleByIndex(int) {}
  void SpawnPet() {}
  void OpenRewardPopup() {}
};

/// Removes all behaviours except those that draw, light or animate. The others would need the game's
/// services.
void RemoveGameLogic(Engine::SceneObject& root) {
  // The behaviours are collected first and destroyed afterwards, so the search is over before
  // anything is removed.
  std::vector<Engine::Behaviour*> all;
  root.FindAllInSubtree(all, /*inactiveToo=*/true);
  for (Engine::Behaviour* behaviour : all)
    if (!IsOneOf<Engine::Drawable, Engine::Animator, Engine::Motion, Engine::Dimmer, Engine::Highlight,
                 Engine::Volume, QIV::Metagame::IslandLife, QIV::Metagame::StartsWithMajor,
                 QIV::UI::ModelIcon>(behaviour))
      Engine::Destroy(behaviour);
  std::vector<Engine::Animator*> animators;
  root.FindAllInSubtree(animators, /*inactiveToo=*/true);
  // The animations still send events to the removed behaviours. IgnoredClipEvents takes them instead.
  for (Engine::Animator* animator : animators) animator->Object().Add<IgnoredClipEvents>();
}

}  // namespace

std::vector<Engine::Asset<QIV::Metagame::IslandData>> IslandShow::All() {
  return Engine::Load<QIV::Backend::AllIslandData>("islands/All")->islands;
}

IslandShow::IslandShow(Engine::Asset<QIV::Metagame::IslandData> island, Engine::SceneObject* parent)
    : data(std::move(island)) {
  std::string fault;
  auto file =
      Engine::BundleFile::Open(Engine::Files::Package() + "/android/" + data->AssetBundleName(), &fault);
  if (!file) throw std::runtime_error(fault);
  bundle = Engine::Assets::Add(data->AssetBundleName(), std::move(file)).shared_from_this();
  // The scene stays inactive until RemoveGameLogic has run, so that the game's behaviours don't
  // start without their services.
  root = &Engine::Instantiate(bundle->Load<Engine::ObjectTree>(data->SceneName())->Root(),
                              {.parent = parent, .inactive = true});
  std::vector<QIV::Metagame::CameraTarget*> targets;
  root->FindAllInSubtree(targets, /*inactiveToo=*/true);
  // Must come before RemoveGameLogic, which removes the CameraTarget behaviours too. The key is
  // the parent of the target's object, which FrontViewOf later looks up as the upgrade.
  for (const auto* target : targets) cameraDistances[target->Object().Parent()] = target->DistanceOverride();
  RemoveGameLogic(*root);
  root->SetActive(true);
  // Created after RemoveGameLogic, which would otherwise search the camera's objects as well,
  // since they are below the root.
  camera = &Engine::Template<Engine::Camera>::Load("islands/Camera").Instantiate({.parent = root.Get()});
  LookFrom(RestingView());
  ListUpgrades();
}

/// Fills `upgrades` in an order in which they can be built: after each major, the minors that depend on it.
void IslandShow::ListUpgrades() {
  // For example, with majors A and B, a minor x that needs none and a minor y that depends on A,
  // the order becomes x, A, y, B. A minor whose DependsOn is neither empty nor the Id of a major
  // isn't listed.
  const auto addMinorsAfter = [&](const std::string& major) {
    for (const auto& minor : data->IslandUpgrade().Minor)
      if (minor.DependsOn == major) upgrades.push_back(root->Find("Visuals/Minors/" + minor.Id));
  };
  addMinorsAfter("");  // those that need no major
  for (const auto& major : data->IslandUpgrade().Major) {
    upgrades.push_back(root->Find("Visuals/Majors/" + major.Id));
    addMinorsAfter(major.Id);
  }
}

IslandShow::~IslandShow() {
  // The scene goes before the bundle that it was loaded from is closed.
  if (root) Engine::Destroy(root.Get());
  bundle->Close();
}

std::vector<Engine::SceneObject*> IslandShow::Places() const {
  std::vector<Engine::SceneObject*> places;
  for (const auto& place : root->Find("Visuals/Places")->Children()) places.push_back(place.get());
  // Includes the places of upgrades that aren't built yet, after the island's own and in building
  // order.
  for (const Engine::SceneObject* upgrade : upgrades)
    for (const auto& place : upgrade->Child("Places")->Children()) places.push_back(place.get());
  return places;
}

void IslandShow::AddPets(std::size_t count) {
  const auto places = Places();
  // The models are numbered from 1, the places from 0. With 3 places, Pet4 has i = 3 and shares
  // place 0 with Pet1.
  for (std::size_t i = 0; i < count; ++i)
    Engine::Instantiate(Engine::Load<Engine::ObjectTree>("pets/models/Pet" + std::to_string(i + 1))->Root(),
                        {.parent = places[i % places.size()]->Child("Container")});
}

void IslandShow::SetBuilt(int count) {
  built = std::clamp(count, 0, static_cast<int>(upgrades.size()));
  // Goes through all upgrades, not just those whose state changes, because BuildNext may have left
  // any of them with its animator on or in the middle of its animation.
  for (int i = 0; i < static_cast<int>(upgrades.size()); ++i) {
    Engine::SceneObject& upgrade = *upgrades[static_cast<std::size_t>(i)];
    upgrade.Get<Engine::Animator>()->SetEnabled(false);  // until BuildNext
    upgrade.SetActive(false);                            // resets its state machine
    // Undo all that the animation of BuildNext may have changed.
    upgrade.Child("Add")->SetActive(i < built);
    upgrade.Child("Add")->Get<Engine::Dimmer>()->brightness = 1;
    upgrade.Child("Remove")->SetActive(i >= built);
    upgrade.Child("Dust")->SetActive(false);
    for (const char* look : {"Add/Look", "Remove/Look"}) upgrade.Find(look)->GetTransform().SetLocalScale(1);
    upgrade.SetActive(true);
  }
}

void IslandShow::BuildNext() {
  if (built == static_cast<int>(upgrades.size())) return;
  // Takes the first upgrade that isn't built and counts it at once, before its animation has
  // played. From then on, Built() - 1 is the index of the upgrade being built.
  auto& animator = *upgrades[static_cast<std::size_t>(built++)]->Get<Engine::Animator>();
  // SetBuilt turned the animator off, so it must be on again to play the triggered animation.
  animator.SetEnabled(true);
  animator.SetTrigger("Upgrade");
}

IslandShow::Orbit IslandShow::RestingView() const {
  Orbit orbit{.around = root->Child("Centre")->GetTransform().Position(),
              .turn = data->DefaultCameraRotation()};
  // Zero or less means that the island sets no distance, and the default of Orbit, 40, stays.
  if (data->DefaultCameraDistance() > 0) orbit.distance = data->DefaultCameraDistance();
  return orbit;
}

// Works only for an upgrade that had a CameraTarget in a direct child, as `at` throws for others.
// The distance is at least 20: an override of 12 gives 20, one of 35 stays 35.
IslandShow::Orbit IslandShow::FrontViewOf(Engine::SceneObject& upgrade) const {
  const Engine::Transform& target = upgrade.Child("Target")->GetTransform();
  return {.around = target.Position(),
          .turn = target.Angles().y,
          .pitch = 40,
          .distance = std::max(cameraDistances.at(&upgrade), 20.f)};
}

void IslandShow::LookFrom(const Orbit& orbit) {
  Engine::Transform& transform = camera->GetTransform();
  transform.SetAngles({orbit.pitch, orbit.turn, 0});
  // Forward depends on the angles, so they are set first. Stepping back along it by the distance
  // leaves `around` straight ahead of the camera.
  transform.SetPosition(orbit.around - transform.Forward() * orbit.distance);
}

}  // namespace Gallery
