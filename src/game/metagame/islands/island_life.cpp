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
constexpr float shrinkFromRadii = 20, vanishFromRadii = 10;
// Without major upgrades, the sky's middle and horizon are mixed with this fraction of the colour above them.
constexpr float maxBlendWithBandAbove = 0.35f;

}  // namespace

/// Counts the major upgrades that are built. Each major's child "Add" is its built look, and "Dust" is active
/// while the player sees it being built.
IslandLife::Progress IslandLife::CountMajors() const {
  Progress progress;
  for (const auto& major : majors->Children()) {
    const Engine::SceneObject* builtLook = major->Child("Add");
    if (!builtLook || !builtLook->ActiveSelf()) continue;
    ++progress.built;
    const Engine::SceneObject* dust = major->Child("Dust");
    progress.isBuilding = progress.isBuilding || (dust && dust->Active());
  }
  return progress;
}

/// Adapts the sky's colours and the ambient life to the number of built major upgrades.
void IslandLife::LateUpdate() {
  const Progress progress = CountMajors();
  const bool isSkyUpToDate = majorsInSky == static_cast<float>(progress.built);
  if (isSkyUpToDate) return;
  UpdateMajorsInSky(progress);
  ColourSky();
  ShowLife(progress.built);
}

/// Shows those children of `life`, such as birds, for which the island has enough major upgrades.
void IslandLife::ShowLife(int builtMajors) {
  const std::size_t count = std::min(lifeFrom.size(), life->Children().size());
  for (std::size_t i = 0; i < count; ++i) {
    const int neededMajors = lifeFrom[i];
    life->Children()[i]->SetActive(builtMajors >= neededMajors);
  }
}

/// The sky shows how many major upgrades are built. If the player sees one being built, the sky changes
/// gradually: `majorsInSky` rises in small steps, for example from 2 to 3. Otherwise, it changes at once.
void IslandLife::UpdateMajorsInSky(const Progress& progress) {
  const auto built = static_cast<float>(progress.built);
  const bool isFirstFrame = majorsInSky < 0;
  const bool hasNewMajor = !isFirstFrame && majorsInSky < built;
  // Once a gradual change has begun, it goes on even if the building animation ends.
  const bool changesGradually = hasNewMajor && (isSkyChanging || progress.isBuilding);
  if (changesGradually)
    majorsInSky = std::min(built, majorsInSky + majorsPerSecond * Engine::Frame::Delta());
  else
    majorsInSky = built;
  isSkyChanging = majorsInSky < built;
}

/// Each built major upgrade makes the evening sky warmer. The last one turns the evening into dawn, on
/// islands that have colours for it.
void IslandLife::ColourSky() {
  if (evening.size() != 3) return;
  const auto majorCount = static_cast<float>(majors->Children().size());
  // Rises gradually, for example from 2 to 3, while the player sees one being built.
  const float builtMajors = majorsInSky;
  const float warmth = majorCount > 0 ? builtMajors / majorCount : 1;  // 1 when all is built
  const float dawnFraction = dawn.size() == 3 ? std::clamp(builtMajors - (majorCount - 1), 0.f, 1.f) : 0;
  sky->top = ColourOfBand(0, warmth, dawnFraction);
  sky->middle = ColourOfBand(1, warmth, dawnFraction);
  sky->horizon = ColourOfBand(2, warmth, dawnFraction);
  const Engine::Colour eveningDusk = Lerp(coldDusk, warmDusk, warmth);
  sky->dusk = Lerp(eveningDusk, dawnLight, dawnFraction);
}

/// `band` is 0 for the top of the sky, 1 for its middle and 2 for the horizon.
Engine::Colour IslandLife::ColourOfBand(std::size_t band, float warmth, float dawnFraction) const {
  const Engine::Colour eveningColour = EveningColour(band, warmth);
  return dawnFraction > 0 ? Lerp(eveningColour, dawn[band], dawnFraction) : eveningColour;
}

/// In a cold evening, each band takes on some of the colour of the band above it.
Engine::Colour IslandLife::EveningColour(std::size_t band, float warmth) const {
  const std::size_t bandAbove = band > 0 ? band - 1 : 0;
  return Lerp(evening[band], evening[bandAbove], maxBlendWithBandAbove * (1 - warmth));
}

void StartsWithMajor::Update() {
  if (const auto* island = Object().FindInSelfOrAncestors<IslandLife>())
    Get<Engine::Motion>()->strength = std::clamp(island->Majors() - static_cast<float>(major - 1), 0.f, 1.f);
}

// Shrinks the object when it is close to the camera. Runs after the object's Motion, which resets the scale
// in each frame.
void GivesWayToCamera::LateUpdate() {
  const Engine::Camera* camera = ServiceLocator::GetMainCamera();
  if (!camera) return;
  Engine::Transform& transform = GetTransform();
  const float distanceInRadii =
      glm::distance(camera->GetTransform().Position(), transform.Position()) / radius;
  if (distanceInRadii < shrinkFromRadii)
    transform.SetLocalScale(transform.LocalScale() *
                            glm::smoothstep(vanishFromRadii, shrinkFromRadii, distanceInRadii));
}

}  // namespace QIV::Metagame
