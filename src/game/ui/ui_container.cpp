#include "game/ui/ui_container.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/ui/ui_overlay.h"
#include "game/ui/ui_service.h"

namespace Vexo {

ENGINE_REGISTER(UIContainer);

void UIContainer::Describe(Engine::Description<UIContainer>& d) {
  // Unless content sets the FieldsFromSameObject, they refer to the components on the screen's own object.
  d.Base<ScenePoolItem>()
      .Fields<&UIContainer::PopupPriority, &UIContainer::type, &UIContainer::overlayEffect,
              &UIContainer::instantiation, &UIContainer::spawnOverlay, &UIContainer::secondsUntilTaps>()
      .FieldsFromSameObject<&UIContainer::canvas, &UIContainer::animationHelper,
                            &UIContainer::graphicRaycaster>()
      .Operations<&UIContainer::Show, &UIContainer::Close, &UIContainer::CloseWhenUncovered,
                  &UIContainer::PlayButtonSound>();
}

void UIContainer::Show() {
  UIService* service = ServiceLocator::GetUIService();
  const bool usesQueue = PopupPriority > 0 && service;
  if (usesQueue && !service->MayOpenQueuedPopup()) return service->AddPopupToQueue(*this);
  FinishClosingNow();  // if the screen is still closing
  if (active) return;  // the screen is open
  // An earlier closing may have scheduled this.
  CancelDelayedCalls(Engine::Listen<&UIContainer::DestroyUIContainer>(this));
  if (!AnnounceOpening()) return;  // a listener has closed the screen, or has already opened it
  active = true;
  if (Object().Active())
    StartOpening();
  else
    Object().SetActive(true);  // calls Enabled, which starts the opening
}

// Tells all listeners that the screen opens. Returns false if one of them has closed the screen, or has
// called Show, which then has already opened it.
bool UIContainer::AnnounceOpening() {
  ChangeState(State::Opening);
  graphicRaycaster->SetEnabled(false);  // ignores taps until the screen is open
  OnOpen.CallListeners(this);           // the UIService calls Initialize now
  OnOpening.CallListeners(this);
  return InitializedOrOpen() && !active;
}

void UIContainer::PlayButtonSound() {
  QIV::Audio::PlaySound(QIV::Audio::AudioActionNames::PlayUISelectionSound);
}

void UIContainer::ShowDelayed(float seconds) { CallLater(Engine::Listen<&UIContainer::Show>(this), seconds); }

void UIContainer::ShowPopupFromQueue() {
  throw std::logic_error("Missing ShowQueued() method for this UIContainer ( " +
                         std::string(Class().fullName) + " )");
}

void UIContainer::Initialize(int layer, float planeDistance, UIOverlay* overlay) {
  SetCamera(UIService::Camera());
  canvas->SetOrder(layer);
  canvas->SetDistance(planeDistance);
  graphicRaycaster->SetEnabled(false);  // ignores taps until the screen is open
  uiOverlay = overlay;
  ChangeState(State::Initialized);
  // A mask may have been requested before the screen had its overlay.
  if (UIMask* waitingMask = maskToAddOnInitialize.Get()) AddUIMaskToOverlay(waitingMask);
}

void UIContainer::Enabled() {
  if (currentState != State::Closing) StartOpening();
}

// The closing clip of a disabled object never ends, so this ends the closing instead.
void UIContainer::Disabled() {
  if (currentState == State::Closing)
    CallLater(Engine::Listen<&UIContainer::FinishClosing>(this), /*seconds=*/0);
}

void UIContainer::FinishClosing() {
  if (currentState == State::Closing) Closed();
}

void UIContainer::StartOpening() {
  if (animationHelper)
    animationHelper->SetAnimationParameterValue(true);  // starts the opening clip, whose end calls Opened
  else
    Opened();
}

void UIContainer::OnUIAnimationEnded(bool open) {
  if (open && InitializedOrOpen()) Opened();
  if (!open && currentState == State::Closing) Closed();
}

void UIContainer::Opened() {
  ChangeState(State::Open);
  OnOpened.CallListeners(this);
  if (currentState != State::Open) return;  // a listener has closed the screen
  // Ignores taps a little longer if content asks for it, so that a hurried second tap can't confirm a
  // purchase.
  if (secondsUntilTaps > 0)
    CallLater(Engine::Listen<&UIContainer::AcceptTaps>(this), secondsUntilTaps);
  else
    AcceptTaps();
}

// Ignores taps from now on, and tells all listeners that the screen closes.
void UIContainer::StartClosing() {
  ChangeState(State::Closing);
  CancelDelayedCalls(Engine::Listen<&UIContainer::AcceptTaps>(this));
  graphicRaycaster->SetEnabled(false);
  OnClose.CallListeners(this);
}

void UIContainer::Close() {
  StartClosing();
  if (currentState != State::Closing) return;  // a listener has already closed the screen, or shown it again
  UIOverlay* overlay = std::exchange(uiOverlay, nullptr).Get();
  if (overlay) overlay->Deactivate();  // begins to fade out
  if (animationHelper && Object().Active())
    animationHelper->SetAnimationParameterValue(false);  // starts the closing clip, whose end calls Closed
  else
    Closed();
}

void UIContainer::InstantClose() {
  StartClosing();
  if (currentState != State::Closing) return;  // a listener has already closed the screen, or shown it again
  UIOverlay* overlay = std::exchange(uiOverlay, nullptr).Get();
  if (overlay) overlay->Despawn();
  Closed();
}

// Calls itself in each frame, until the popups above have closed.
void UIContainer::CloseWhenUncovered() {
  if (!InitializedOrOpen()) return;
  UIService* service = ServiceLocator::GetUIService();
  if (!service || !service->IsCovered(*this)) return Close();
  CallLater(Engine::Listen<&UIContainer::CloseWhenUncovered>(this), /*seconds=*/0);
}

void UIContainer::FinishClosingNow() {
  if (!active || currentState != State::Closing) return;
  willReopen = true;
  Closed();
  willReopen = false;
}

void UIContainer::Closed() {
  CancelDelayedCalls(Engine::Listen<&UIContainer::CloseWhenUncovered>(this));
  ChangeState(State::Closed);
  active = false;
  // SetOverlayEffect applies to one opening only.
  if (originalOverlayEffect != UIOverlayEffect::Unassigned) {
    overlayEffect = originalOverlayEffect;
    originalOverlayEffect = UIOverlayEffect::Unassigned;
  }
  if (willReopen)
    Object().SetActive(false);  // Show activates it again
  else
    DestroyOrKeep();
  OnClosed.CallListeners(this);
}

void UIContainer::DestroyOrKeep() {
  switch (instantiation) {
    case UIInstantiation::Pooled:
      ChangeState(State::Despawned);
      Despawn();
      break;
    case UIInstantiation::Cached:
      Object().SetActive(false);
      ChangeState(State::Cached);
      break;
    case UIInstantiation::Standard:  // destroyed only after all listeners were called
      CallLater(Engine::Listen<&UIContainer::DestroyUIContainer>(this), /*seconds=*/0);
  }
}

void UIContainer::PopupOpenedOnTop(UIContainer& popup) { OnPopupOpenedOnTop.CallListeners(this, &popup); }

void UIContainer::RegisterListenerToOnOpening(const Engine::Listener<UIContainer*>& callback,
                                              bool callImmediatelyIfAlreadyOpen) {
  OnOpening.RegisterListener(callback);
  if (callImmediatelyIfAlreadyOpen && Open()) callback(this);
}

// Without an overlay, the mask waits until Initialize.
void UIContainer::AddUIMaskToOverlay(UIMask* maskToAdd) {
  if (maskToAddOnInitialize.Get() == maskToAdd) maskToAddOnInitialize = nullptr;
  if (uiOverlay)
    uiOverlay->AddAndSetUpMask(maskToAdd);
  else
    maskToAddOnInitialize = maskToAdd;
}

void UIContainer::SetOverlayEffect(UIOverlayEffect effect) {
  if (originalOverlayEffect == UIOverlayEffect::Unassigned) originalOverlayEffect = overlayEffect;
  overlayEffect = effect;
}

bool UIContainer::InitializedOrOpen() const {
  return currentState == State::Initialized || currentState == State::Opening || currentState == State::Open;
}

void UIContainer::ChangeState(State state) {
  const bool isFirstChange = currentState == State::NonExistant;
  if (isFirstChange && animationHelper)
    animationHelper->AnimationEnded.RegisterListener(Engine::Listen<&UIContainer::OnUIAnimationEnded>(this));
  currentState = state;
}

}  // namespace Vexo
