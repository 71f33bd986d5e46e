// The base of every screen and popup.
//
//   ShopUI& shop = ServiceLocator::GetUIService()->GetUIContainer<ShopUI>();
//   shop.OnClosed.RegisterListener(…);
//   shop.Show();
//
// Its template has a Canvas with a HitTest, and, when it opens and closes with an animation, an Animator with
// a UIAnimationHelper.
#pragma once
#include "engine/ui/canvas.h"
#include "engine/ui/ui_events.h"
#include "game/core/pools/pool_item.h"
#include "game/ui/animation/ui_animation_helper.h"

namespace Vexo {

class UIMask;
class UIOverlay;

/// The main screen, or a popup above it.
enum class UIType { Main, Popup };
/// What happens after closing: it is destroyed, kept for the next request, or goes back to its pool.
enum class UIInstantiation { Standard, Cached, Pooled };
/// The overlay behind a popup.
enum class UIOverlayEffect { Unassigned = -1, None, BlackFade, Blur };
Engine::Enum<UIType::Main, UIType::Popup> Names(UIType);
Engine::Enum<UIInstantiation::Standard, UIInstantiation::Pooled> Names(UIInstantiation);
Engine::Enum<UIOverlayEffect::Unassigned, UIOverlayEffect::Blur> Names(UIOverlayEffect);

/// Opens and closes by itself; the screen service stacks it, sorts it and puts an overlay behind it.
class UIContainer : public PoolSystem::ScenePoolItem {
 public:
  enum class State { NonExistant, Initialized, Opening, Open, Closing, Closed, Cached, Despawned };
  static void Describe(Engine::Description<UIContainer>& d);

  /// In the order of one life. The screen service empties OnOpen whenever it hands the container out.
  EventList<UIContainer*> OnOpen{2};
  EventList<UIContainer*> OnOpened{2};  // the animation has ended
  EventList<UIContainer*> OnClose{2};
  EventList<UIContainer*> OnClosed{2};  // the container has been put away
  /// This one, and the popup that opens directly above it.
  EventList<UIContainer*, UIContainer*> OnPopupOpenedOnTop{2};
  /// Above 0: waits until no other popup is open. The smallest comes first.
  int PopupPriority = 0;

  /// When it is open already nothing happens; when it is closing, it opens afresh.
  virtual void Show();
  void ShowDelayed(float seconds);
  /// Its turn in the popup queue has come. A queued popup overrides this to show what it was asked to show.
  virtual void ShowPopupFromQueue();
  /// False: it waits on, and so do those behind it.
  virtual bool MayLeaveQueue() const { return true; }
  virtual void Close();
  /// Without any animation.
  virtual void InstantClose();
  /// For one that goes by itself: a late answer may have opened another above it, which is left first.
  void CloseWhenUncovered();
  virtual void BackButtonPressed() { Close(); }
  /// For buttons: OnClick=[/:Close /:PlayButtonSound].
  void PlayButtonSound();

  /// From the screen service, on opening.
  virtual void Initialize(int layer, float planeDistance, UIOverlay* uiOverlay);
  virtual void PopupOpenedOnTop(UIContainer& popup);
  /// Room that it takes in front of the camera.
  virtual float PhysicalThickness() const { return 0; }
  /// Popups that wait come up over such a screen only: the island and the level.
  virtual bool IsHomeScreen() const { return false; }

  void RegisterListenerToOnOpening(const Engine::Listener<UIContainer*>& callback,
                                   bool callImmediatelyIfAlreadyOpen = true);
  /// Lets an element of another screen show through the overlay, as soon as there is one.
  void AddUIMaskToOverlay(UIMask* maskToAdd);
  /// For the next opening alone.
  void SetOverlayEffect(UIOverlayEffect overlayEffect);
  void SetCamera(Engine::Camera* camera) { canvas->SetCamera(camera); }

  UIType Type() const { return type; }
  bool SpawnOverlay() const { return spawnOverlay; }
  UIOverlayEffect OverlayEffect() const { return overlayEffect; }
  UIInstantiation Instantiation() const { return instantiation; }
  State CurrentState() const { return currentState; }
  /// From the end of Show until it has closed.
  bool Active() const { return active; }
  bool InitializedOrOpen() const;
  /// From the first moment of opening to the last of closing.
  bool Open() const { return currentState >= State::Initialized && currentState <= State::Closing; }
  int SortingOrder() const { return canvas->Order(); }
  int SortingLayerID() const { return canvas->SortingLayer(); }

  void Enabled() override;
  void Disabled() override;

 protected:
  /// The animations have ended.
  virtual void Opened();
  virtual void Closed();
  /// Ends a running close at once, without putting the container away, so that it can be shown again.
  void EndClosing();

  Engine::Ref<Engine::Canvas> canvas;
  Engine::Ref<Engine::HitTest> graphicRaycaster;
  Engine::Ref<UIAnimationHelper> animationHelper;

 private:
  void ChangeState(State state);
  void OnUIAnimationEnded(bool open);
  void StartOpening();
  void TakeTaps() { graphicRaycaster->SetEnabled(true); }
  bool StartClosing();
  void CloseUnseen();
  void PutAway();
  void DestroyUIContainer() { Engine::Destroy(&Object()); }

  EventList<UIContainer*> OnOpening{2};
  UIType type = UIType::Popup;
  UIOverlayEffect overlayEffect = UIOverlayEffect::BlackFade;
  UIInstantiation instantiation = UIInstantiation::Standard;
  bool spawnOverlay = true;
  // From the end of the opening animation on: where a yes costs something, a hurried second tap at the place
  // that has opened the screen must not say it.
  float secondsUntilTaps = 0;
  State currentState = State::NonExistant;
  bool active = false, reopening = false;
  Engine::Ref<UIOverlay> uiOverlay;
  UIOverlayEffect originalOverlayEffect = UIOverlayEffect::Unassigned;
  Engine::Ref<UIMask> maskToAddOnInitialize;
};

}  // namespace Vexo

namespace QIV::UI {
using UIContainer = Vexo::UIContainer;
}
