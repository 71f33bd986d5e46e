#include "game/tutorial/ui_flow_element_component.h"

#include "engine/text/terms.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/ui_service.h"
#include "game/util/enum_service.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(UIFlowElementComponent);

namespace {
// If the player taps the button that the arrow points at, the step completes, and the button is clicked this
// many frames later. By then, the next step has started, and can react to the click.
constexpr int framesFromStepToClick = 2;
// For this many seconds after an animated panel has closed, the launcher ignores taps. Otherwise, the tap
// that closes the panel would shoot a bubble.
constexpr float secondsAfterAnimatedStep = 0.1f;

bool IsOnScreen(UIFlowElementComponent::UIState state) {
  using UIState = UIFlowElementComponent::UIState;
  return state >= UIState::Displaying && state != UIState::Despawned;
}

// Whether there is something to close. What is already closing can only be removed instantly.
bool CanClose(UIFlowElementComponent::UIState state, bool instant) {
  using UIState = UIFlowElementComponent::UIState;
  return state == UIState::Displaying || (state == UIState::Despawning && instant);
}

// Ends the requester's pause. With `forceUI`, the UI works again even if another requester has paused it,
// too.
void EndPause(const Engine::Tracked* requester, bool forceUI) {
  Input::IEventInput& input = *ServiceLocator::GetInputService();
  input.UnPause(requester);
  if (forceUI) input.UnPauseUI();
}

QIV::Gameplay::ILauncher& LauncherOfGame() {
  return *QIV::ServiceLocator::GetGameService()->Gameplay()->Launcher();
}

bool FingerIsDown() { return ServiceLocator::GetInputService()->TouchCount() > 0; }

// Whether the screen has finished opening. Never true for a toaster, as it must close before the next step.
bool IsAtRest(const UIContainer& screen) {
  const bool isToaster = dynamic_cast<const SimpleToaster*>(&screen);
  return screen.CurrentState() == UIContainer::State::Open && !isToaster;
}

bool IsCoveredByLoading() {
  const ILoadingScreen* screen = ServiceLocator::GetLoadingScreen();
  return screen && (screen->IsActive() || screen->IsSpinnerActive());
}
}  // namespace

void UIFlowElementComponent::Describe(Engine::Description<UIFlowElementComponent>& d) {
  using T = UIFlowElementComponent;
  d.Base<FlowElementComponent>()
      .Fields<&T::AnimatedFtueView, &T::displayToaster, &T::chooseFlowElementStepForToaster,
              &T::stepToUseForToaster, &T::localizationKey, &T::useEventBasedLocalization,
              &T::toasterYPosition, &T::followingTheArrowIsOptional, &T::onlyCloseOnLaunchingBubble,
              &T::pauseInput, &T::overPopups, &T::onIslandOnly, &T::onlineOnly, &T::storeOnly,
              &T::arrowToDisplay, &T::despawnArrowImmediately, &T::talkingHeadCharacter, &T::spawnOverlay,
              &T::overlayEffect, &T::dataTracking, &T::minDuration>();
}

FTUEStep UIFlowElementComponent::Step() const {
  return chooseFlowElementStepForToaster ? Object().FindInSelfOrAncestors<FlowElement>()->Step()
                                         : stepToUseForToaster;
}

std::string UIFlowElementComponent::Term() const {
  if ((!displayToaster && !AnimatedFtueView) || useEventBasedLocalization) return {};
  return localizationKey.empty() ? "FTUEStep/" + std::string(EnumService::ToName(Step())) : localizationKey;
}

bool UIFlowElementComponent::IsShowing() const {
  return currentUIStatus.toasterState == UIState::Displaying ||
         currentUIStatus.arrowState == UIState::Displaying || IsAnimatedAndActive();
}

void UIFlowElementComponent::Save(bool sendTracking) {
  FlowElementComponent::Save(sendTracking);
  if (HasOwnStep()) ftueService->Progress().SetFTUEStepAsSaved(Step());
}

// Shows a waiting step as soon as its screen is ready. After the step, clicks the button that its arrow
// pointed at.
void UIFlowElementComponent::Update() {
  if (ignoresTaps) ignoresTaps = FingerIsDown();  // only until the finger is lifted
  if (frameDelayUntilFiringButton > 0) CountDownToClick();
  const bool awaitsClick = frameDelayUntilFiringButton > 0;
  if (currentUIStatus.waitingForScreen && !awaitsClick && ScreenIsReady()) ShowOrCancelAiming();
}

