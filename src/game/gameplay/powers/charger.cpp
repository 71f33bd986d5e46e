#include "game/gameplay/powers/charger.h"

#include "engine/app/app.h"
#include "engine/system/settings.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"

namespace QIV::Gameplay {

using Audio::AudioActionNames, Audio::PlaySound;
using Engine::Listen;
ENGINE_REGISTER(ChargerSettings, Charger);

static constexpr float visualEffectShowDelay = 0.3f;
static constexpr std::string_view cheatFullCharge = "Cheats.100PercentCharge";
static const Engine::ParameterId shownParameter = Engine::Animator::Id("Shown"),
                                 tapTrigger = Engine::Animator::Id("Tap");

void ChargerSettings::Describe(Engine::Description<ChargerSettings>& d) {
  using C = ChargerSettings;
  d.Base<Resource>()
      .Fields<&C::chargePerSecond, &C::fullChargeAmount, &C::chargeAmountForSacrificeInPercent,
              &C::chargeAmountForMatch, &C::chargeAmountForDestruction, &C::chargeAmountForDroppingByWon,
              &C::chargeAmountForDroppingByDestruction, &C::chargeAmountForDroppingByMatch>();
}

/// Returns the charge from a bubble that leaves the rack for this reason.
int ChargerSettings::GetProperChargeAmount(ExecutedTurnAction reason) const {
  switch (reason) {
    case ExecutedTurnAction::Match: return chargeAmountForMatch;
    case ExecutedTurnAction::Destroy: return chargeAmountForDestruction;
    case ExecutedTurnAction::DropByDestruction: return chargeAmountForDroppingByDestruction;
    case ExecutedTurnAction::DropByWinningGame: return chargeAmountForDroppingByWon;
    case ExecutedTurnAction::DropByMatch: return chargeAmountForDroppingByMatch;
    case ExecutedTurnAction::None:
    case ExecutedTurnAction::WonGame: break;  // its bubbles have the reason DropByWinningGame
  }
  return 0;
}

void Charger::Describe(Engine::Description<Charger>& d) {
  using C = Charger;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&C::settings, &C::chargeBar, &C::center, &C::specialBubbleImage, &C::flameGlow,
              &C::bubblePFXTransform, &C::standardOverlay, &C::specialOverlay, &C::fullyChargedPFX,
              &C::arrivalPFX, &C::swarmLerperForChargeParticles, &C::animator, &C::dontChargeOnDrop,
              &C::dontResetOnComboBreak, &C::sacrificeEndsTurn>()
      .Operations<&C::ChargeBarTapped>();
}

// ---- a level begins and ends

void Charger::Inject(IGameplayService& service, ILauncherForCharger& levelLauncher,
                     IRackForCharger& levelRack) {
  gameplayService = &service;
  launcher = &levelLauncher;
  rack = &levelRack;
}

/// Called for each level, before its rack scrolls in.
void Charger::Initialize() {
  if (!initialized) RegisterPermanentListeners();
  initialized = true;
  rack->OnRackFinishedScrolling().RegisterOnce(Listen<&Charger::Start>(this));
  specialBubbleImage->SetActive(false);
}

/// Adds the listeners that stay from level to level.
void Charger::RegisterPermanentListeners() {
  fullChargeAmount = settings->FullChargeAmount();
  valueHolderPool.Initialize();
  gameplayService->BubblePool().OnBubblePoolExpanded.RegisterListener(
      Listen<&Charger::ListenToNewBubble>(this));
  swarmLerperForChargeParticles->OnTransformReachedTarget.RegisterListener(
      Listen<&Charger::ChargeLinkArrived>(this));
  rack->OnComboChainBroken().RegisterListener(Listen<&Charger::ComboChainBroken>(this));
  IGameplayService& level = *gameplayService;
  level.OnLevelEndAnimationStart().RegisterListener(Listen<&Charger::LevelEnded>(this));
  level.OnSpecialBubbleIsRequired().RegisterListener(Listen<&Charger::HideBarForSpecialBubble>(this));
  level.OnSpecialBubbleGotUsed().RegisterListener(Listen<&Charger::EmptyBarAfterSpecialBubble>(this));
  level.OnPowerUpIsRequired().RegisterListener(Listen<&Charger::HideBarForPowerUp>(this));
  level.OnPowerUpGotRemoved().RegisterListener(Listen<&Charger::ShowBarAfterPowerUp>(this));
  level.OnPowerUpPutBack().RegisterListener(Listen<&Charger::ShowBarAfterPowerUp>(this));
}

/// Called when the level's rack is in place. There is no charge bar until a tutorial has explained it.
void Charger::Start() {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  const bool barIsKnown = !tutorials || tutorials->ChargeBarIsKnown();
  currentState = barIsKnown ? States::FillingUp : States::Disabled;
  ShowBar(barIsKnown);
  Redraw();
}

void Charger::ResetCharge() {
  sacrificeWasMade = false;
  chargeAmount = linksInFlight = 0;
  chargeAmountDisplayed = 0;
  fullyChargedPFX->Stop();
}

void Charger::LevelEnded(bool) { StopCharging(); }

void Charger::StopCharging() {
  currentState = States::Restarting;
  swarmLerperForChargeParticles->Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/true);
  ResetCharge();
}

