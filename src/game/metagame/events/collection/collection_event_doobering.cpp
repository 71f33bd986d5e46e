#include "game/metagame/events/collection/collection_event_doobering.h"

#include <cmath>
#include <numbers>

#include "engine/animate/tween.h"
#include "engine/base/random.h"

namespace QIV::Metagame {

ENGINE_REGISTER(CollectionEventDoobering, CollectionEventDooberingObject);

namespace {
constexpr float secondsBetweenDoobers = 0.25f, maxRandomDelay = 0.2f;
const Engine::Vec3 dooberStartScale{2, 2, 1};
}  // namespace

void CollectionEventDooberingObject::Describe(Engine::Description<CollectionEventDooberingObject>& d) {
  d.Base<Vexo::SceneBehaviour>().FieldsFromSameObject<&CollectionEventDooberingObject::view>();
}

void CollectionEventDooberingObject::Reskin(CollectionEventThemeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    view->SetSprite(theme->MainScreen().Sprite("ProgressBarCounterBackgroundSprite"));
}

void CollectionEventDooberingObject::OnDooberTweenComplete() { owner->OnDooberTweenComplete(Object()); }

void CollectionEventDoobering::Describe(Engine::Description<CollectionEventDoobering>& d) {
  using D = CollectionEventDoobering;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&D::parent, &D::dooberTemplate, &D::startPosition, &D::endPosition, &D::startPositionVariation,
              &D::duration, &D::easetype, &D::OnDooberingComplete, &D::OnSingleDooberComplete>();
}

void CollectionEventDoobering::StartDoobering(int amount, int weight) {
  for (int i = 0; i < amount; ++i)
    SpawnDooberObject(static_cast<float>(i) * secondsBetweenDoobers +
                      Engine::Random::Visuals().Float(0, maxRandomDelay));
  weightPerDooberItem = weight;
  CheckDooberingIsComplete();
}

/// Creates an icon that flies from `startPosition` to `endPosition` after `delay` seconds. It moves in its
/// parent's space, so it keeps its course when the window is resized.
void CollectionEventDoobering::SpawnDooberObject(float delay) {
  using Engine::Vec3;
  CollectionEventDooberingObject& icon = dooberTemplate.Instantiate({.parent = parent.Get()});
  icon.owner = this;
  icon.view->SetEnabled(false);  // until it starts

  Engine::Transform& iconTransform = icon.GetTransform();
  // Moves the icon to `spot`, to find out where that is in the parent's space.
  const auto localPositionOf = [&](const Engine::SceneObject& spot) {
    iconTransform.SetPosition(spot.GetTransform().Position());
    return iconTransform.LocalPosition();
  };
  const auto randomOffset = [](float maxOffset) {
    return Engine::Random::Visuals().Float(-maxOffset, maxOffset);
  };
  const Vec3 end = localPositionOf(*endPosition);
  const Vec3 start = localPositionOf(*startPosition) +
                     Vec3(randomOffset(startPositionVariation.x), randomOffset(startPositionVariation.y), 0);
  iconTransform.SetLocalPosition(start);
  AnimateIcon(icon, start, end, delay);
  dooberingObjects.push_back(&icon.Object());
}

/// Moves the icon from `start` to `end`, which are in its parent's space. Meanwhile, turns its top away from
/// `end`.
void CollectionEventDoobering::AnimateIcon(CollectionEventDooberingObject& icon, Engine::Vec3 start,
                                           Engine::Vec3 end, float delay) {
  using Engine::Listen, Engine::Tween;
  using Icon = CollectionEventDooberingObject;
  const float angleAwayFromEnd =
      std::atan2(start.y - end.y, start.x - end.x) * 180 / std::numbers::pi_v<float> - 90;
  Tween::Turn(icon.Object(), angleAwayFromEnd, duration).Delay(delay).Ease(easetype);
  Tween::ScaleFrom(icon.Object(), dooberStartScale, duration).Delay(delay).Ease(easetype);
  Tween::MoveLocal(icon.Object(), end, duration)
      .Delay(delay)
      .Ease(easetype)
      .OnStart(Listen<&Icon::OnDooberTweenStart>(&icon))
      .OnDone(Listen<&Icon::OnDooberTweenComplete>(&icon));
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
