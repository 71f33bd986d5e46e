/*
 * Lets three behaviours react to the launcher's events: one plays a coloured burst, one shows an
 * object during the aim, and one turns an anchor with it. Each adds its listeners in Created, so
 * its launcher must be set by then.
 */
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
  constexpr float secondsToSpring = 0.45f;
  // The bulb is optional. The tween starts at `squeezed` and returns to the bulb's own scale.
  if (bulb) Engine::Tween::ScaleFrom(*bulb, squeezed, secondsToSpring).Ease(Engine::Ease::Spring);
}

void LauncherEffectOnAim::Created() {
  launcher->OnAimStarted().RegisterListener(Listen<&LauncherEffectOnAim::AimStarted>(this));
  launcher->OnLaunchedWithInfo().RegisterListener(Listen<&LauncherEffectOnAim::Launched>(this));
  launcher->OnAimCancelled().RegisterListener(Listen<&LauncherEffectOnAim::AimCanceled>(this));
  aimEffectParent->SetActive(false);
}

void LauncherPFXAnchorRotator::Created() {
  launcher->OnAim().RegisterListener(Listen<&LauncherPFXAnchorRotator::RotateAnchor>(this));
  launcher->OnLaunched().RegisterListener(Listen<&LauncherPFXAnchorRotator::SpringUpright>(this));
  launcher->OnAimCancelled().RegisterListener(Listen<&LauncherPFXAnchorRotator::AimCancelled>(this));
}

void LauncherPFXAnchorRotator::SpringUpright() {
  constexpr float secondsOfBlast = 0.2f, secondsToSpring = 0.3f;
  spring.Stop();
  spring = Engine::Tween::Turn(*launcherPFXAnchor, 0, secondsToSpring);
  // Keeps the angle for 0.2 seconds, then turns for 0.3, so the anchor is upright after 0.5.
  spring.Delay(secondsOfBlast).Ease(Engine::Ease::Spring);
}

void LauncherPFXAnchorRotator::RotateAnchor(Engine::Vec2 aimDirection) {
  // Otherwise a waiting or running spring would turn the anchor against the new aim.
  spring.Stop();
  // Up is 0 and left is positive: (-1, 1) gives 45, (1, 0) gives -90.
  const float degrees = glm::degrees(std::atan2(-aimDirection.x, aimDirection.y));
  launcherPFXAnchor->GetTransform().SetAngles({0, 0, degrees});
}

}  // namespace QIV::Gameplay
