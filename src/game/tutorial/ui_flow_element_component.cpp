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
constexpr float afterAnimatedStep = 0.1f;

bool IsOnScreen(UIFlowElementComponent::UIState state) {
  using UIState = UIFlowElementComponent::UIState;
  return state >= UIState::Displaying && state != UIState::Despawned;
}

// Ends the requester's pause. With `uiToo`, the UI works again even if another requester has paused it, too.
void EndPause(const Engine::Tracked* requester, bool uiToo) {
  Input::IEventInput& input = *ServiceLocator::GetInputService();
  input.UnPause(requester);
  if (uiToo) input.UnPauseUI();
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
  return chooseFlowElementStepForToaster ? Object().GetAbove<FlowElement>()->Step() : stepToUseForToaster;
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

void UIFlowElementComponent::Update() {
  if (pressedBeforeShowing) pressedBeforeShowing = FingerIsDown();
  if (frameDelayUntilFiringButton > 0 && --frameDelayUntilFiringButton == 0)
    if (Engine::Button* button = ReleaseButton()) button->Click();
  if (!currentUIStatus.waitingForScreen || frameDelayUntilFiringButton > 0 || !ScreenIsReady()) return;
  // On the island, don't wait until the finger is lifted: another finger could press buttons in the meantime.
  if (ftueService->IsOnIsland() || !FingerIsDown()) return Show();
  LauncherOfGame().UserInputCancel();  // otherwise, lifting the finger would shoot a bubble
}

// ---- opening

void UIFlowElementComponent::Activated(bool) {
  EndUI(/*completed=*/false);
  currentUIStatus = {.waitingForScreen = true};
  finishedUpUIAndEvents = false;
  if (HasOwnStep()) {
    Progress& progress = ftueService->Progress();
    progress.OnFTUEStepCompleted.RegisterListener(
        Engine::Listen<&UIFlowElementComponent::FTUEStepCompleted>(this));
    progress.TriggerFTUEStep(stepToUseForToaster, /*force=*/true);
  }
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

bool UIFlowElementComponent::ScreenIsReady() const {
  if (ftueService->IsInEventLevel() && !QIV::FTUE::FTUEStepExtension::IsContextualFTUE(Step())) return false;
  UIService& ui = *ServiceLocator::GetUIService();
  const UIContainer* top = ui.GetTopUIContainer();
  if (!top || top->CurrentState() != UIContainer::State::Open || dynamic_cast<const SimpleToaster*>(top))
    return false;
  if (IsCoveredByLoading() || ftueService->Progress().IsAnimatedStepInProgress) return false;
  if ((onIslandOnly && !ftueService->IsOnIsland()) || WaitsForService()) return false;
  if (arrowToDisplay != ArrowID::None) {
    const UIArrowHolder* holder = ftueService->ArrowHolder(arrowToDisplay);
    return holder && Engine::UIEvents::Enabled() &&
           (!holder->ParentUIContainer() || holder->ParentUIContainer() == top);
  }
  if (ServiceLocator::GetInputService()->IsPaused()) return false;
  return overPopups || (Engine::UIEvents::Enabled() && !ui.HasActivePopups() && !ui.IsInLetterboxMode());
}

void UIFlowElementComponent::Show() {
  using T = UIFlowElementComponent;
  currentUIStatus.waitingForScreen = false;
  pressedBeforeShowing = FingerIsDown();
  currentUIStatus.arrowState = UIState::NotDisplayed;
  arrowHolder = nullptr;
  if (ftueService->ArrowHolder(arrowToDisplay)) {
    ftueService->OnArrowSpawned.RegisterListener(Engine::Listen<&T::ArrowSpawned>(this));
    ftueService->OnArrowDespawning.RegisterListener(Engine::Listen<&T::ArrowDespawning>(this));
    ftueService->OnArrowDespawned.RegisterListener(Engine::Listen<&T::ArrowDespawned>(this));
    ftueService->OnArrowDeactivated.RegisterListener(Engine::Listen<&T::ArrowDeactivated>(this));
    currentUIStatus.arrowState = UIState::Displaying;
    ftueService->SetArrowActivate(arrowToDisplay, true);
  }
  OpenToaster(arrowHolder ? arrowHolder->AreaToMask() : nullptr);
  LiftCoverButton();
  ListenToInput();
}

void UIFlowElementComponent::LiftCoverButton() {
  if (toaster && arrowHolder && arrowHolder->CoverButton())
    arrowHolder->CoverButton()->Object().SetParent(&toaster->Object());
}

// Also called when the arrow moves to another holder.
void UIFlowElementComponent::ArrowSpawned(ArrowID id, UIArrowHolder* holder) {
  if (id != arrowToDisplay || currentUIStatus.arrowState != UIState::Displaying) return;
  if (buttonToBeInvokedOnCompleted && buttonToBeInvokedOnCompleted.Get() != holder->TargetButton())
    buttonToBeInvokedOnCompleted->SetEnabled(true);
  buttonToBeInvokedOnCompleted = holder->TargetButton();
  arrowHolder = holder;
  if (!toaster) return;
  toaster->AddUIMaskToOverlay(holder->AreaToMask());
  LiftCoverButton();
}

// Closes the toaster before the new popup covers it, because only the topmost popup can close. The toaster
// opens again when the popup has closed.
void UIFlowElementComponent::PopupOpenedOnToaster(UIContainer*, UIContainer*) {
  if (currentUIStatus.toasterState != UIState::Displaying) return;
  ReleaseInput();
  CloseArrowIfNeeded(/*instant=*/true);
  ReleaseButton();
  currentUIStatus = {.waitingForScreen = true};
  std::exchange(toaster, nullptr)->InstantClose();
}

void UIFlowElementComponent::ListenToInput() {
  Input::IEventInput& input = *ServiceLocator::GetInputService();
  const auto tapped = Engine::Listen<&UIFlowElementComponent::UserTappedTheScreen>(this);
  const bool optionalArrow = arrowHolder && followingTheArrowIsOptional;
  const bool needsNoButton = !PointsAtButton() && !IsAnimatedAndActive();
  currentUIStatus.listeningToInput = optionalArrow || needsNoButton;
  currentUIStatus.pausedInput = pauseInput && !optionalArrow;
  if (currentUIStatus.pausedInput) input.Pause(this, {.ui = needsNoButton, .gestures = true});
  if (!currentUIStatus.listeningToInput) return;

  (currentUIStatus.pausedInput ? input.OnUnpausableTapInputReleased() : input.OnTapInputReleased())
      .RegisterListener(tapped);
  // A long press closes the step, too. But in a level, where the player aims with long presses, it only
  // closes steps with an optional arrow.
  if (optionalArrow || (!currentUIStatus.pausedInput && ftueService->IsOnIsland()))
    input.OnLastingInputReleased().RegisterListener(tapped);
  if (onlyCloseOnLaunchingBubble)
    LauncherOfGame().OnLaunched().RegisterListener(
        Engine::Listen<&UIFlowElementComponent::OnBubbleLaunched>(this));
}

void UIFlowElementComponent::OpenToaster(UIMask* mask) {
  minDuration.Start();
  toaster = nullptr;
  currentUIStatus.toasterState = UIState::NotDisplayed;
  if (!displayToaster) {
    if (!AnimatedFtueView) return;
    ftueService->Progress().IsAnimatedStepInProgress = true;
    AnimatedFtueView->Init([this](bool isStepCompleted) { onAnimatedFtueCompleted(isStepCompleted); },
                           Step());
    return AnimatedFtueView->SetActive(true);
  }
  ImageToaster& shared = ServiceLocator::GetUIService()->GetCachedUIContainer<ImageToaster>();
  shared.InstantClose();  // the previous text may still be fading out
  shared.SetUpMaskedOverlay(spawnOverlay, overlayEffect, mask);
  const bool optionalArrow = arrowHolder && followingTheArrowIsOptional;
  const bool tapCloses = !onlyCloseOnLaunchingBubble && (optionalArrow ? spawnOverlay : !PointsAtButton());
  const ToasterOptions options{.yPosition = toasterYPosition, .showTapToContinue = tapCloses};
  if (useEventBasedLocalization) {
    const auto& eventText = QIV::FTUE::FTUEService::EventText();
    shared.Show(talkingHeadCharacter, eventText ? eventText(localizationKey) : std::string(), options);
  } else if (localizationKey.empty()) {
    shared.Show(talkingHeadCharacter, Step(), options);
  } else {
    shared.Show(talkingHeadCharacter, Engine::Terms::Get(localizationKey), options);
  }
  shared.OnClosed.RegisterListener(Engine::Listen<&UIFlowElementComponent::ToasterClosed>(this));
  shared.OnPopupOpenedOnTop.RegisterListener(
      Engine::Listen<&UIFlowElementComponent::PopupOpenedOnToaster>(this));
  toaster = &shared;
  currentUIStatus.toasterState = UIState::Displaying;
}

// ---- what ends it

void UIFlowElementComponent::UserTappedTheScreen(const Input::IInputInformation& info) {
  if (!currentUIStatus.listeningToInput || !minDuration.Ended()) return;
  if (pressedBeforeShowing || onlyCloseOnLaunchingBubble) return;
  // A tap on a button doesn't end the step, unless the arrow points at a whole group of buttons.
  if (info.IsInteractableUIInput() && (!arrowHolder || arrowHolder->TargetButton())) return;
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

void UIFlowElementComponent::ArrowDespawning(ArrowID id, Engine::Button*) {
  if (id != arrowToDisplay || currentUIStatus.arrowState != UIState::Displaying) return;
  currentUIStatus.arrowState = UIState::Despawning;
  if (currentUIStatus.closingReason == ClosingReason::NotClosing) {
    currentUIStatus.closingReason = ClosingReason::ClosingBecauseUserTappedButton;
    if (dataTracking) dataTracking->UserAccepted();
  }
  // The player has tapped the cover button. Pauses all input until Update has clicked the real button.
  if (currentUIStatus.closingReason == ClosingReason::ClosingBecauseUserTappedButton) {
    currentUIStatus.listeningToInput = false;
    ServiceLocator::GetInputService()->Pause(&untilClick, {.ui = true, .gestures = true});
    holdsButtons = true;
  }
  CloseToasterIfNeeded(/*instant=*/false);
}

void UIFlowElementComponent::ArrowDespawned(ArrowID id) {
  if (id != arrowToDisplay || !IsOnScreen(currentUIStatus.arrowState)) return;
  currentUIStatus.arrowState = UIState::Despawned;
  FinishIfAllClosed();
}

void UIFlowElementComponent::ArrowDeactivated(ArrowID id, Engine::Button*) {
  if (id != arrowToDisplay || !IsOnScreen(currentUIStatus.arrowState)) return;
  currentUIStatus.closingReason = ClosingReason::ClosingBecauseArrowGotDeactivated;
  ArrowDespawned(id);
  CloseToasterIfNeeded(/*instant=*/true);
}

void UIFlowElementComponent::ToasterClosed(UIContainer*) {
  if (!IsOnScreen(currentUIStatus.toasterState)) return;
  bool arrowAtOnce =
      despawnArrowImmediately || currentUIStatus.toasterState == UIState::DespawningImmediately;
  if (currentUIStatus.arrowState == UIState::Displaying) {
    currentUIStatus.closingReason = ClosingReason::ClosingBecauseUISystemClosedTheToaster;
    arrowAtOnce = true;
  }
  if (dataTracking && arrowHolder &&
      dataTracking->CurrentState() == DataCortexFlowElementComponent::State::InactiveAndUndecided)
    dataTracking->UserCanceled();
  currentUIStatus.toasterState = UIState::Despawned;
  toaster = nullptr;
  CloseArrowIfNeeded(arrowAtOnce);
  FinishIfAllClosed();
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
  if (std::exchange(currentUIStatus.pausedInput, false)) EndPause(this, /*uiToo=*/!PointsAtButton());
}

Engine::Button* UIFlowElementComponent::ReleaseButton() {
  if (std::exchange(holdsButtons, false)) EndPause(&untilClick, /*uiToo=*/true);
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
  if (!toaster || (state != UIState::Displaying && (state != UIState::Despawning || !instant))) return;
  state = instant ? UIState::DespawningImmediately : UIState::Despawning;
  if (instant)
    toaster->InstantClose();
  else
    toaster->Close();
}

void UIFlowElementComponent::CloseArrowIfNeeded(bool instant) {
  UIState& state = currentUIStatus.arrowState;
  if (state != UIState::Displaying && (state != UIState::Despawning || !instant)) return;
  if (instant) state = UIState::Despawned;
  ftueService->SetArrowActivate(arrowToDisplay, false, instant);
}

void UIFlowElementComponent::HideAnimatedFtueView() {
  if (!IsAnimatedAndActive()) return;
  AnimatedFtueView->SetActive(false);
  CallLater(Engine::Listen<&UIFlowElementComponent::EndAnimatedStep>(this), afterAnimatedStep);
}

void UIFlowElementComponent::EndAnimatedStep() { ftueService->Progress().IsAnimatedStepInProgress = false; }

void UIFlowElementComponent::FinishIfAllClosed() {
  if (finishedUpUIAndEvents || IsOnScreen(currentUIStatus.toasterState) ||
      IsOnScreen(currentUIStatus.arrowState))
    return;
  AllUIElemntsClosed();
}

void UIFlowElementComponent::EndUI(bool completed) {
  if (std::exchange(finishedUpUIAndEvents, true)) return;
  const bool click =
      completed && currentUIStatus.closingReason == ClosingReason::ClosingBecauseUserTappedButton;
  currentUIStatus.waitingForScreen = false;
  CloseToasterAndArrowIfNeeded(/*instant=*/true);
  HideAnimatedFtueView();
  if (click && buttonToBeInvokedOnCompleted)
    frameDelayUntilFiringButton = framesUntilFiringButton;
  else
    ReleaseButton();
  if (completed && HasOwnStep()) ftueService->Progress().SetFTUEStepAsCompleted(stepToUseForToaster);
  ftueService->OnUIElementCompleted.CallListeners(Step());
}

}  // namespace Vexo::FTUE
