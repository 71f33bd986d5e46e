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
constexpr int framesUntilFiringButton = 2;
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
  if (HasOwnStep()) ftueService->Progress().SetFTUEStepAsSaved(stepToUseForToaster);
}

// Shows a waiting step as soon as its screen is ready. After the step, clicks the button that its arrow
// pointed at.
void UIFlowElementComponent::Update() {
  if (ignoresHeldFinger) ignoresHeldFinger = FingerIsDown();  // only until the finger is lifted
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
  EndUI(/*completed=*/false);  // closes what an earlier activation may have left open
  currentUIStatus = {.waitingForScreen = true};
  finishedUpUIAndEvents = false;
  if (HasOwnStep()) StartOwnStep();
}

// Most components show the step of their element, which the element itself has started. But for this
// component, content has chosen another step: `stepToUseForToaster`.
void UIFlowElementComponent::StartOwnStep() {
  Progress& progress = ftueService->Progress();
  progress.OnFTUEStepCompleted.RegisterListener(
      Engine::Listen<&UIFlowElementComponent::FTUEStepCompleted>(this));
  // With `force`, the step starts again even if it was completed before.
  progress.TriggerFTUEStep(stepToUseForToaster, /*force=*/true);
}

bool UIFlowElementComponent::WaitsForMissingScreen() const {
  if (!currentUIStatus.waitingForScreen) return false;
  return (onIslandOnly && !ftueService->IsOnIsland()) ||
         (arrowToDisplay != ArrowID::None && !ftueService->ArrowHolder(arrowToDisplay));
}

bool UIFlowElementComponent::WaitsForService() const {
  return (onlineOnly && !ServiceLocator::GetFTUEService()->IsOnline()) ||
         (storeOnly && !QIV::Backend::InAppPurchaseService::Instance().IsInitialized());
}

