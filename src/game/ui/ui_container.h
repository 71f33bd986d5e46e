// The base of every screen and popup.
//
//   ShopUI& shop = ServiceLocator::GetUIService()->GetUIContainer<ShopUI>();
//   shop.OnClosed.RegisterListener(…);
//   shop.Show();
//
// A screen's template has a Canvas with a HitTest. If the screen opens and closes with an animation, the
// template also has an Animator with a UIAnimationHelper.
#pragma once
#include "engine/ui/canvas.h"
#include "engine/ui/ui_events.h"
#include "game/core/pools/pool_item.h"
#include "game/ui/animation/ui_animation_helper.h"

namespace Vexo {

class UIMask;
class UIOverlay;

enum class UIType { Main, Popup };
/// What happens to a closed screen: it is destroyed, kept for the next request, or returned to its pool.
enum class UIInstantiation { Standard, Cached, Pooled };
enum class UIOverlayEffect { Unassigned = -1, None, BlackFade, Blur };
Engine::Enum<UIType::Main, UIType::Popup> Names(UIType);
Engine::Enum<UIInstantiation::Standard, UIInstantiation::Pooled> Names(UIInstantiation);
Engine::Enum<UIOverlayEffect::Unassigned, UIOverlayEffect::Blur> Names(UIOverlayEffect);

/// A screen or popup, with the animations that open and close it. The UIService stacks popups, and by default
/// darkens everything behind them.
class UIContainer : public PoolSystem::ScenePoolItem {
 public:
  enum class State { NonExistant, Initialized, Opening, Open, Closing, Closed, Cached, Despawned };
  static void Describe(Engine::Description<UIContainer>& d);

  /// Called in this order. Getting the container from the UIService removes all listeners of OnOpen.
  EventList<UIContainer*> OnOpen{2};
  EventList<UIContainer*> OnOpened{2};  // the animation has ended
  EventList<UIContainer*> OnClose{2};
  EventList<UIContainer*> OnClosed{2};  // the animation has ended; a pooled container is back in its pool
  /// Called with this container and the popup that opens directly above it.
  EventList<UIContainer*, UIContainer*> OnPopupOpenedOnTop{2};
  /// If above 0, Show lets the popup wait until no other popup is open. Popups with smaller numbers open
  /// first.
  int PopupPriority = 0;

  /// Opens the screen, even while it is still closing. Does nothing if it is open. A popup with a
  /// PopupPriority waits in a queue until it may open.
  virtual void Show();
  void ShowDelayed(float seconds);
  /// Called when the popup's turn in the queue has come. Popups that use the queue override this to show
  /// themselves.
  virtual void ShowPopupFromQueue();
  /// False keeps the popup, and those behind it, in the queue.
  virtual bool MayLeaveQueue() const { return true; }
  virtual void Close();
  /// Closes the screen without an animation.
  virtual void InstantClose();
  /// Waits until no popup covers this one, then closes. For screens that close by themselves.
  void CloseWhenUncovered();
  virtual void BackButtonPressed() { Close(); }
  /// Buttons call this in content: OnClick=[/:Close /:PlayButtonSound].
  void PlayButtonSound();

  /// Called by the UIService when the screen begins to open. `layer` is its sorting order, and
  /// `planeDistance` its distance from the camera. Without an overlay, `uiOverlay` is null.
  virtual void Initialize(int layer, float planeDistance, UIOverlay* uiOverlay);
  virtual void PopupOpenedOnTop(UIContainer& popup);
  /// How far the screen's 3D models reach towards the camera. Popups above the screen open that much closer
  /// to the camera.
  virtual float PhysicalThickness() const { return 0; }
  /// True for the island and the level: queued popups open only above these.
  virtual bool IsHomeScreen() const { return false; }

  void RegisterListenerToOnOpening(const Engine::Listener<UIContainer*>& callback,
                                   bool callImmediatelyIfAlreadyOpen = true);
  /// Cuts a hole into this popup's overlay, so that the mask's element stays visible. Can also be called
  /// before the popup opens.
  void AddUIMaskToOverlay(UIMask* maskToAdd);
  /// Only applies to the next time that this screen opens.
  void SetOverlayEffect(UIOverlayEffect overlayEffect);
  void SetCamera(Engine::Camera* camera) { canvas->SetCamera(camera); }

  UIType Type() const { return type; }
  bool SpawnOverlay() const { return spawnOverlay; }
  UIOverlayEffect OverlayEffect() const { return overlayEffect; }
  UIInstantiation Instantiation() const { return instantiation; }
  State CurrentState() const { return currentState; }
  /// True from the end of Show until the screen has closed.
  bool Active() const { return active; }
  bool InitializedOrOpen() const;
  /// Also true during the opening and closing animations.
  bool Open() const { return currentState >= State::Initialized && currentState <= State::Closing; }
  int SortingOrder() const { return canvas->Order(); }
  int SortingLayerID() const { return canvas->SortingLayer(); }

  void Enabled() override;
  void Disabled() override;

 protected:
  /// Called when the opening animation has ended.
  virtual void Opened();
  /// Called when the closing animation has ended. Destroys the screen, or keeps it for the next request.
  virtual void Closed();
  /// Ends the closing animation immediately, but keeps the container, so that it can be shown again.
  void FinishClosingNow();

  Engine::Ref<Engine::Canvas> canvas;
  Engine::Ref<Engine::HitTest> graphicRaycaster;
  Engine::Ref<UIAnimationHelper> animationHelper;

 private:
  void ChangeState(State state);
  void OnUIAnimationEnded(bool open);
  bool AnnounceOpening();
  void StartOpening();
  /// Destroys the closed screen, returns it to its pool, or keeps it, as its UIInstantiation says.
  void DestroyOrKeep();
  void AcceptTaps() { graphicRaycaster->SetEnabled(true); }
  void StartClosing();
  void FinishClosing();
  void DestroyUIContainer() { Engine::Destroy(&Object()); }

  EventList<UIContainer*> OnOpening{2};
  UIType type = UIType::Popup;
  UIOverlayEffect overlayEffect = UIOverlayEffect::BlackFade;
  UIInstantiation instantiation = UIInstantiation::Standard;
  bool spawnOverlay = true;
  // For this many seconds after the opening animation, the screen ignores taps, so that a hurried second tap
  // can't confirm a purchase.
  float secondsUntilTaps = 0;
  State currentState = State::NonExistant;
  bool active = false;
  bool willReopen = false;  // true while Closed() runs for a screen that is about to open again
  Engine::Ref<UIOverlay> uiOverlay;
  // The effect before SetOverlayEffect was called. Unassigned if it wasn't called.
  UIOverlayEffect originalOverlayEffect = UIOverlayEffect::Unassigned;
  Engine::Ref<UIMask> maskToAddOnInitialize;
};

}  // namespace Vexo

namespace QIV::UI {
using UIContainer = Vexo::UIContainer;
}
