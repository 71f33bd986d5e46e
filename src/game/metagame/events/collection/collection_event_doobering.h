// Lets collected items fly into a counter, one after the other.
#pragma once
#include "engine/animate/ease.h"
#include "engine/describe/event.h"
#include "game/events/collection/themed_graphic.h"

namespace QIV::Metagame {

class CollectionEventDoobering;

/// An icon that flies to the counter.
class CollectionEventDooberingObject : public Vexo::SceneBehaviour, public IReskinnable {
 public:
  static void Describe(Engine::Description<CollectionEventDooberingObject>& d);
  void Reskin(CollectionEventThemeId) override;
  void Started() override { Reskin(CollectionEventThemeId::None); }

 private:
  friend class CollectionEventDoobering;
  void OnDooberTweenStart() { view->SetEnabled(true); }
  void OnDooberTweenComplete();

  Engine::Ref<Engine::Image> view;
  Engine::Ref<CollectionEventDoobering> owner;
};

/// "Doobering" is the flight of the icons to the counter.
class CollectionEventDoobering : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CollectionEventDoobering>& d);

  /// Called when the last icon has arrived, or by StartDoobering if there is none.
  Engine::Event<> OnDooberingComplete;
  /// Called when an icon has arrived, with the number of items it stands for.
  Engine::Event<int> OnSingleDooberComplete;

  /// `weightPerDooberItem` is the number of items that each icon stands for. It also applies to icons that
  /// are already in flight.
  void StartDoobering(int amount, int weightPerDooberItem);
  /// Removes all icons without calling a listener.
  void StopDoobering();
  void Disabled() override { StopDoobering(); }

 private:
  friend class CollectionEventDooberingObject;
  void SpawnDooberObject(float delay);
  void AnimateIcon(CollectionEventDooberingObject& icon, Engine::Vec3 start, Engine::Vec3 end, float delay);
  void OnDooberTweenComplete(Engine::SceneObject& icon);
  void CheckDooberingIsComplete();

  Engine::Ref<Engine::SceneObject> parent, startPosition, endPosition;
  Engine::Template<CollectionEventDooberingObject> dooberTemplate;
  Engine::Vec2 startPositionVariation{0};  // to either side, in units of the canvas
  float duration = 0.75f;
  Engine::Ease easetype = Engine::Ease::InBack;

  std::vector<Engine::Ref<Engine::SceneObject>> dooberingObjects;
  int weightPerDooberItem = 1;
};

}  // namespace QIV::Metagame