// Shows the step. But while the player aims in a level, only cancels the shot, as lifting the finger would
// shoot a bubble. The step then appears after the finger was lifted.
void UIFlowElementComponent::ShowOrCancelAiming() {
  // On the island, don't wait until the finger is lifted: another finger could press buttons in the meantime.
  if (ftueService->IsOnIsland() || !FingerIsDown())
    Show();
  else
    LauncherOfGame().UserInputCancel();
}

// Clicks the button that the arrow pointed at, after the step has completed.
void UIFlowElementComponent::CountDownToClick() {
  if (--frameDelayUntilFiringButton > 0) return;
  Engine::Button* button = ReleaseButton();
  if (button) button->Click();
}

// ---- opening

// Shows nothing yet: Update does this when the screen is ready.
void UIFlowElementComponent::Activated(bool /*firstStepThisSession*/) {
  CancelUI();  // closes what an earlier activation may have left open
  StartWaitingForScreen();
  finishedUpUIAndEvents = false;
  if (HasOwnStep()) StartOwnStep();
}

// Forgets what the step has shown so far. Update shows the step, perhaps again, when its screen is ready.
void UIFlowElementComponent::StartWaitingForScreen() { currentUIStatus = {.waitingForScreen = true}; }

// Most components show the step of their element, which the element itself has started. But for this
// component, content has chosen another step: `stepToUseForToaster`.
void UIFlowElementComponent::StartOwnStep() {
  Progress& progress = ftueService->Progress();
  progress.OnFTUEStepCompleted.RegisterListener(
      Engine::Listen<&UIFlowElementComponent::FTUEStepCompleted>(this));
  // With `force`, the step starts again even if it was completed before.
  progress.TriggerFTUEStep(Step(), /*force=*/true);
}

bool UIFlowElementComponent::WaitsForMissingScreen() const {
  if (!currentUIStatus.waitingForScreen) return false;
  return WaitsForIsland() || (arrowToDisplay != ArrowID::None && !ftueService->ArrowHolder(arrowToDisplay));
}

bool UIFlowElementComponent::WaitsForIsland() const { return onIslandOnly && !ftueService->IsOnIsland(); }

bool UIFlowElementComponent::WaitsForBackendOrStore() const {
  return (onlineOnly && !ServiceLocator::GetFTUEService()->IsOnline()) ||
         (storeOnly && !QIV::Backend::InAppPurchaseService::Instance().IsInitialized());
}

// In a level of a live event, the main tutorial pauses. Only contextual steps, which explain something when
// the player first meets it, may appear.
bool UIFlowElementComponent::IsPausedByEventLevel() const {
  return ftueService->IsInEventLevel() && !QIV::FTUE::FTUEStepExtension::IsContextualFTUE(Step());
}

// Whether the step can appear now: its screen must be in front and at rest, and nothing else may be in the
// way.
bool UIFlowElementComponent::ScreenIsReady() const {
  if (IsPausedByEventLevel()) return false;
  const UIContainer* topScreen = ServiceLocator::GetUIService()->GetTopUIContainer();
  if (!topScreen || !IsAtRest(*topScreen)) return false;
  if (IsCoveredByLoading() || ftueService->Progress().IsAnimatedStepInProgress) return false;
  if (WaitsForIsland() || WaitsForBackendOrStore()) return false;
  return arrowToDisplay == ArrowID::None ? CanShowWithoutArrow() : CanShowArrowOn(*topScreen);
}

// The arrow's target must be on the top screen, and the UI must react to taps.
bool UIFlowElementComponent::CanShowArrowOn(const UIContainer& topScreen) const {
  const UIArrowHolder* holder = ftueService->ArrowHolder(arrowToDisplay);
  if (!holder || !Engine::UIEvents::Enabled()) return false;
  const UIContainer* screenOfHolder = holder->ParentUIContainer();
  return !screenOfHolder || screenOfHolder == &topScreen;
}

// Waits until no popup is open, and until the island's camera rests. With `overPopups`, waits for neither.
bool UIFlowElementComponent::CanShowWithoutArrow() const {
  if (ServiceLocator::GetInputService()->IsPaused()) return false;
  if (overPopups) return true;
  UIService& ui = *ServiceLocator::GetUIService();
  const bool cameraIsFlying = ui.IsInLetterboxMode();
  return Engine::UIEvents::Enabled() && !ui.HasActivePopups() && !cameraIsFlying;
}

