#include "game/gameplay/launcher/launcher_effects.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(LauncherBlast, LauncherEffectOnAim, LauncherPFXAnchorRotator);

void LauncherBlast::Created() {
  launcher->OnLaunchedWithInfo().RegisterListener(Listen<&LauncherBlast::BubbleLaunched>(this));
}

void LauncherBlast::BubbleLaunched(BubbleInformation info) {
  launcherBlastEffect->SetColour(info.Color);
  launcherBlastEffect->Play();
}

void LauncherEffectOnAim::Created() {
  launcher->OnAimStarted().RegisterListener(Listen<&LauncherEffectOnAim::AimStarted>(this));
  launcher->OnLaunchedWithInfo().RegisterListener(Listen<&LauncherEffectOnAim::Launched>(this));
  launcher->OnAimCancelled().RegisterListener(Listen<&LauncherEffectOnAim::AimCanceled>(this));
  aimEffectParent->SetActive(false);
}

void LauncherPFXAnchorRotator::Created() {
  launcher->OnAim().RegisterListener(Listen<&LauncherPFXAnchorRotator::RotateAnchor>(this));
}

void LauncherPFXAnchorRotator::RotateAnchor(Engine::Vec2 aimDirection) {
  const float degrees = glm::degrees(std::atan2(-aimDirection.x, aimDirection.y));
  launcherPFXAnchor->GetTransform().SetAngles({0, 0, degrees});
}

}  // namespace QIV::Gameplay
