// Runs the screens: one main screen, the popups above it, and the popup queue.
//
//   ServiceLocator::GetUIService()->GetUIContainer<PetListUI>().Show(pets);
//
// The first popup lies at sorting order 20, the next at 30, each with its overlay directly below.
#pragma once
#include "game/collections/ordered_list.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/ui/template_configuration.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_overlay.h"

namespace Vexo {

class UIService : public SceneBehaviour, public ILetterBox {
 public:
  static void Describe(Engine::Description<UIService>& d);

  /// While this list has a listener, screens don't receive the back key.
  EventList<> OnBackButtonRedirect{4};
  /// Called one time after PostponeFTUE: when a screen closes and no queued popup follows.
  EventList<> OnPostponedFTUE{1};

  /// Call this once, after the input service has started.
  virtual void Initialize();

  /// Returns a screen that is ready to show: always the same one if it is cached, else a new one. Throws if
  /// there is no template for exactly this class.
  template <class T>
  T& GetUIContainer() {
    return static_cast<T&>(PrepareUIContainer(Engine::ClassOf<T>()));
  }
  /// Returns a cached screen, so you can keep the reference. Throws if screens of this class aren't cached.
  template <class T>
  T& GetCachedUIContainer() {
    return static_cast<T&>(PrepareCachedUIContainer(Engine::ClassOf<T>()));
  }
  /// Returns an inactive screen from a pool, or null if screens of this type aren't pooled.
  virtual UIContainer* GetPooledUIContainer(const Engine::ClassInfo& /*type*/) { return nullptr; }

  /// Returns the topmost popup or, if there is none, the main screen.
  UIContainer* GetTopUIContainer();
  int PopupCount();
  /// Whether another popup lies above, which must close first. Toasters and banners without an overlay don't
  /// count.
  bool IsCovered(UIContainer& popup);
  /// Also true while neither the island nor the level is the main screen.
  bool HasActivePopups();
  /// Whether a popup is still closing. It no longer counts as open, but OnClosed is yet to be called.
  bool IsPopupFading() const;
  /// The popup waits until no other popup is open. If several are waiting, the one with the smallest
  /// PopupPriority opens first.
  void AddPopupToQueue(UIContainer& popup);
  /// Whether a queued popup may open now: no other is open, and no loading screen hides it.
  bool MayOpenQueuedPopup();
  /// Closes all popups, either immediately or one after another. If a queued popup opens meanwhile, closes
  /// it, too.
  void CloseAllPopups(bool instantly = true);
  /// Requests a call of OnPostponedFTUE, which continues the tutorial.
  void PostponeFTUE() { startQueuedFTUE = true; }
  /// Returns the sorting order for a screen that is opening. If the screen is a popup, it must already be on
  /// the stack.
  int GetHighestLayer(UIType uiType);

  /// Shows the letterbox's bars instead of the main screen.
  void ShowLetterBox() override { SetLetterboxMode(true); }
  void HideLetterBox() override { SetLetterboxMode(false); }
  bool IsInLetterboxMode() const { return isInLetterboxMode; }
  void BackButtonPressed();

  /// The camera of the screens' canvases: the main camera, unless another one is set.
  static Engine::Camera* Camera();
  static void SetCamera(Engine::Camera* camera);

  TemplateConfiguration& UITemplates() const { return *uiTemplates; }

  void Update() override;

 protected:
  Engine::Ref<Engine::SceneObject> uiRoot;

 private:
  UIContainer& PrepareUIContainer(const Engine::ClassInfo& type);
  UIContainer& PrepareCachedUIContainer(const Engine::ClassInfo& type);
  const Engine::Template<UIContainer>& TemplateOf(const Engine::ClassInfo& type) const;
  UIContainer& GetUIContainerInstance(const Engine::ClassInfo& type);

  void OnUIContainerOpen(UIContainer* container);
  void ListenToClosing(UIContainer& container);
  void OnMainContainerOpened(UIContainer*) { ShowNextFromQueue(); }
  void OnUIContainerClosing(UIContainer* closing);
  void OnUIContainerClosed(UIContainer* closed);
  UIOverlay* SpawnOverlay(UIContainer& container, int layer);
  int AddToStack(UIContainer& popup);
  void RemoveFromStack(UIContainer& popup);
  void RemoveClosingPopup(UIContainer& closing);
  void RemoveMainContainer();
  int ReplaceMainContainer(UIContainer& screen);
  void ShowQueuedPopupOrTutorial();
  bool ShowNextFromQueue();
  std::vector<Engine::Ref<UIContainer>>& Popups();
  void SetLetterboxMode(bool on);

  std::vector<Engine::Template<UIContainer>> uiContainerTemplates;
  Engine::Ref<UIOverlayPool> overlayPool;
  Engine::Ref<UIMaskPool> maskPool;
  Engine::Ref<Engine::Animator> letterBox;
  Engine::Asset<TemplateConfiguration> uiTemplates;

  bool isInLetterboxMode = false, startQueuedFTUE = false, wasLoading = false;
  std::vector<Engine::Ref<UIContainer>> uiContainerCache, stackedUIContainer, fadingPopups;
  OrderedList<int, Engine::Ref<UIContainer>> queuedUIContainer{5};
  Engine::Ref<UIContainer> mainContainer;
  Engine::Ref<UIContainer> closeNextAfter;  // when this popup has closed, CloseAllPopups closes the next
  float planeDistanceOfCurrentlyHighestLayer = 10;
};

}  // namespace Vexo