void Charger::Clear() {
  StopCharging();  // the player may have quit the level while charge links were flying
  if (rack) rack->OnRackFinishedScrolling().DeregisterListener(Listen<&Charger::Start>(this));
  swarmLerperForChargeParticles->Activate();
  currentState = States::Uninitialized;
  Redraw();
}

// ---- charge links

void Charger::ListenToNewBubble(Bubble* bubble) {
  bubble->OnMatched().RegisterListener(Listen<&Charger::SendChargeOf>(this));
  bubble->OnAboutToBeDestroyedWithReference().RegisterListener(Listen<&Charger::SendChargeOf>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(
      Listen<&Charger::SendChargeOfDroppedBubble>(this));
}

void Charger::SendChargeOfDroppedBubble(IBubble* bubble) {
  if (!dontChargeOnDrop) SendChargeOf(bubble);
}

/// Called when a bubble leaves the rack.
void Charger::SendChargeOf(IBubble* bubble) {
  const int charge = settings->GetProperChargeAmount(bubble->ReasonForBubbleBeingConvertedToEnergy());
  if (charge > 0) StartChargeLink(bubble->BubbleObject().GetTransform().Position(), charge);
}

/// Lets a particle fly to the bar, which gets the charge when the particle arrives.
void Charger::StartChargeLink(Engine::Vec3 from, int charge) {
  if (!LevelHasBar() || Charged()) return;
  ++linksInFlight;
  ValueHolderPoolItem& chargeHolder = valueHolderPool.Spawn();  // keeps the charge during the flight
  chargeHolder.IntValue = charge;
  if (auto* particle = gameplayService->BubblePool().GetSpecialPFX(SpecialPFX::ChargerLink, from))
    FlyToBar(*particle, chargeHolder);
  else
    ChargeLinkArrived(/*object=*/nullptr, /*particle=*/nullptr, &chargeHolder);  // at once, as nothing flies
}

/// At the end of the flight, ChargeLinkArrived is called with `particle` and `chargeHolder`.
void Charger::FlyToBar(Vexo::PoolSystem::ScenePoolItem& particle, ValueHolderPoolItem& chargeHolder) {
  swarmLerperForChargeParticles->AddToSwarmAndLerp(&particle.Object(), /*reference1=*/&particle,
                                                   /*reference2=*/&chargeHolder);
}

/// `chargeHolder` holds the charge that the link brings.
void Charger::ChargeLinkArrived(Engine::SceneObject*, Engine::Tracked* particle,
                                Engine::Tracked* chargeHolder) {
  auto& holder = dynamic_cast<ValueHolderPoolItem&>(*chargeHolder);
  const int amount = holder.IntValue;
  holder.Despawn();
  if (auto* link = dynamic_cast<Vexo::PoolSystem::PFX::ParticlePoolItem*>(particle))
    link->ParticleSystem().Stop();                 // goes back to its pool when its last spark has gone out
  if (currentState == States::Restarting) return;  // StopCharging removes all links

  arrivalPFX->Play();
  Charge(amount);
  --linksInFlight;
  sacrificeWasMade = false;
  if (currentState == States::JustToppedUp) {
    currentState = States::FullAndWaitingForVisualEffect;
    visualEffectShowTimer = visualEffectShowDelay;
    OnFullyCharged.CallListeners(this);
  }
  if (linksInFlight == 0) OnGotAllChargeOfThisRound.CallListeners();
}

/// Adds charge to the bar. If this fills the bar, shows an image of its special bubble, unless the launcher
/// already holds a special bubble, such as a power-up. ChargeLinkArrived then announces the full bar.
void Charger::Charge(int amount) {
  const bool wasFull = Charged();
  chargeAmount = std::clamp(chargeAmount + amount, 0, fullChargeAmount);
  if (!wasFull && Charged()) {
    fullyChargedPFX->Play();
    specialBubbleImage->SetActive(!gameplayService->Launcher()->ContainsSpecialBubble());
    currentState = States::JustToppedUp;
  }
  OnGotCharged.CallListeners();
}

/// Takes away a part of the charge, in percent of a full bar.
void Charger::Decharge(float dechargeInPercent) {
  if (!LevelHasBar()) return;
  const float loss = static_cast<float>(fullChargeAmount) * dechargeInPercent / 100;
  chargeAmount = std::max(0, chargeAmount - static_cast<int>(loss));
  fullyChargedPFX->Stop();
  currentState = States::FillingUp;
  specialBubbleImage->SetActive(false);
}

// ---- frame by frame

/// Lets the bar rise to its new charge. When the bar is full and the turn is over, requests the special
/// bubble.
void Charger::Update() {
  if (!BarShowsCharge()) {
    // The bar rises gradually, but falls immediately.
    const float step = Vexo::Time::DeltaTime() * settings->ChargePerSecond();
    chargeAmountDisplayed = std::min(chargeAmountDisplayed + step, static_cast<float>(chargeAmount));
    Redraw();
  }
  // The player sees the full bar for a moment before its special bubble comes.
  if (currentState == States::FullAndWaitingForVisualEffect && chargeBar->Fraction() >= 1) {
    visualEffectShowTimer -= Vexo::Time::DeltaTime();
    if (visualEffectShowTimer <= 0) {
      currentState = States::Full;
      PlaySound(AudioActionNames::PlayEnergyFullSound);
    }
  }
  // Requests the special bubble as soon as the turn is over, so that the player can't shoot the loaded bubble
  // first. The request changes currentState, so it isn't repeated.
  if (currentState == States::Full && rack->IsReadyForNextMove())
    gameplayService->OnSpecialBubbleIsRequired().CallListeners(this);
}

void Charger::Redraw() {
  const float fill = std::clamp(chargeAmountDisplayed / static_cast<float>(fullChargeAmount), 0.f, 1.f);
  chargeBar->Set(fill);
  if (flameGlow) flameGlow->SetAlpha(fill);
  if (bubblePFXTransform) {  // the z scale tells this effect how full the bar is
    Engine::Transform& particles = bubblePFXTransform->GetTransform();
    particles.SetLocalScale({particles.LocalScale().x, particles.LocalScale().y, fill});
  }
  standardOverlay->SetActive(fill < 1);
  specialOverlay->SetActive(fill >= 1);
}

void Charger::ShowBar(bool show) {
  barIsShown = show;
  animator->Set(shownParameter, show);
}

Engine::Vec3 Charger::WorldPosition() const {
  const Engine::Vec3 place = center->GetTransform().Position();
  return {place.x, place.y, 0};
}

// ---- the player sacrifices a bubble

/// Sacrifices the launcher's first bubble to charge the bar.
void Charger::ChargeBarTapped() {
  if (!LevelHasBar()) return;
  const bool isDuringTurn = !launcher->AllowInput() && !rack->IsReadyForNextMove();
  if (isDuringTurn) return;
  PlaySound(AudioActionNames::PlayUISelectionSound);
  // The bubble would be wasted on a bar that is full, or that flying charge links may fill.
  const bool mayBeWasted = linksInFlight > 0 || Charged();
  if (mayBeWasted) return;
  const bool bubbleWasTaken = launcher->AskForSacrifice();
  if (bubbleWasTaken) SendChargeOfSacrifice();
}

/// Called when the launcher has given up its first bubble.
void Charger::SendChargeOfSacrifice() {
  const bool cheats = Engine::App::DebugBuild() && Engine::Settings::Int(cheatFullCharge) >= 1;
  const int amount = cheats ? fullChargeAmount : ChargeOfSacrifice();
  if (amount > 0) LetLauncherLoadNextBubble();
  onBubbleGotSacrificed.CallListeners();
  animator->SetTrigger(tapTrigger);
  const Engine::Vec3 from = launcher->FirstBubblePosition()->GetTransform().Position();
  for (int i = 0; i < amount; ++i) StartChargeLink(from, /*charge=*/1);
  EndTurnOfSacrifice(/*willBeFull=*/chargeAmount + amount >= fullChargeAmount);
}

/// Usually, the launcher waits for all charge links before it loads a bubble. After a sacrifice, it doesn't
/// wait. The first link that arrives ends this exception.
void Charger::LetLauncherLoadNextBubble() { sacrificeWasMade = true; }

/// `willBeFull` tells whether the sacrifice fills the charge bar.
void Charger::EndTurnOfSacrifice(bool willBeFull) {
  if (sacrificeEndsTurn) rack->EndTurnAfterSacrifice();
  // The sacrificed bubble may have been the last one. This doesn't matter if the bar will be full, because
  // the player then gets its special bubble.
  if (!willBeFull) gameplayService->CheckLevelEndConditions(/*afterSacrifice=*/true);
}

// ---- events of the level

void Charger::ComboChainBroken() {
  if (!dontResetOnComboBreak) Decharge();
}

/// Called when this charge bar or the level requests the special bubble. The new state prevents a second
/// request.
void Charger::HideBarForSpecialBubble(Charger*) {
  currentState = States::FullAndSpecialBubbleTriggered;
  specialBubbleImage->SetActive(false);
  chargeAmountDisplayed = static_cast<float>(chargeAmount);
  ShowBar(false);
  if (ITutorialsInLevel* tutorials = gameplayService->Tutorials()) tutorials->ExplainFullChargeBar();
}

void Charger::EmptyBarAfterSpecialBubble() {
  Decharge();
  ShowBar(true);
}

/// Charge links can't fly to a hidden bar, so they arrive immediately.
void Charger::HideBarForPowerUp(PowerUpRequest) {
  ShowBar(false);
  swarmLerperForChargeParticles->Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/true);
}

void Charger::ShowBarAfterPowerUp(ItemType) {
  if (!Charged() && currentState != States::Disabled) ShowBar(true);
}

}  // namespace QIV::Gameplay