// Shows the arrow, if the step has one. Then opens the toaster with the step's text, or the animated panel.
void UIFlowElementComponent::Show() {
  currentUIStatus.waitingForScreen = false;
  ignoresTaps = FingerIsDown();  // until this finger is lifted
  arrowHolder = nullptr;
  currentUIStatus.arrowState = UIState::NotDisplayed;
  if (arrowToDisplay != ArrowID::None) ShowArrow();                // sets `arrowHolder`
  OpenToaster(arrowHolder ? arrowHolder->AreaToMask() : nullptr);  // or the animated panel
  KeepArrowsButtonTappable();                                      // despite the toaster's overlay
  ListenToInput();
}

void UIFlowElementComponent::ShowArrow() {
  using T = UIFlowElementComponent;
  ftueService->OnArrowSpawned.RegisterListener(Engine::Listen<&T::ArrowSpawned>(this));
  ftueService->OnArrowDespawning.RegisterListener(Engine::Listen<&T::ArrowDespawning>(this));
  ftueService->OnArrowDespawned.RegisterListener(Engine::Listen<&T::ArrowDespawned>(this));
  ftueService->OnArrowDeactivated.RegisterListener(Engine::Listen<&T::ArrowDeactivated>(this));
  currentUIStatus.arrowState = UIState::Displaying;
  // Calls ArrowSpawned, which sets `arrowHolder`.
  ftueService->SetArrowActivate(arrowToDisplay, /*state=*/true);
}

// The toaster's overlay would keep taps from the button that the arrow points at. So this moves the cover
// button, which receives these taps, in front of the overlay.
void UIFlowElementComponent::KeepArrowsButtonTappable() {
  if (toaster && arrowHolder && arrowHolder->CoverButton())
    arrowHolder->CoverButton()->Object().SetParent(&toaster->Object());
}

// Called when the arrow appears, and again when it moves, because a screen has rebuilt the button that it
// points at.
void UIFlowElementComponent::ArrowSpawned(ArrowID id, UIArrowHolder* holder) {
  if (id != arrowToDisplay || currentUIStatus.arrowState != UIState::Displaying) return;
  arrowHolder = holder;
  SetArrowsButton(holder->TargetButton());
  // The toaster, which shows the step's text, only opens after the arrow has first appeared.
  const bool appearsFirstTime = !toaster;
  if (appearsFirstTime) return;
  // The arrow has moved to a new button, which must also be visible and tappable through the overlay.
  toaster->AddUIMaskToOverlay(holder->AreaToMask());
  KeepArrowsButtonTappable();
}

// Remembers the button that the arrow points at. It is disabled meanwhile, so enables the previous one again.
void UIFlowElementComponent::SetArrowsButton(Engine::Button* button) {
  Engine::Button* previousButton = buttonToBeInvokedOnCompleted.Get();
  buttonToBeInvokedOnCompleted = button;
  if (previousButton && previousButton != button) previousButton->SetEnabled(true);
}

// Another popup is opening in front of the step's toaster. Hides toaster and arrow, and shows both again when
// the popup has closed.
void UIFlowElementComponent::PopupOpenedOnToaster(UIContainer* /*toaster*/, UIContainer* /*popup*/) {
  if (currentUIStatus.toasterState != UIState::Displaying) return;
  ReleaseInput();
  CloseArrowIfNeeded(/*instant=*/true);
  ReleaseButton();
  CloseToasterUntilScreenIsReady();  // now, as a toaster can't close once the popup covers it
}

// Usually, a step ends when its toaster closes. To prevent this, the step first forgets its toaster, and
// waits for its screen as in the beginning. Then it ignores that the toaster closes.
void UIFlowElementComponent::CloseToasterUntilScreenIsReady() {
  ImageToaster* openToaster = toaster.Get();
  toaster = nullptr;
  StartWaitingForScreen();
  openToaster->InstantClose();
}

// Pauses the game's input if content says so. Then listens to what ends the step.
void UIFlowElementComponent::ListenToInput() {
  currentUIStatus.listeningToInput = !MustTapButtonOrPanel();
  if (pauseInput && !PlayerMayIgnoreArrow()) PauseInput();
  if (!currentUIStatus.listeningToInput) return;  // the button or panel itself ends the step
  if (onlyCloseOnLaunchingBubble)
    LauncherOfGame().OnLaunched().RegisterListener(
        Engine::Listen<&UIFlowElementComponent::OnBubbleLaunched>(this));
  else
    ListenToTaps();
}