// Whether the step can appear now: its screen must be in front and at rest, and nothing else may be in the
// way.
bool UIFlowElementComponent::ScreenIsReady() const {
  // In a level of a live event, the main tutorial pauses. Only contextual steps, which explain something when
  // the player first meets it, may appear.
  if (ftueService->IsInEventLevel() && !QIV::FTUE::FTUEStepExtension::IsContextualFTUE(Step())) return false;
  const UIContainer* topScreen = ServiceLocator::GetUIService()->GetTopUIContainer();
  // Waits until the top screen has finished opening, and until another toaster has closed.
  if (!topScreen || topScreen->CurrentState() != UIContainer::State::Open ||
      dynamic_cast<const SimpleToaster*>(topScreen))
    return false;
  if (IsCoveredByLoading() || ftueService->Progress().IsAnimatedStepInProgress) return false;
  if ((onIslandOnly && !ftueService->IsOnIsland()) || WaitsForService()) return false;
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

// Shows the arrow, if the step has one, and the toaster or panel.
void UIFlowElementComponent::Show() {
  using T = UIFlowElementComponent;
  currentUIStatus.waitingForScreen = false;
  ignoresHeldFinger = FingerIsDown();
  currentUIStatus.arrowState = UIState::NotDisplayed;
  arrowHolder = nullptr;
  if (ftueService->ArrowHolder(arrowToDisplay)) {
    ftueService->OnArrowSpawned.RegisterListener(Engine::Listen<&T::ArrowSpawned>(this));
    ftueService->OnArrowDespawning.RegisterListener(Engine::Listen<&T::ArrowDespawning>(this));
    ftueService->OnArrowDespawned.RegisterListener(Engine::Listen<&T::ArrowDespawned>(this));
    ftueService->OnArrowDeactivated.RegisterListener(Engine::Listen<&T::ArrowDeactivated>(this));
    currentUIStatus.arrowState = UIState::Displaying;
    // This calls ArrowSpawned, which sets `arrowHolder`.
    ftueService->SetArrowActivate(arrowToDisplay, /*state=*/true);
  }
  OpenToaster(arrowHolder ? arrowHolder->AreaToMask() : nullptr);
  MoveCoverButtonAboveOverlay();
  ListenToInput();
}

// Moves the cover button in front of the toaster's overlay, so that the player can tap it.
void UIFlowElementComponent::MoveCoverButtonAboveOverlay() {
  if (toaster && arrowHolder && arrowHolder->CoverButton())
    arrowHolder->CoverButton()->Object().SetParent(&toaster->Object());
}

// Remembers the arrow's holder, and the button to click when the step completes. Called again when the arrow
// moves to another holder.
void UIFlowElementComponent::ArrowSpawned(ArrowID id, UIArrowHolder* holder) {
  if (id != arrowToDisplay || currentUIStatus.arrowState != UIState::Displaying) return;
  // The arrow had disabled the button that it pointed at before.
  if (buttonToBeInvokedOnCompleted && buttonToBeInvokedOnCompleted.Get() != holder->TargetButton())
    buttonToBeInvokedOnCompleted->SetEnabled(true);
  buttonToBeInvokedOnCompleted = holder->TargetButton();
  arrowHolder = holder;
  if (!toaster) return;  // Show passes the mask when it opens the toaster
  toaster->AddUIMaskToOverlay(holder->AreaToMask());
  MoveCoverButtonAboveOverlay();
}

// Closes the toaster before the new popup covers it, because only the topmost popup can close. The toaster
// opens again when the popup has closed.
void UIFlowElementComponent::PopupOpenedOnToaster(UIContainer*, UIContainer*) {
  if (currentUIStatus.toasterState != UIState::Displaying) return;
  ReleaseInput();
  CloseArrowIfNeeded(/*instant=*/true);
  ReleaseButton();
  // Update shows the step again later. As no toaster counts as shown now, ToasterClosed ignores the closing.
  currentUIStatus = {.waitingForScreen = true};
  ImageToaster* coveredToaster = std::exchange(toaster, nullptr).Get();
  coveredToaster->InstantClose();
}

// Pauses the game's input if content says so. Then listens to taps anywhere that end the step, unless the
// player must tap a certain button or panel.
void UIFlowElementComponent::ListenToInput() {
  if (HasOptionalArrow()) {  // the game goes on, and a tap elsewhere ends the step
    currentUIStatus.listeningToInput = true;
    return ListenToTaps();
  }
  const bool mustTapButtonOrPanel = PointsAtButton() || IsAnimatedAndActive();
  currentUIStatus.listeningToInput = !mustTapButtonOrPanel;
  currentUIStatus.pausedInput = pauseInput;
  // The UI only keeps working for the button or panel that the player must tap.
  if (pauseInput)
    ServiceLocator::GetInputService()->Pause(this, {.ui = !mustTapButtonOrPanel, .gestures = true});
  if (!mustTapButtonOrPanel) ListenToTaps();
}

// Listens to what may end the step: taps anywhere, and the launch of a bubble.
void UIFlowElementComponent::ListenToTaps() {
  Input::IEventInput& input = *ServiceLocator::GetInputService();
  const auto endStep = Engine::Listen<&UIFlowElementComponent::UserTappedTheScreen>(this);
  // OnTapInputReleased isn't called while input is paused.
  auto& onTap =
      currentUIStatus.pausedInput ? input.OnUnpausableTapInputReleased() : input.OnTapInputReleased();
  onTap.RegisterListener(endStep);
  // A long press closes the step, too. But in a level, where the player aims with long presses, it only
  // closes steps with an optional arrow.
  if (HasOptionalArrow() || (!currentUIStatus.pausedInput && ftueService->IsOnIsland()))
    input.OnLastingInputReleased().RegisterListener(endStep);
  if (onlyCloseOnLaunchingBubble)
    LauncherOfGame().OnLaunched().RegisterListener(
        Engine::Listen<&UIFlowElementComponent::OnBubbleLaunched>(this));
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
  const ToasterOptions options{.yPosition = toasterYPosition, .showTapToContinue = ShowsTapToContinue()};
  if (useEventBasedLocalization) {  // the running event provides the text
    const auto& eventText = QIV::FTUE::FTUEService::EventText();
    imageToaster.Show(talkingHeadCharacter, eventText ? eventText(localizationKey) : std::string(), options);
  } else if (localizationKey.empty()) {
    imageToaster.Show(talkingHeadCharacter, Step(), options);
  } else {
    imageToaster.Show(talkingHeadCharacter, Engine::Terms::Get(localizationKey), options);
  }
  imageToaster.OnClosed.RegisterListener(Engine::Listen<&UIFlowElementComponent::ToasterClosed>(this));
  imageToaster.OnPopupOpenedOnTop.RegisterListener(
      Engine::Listen<&UIFlowElementComponent::PopupOpenedOnToaster>(this));
  toaster = &imageToaster;
  currentUIStatus.toasterState = UIState::Displaying;
}

// Whether the toaster also shows the text "tap to continue", because a tap anywhere ends the step.
bool UIFlowElementComponent::ShowsTapToContinue() const {
  if (onlyCloseOnLaunchingBubble) return false;
  if (HasOptionalArrow()) return spawnOverlay;  // without an overlay, the player can simply go on playing
  return !PointsAtButton();                     // the player must tap the button that the arrow points at
}

// ---- what ends it

// Ends the step if a tap anywhere may end it.
void UIFlowElementComponent::UserTappedTheScreen(const Input::IInputInformation& info) {
  if (!currentUIStatus.listeningToInput || !minDuration.Ended()) return;
  // A finger that was down before the step appeared doesn't end the step when it is lifted.
  if (ignoresHeldFinger || onlyCloseOnLaunchingBubble) return;
  // A tap on a button doesn't end the step, unless the arrow points at a whole area instead of one button.
  const bool pointsAtArea = arrowHolder && !arrowHolder->TargetButton();
  if (info.IsInteractableUIInput() && !pointsAtArea) return;
  // A tap on the arrow's target follows the arrow. ArrowDespawning handles that.
  if (arrowHolder && arrowHolder->UIPositionIsOnCoveredButton(info)) return;
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedAnywhere;
  if (dataTracking && arrowHolder) dataTracking->UserCanceled();
  CloseToasterAndArrowIfNeeded(/*instant=*/false);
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
  if (currentUIStatus.closingReason == ClosingReason::NotClosing) {
    currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedButton;
    if (dataTracking) dataTracking->UserAccepted();
  }
  // The player has tapped the cover button, which lies over the real button. Pauses all input until Update
  // has clicked the real one.
  if (currentUIStatus.closingReason == ClosingReason::ClosingBecauseUserTappedButton) {
    currentUIStatus.listeningToInput = false;
    ServiceLocator::GetInputService()->Pause(&pauseUntilClick, {.ui = true, .gestures = true});
    inputIsPausedUntilClick = true;
  }
  CloseToasterIfNeeded(/*instant=*/false);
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

// Closes the arrow, too, so that it doesn't stay behind alone.
void UIFlowElementComponent::ToasterClosed(UIContainer*) {
  if (!IsOnScreen(currentUIStatus.toasterState)) return;
  TrackDismissal();
  bool closeArrowInstantly =
      despawnArrowImmediately || currentUIStatus.toasterState == UIState::DespawningImmediately;
  // A tap that ends the step also begins to close the arrow. If the arrow hasn't begun to close, something
  // else has closed the toaster.
  if (currentUIStatus.arrowState == UIState::Displaying) {
    currentUIStatus.closingReason = ClosingReason::ClosingBecauseUISystemClosedTheToaster;
    closeArrowInstantly = true;
  }
  currentUIStatus.toasterState = UIState::Despawned;
  toaster = nullptr;
  CloseArrowIfNeeded(closeArrowInstantly);
  FinishIfAllClosed();
}

// Tells analytics that the player has dismissed the step, unless the player has followed its arrow.
void UIFlowElementComponent::TrackDismissal() {
  if (!dataTracking || !arrowHolder) return;
  const bool isUndecided =
      dataTracking->CurrentState() == DataCortexFlowElementComponent::State::InactiveAndUndecided;
  if (isUndecided) dataTracking->UserCanceled();
}

void UIFlowElementComponent::FTUEStepCompleted(FTUEStep step) {
  if (step == stepToUseForToaster && !finishedUpUIAndEvents) Complete();
}

void UIFlowElementComponent::onAnimatedFtueCompleted(bool isStepCompleted) {
  // If the step isn't completed now, it stays active until something else completes it.
  if (!isStepCompleted) return EndUI(/*completed=*/false);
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

// Enables the button that the arrow pointed at, and returns it. Also ends the pause that ArrowDespawning
// began.
Engine::Button* UIFlowElementComponent::ReleaseButton() {
  if (inputIsPausedUntilClick) {
    inputIsPausedUntilClick = false;
    EndPause(&pauseUntilClick, /*forceUI=*/true);  // the UI works again, even if others have paused it
  }
  Engine::Button* button = std::exchange(buttonToBeInvokedOnCompleted, nullptr).Get();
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

void UIFlowElementComponent::EndUI(bool completed) {
  if (finishedUpUIAndEvents) return;
  finishedUpUIAndEvents = true;
  const bool mustClickButton =
      completed && currentUIStatus.closingReason == ClosingReason::ClosingBecauseUserTappedButton;
  currentUIStatus.waitingForScreen = false;
  CloseToasterAndArrowIfNeeded(/*instant=*/true);
  HideAnimatedFtueView();
  if (mustClickButton && buttonToBeInvokedOnCompleted)
    frameDelayUntilFiringButton = framesUntilFiringButton;  // Update counts down, and then clicks the button
  else
    ReleaseButton();
  if (completed && HasOwnStep()) ftueService->Progress().SetFTUEStepAsCompleted(stepToUseForToaster);
  ftueService->OnUIElementCompleted.CallListeners(Step());
}

}  // namespace Vexo::FTUE
