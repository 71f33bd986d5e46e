#include "game/metagame/events/collection/collection_event_doobering.h"

#include <cmath>
#include <numbers>

#include "engine/animate/tween.h"
#include "engine/base/random.h"

namespace QIV::Metagame {

ENGINE_REGISTER(CollectionEventDoobering, CollectionEventDooberingObject);

namespace {
constexpr float secondsBetweenDoobers = 0.25f, longestDooberLag = 0.2f;
const Engine::Vec3 dooberStartScale{2, 2, 1};
}  // namespace

void CollectionEventDooberingObject::Describe(Engine::Description<CollectionEventDooberingObject>& d) {
  d.Base<Vexo::SceneBehaviour>().Own<&CollectionEventDooberingObject::view>();
}

void CollectionEventDooberingObject::Reskin(CollectionEventThemeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    view->SetSprite(theme->MainScreen().Sprite("ProgressBarCounterBackgroundSprite"));
}

void CollectionEventDooberingObject::OnDooberTweenComplete() { flight->OnDooberTweenComplete(Object()); }

void CollectionEventDoobering::Describe(Engine::Description<CollectionEventDoobering>& d) {
  using D = CollectionEventDoobering;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&D::parent, &D::dooberTemplate, &D::startPosition, &D::endPosition, &D::startPositionVariation,
              &D::duration, &D::easetype, &D::OnDooberingComplete, &D::OnSingleDooberComplete>();
}

void CollectionEventDoobering::StartDoobering(int amount, int weight) {
  for (int i = 0; i < amount; ++i)
    SpawnDooberObject(static_cast<float>(i) * secondsBetweenDoobers +
                      Engine::Random::Visuals().Float(0, longestDooberLag));
  weightPerDooberItem = weight;
  CheckDooberingIsComplete();
}

// Icons move in their parent's space, so they keep their course when the window is resized.
void CollectionEventDoobering::SpawnDooberObject(float delay) {
  using Engine::Listen, Engine::Tween, Engine::Vec3;
  using Icon = CollectionEventDooberingObject;
  Icon& icon = dooberTemplate.Instantiate({.parent = parent.Get()});
  icon.flight = this;
  icon.view->SetEnabled(false);

  Engine::Transform& place = icon.GetTransform();
  const auto localPositionOf = [&](const Engine::SceneObject& spot) {
    place.SetPosition(spot.GetTransform().Position());
    return place.LocalPosition();
  };
  const auto varied = [](float most) { return Engine::Random::Visuals().Float(-most, most); };
  const Vec3 end = localPositionOf(*endPosition);
  const Vec3 start = localPositionOf(*startPosition) +
                     Vec3(varied(startPositionVariation.x), varied(startPositionVariation.y), 0);
  place.SetLocalPosition(start);

  const float heading = std::atan2(start.y - end.y, start.x - end.x) * 180 / std::numbers::pi_v<float> - 90;
  Tween::Turn(icon.Object(), heading, duration).Delay(delay).Ease(easetype);
  Tween::ScaleFrom(icon.Object(), dooberStartScale, duration).Delay(delay).Ease(easetype);
  Tween::MoveLocal(icon.Object(), end, duration)
      .Delay(delay)
      .Ease(easetype)
      .OnStart(Listen<&Icon::OnDooberTweenStart>(&icon))
      .OnDone(Listen<&Icon::OnDooberTweenComplete>(&icon));
  dooberingObjects.push_back(&icon.Object());
}

void CollectionEventDoobering::OnDooberTweenComplete(Engine::SceneObject& icon) {
  OnSingleDooberComplete(weightPerDooberItem);
  // The listener may have called StopDoobering, which removes all icons.
  if (std::erase(dooberingObjects, Engine::Ref<Engine::SceneObject>(&icon)) == 0) return;
  Engine::Destroy(&icon);
  CheckDooberingIsComplete();
}

void CollectionEventDoobering::CheckDooberingIsComplete() {
  if (dooberingObjects.empty()) OnDooberingComplete();
}

void CollectionEventDoobering::StopDoobering() {
  for (const auto& icon : std::exchange(dooberingObjects, {})) Engine::Destroy(icon.Get());
}

}  // namespace QIV::Metagame