// Pauses the game's gestures, and usually also the UI. But if the player must tap a button or panel, the UI
// keeps working, so that it can receive this tap.
void UIFlowElementComponent::PauseInput() {
  currentUIStatus.pausedInput = true;
  const bool pausesUI = !MustTapButtonOrPanel();
  ServiceLocator::GetInputService()->Pause(this, {.ui = pausesUI, .gestures = true});
}

// Whether only a tap on the arrow's button, or on the animated panel, ends the step.
bool UIFlowElementComponent::MustTapButtonOrPanel() const {
  const bool showsPanel = IsAnimatedAndActive();
  return !PlayerMayIgnoreArrow() && (PointsAtButton() || showsPanel);
}

// Lets a tap anywhere end the step.
void UIFlowElementComponent::ListenToTaps() {
  Input::IEventInput& input = *ServiceLocator::GetInputService();
  const auto endStep = Engine::Listen<&UIFlowElementComponent::UserTappedTheScreen>(this);
  if (currentUIStatus.pausedInput) {
    // While input is paused, only this list is called, after taps and longer presses.
    input.OnUnpausableTapInputReleased().RegisterListener(endStep);
    return;
  }
  input.OnTapInputReleased().RegisterListener(endStep);
  // In a level, players aim with long presses, which shouldn't end the step. But if they may ignore its
  // arrow, they do so by aiming.
  const bool longPressEndsStep = ftueService->IsOnIsland() || PlayerMayIgnoreArrow();
  if (longPressEndsStep) input.OnLastingInputReleased().RegisterListener(endStep);
}

// Opens the toaster or, if the step has none, its animated panel.
void UIFlowElementComponent::OpenToaster(UIMask* mask) {
  minDuration.Start();
  toaster = nullptr;
  currentUIStatus.toasterState = UIState::NotDisplayed;
  if (displayToaster)
    ShowToaster(mask);
  else if (AnimatedFtueView)
    ShowAnimatedFtueView();
}

void UIFlowElementComponent::ShowAnimatedFtueView() {
  ftueService->Progress().IsAnimatedStepInProgress = true;
  AnimatedFtueView->Init([this](bool isStepCompleted) { onAnimatedFtueCompleted(isStepCompleted); }, Step());
  AnimatedFtueView->SetActive(true);
}

void UIFlowElementComponent::ShowToaster(UIMask* mask) {
  ImageToaster& imageToaster = ServiceLocator::GetUIService()->GetCachedUIContainer<ImageToaster>();
  imageToaster.InstantClose();  // the previous text may still be fading out
  imageToaster.SetUpMaskedOverlay(spawnOverlay, overlayEffect, mask);
  ShowTextIn(imageToaster);
  imageToaster.OnClosed.RegisterListener(Engine::Listen<&UIFlowElementComponent::ToasterClosed>(this));
  imageToaster.OnPopupOpenedOnTop.RegisterListener(
      Engine::Listen<&UIFlowElementComponent::PopupOpenedOnToaster>(this));
  toaster = &imageToaster;
  currentUIStatus.toasterState = UIState::Displaying;
}

// Opens the toaster with the text of a running event, the text that content has chosen, or the step's own
// text.
void UIFlowElementComponent::ShowTextIn(ImageToaster& imageToaster) {
  const ToasterOptions options{.yPosition = toasterYPosition, .showTapToContinue = ShowsTapToContinue()};
  if (useEventBasedLocalization) {
    const auto& eventText = QIV::FTUE::FTUEService::EventText();  // a function, or empty without events
    imageToaster.Show(talkingHeadCharacter, eventText ? eventText(localizationKey) : std::string(), options);
  } else if (!localizationKey.empty()) {
    imageToaster.Show(talkingHeadCharacter, Engine::Terms::Get(localizationKey), options);
  } else {
    imageToaster.Show(talkingHeadCharacter, Step(), options);  // finds the text and the picture by the step
  }
}

// Whether the toaster also shows the text "tap to continue", because a tap anywhere ends the step.
bool UIFlowElementComponent::ShowsTapToContinue() const {
  if (onlyCloseOnLaunchingBubble) return false;
  if (PlayerMayIgnoreArrow()) return spawnOverlay;  // without an overlay, the player can simply go on playing
  return !PointsAtButton();                         // the player must tap the button that the arrow points at
}

// ---- what ends it

