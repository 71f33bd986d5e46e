#include "game/gameplay/powers/special_power.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {

void AllSpecialPowers::Describe(Engine::Description<AllSpecialPowers>& d) {
  d.Base<Resource>().Fields<&AllSpecialPowers::allSpecialPowers>();
}

using Audio::AudioActionNames, Audio::PlaySound;

ENGINE_REGISTER(SpecialPowerBubble, ExplosiveLineDrawing, RainbowBlast, AllSpecialPowers);

static auto ActivationListener(SpecialPower* power) {
  return Engine::Listen<static_cast<void (SpecialPower::*)(Charger*)>(&SpecialPower::Activate)>(power);
}
static auto LaunchListener(SpecialPower* power) {
  return Engine::Listen<static_cast<void (SpecialPower::*)(BubbleInformation)>(&SpecialPower::Deactivate)>(
      power);
}

/// From now on, Deactivate(BubbleInformation) is called for each launched bubble. It listens to
/// OnSpecialBubbleGotUsedWithInfo.
static void StartWatchingShots(IGameplayService& level) {
  level.Launcher()->OnLaunchedWithInfo().RegisterListener(
      level.OnSpecialBubbleGotUsedWithInfo().CachedAction_CallListeners());
}
static void StopWatchingShots(IGameplayService& level) {
  level.Launcher()->OnLaunchedWithInfo().DeregisterListener(
      level.OnSpecialBubbleGotUsedWithInfo().CachedAction_CallListeners());
}

void SpecialPower::Inject(ILauncherForSpecialBubble& levelLauncher, IGameplayService& service) {
  SpecialBubble::Inject(levelLauncher, service);
  service.OnSpecialBubbleIsRequired().RegisterListener(ActivationListener(this));
  service.OnSpecialBubbleGotUsedWithInfo().RegisterListener(LaunchListener(this));
}

/// Removes the listeners that Inject has added, because the level now uses another special power.
void SpecialPower::RemoveListeners() {
  gameplayService->OnSpecialBubbleIsRequired().DeregisterListener(ActivationListener(this));
  gameplayService->OnSpecialBubbleGotUsedWithInfo().DeregisterListener(LaunchListener(this));
}

void SpecialPower::Activate(Charger* chargeBar) {
  if (!Initialized()) return;
  charger = chargeBar;
  PlaySound(AudioActionNames::PlaySpecialPowerAddedToLauncherSound);
  currentState = States::Active;
}

/// Called for each launched bubble. The bubble of a special power uses up the charge.
void SpecialPower::Deactivate(BubbleInformation launched) {
  if (Initialized() && BubbleTypeExtension::IsSpecialPower(launched.Type)) UseUpCharge();
}

void SpecialPower::UseUpCharge() {
  if (charger) charger->Decharge();
  gameplayService->OnSpecialBubbleGotUsed().CallListeners();
}

void SpecialPower::Clear() {
  Deactivate();
  charger = nullptr;
  currentState = States::Initalized;
}

// ---- a bubble

/// Loads the special bubble into an extra slot of the launcher.
void SpecialPowerBubble::Activate(Charger* chargeBar) {
  if (!Initialized()) return;
  SpecialPower::Activate(chargeBar);
  ILaunchableBubble* bubble =
      gameplayService->BubblePool().GetBubble(&specialBallBubbleData, chargeBar->WorldPosition()).bubble;
  Engine::Require(bubble, "the pool has no bubble for this special power");
  StartWatchingShots(*gameplayService);  // the charge is used up when the special bubble is shot
  launcher->SpecialBubbleOverride(bubble, {.shootThree = shootThree, .allowSwapping = true, .addSlot = true});
}

void SpecialPowerBubble::Deactivate() {
  if (!Initialized()) return;
  launcher->ResumeNormalBehaviourAfterSpecialOverride();
  StopWatchingShots(*gameplayService);
  SpecialPower::Deactivate();
}

// ---- no bubble

/// Pauses the launcher for a frame, and then uses up the charge.
void SpecialPowerWithoutBubble::Activate(Charger* chargeBar) {
  if (!Initialized()) return;
  ActivateWithSound(chargeBar);
  launcher->SpecialBubbleOverride(/*bubbleToBeShot=*/nullptr, {});
  Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&SpecialPowerWithoutBubble::FinishPower>(this),
                                          /*frameDelay=*/1);
}

void SpecialPowerWithoutBubble::Deactivate() {
  if (!Initialized()) return;
  launcher->ResumeNormalBehaviourAfterSpecialOverride();
  SpecialPower::Deactivate();
}

void SpecialPowerWithoutBubble::FinishPower() {
  if (State() != States::Active) return;
  Deactivate();
  UseUpCharge();
  launcher->Refresh();  // loads the next bubble, which had to wait while the charge bar was full
}

}  // namespace QIV::Gameplay
