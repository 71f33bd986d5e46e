#include "game/metagame/islands/island_upgrade.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/color_tint_applier_view.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/tutorial/steps.h"

namespace QIV::Metagame {

ENGINE_REGISTER(IslandUpgrade);

void IslandUpgrade::Describe(Engine::Description<IslandUpgrade>& d) {
  using Self = IslandUpgrade;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::islandUpgradeId, &Self::spawnPoints, &Self::add, &Self::remove, &Self::animator,
              &Self::cameraTarget, &Self::animatorDelay>();
}

void IslandUpgrade::InstantUpgrade() {
  if (playing) return;
  animator->SetEnabled(false);
  add->SetActive(true);
  remove->SetActive(false);
  ProcessCustomColors();
}

void IslandUpgrade::ProcessCustomColors() {
  colorTintView = add->FindInSubtree<ColorTintApplierView>();
  if (colorTintView) colorTintView->ApplySavedColor(*Object().FindInSelfOrAncestors<IIslandService>());
}

void IslandUpgrade::Upgrade() {
  if (!cameraTarget->AnimateIn(CameraTarget::UpgradeZoom(),
                               Engine::Listen<&IslandUpgrade::OnCameraStateChange>(this)))
    return InstantUpgrade();
  playing = true;
  Object().FindInSelfOrAncestors<IIslandService>()->KeepViewClear(true);
  animator->SetEnabled(true);
  ProcessCustomColors();
}

void IslandUpgrade::OnCameraStateChange(CameraService::State state) {
  using Steps = FTUE::DurationExtensions;
  IIslandService& island = *Object().FindInSelfOrAncestors<IIslandService>();
  switch (state) {
    case CameraService::State::AnimatingIn: break;
    case CameraService::State::OnTarget: building = StartRoutine(CameraStateOnTarget()); break;
    case CameraService::State::AnimatingOut:
      island.KeepViewClear(false);
      island.ShowIslandUpgradeCompletedToaster(islandUpgradeId);
      break;
    case CameraService::State::Idle:
      playing = false;
      StopRoutine(building);
      if (!add->ActiveSelf()) InstantUpgrade();  // the flight was cancelled before this was built
      island.IslandUpgradeCompletedForceInput();
      if (Steps::IsComplete(FTUE::FTUEStep::Contextual_CustomizationFirstColorChangeComplete))
        Steps::SetAsCompletedIfInProgress(FTUE::FTUEStep::FTUEPlayLevelThreeWait);
      break;
  }
}

Engine::Routine IslandUpgrade::CameraStateOnTarget() {
  constexpr double secondsToLeaveIdle = 5;
  Audio::PlaySound(Audio::AudioActionNames::PlayIslandUpgrade);
  animator->SetTrigger(UpgradeAnimationTrigger);
  if (!colorTintView && cameraTarget->LeavesByItself()) co_return;

  const double latest = Vexo::Time::Now() + secondsToLeaveIdle;
  // The animator doesn't leave its old state before the next frame.
  co_await Engine::NextFrame();
  co_await Engine::Until([&] { return animator->State().name != "Idle" || Vexo::Time::Now() >= latest; });
  co_await Engine::Seconds(animatorDelay > 0 ? animatorDelay : animator->State().length);

  if (colorTintView &&
      colorTintView->OpenColorPickerDialog([this](int) { FlyBack(); }, ColorPickerDialogMode::CinemaMode))
    ServiceLocator::GetInputService()->UnPauseUI();
  else
    FlyBack();
}

void IslandUpgrade::FlyBack() {
  if (!playing) return;
  ServiceLocator::GetInputService()->PauseUI();
  cameraTarget->AnimateOut();
}

}  // namespace QIV::Metagame