// Ends the step, unless the tap is meant for a button.
void UIFlowElementComponent::UserTappedTheScreen(const Input::IInputInformation& info) {
  if (!currentUIStatus.listeningToInput || !minDuration.Ended()) return;
  if (ignoresTaps) return;  // the finger was already down when the step appeared
  if (IsTapOnButton(info)) return;
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedAnywhere;
  if (dataTracking && arrowHolder) dataTracking->UserCanceled();  // the player hasn't followed the arrow
  CloseToasterAndArrowIfNeeded(/*instant=*/false);
}

bool UIFlowElementComponent::IsTapOnButton(const Input::IInputInformation& info) const {
  // A tap on the arrow's button follows the arrow. ArrowDespawning handles that.
  if (arrowHolder && arrowHolder->UIPositionIsOnCoveredButton(info)) return true;
  // If the arrow points at a whole area instead of one button, a tap on any button there ends the step.
  const bool pointsAtArea = arrowHolder && !arrowHolder->TargetButton();
  return info.IsInteractableUIInput() && !pointsAtArea;
}

void UIFlowElementComponent::OnBubbleLaunched() {
  if (!currentUIStatus.listeningToInput) return;
  // Not ClosingBecauseUserTappedButton, because that would click the button.
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedAnywhere;
  if (dataTracking) dataTracking->UserAccepted();
  CloseToasterAndArrowIfNeeded(/*instant=*/false);
}

// Called when the arrow begins to disappear: because the player has tapped its button, or because the step is
// already closing.
void UIFlowElementComponent::ArrowDespawning(ArrowID id, Engine::Button*) {
  if (id != arrowToDisplay || currentUIStatus.arrowState != UIState::Displaying) return;
  currentUIStatus.arrowState = UIState::Despawning;
  const bool stepIsAlreadyClosing = currentUIStatus.closingReason != ClosingReason::NotClosing;
  if (!stepIsAlreadyClosing) UserTappedArrowsButton();
  CloseToasterIfNeeded(/*instant=*/false);
}

// The tap has only reached the cover button, which lies over the real button. Pauses all input until Update
// has clicked the real one.
void UIFlowElementComponent::UserTappedArrowsButton() {
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedButton;
  if (dataTracking) dataTracking->UserAccepted();
  currentUIStatus.listeningToInput = false;
  ServiceLocator::GetInputService()->Pause(&pauseUntilClick, {.ui = true, .gestures = true});
  inputIsPausedUntilClick = true;
}

void UIFlowElementComponent::ArrowDespawned(ArrowID id) {
  if (id != arrowToDisplay || !IsOnScreen(currentUIStatus.arrowState)) return;
  currentUIStatus.arrowState = UIState::Despawned;
  FinishIfAllClosed();
}

// Called when the arrow's holder was disabled, for example because its screen has closed.
void UIFlowElementComponent::ArrowDeactivated(ArrowID id, Engine::Button*) {
  if (id != arrowToDisplay || !IsOnScreen(currentUIStatus.arrowState)) return;
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseArrowGotDeactivated;
  ArrowDespawned(id);
  CloseToasterIfNeeded(/*instant=*/true);
}

// Called when the toaster has closed, either with the whole step or by itself, for example because the screen
// has changed. Removes the arrow, too. The step completes when both are gone.
void UIFlowElementComponent::ToasterClosed(UIContainer*) {
  if (!IsOnScreen(currentUIStatus.toasterState)) return;
  TrackDismissal();
  const bool closedInstantly = currentUIStatus.toasterState == UIState::DespawningImmediately;
  currentUIStatus.toasterState = UIState::Despawned;
  toaster = nullptr;
  // If the whole step were closing, its arrow would already be fading out.
  const bool closedByItself = currentUIStatus.arrowState == UIState::Displaying;
  if (closedByItself) currentUIStatus.closingReason = ClosingReason::ClosingBecauseUISystemClosedTheToaster;
  const bool arrowMayFadeOut = !closedByItself && !closedInstantly && !despawnArrowImmediately;
  if (!arrowMayFadeOut) CloseArrowIfNeeded(/*instant=*/true);
  FinishIfAllClosed();
}

// Tells analytics that the player has dismissed the step, unless the player has followed its arrow.
void UIFlowElementComponent::TrackDismissal() {
  if (!dataTracking) return;
  const bool isUndecided =
      dataTracking->CurrentState() == DataCortexFlowElementComponent::State::InactiveAndUndecided;
  if (isUndecided) dataTracking->UserCanceled();
}

