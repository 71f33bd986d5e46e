#include "game/ui/ui_service.h"

#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/ui/loading_screen.h"

namespace Vexo {

ENGINE_REGISTER(UIService);

namespace {
constexpr int layerSteps = 10;
constexpr float planeDistanceOfMainScreen = 10;

/// Whether the popup keeps the player from tapping what is below. Toasters and banners without an overlay let
/// taps through.
bool BlocksTapsBelow(const Engine::Ref<UIContainer>& popup) {
  return popup->SpawnOverlay() && popup->OverlayEffect() != UIOverlayEffect::None;
}

struct UICamera {
  Engine::Ref<Engine::Camera> camera;
};
}  // namespace

void UIService::Describe(Engine::Description<UIService>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&UIService::uiContainerTemplates, &UIService::uiRoot, &UIService::overlayPool,
              &UIService::maskPool, &UIService::letterBox, &UIService::uiTemplates>();
}

void UIService::Initialize() {
  overlayPool->Initialize();
  maskPool->Initialize();
  ServiceLocator::SetLetterBox(this);
  if (Input::IEventInput* input = ServiceLocator::GetInputService())
    input->OnBackButtonPressed().RegisterListener(Engine::Listen<&UIService::BackButtonPressed>(this));
}

// Finding and creating screens.

const Engine::Template<UIContainer>& UIService::TemplateOf(const Engine::ClassInfo& type) const {
  for (auto& original : uiContainerTemplates)
    if (&original->Class() == &type) return original;
  throw std::logic_error("Couldn't find the template for the UIContainer '" + std::string(type.fullName) +
                         "'");
}

// Returns the cached screen of this class or, if there is none, a new one.
UIContainer& UIService::GetUIContainerInstance(const Engine::ClassInfo& type) {
  for (auto& cached : uiContainerCache)
    if (cached && &cached->Class() == &type) return *cached;
  UIContainer& created = TemplateOf(type).Instantiate({.parent = uiRoot.Get(), .inactive = true});
  if (created.Instantiation() == UIInstantiation::Cached) uiContainerCache.push_back(&created);
  return created;
}

// Returns a screen that reports to this service when it opens. Removes the listeners of earlier callers.
UIContainer& UIService::PrepareUIContainer(const Engine::ClassInfo& type) {
  UIContainer* pooled = GetPooledUIContainer(type);
  UIContainer& container = pooled ? *pooled : GetUIContainerInstance(type);
  container.OnOpen.Clear();
  container.OnOpen.RegisterListener(Engine::Listen<&UIService::OnUIContainerOpen>(this));
  container.Object().BringToFront();
  return container;
}

UIContainer& UIService::PrepareCachedUIContainer(const Engine::ClassInfo& type) {
  if (TemplateOf(type)->Instantiation() != UIInstantiation::Cached)
    throw std::logic_error(std::string(type.fullName) +
                           " is not cached: its template's instantiation must be Cached");
  return PrepareUIContainer(type);
}

// Opening and closing. These functions run within Show and Close, and may open and close other screens.

// Returns the open popups, the topmost last.
std::vector<Engine::Ref<UIContainer>>& UIService::Popups() {
  std::erase_if(stackedUIContainer, [](auto& popup) { return !popup; });
  return stackedUIContainer;
}

// Does nothing from the second call on, as these listeners stay registered. Don't remove them when the
// container closes: it can open again while OnClosed is being called, and a listener that is removed during a
// call can't be registered again until the call has ended.
void UIService::ListenToClosing(UIContainer& container) {
  container.OnClose.RegisterListener(Engine::Listen<&UIService::OnUIContainerClosing>(this));
  container.OnClosed.RegisterListener(Engine::Listen<&UIService::OnUIContainerClosed>(this));
}

// Called when a screen begins to open. Puts it on top, and gives it an overlay.
void UIService::OnUIContainerOpen(UIContainer* container) {
  ListenToClosing(*container);
  const bool isPopup = container->Type() == UIType::Popup;
  const int layer = isPopup ? AddToStack(*container) : ReplaceMainContainer(*container);
  container->Initialize(layer, planeDistanceOfCurrentlyHighestLayer, SpawnOverlay(*container, layer));
  // The next popup must open in front of this screen's 3D models.
  planeDistanceOfCurrentlyHighestLayer -= container->PhysicalThickness();
  container->Object().BringToFront();
}

// Puts the popup on top of all others, and returns its sorting order.
int UIService::AddToStack(UIContainer& popup) {
  if (UIContainer* below = GetTopUIContainer()) below->PopupOpenedOnTop(popup);
  auto& popups = Popups();
  const UIContainer* topPopup = popups.empty() ? nullptr : popups.back().Get();
  popups.push_back(&popup);
  // The next layer can't be computed from the number of popups, because a lower popup may have closed first.
  const int layerAboveTop = topPopup ? topPopup->SortingOrder() + layerSteps : 0;
  return std::max(layerAboveTop, GetHighestLayer(UIType::Popup));  // even if the top one has a low order
}

// Closes the old main screen, and returns the sorting order of the new one.
int UIService::ReplaceMainContainer(UIContainer& screen) {
  screen.OnOpened.RegisterListener(Engine::Listen<&UIService::OnMainContainerOpened>(this));
  if (mainContainer && mainContainer.Get() != &screen) mainContainer->Close();
  mainContainer = &screen;
  return GetHighestLayer(UIType::Main);
}

UIOverlay* UIService::SpawnOverlay(UIContainer& container, int layer) {
  if (container.Type() != UIType::Popup || !container.SpawnOverlay()) return nullptr;
  UIOverlay& overlay = overlayPool->Spawn(uiRoot.Get());
  overlay.Initialize(container.OverlayEffect(), layer, planeDistanceOfCurrentlyHighestLayer, *maskPool);
  return &overlay;
}

void UIService::RemoveFromStack(UIContainer& popup) {
  planeDistanceOfCurrentlyHighestLayer += popup.PhysicalThickness();
  std::erase(stackedUIContainer, Engine::Ref<UIContainer>(&popup));
}

// Called when a screen begins to close.
void UIService::OnUIContainerClosing(UIContainer* closing) {
  const bool isPopup = closing->Type() == UIType::Popup;
  const bool isOpen = isPopup ? std::ranges::count(Popups(), Engine::Ref<UIContainer>(closing)) > 0
                              : mainContainer.Get() == closing;
  if (!isOpen) return;  // for example, a popup that RemoveMainContainer closes
  if (isPopup)
    RemoveClosingPopup(*closing);
  else
    RemoveMainContainer();
  ShowQueuedPopupOrTutorial();
}

void UIService::RemoveClosingPopup(UIContainer& closing) {
  if (IsCovered(closing))
    Engine::Log::Error("You need to close popups in the correct order! Latest stacked container " +
                       Popups().back()->LogName() + " - tried to close " + closing.LogName());
  RemoveFromStack(closing);
  fadingPopups.push_back(&closing);
}

// Also closes all popups.
void UIService::RemoveMainContainer() {
  mainContainer = nullptr;
  while (!Popups().empty()) {
    UIContainer& popup = *Popups().back();
    RemoveFromStack(popup);
    popup.InstantClose();
  }
  planeDistanceOfCurrentlyHighestLayer = planeDistanceOfMainScreen;  // for the next main screen
}

void UIService::OnUIContainerClosed(UIContainer* closed) {
  std::erase_if(fadingPopups, [closed](const auto& popup) { return !popup || popup.Get() == closed; });
  if (closeNextAfter.Get() == closed) CloseAllPopups(/*instantly=*/false);
  const bool opensAgain = queuedUIContainer.Count() > 0 && queuedUIContainer.At(0).Get() == closed;
  if (opensAgain) ShowQueuedPopupOrTutorial();
}

// Continues the tutorial only if it was postponed, and if no queued popup opens.
void UIService::ShowQueuedPopupOrTutorial() {
  if (ShowNextFromQueue() || !startQueuedFTUE) return;
  startQueuedFTUE = false;
  OnPostponedFTUE.CallListeners();
}

UIContainer* UIService::GetTopUIContainer() {
  return Popups().empty() ? mainContainer.Get() : Popups().back().Get();
}

int UIService::PopupCount() { return static_cast<int>(Popups().size()); }

bool UIService::IsCovered(UIContainer& popup) {
  const auto& popups = Popups();
  const auto found = std::find(popups.begin(), popups.end(), Engine::Ref<UIContainer>(&popup));
  return found != popups.end() && std::any_of(found + 1, popups.end(), BlocksTapsBelow);
}

int UIService::GetHighestLayer(UIType uiType) {
  return layerSteps * (PopupCount() + (uiType == UIType::Popup ? 1 : 0));
}

// If not `instantly`, begins to close only the topmost popup. OnUIContainerClosed goes on with the next.
void UIService::CloseAllPopups(bool instantly) {
  if (instantly)
    while (PopupCount() > 0) GetTopUIContainer()->InstantClose();
  closeNextAfter = PopupCount() > 0 ? GetTopUIContainer() : nullptr;
  if (closeNextAfter) closeNextAfter->Close();
}

// The popup queue.

bool UIService::HasActivePopups() {
  return PopupCount() > 0 || !mainContainer || !mainContainer->IsHomeScreen();
}

bool UIService::IsPopupFading() const {
  return std::ranges::any_of(fadingPopups, [](const auto& popup) { return popup.Get() != nullptr; });
}

void UIService::AddPopupToQueue(UIContainer& popup) { queuedUIContainer.Add(popup.PopupPriority, &popup); }

bool UIService::MayOpenQueuedPopup() { return !HasActivePopups() && !LoadingScreen::IsActive(); }

// Shows queued popups after the loading screen has gone. If they opened earlier, a change of the main screen
// could close them unseen.
void UIService::Update() {
  const bool isLoading = LoadingScreen::IsActive();
  const bool hasJustLoaded = wasLoading && !isLoading;
  wasLoading = isLoading;
  if (hasJustLoaded) ShowNextFromQueue();
}

// Returns whether a popup has opened, or is about to. Skips popups that were destroyed, and those that decide
// not to open.
bool UIService::ShowNextFromQueue() {
  while (queuedUIContainer.Count() > 0 && MayOpenQueuedPopup()) {
    const Engine::Ref<UIContainer> next = queuedUIContainer.At(0);
    if (!next) {  // the popup was destroyed
      queuedUIContainer.RemoveAt(0);
      continue;
    }
    if (!next->MayLeaveQueue()) return false;  // those behind it must wait, too
    // No popup is open now, so an active one is still closing. OnUIContainerClosed opens it again after that.
    const bool isAboutToOpen = next->Active();
    if (isAboutToOpen) return true;
    queuedUIContainer.RemoveAt(0);
    Engine::CatchAndLog(next.Get(), [&] { next->ShowPopupFromQueue(); });
    if (PopupCount() > 0) return true;
  }
  return false;
}

// Back key, letterbox and camera.

void UIService::BackButtonPressed() {
  if (OnBackButtonRedirect.ListenerCount() > 0) return OnBackButtonRedirect.CallListeners();
  UIContainer* top = GetTopUIContainer();
  if (top && top->CurrentState() == UIContainer::State::Open) top->BackButtonPressed();
}

// Fires a trigger only if the mode changes. Otherwise, the letterbox would remember an extra "MoveOut", which
// would end the next "MoveIn".
void UIService::SetLetterboxMode(bool on) {
  if (mainContainer) mainContainer->Object().SetActive(!on);
  if (isInLetterboxMode == on) return;
  isInLetterboxMode = on;
  letterBox->SetTrigger(on ? "MoveIn" : "MoveOut");
}

Engine::Camera* UIService::Camera() {
  auto& camera = Engine::State::Get<UICamera>().camera;
  if (!camera) camera = Engine::Camera::Main();
  return camera.Get();
}

void UIService::SetCamera(Engine::Camera* camera) { Engine::State::Get<UICamera>().camera = camera; }

}  // namespace Vexo
