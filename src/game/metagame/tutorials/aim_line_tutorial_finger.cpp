#include "game/metagame/tutorials/aim_line_tutorial_finger.h"

#include "engine/render/screen.h"
#include "engine/ui/canvas.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/launcher/launcher.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/ui_flow_element_component.h"

namespace QIV {
namespace {
constexpr FTUE::FTUEStep fingerStep = FTUE::FTUEStep::StartLevel1Step5DisplayFinger;
constexpr float aboveLauncher = 0.2f;  // units of the level

Gameplay::Launcher& LauncherOfTheLevel() {
  return dynamic_cast<Gameplay::Launcher&>(*ServiceLocator::GetGameService()->Gameplay()->Launcher());
}
}  // namespace
}  // namespace QIV

namespace QIV::FTUE {

ENGINE_REGISTER(AimLineTutorialFinger);

Engine::Vec3 AimLineTutorialFinger::FakeInput::SingleInputWorldPosition() const {
  return ServiceLocator::GetMainCamera()->ScreenToWorld(SingleInputScreenPosition());
}

bool AimLineTutorialFinger::FakeInput::WasTopScreenPosition() const {
  return current.y > static_cast<float>(Engine::Screen::Height()) / 2;
}

void AimLineTutorialFinger::Describe(Engine::Description<AimLineTutorialFinger>& d) {
  using T = AimLineTutorialFinger;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&T::fingerTip, &T::animatorHolder, &T::animator, &T::showAnimationBool>();
}

Engine::Vec2 AimLineTutorialFinger::CurrentFingerTipUIPosition() const {
  return Engine::Vec2(ServiceLocator::GetMainCamera()->WorldToScreen(fingerTip->GetTransform().Position()));
}

// Shows the finger and moves the launcher's aim with it, while the tutorial explains how to aim.
void AimLineTutorialFinger::Update() {
  if (!IsFingersTurn()) {
    Deactivate();
  } else if (!IsShowing()) {
    if (MayActivate()) Activate();
  } else if (LauncherOfTheLevel().CurrentState() == Gameplay::Launcher::LauncherState::Idle) {
    Deactivate();  // the launcher has cancelled the fake touch, as it does when the game loses the focus
  } else {
    MoveFakeTouch();
  }
}

// Whether the player sees the step of the tutorial that explains how to aim.
bool AimLineTutorialFinger::IsFingersTurn() {
  if (!TutorialSteps::IsInProgress(fingerStep)) return false;
  const Vexo::FTUE::UIFlowElementComponent* shown = ServiceLocator::GetFTUEService()->ShowingComponent();
  return shown && shown->Step() == fingerStep;
}

// Whether the launcher is ready to aim, and the player doesn't touch the screen.
bool AimLineTutorialFinger::MayActivate() {
  const auto& input = *ServiceLocator::GetInputService();
  return LauncherOfTheLevel().AllowInput() && !input.IsPaused() && input.TouchCount() == 0;
}

// Lets the launcher aim where the animated finger points.
void AimLineTutorialFinger::MoveFakeTouch() {
  fakeInputInfo.last = fakeInputInfo.current;
  fakeInputInfo.current = CurrentFingerTipUIPosition();
  LauncherOfTheLevel().UserInputUpdated(fakeInputInfo);
}

// Shows the finger, and begins a fake touch with which the launcher aims.
void AimLineTutorialFinger::Activate() {
  showAimLine = true;
  animatorHolder->Get<Engine::Canvas>()->SetCamera(ServiceLocator::GetMainCamera());
  animatorHolder->SetActive(true);
  animator->Set(showAnimationBool, true);
  // The newest listener is called first. So when the player touches the screen, the tutorial's finger
  // vanishes before the launcher reacts.
  ServiceLocator::GetInputService()->OnInputBegan().RegisterListener(
      Engine::Listen<&AimLineTutorialFinger::ActualUserInputBegan>(this));
  fakeInputInfo.last = fakeInputInfo.current = CurrentFingerTipUIPosition();
  LauncherOfTheLevel().UserInputBegan(fakeInputInfo);
}

void AimLineTutorialFinger::Deactivate() {
  if (!IsShowing()) return;
  showAimLine = false;
  animatorHolder->SetActive(false);
  ServiceLocator::GetInputService()->OnInputBegan().DeregisterListener(
      Engine::Listen<&AimLineTutorialFinger::ActualUserInputBegan>(this));
  LauncherOfTheLevel().UserInputCancel();
}

void AimLineTutorialFinger::ActualUserInputBegan(const Vexo::Input::IInputInformation& info) {
  if (!info.IsInteractableUIInput()) Deactivate();
}

}  // namespace QIV::FTUE

namespace QIV::UI {

ENGINE_REGISTER(RepositionOnLauncher);

void RepositionOnLauncher::LateUpdate() {
  const auto* holder = Get<Vexo::FTUE::UIArrowHolder>();
  if ((holder && !holder->HoldsAnArrow()) || !ServiceLocator::GetGameService()) return;
  const Engine::Vec3 launcher = LauncherOfTheLevel().GetTransform().Position();
  GetTransform().SetPosition({launcher.x, launcher.y + aboveLauncher, GetTransform().Position().z});
}

}  // namespace QIV::UI