void UIFlowElementComponent::FTUEStepCompleted(FTUEStep step) {
  if (step == Step() && !finishedUpUIAndEvents) Complete();
}

void UIFlowElementComponent::onAnimatedFtueCompleted(bool isStepCompleted) {
  // If the step isn't completed now, it stays active until something else completes it.
  if (!isStepCompleted) return CancelUI();
  if (!chooseFlowElementStepForToaster) return AllUIElemntsClosed();
  Completed();
  ftueService->Progress().SetFTUEStepAsCompleted(Step());  // also completes the FlowElement
}

// ---- closing

void UIFlowElementComponent::ReleaseInput() {
  currentUIStatus.listeningToInput = false;
  if (!currentUIStatus.pausedInput) return;
  currentUIStatus.pausedInput = false;
  EndPause(this, /*forceUI=*/!PointsAtButton());
}

// Enables the button that the arrow pointed at, and returns it. Also ends the pause that
// UserTappedArrowsButton began.
Engine::Button* UIFlowElementComponent::ReleaseButton() {
  if (inputIsPausedUntilClick) {
    inputIsPausedUntilClick = false;
    EndPause(&pauseUntilClick, /*forceUI=*/true);  // the UI works again, even if others have paused it
  }
  Engine::Button* button = buttonToBeInvokedOnCompleted.Get();
  buttonToBeInvokedOnCompleted = nullptr;
  if (button) button->SetEnabled(true);
  return button;
}

void UIFlowElementComponent::CloseToasterAndArrowIfNeeded(bool instant) {
  ReleaseInput();
  CloseToasterIfNeeded(instant);
  CloseArrowIfNeeded(instant);
}

void UIFlowElementComponent::CloseToasterIfNeeded(bool instant) {
  UIState& state = currentUIStatus.toasterState;
  if (!toaster || !CanClose(state, instant)) return;
  state = instant ? UIState::DespawningImmediately : UIState::Despawning;
  if (instant)
    toaster->InstantClose();
  else
    toaster->Close();
}

void UIFlowElementComponent::CloseArrowIfNeeded(bool instant) {
  UIState& state = currentUIStatus.arrowState;
  if (!CanClose(state, instant)) return;
  if (instant) state = UIState::Despawned;
  ftueService->SetArrowActivate(arrowToDisplay, /*state=*/false, instant);
}

void UIFlowElementComponent::HideAnimatedFtueView() {
  if (!IsAnimatedAndActive()) return;
  AnimatedFtueView->SetActive(false);
  CallLater(Engine::Listen<&UIFlowElementComponent::EndAnimatedStep>(this), secondsAfterAnimatedStep);
}

void UIFlowElementComponent::EndAnimatedStep() { ftueService->Progress().IsAnimatedStepInProgress = false; }

void UIFlowElementComponent::FinishIfAllClosed() {
  if (finishedUpUIAndEvents || IsOnScreen(currentUIStatus.toasterState) ||
      IsOnScreen(currentUIStatus.arrowState))
    return;
  AllUIElemntsClosed();
}

void UIFlowElementComponent::FinishUI() {
  if (finishedUpUIAndEvents) return;
  finishedUpUIAndEvents = true;
  const bool userTappedButton =
      currentUIStatus.closingReason == ClosingReason::ClosingBecauseUserTappedButton;
  CloseUI();
  if (userTappedButton && buttonToBeInvokedOnCompleted)
    frameDelayUntilFiringButton = framesFromStepToClick;  // Update counts down, and then clicks the button
  else
    ReleaseButton();
  // Usually, the component shows its element's step, which the element completes. If content has chosen
  // another step, the component must complete it.
  if (HasOwnStep()) ftueService->Progress().SetFTUEStepAsCompleted(Step());
  ftueService->OnUIElementCompleted.CallListeners(Step());
}

void UIFlowElementComponent::CancelUI() {
  if (finishedUpUIAndEvents) return;
  finishedUpUIAndEvents = true;
  CloseUI();
  ReleaseButton();
  ftueService->OnUIElementCompleted.CallListeners(Step());
}

// Closes toaster, arrow and panel immediately, or stops waiting to show them.
void UIFlowElementComponent::CloseUI() {
  currentUIStatus.waitingForScreen = false;
  CloseToasterAndArrowIfNeeded(/*instant=*/true);
  HideAnimatedFtueView();
}

}  // namespace Vexo::FTUE
