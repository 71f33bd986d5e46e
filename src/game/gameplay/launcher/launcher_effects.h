// The launcher's effects while the player aims, and when a bubble leaves.
#pragma once
#include "engine/animate/tween.h"
#include "engine/render/particle_system.h"
#include "game/gameplay/contracts/i_launcher.h"

namespace QIV::Gameplay {

/// The launcher that an effect belongs to. Content sets it.
using ContainerForILauncher = Engine::Ref<ILauncher>;

/// Plays a burst in the colour of the launched bubble. Also squeezes the launcher's bulb, which then springs
/// back.
class LauncherBlast : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LauncherBlast>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Fields<&LauncherBlast::launcher, &LauncherBlast::launcherBlastEffect, &LauncherBlast::bulb,
                &LauncherBlast::squeezed>();
  }
  void Created() override;

 private:
  void BubbleLaunched(BubbleInformation info);
  ContainerForILauncher launcher;
  Engine::Ref<Engine::ParticleSystem> launcherBlastEffect;
  Engine::Ref<Engine::SceneObject> bulb;
  Engine::Vec3 squeezed{1};  // the bulb's scale when the bubble leaves
};

class LauncherEffectOnAim : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LauncherEffectOnAim>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Fields<&LauncherEffectOnAim::aimEffectParent, &LauncherEffectOnAim::launcher>();
  }
  void Created() override;

 private:
  void AimStarted(Engine::Vec2) { aimEffectParent->SetActive(true); }
  void AimCanceled(Engine::Vec2) { aimEffectParent->SetActive(false); }
  void Launched(BubbleInformation) { aimEffectParent->SetActive(false); }
  Engine::Ref<Engine::SceneObject> aimEffectParent;
  ContainerForILauncher launcher;
};

/// Turns effects in the direction of the aim. They spring upright when the player stops aiming.
class LauncherPFXAnchorRotator : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LauncherPFXAnchorRotator>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Fields<&LauncherPFXAnchorRotator::launcher, &LauncherPFXAnchorRotator::launcherPFXAnchor>();
  }
  void Created() override;

 private:
  void RotateAnchor(Engine::Vec2 aimDirection);
  void SpringUpright();
  void AimCancelled(Engine::Vec2) { SpringUpright(); }
  ContainerForILauncher launcher;
  Engine::Ref<Engine::SceneObject> launcherPFXAnchor;
  Engine::Tween spring;
};

}  // namespace QIV::Gameplay
