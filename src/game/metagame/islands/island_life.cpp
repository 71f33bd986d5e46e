#include "game/metagame/islands/island_life.h"

#include "engine/animate/motion.h"
#include "engine/render/camera.h"
#include "engine/scene/frame.h"
#include "game/core/service_locator.h"

namespace QIV::Metagame {

ENGINE_REGISTER(IslandLife, StartsWithMajor, GivesWayToCamera);

namespace {

constexpr float majorsPerSecond = 0.5f;
constexpr Engine::Colour coldDusk{0.74f, 0.76f, 0.96f}, warmDusk{0.92f, 0.91f, 1}, dawnLight{1, 0.98f, 0.96f};
// A flying object that comes closer to the camera shrinks and then vanishes. These are the distances, as
// multiples of the object's radius.
constexpr float radiiToShrink = 20, radiiToVanish = 10;
// Without major upgrades, the sky's middle and horizon are mixed with this fraction of the colour above them.
constexpr float coldSky = 0.35f;

}  // namespace

IslandLife::Progress IslandLife::CountMajors() const {
  Progress progress;
  for (const auto& major : majors->Children()) {
    const Engine::SceneObject* add = major->Child("Add");
    if (!add || !add->ActiveSelf()) continue;
    ++progress.built;
    const Engine::SceneObject* dust = major->Child("Dust");
    progress.building = progress.building || (dust && dust->Active());
  }
  return progress;
}

void IslandLife::LateUpdate() {
  const Progress progress = CountMajors();
  const auto built = static_cast<float>(progress.built);
  if (shownMajors == built) return;
  easing = shownMajors >= 0 && shownMajors < built && (easing || progress.building);
  shownMajors = easing ? std::min(built, shownMajors + majorsPerSecond * Engine::Frame::Delta()) : built;
  easing = easing && shownMajors < built;
  ColourSky();
  for (std::size_t i = 0; i < std::min(lifeFrom.size(), life->Children().size()); ++i)
    life->Children()[i]->SetActive(progress.built >= lifeFrom[i]);
}

void IslandLife::ColourSky() {
  if (evening.size() != 3) return;
  const auto count = static_cast<float>(majors->Children().size());
  const float warmth = count > 0 ? shownMajors / count : 1;
  const float morning = dawn.size() == 3 ? std::clamp(shownMajors - (count - 1), 0.f, 1.f) : 0;
  const auto colour = [&](std::size_t i) {
    const Engine::Colour now = Lerp(evening[i], evening[i ? i - 1 : 0], coldSky * (1 - warmth));
    return morning > 0 ? Lerp(now, dawn[i], morning) : now;
  };
  sky->top = colour(0);
  sky->middle = colour(1);
  sky->horizon = colour(2);
  sky->dusk = Lerp(Lerp(coldDusk, warmDusk, warmth), dawnLight, morning);
}

void StartsWithMajor::Update() {
  if (const auto* island = Object().FindInSelfOrAncestors<IslandLife>())
    Get<Engine::Motion>()->strength = std::clamp(island->Majors() - static_cast<float>(major - 1), 0.f, 1.f);
}

// Scales the object after its Motion, which resets the scale in each frame.
void GivesWayToCamera::LateUpdate() {
  const Engine::Camera* camera = ServiceLocator::GetMainCamera();
  if (!camera) return;
  Engine::Transform& transform = GetTransform();
  const float radii = glm::distance(camera->GetTransform().Position(), transform.Position()) / radius;
  if (radii < radiiToShrink)
    transform.SetLocalScale(transform.LocalScale() * glm::smoothstep(radiiToVanish, radiiToShrink, radii));
}

}  // namespace QIV::Metagame
