#include "game/metagame/islands/island_upgrade.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/color_tint_applier_view.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/tutorial/steps.h"

namespace QIV::Metagame {

ENGINE_REGISTER(IslandUpgrade);

namespace {
/// Before level 3, the main tutorial waits until the player has recoloured an upgrade. Ends this wait if the
/// player has done so.
void ContinueTutorialAfterRecolouring() {
  using FTUE::TutorialSteps;
  const bool hasRecoloured =
      TutorialSteps::IsComplete(FTUE::FTUEStep::Contextual_CustomizationFirstColorChangeComplete);
  if (hasRecoloured) TutorialSteps::SetAsCompletedIfInProgress(FTUE::FTUEStep::FTUEPlayLevelThreeWait);
}
}  // namespace

void IslandUpgrade::Describe(Engine::Description<IslandUpgrade>& d) {
  using Self = IslandUpgrade;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::islandUpgradeId, &Self::spawnPoints, &Self::add, &Self::remove, &Self::animator,
              &Self::cameraTarget, &Self::animatorDelay>();
}

void IslandUpgrade::InstantUpgrade() {
  if (playing) return;
  animator->SetEnabled(false);
  BuiltLook().SetActive(true);
  LookBefore().SetActive(false);
  colorTintView = BuiltLook().FindInSubtree<ColorTintApplierView>();
  ShowChosenColour();
}

void IslandUpgrade::ShowChosenColour() {
  if (colorTintView) colorTintView->ApplySavedColor(*Object().FindInSelfOrAncestors<IIslandService>());
}

void IslandUpgrade::Upgrade() {
  const bool isCameraFlying = cameraTarget->AnimateIn(
      CameraTarget::UpgradeZoom(), Engine::Listen<&IslandUpgrade::OnCameraStateChange>(this));
  if (!isCameraFlying) return InstantUpgrade();  // the camera is on another flight
  playing = true;
  Object().FindInSelfOrAncestors<IIslandService>()->KeepViewClear(true);
  animator->SetEnabled(true);
  // Null if this upgrade can't be recoloured.
  colorTintView = BuiltLook().FindInSubtree<ColorTintApplierView>();
  ShowChosenColour();
}

/// Called with each state of the camera's flight to this upgrade, and back.
void IslandUpgrade::OnCameraStateChange(CameraService::State state) {
  IIslandService& island = *Object().FindInSelfOrAncestors<IIslandService>();
  switch (state) {
    case CameraService::State::AnimatingIn: break;
    case CameraService::State::OnTarget: buildingAnimation = StartRoutine(PlayBuildingAnimation()); break;
    case CameraService::State::AnimatingOut:
      island.KeepViewClear(false);
      island.ShowIslandUpgradeCompletedToaster(islandUpgradeId);
      break;
    case CameraService::State::Idle: FinishUpgrade(); break;
  }
}

/// Called when the camera has flown back, or when its flight was cancelled.
void IslandUpgrade::FinishUpgrade() {
  playing = false;
  StopRoutine(buildingAnimation);
  if (!BuiltLook().ActiveSelf()) InstantUpgrade();  // the flight was cancelled before the animation
  LetNextTapCloseToaster();
  // The player may have recoloured this upgrade before the camera flew back. A tutorial may wait for that.
  ContinueTutorialAfterRecolouring();
}

/// While the camera flew back, a toaster has opened that says what was built.
void IslandUpgrade::LetNextTapCloseToaster() {
  Object().FindInSelfOrAncestors<IIslandService>()->IslandUpgradeCompletedForceInput();
}

/// Builds the upgrade while the player watches. After that, the camera flies back.
Engine::Routine IslandUpgrade::PlayBuildingAnimation() {
  constexpr double secondsToLeaveIdle = 5;
  Audio::PlaySound(Audio::AudioActionNames::PlayIslandUpgrade);
  animator->SetTrigger(UpgradeAnimationTrigger);
  const bool canBeRecoloured = colorTintView != nullptr;
  const bool cameraReturnsByItself = cameraTarget->LeavesByItself();  // after a time that content sets
  if (!canBeRecoloured && cameraReturnsByItself) co_return;

  const double giveUpAt = Vexo::Time::Now() + secondsToLeaveIdle;
  // The animator doesn't leave its old state before the next frame.
  co_await Engine::NextFrame();
  co_await Engine::Until([&] { return animator->State().name != "Idle" || Vexo::Time::Now() >= giveUpAt; });
  // Waits until the animation ends, unless content has set another time.
  co_await Engine::Seconds(animatorDelay > 0 ? animatorDelay : animator->State().length);
  OfferColoursAndFlyBack();
}

/// Lets the player choose a colour first, if the upgrade can be recoloured.
void IslandUpgrade::OfferColoursAndFlyBack() {
  const auto onColourChosen = [this](int /*colourIndex*/) { FlyBack(); };
  const bool isColourPickerOpen = colorTintView && colorTintView->OpenColorPickerDialog(
                                                       onColourChosen, ColorPickerDialogMode::CinemaMode);
  if (!isColourPickerOpen) return FlyBack();
  ServiceLocator::GetInputService()->UnPauseUI();  // buttons don't work while the camera is at a target
}

void IslandUpgrade::FlyBack() {
  if (!playing) return;
  ServiceLocator::GetInputService()->PauseUI();
  cameraTarget->AnimateOut();
}

}  // namespace QIV::Metagame
