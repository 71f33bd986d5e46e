// Shows one step of a tutorial: a toaster, an arrow at a button, or an animated panel.
#pragma once
#include "game/core/time/duration.h"
#include "game/tutorial/animated_ftue_element_view.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/tutorial/toasters.h"
#include "game/tutorial/ui_arrow_holder.h"

namespace Vexo::FTUE {

/// Waits until its screen is in front and at rest. Completes when its toaster, arrow and panel have closed.
/// If the player taps the button that the arrow points at, the button is clicked two frames after the step
/// has completed.
class UIFlowElementComponent : public FlowElementComponent {
 public:
  enum class UIState { Inactive, NotDisplayed, Displaying, Despawning, DespawningImmediately, Despawned };
  enum class ClosingReason {
    NotClosing,
    ClosingBecauseUserTappedAnywhere,
    ClosingBecauseUserTappedButton,
    ClosingBecauseArrowGotDeactivated,
    ClosingBecauseUISystemClosedTheToaster
  };
  static void Describe(Engine::Description<UIFlowElementComponent>& d);

  /// Returns stepToUseForToaster or, if chooseFlowElementStepForToaster is true, the step of this component's
  /// element.
  FTUEStep Step() const;
  ArrowID Arrow() const { return arrowToDisplay; }
  /// The term of the step's text. Empty if the step has no text, or if a running event provides the text.
  std::string Term() const;
  /// Whether the player can end the step.
  bool Closes() const { return displayToaster || AnimatedFtueView || arrowToDisplay != ArrowID::None; }
  bool IsAnimatedAndActive() const { return AnimatedFtueView && AnimatedFtueView->IsShowing(); }
  /// Whether the step is on the screen and not yet closing.
  bool IsShowing() const;
  bool WaitsForBackendOrStore() const;

  void Save(bool sendTracking) override;
  void Update() override;

 protected:
  /// Closes everything that the step shows. If the player has tapped the button that the arrow points at, it
  /// is clicked soon after. Also completes the component's own step, if it has one.
  void FinishUI();
  /// Closes everything that the step shows. Neither clicks nor completes anything. After FinishUI or
  /// CancelUI, further calls do nothing until the next activation.
  void CancelUI();

  void Activated(bool firstStepThisSession) override;
  void Completed() override { FinishUI(); }
  void Canceled() override { CancelUI(); }
  virtual void onAnimatedFtueCompleted(bool isStepCompleted);
  virtual void AllUIElemntsClosed() { Complete(); }
  /// Whether the step waits because its arrow holder is missing, or because the player isn't on the island.
  bool WaitsForMissingScreen() const;

 private:
  struct UIStatus {
    ClosingReason closingReason = ClosingReason::NotClosing;
    bool waitingForScreen = false, listeningToInput = false, pausedInput = false;
    UIState toasterState = UIState::Inactive, arrowState = UIState::Inactive;
  };

  /// Whether the component starts, completes and saves a step other than its element's.
  bool HasOwnStep() const {
    return !chooseFlowElementStepForToaster && stepToUseForToaster != FTUEStep::None;
  }
  bool PointsAtButton() const { return arrowHolder && arrowHolder->TargetButton(); }
  /// Whether the player may ignore the step's arrow: a tap elsewhere then dismisses the step.
  bool PlayerMayIgnoreArrow() const { return arrowHolder && followingTheArrowIsOptional; }
  void StartWaitingForScreen();
  void StartOwnStep();
  bool ScreenIsReady() const;
  bool IsPausedByEventLevel() const;
  bool WaitsForIsland() const;
  bool CanShowArrowOn(const UIContainer& topScreen) const;
  bool CanShowWithoutArrow() const;
  void ShowOrCancelAiming();
  void Show();
  void ShowArrow();
  void KeepArrowsButtonTappable();
  void SetArrowsButton(Engine::Button* button);
  void PopupOpenedOnToaster(UIContainer* toaster, UIContainer* popup);
  void CloseToasterUntilScreenIsReady();
  void ListenToInput();
  void PauseInput();
  bool MustTapButtonOrPanel() const;
  void ListenToTaps();
  void OpenToaster(UIMask* mask);
  void ShowToaster(UIMask* mask);
  void ShowTextIn(ImageToaster& imageToaster);
  bool ShowsTapToContinue() const;
  void ShowAnimatedFtueView();
  void HideAnimatedFtueView();
  void EndAnimatedStep();
  void CountDownToClick();

  void UserTappedTheScreen(const Input::IInputInformation& info);
  bool IsTapOnButton(const Input::IInputInformation& info) const;
  void OnBubbleLaunched();
  void ArrowSpawned(ArrowID id, UIArrowHolder* holder);
  void ArrowDespawning(ArrowID id, Engine::Button* freedButton);
  void UserTappedArrowsButton();
  void ArrowDespawned(ArrowID id);
  void ArrowDeactivated(ArrowID id, Engine::Button* freedButton);
  void ToasterClosed(UIContainer* container);
  void TrackDismissal();
  void FTUEStepCompleted(FTUEStep step);

  void ReleaseInput();
  Engine::Button* ReleaseButton();
  void CloseToasterAndArrowIfNeeded(bool instant);
  void CloseToasterIfNeeded(bool instant);
  void CloseArrowIfNeeded(bool instant);
  void FinishIfAllClosed();
  void CloseUI();

  Engine::Ref<QIV::AnimatedFTUEElementView> AnimatedFtueView;
  bool displayToaster = true;
  /// If false, the toaster shows the text of `stepToUseForToaster`, not of the element's step. The component
  /// then also starts, completes and saves `stepToUseForToaster`.
  bool chooseFlowElementStepForToaster = true;
  FTUEStep stepToUseForToaster = FTUEStep::None;
  std::string localizationKey;             // shown in place of the step's term
  bool useEventBasedLocalization = false;  // a running event provides the key's text
  int toasterYPosition = -300;
  bool followingTheArrowIsOptional = false;  // a tap elsewhere dismisses the step
  bool onlyCloseOnLaunchingBubble = false;
  bool pauseInput = false;
  /// Whether a step without an arrow may appear while popups are open or the island's camera moves.
  bool overPopups = false;
  bool onIslandOnly = false;
  bool onlineOnly = false;                 // waits until the backend can be reached
  bool storeOnly = false;                  // waits until the store knows its prices
  ArrowID arrowToDisplay = ArrowID::None;  // if it points at no button, a tap anywhere ends the step
  bool despawnArrowImmediately = false;
  TalkingHeadCharacter talkingHeadCharacter = TalkingHeadCharacter::HeroCharacter;
  bool spawnOverlay = false;
  UIOverlayEffect overlayEffect = UIOverlayEffect::BlackFade;
  Engine::Ref<DataCortexFlowElementComponent> dataTracking;
  DurationGamePlay minDuration{0.3f};  // taps are ignored during this time

  UIStatus currentUIStatus;
  bool finishedUpUIAndEvents = true;
  /// Whether a finger is still down since before the step appeared. Lifting this finger doesn't end the step.
  bool ignoresTaps = false;
  Engine::Ref<ImageToaster> toaster;
  Engine::Ref<UIArrowHolder> arrowHolder;
  Engine::Ref<Engine::Button> buttonToBeInvokedOnCompleted;
  int frameDelayUntilFiringButton = 0;  // frames until Update clicks this button. 0: no click is due
  Engine::Tracked pauseUntilClick;  // pauses the input until Update has clicked buttonToBeInvokedOnCompleted
  bool inputIsPausedUntilClick = false;
};

}  // namespace Vexo::FTUE
