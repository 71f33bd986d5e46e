// The functions of MetagameUI for two modes: taking a picture, and picking a colour. Both modes hide the
// usual buttons.
#include "engine/system/files.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/camera/camera_service.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/service_locator.h"
#include "game/metagame/dialogs/screen_shot_confirm_ui.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/services/native_share_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/rendering/screenshot_helper.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame::UI {

namespace {
// At 30 frames per second, this delay spans about three frames.
constexpr float secondsToDrawFrameImage = 0.1f;

// TakePicture and SharePicture both get the path here, so the shared file is the one the
// screenshot was sent to.
std::string IslandImagePath() { return Engine::Files::DataFolder() + "/" + MetagameUI::IslandImageName; }
}  // namespace

// Works only from the two mode flags, so callers set their flag first. Calling it with unchanged
// flags also restores the share buttons that ShareIsland hid, as cinematic mode is still on then.
void MetagameUI::UpdateVisibleGroups() {
  const bool isStandardMode = !isCinematicModeActive && !isColorPickerModeActive;
  for (const auto& group : standardUIGroups) group->SetActive(isStandardMode);
  UpdateLivesNotification();
  shareButtonGroup->SetActive(isCinematicModeActive);
}

// Either mode keeps the camera paused, so leaving one while the other is on doesn't resume it.
void MetagameUI::PauseOrbiting() {
  if (SmoothOrbitCamera* orbit = ServiceLocator::GetCameraService()->OrbitCamera())
    orbit->SetOrbitingPaused(isCinematicModeActive || isColorPickerModeActive);
}

void MetagameUI::ToggleColorPickerMode(bool state) {
  isColorPickerModeActive = state;
  UpdateVisibleGroups();
  PauseOrbiting();
  if (IIslandService* island = gameService->Island()) island->KeepViewClear(state);
}

// Drops the last picture on entering and on leaving, so sharedImage can't be used after this call.
void MetagameUI::ToggleCinematicMode(bool state) {
  isCinematicModeActive = state;
  UpdateVisibleGroups();
  PauseOrbiting();
  sharedImage = {};
  PlayButtonSound();
}

void MetagameUI::ShareIsland() {
  PlayButtonSound();
  // Keeps the buttons out of the picture. They stay hidden until UpdateVisibleGroups runs, after
  // the dialog closes or the screenshot fails.
  shareButtonGroup->SetActive(false);
  const Engine::Vec2 screen = Engine::Rect::Of(Object())->Size();
  // The frame is a square on the shorter side: 1080 by 1920 gives 1080 by 1080.
  frameImage->SetSize(Engine::Vec2(std::min(screen.x, screen.y)));
  frameImage->Object().SetActive(true);
  // The frame appears in the picture, so it must be drawn first.
  CallLater(Engine::Listen<&MetagameUI::TakePicture>(this), secondsToDrawFrameImage);
}

void MetagameUI::TakePicture() {
  ScreenshotHelper::TakeScreenshot(
      IslandImagePath(), *Vexo::UIService::Camera(),
      {this, [this](const Engine::Asset<Engine::Sprite>& picture) { OnPictureTaken(picture); }},
      {this, [this] { OnPictureFailed(); }}, /*yPixleOffsetFromCenter=*/0);
  // Hidden here and not in the callbacks, so the frame goes away whether the picture succeeds or
  // fails.
  frameImage->Object().SetActive(false);
}

void MetagameUI::OnPictureTaken(const Engine::Asset<Engine::Sprite>& picture) {
  sharedImage = picture;
  Audio::PlaySound(Audio::AudioActionNames::PlayGameWonSound);
  // The dialog waits for the flash, and sharedImage holds the picture until then. The screen may
  // be gone by that time, hence the check of self.
  metagameService->MetagameElementsPool().SpawnCameraFlash(
      [self = Engine::Ref<MetagameUI>(this)] {
        if (self) self->ShowScreenShotConfirm();
      },
      GetTransform().Position());
}

void MetagameUI::ShowScreenShotConfirm() {
  auto& dialog = gameService->UI()->GetUIContainer<ScreenShotConfirmUI>();
  // Runs for both answers. After a refusal cinematic mode is still on, so the share buttons return
  // for another try.
  dialog.OnClosed.RegisterListener(Engine::Listen<&MetagameUI::OnShareDialogClosed>(this));
  const auto share = [self = Engine::Ref<MetagameUI>(this)](ConfirmUI& confirmDialog) {
    confirmDialog.Close();
    if (self) self->SharePicture();
  };
  dialog.Show(sharedImage, share, [](ConfirmUI& confirmDialog) { confirmDialog.Close(); });
}

void MetagameUI::SharePicture() {
  namespace Terms = Loc::ScriptLocalization::NativeShare;
  // This clears sharedImage, which does no harm because the share below takes the file by its
  // path.
  ToggleCinematicMode(false);  // shows the island's usual buttons again
  // Players of all platforms share the link to the Android version.
  NativeShareService::Share(FormatTerm(Terms::IslandShareMessage(), Terms::androidLink()), IslandImagePath(),
                            /*subject=*/"");
  Backend::EventTrigger::SocialShare(Backend::EventTriggerEnum::IslandShare);
  Vexo::Utilities::FabricHelper::LogShare("NativeShare", "IslandShare");
}

void MetagameUI::OnPictureFailed() {
  namespace Terms = Loc::ScriptLocalization;
  // No share dialog opens on this path, so its closing can't bring the share buttons back.
  UpdateVisibleGroups();
  gameService->UI()->GetUIContainer<ConfirmUI>().Show(Terms::Misc::Sorry(),
                                                      Terms::Error::NotEnoughFreeDiskSpace(), /*confirm=*/{},
                                                      /*cancel=*/{}, /*confirmOnly=*/true);
}

}  // namespace QIV::Metagame::UI
