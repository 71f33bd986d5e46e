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
static const Engine::ParameterId shown = Engine::Animator::Id("Shown"), tapped = Engine::Animator::Id("Tap");

void ChargerSettings::Describe(Engine::Description<ChargerSettings>& d) {
  using C = ChargerSettings;
  d.Base<Resource>()
      .Fields<&C::chargePerSecond, &C::fullChargeAmount, &C::chargeAmountForSacrificeInPercent,
              &C::chargeAmountForMatch, &C::chargeAmountForDestruction, &C::chargeAmountForDroppingByWon,
              &C::chargeAmountForDroppingByDestruction, &C::chargeAmountForDroppingByMatch>();
}

int ChargerSettings::GetProperChargeAmount(ExecutedTurnAction reason) const {
  switch (reason) {
    case ExecutedTurnAction::Match: return chargeAmountForMatch;
    case ExecutedTurnAction::Destroy: return chargeAmountForDestruction;
    case ExecutedTurnAction::DropByDestruction: return chargeAmountForDroppingByDestruction;
    case ExecutedTurnAction::DropByWinningGame: return chargeAmountForDroppingByWon;
    case ExecutedTurnAction::DropByMatch: return chargeAmountForDroppingByMatch;
    case ExecutedTurnAction::None:
    case ExecutedTurnAction::WonGame: break;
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

void Charger::Initialize() {
  if (!std::exchange(initialized, true)) RegisterForGood();
  rack->OnRackFinishedScrolling().RegisterOnce(Listen<&Charger::Start>(this));
  specialBubbleImage->SetActive(false);
}

void Charger::RegisterForGood() {
  fullChargeAmount = settings->FullChargeAmount();
  valueHolderPool.Initialize();
  gameplayService->BubblePool().OnBubblePoolExpanded.RegisterListener(
      Listen<&Charger::BubblePoolExpanded>(this));
  swarmLerperForChargeParticles->OnTransformReachedTarget.RegisterListener(
      Listen<&Charger::ChargeLinkArrived>(this));
  rack->OnComboChainBroken().RegisterListener(Listen<&Charger::ComboChainBroken>(this));
  IGameplayService& level = *gameplayService;
  level.OnLevelEndAnimationStart().RegisterListener(Listen<&Charger::LevelEnded>(this));
  level.OnSpecialBubbleIsRequired().RegisterListener(Listen<&Charger::SpecialBubbleRequired>(this));
  level.OnSpecialBubbleGotUsed().RegisterListener(Listen<&Charger::SpecialBubbleUsed>(this));
  level.OnPowerUpIsRequired().RegisterListener(Listen<&Charger::PowerUpRequired>(this));
  level.OnPowerUpGotRemoved().RegisterListener(Listen<&Charger::PowerUpGone>(this));
  level.OnPowerUpPutBack().RegisterListener(Listen<&Charger::PowerUpGone>(this));
}

/// Called when the level's rack is in place.
void Charger::Start() {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  const bool known = !tutorials || tutorials->ChargeBarIsKnown();
  currentState = known ? States::FillingUp : States::Disabled;
  ShowBar(known);
  Redraw();
}

void Charger::CleanState() {
  sacrificeWasMade = false;
  chargeAmount = linksInFlight = 0;
  chargeAmountDisplayed = 0;
  fullyChargedPFX->Stop();
}

void Charger::LevelEnded(bool) {
  currentState = States::Restarting;
  swarmLerperForChargeParticles->Deactivate(true);
  CleanState();
}

void Charger::Clear() {
  LevelEnded(false);  // the player may have quit the level while charge links were flying
  if (rack) rack->OnRackFinishedScrolling().DeregisterListener(Listen<&Charger::Start>(this));
  swarmLerperForChargeParticles->Activate();
  currentState = States::Uninitialized;
  Redraw();
}

// ---- charge links

void Charger::BubblePoolExpanded(Bubble* bubble) {
  bubble->OnMatched().RegisterListener(Listen<&Charger::BubbleTurnsToEnergy>(this));
  bubble->OnAboutToBeDestroyedWithReference().RegisterListener(Listen<&Charger::BubbleTurnsToEnergy>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(Listen<&Charger::BubbleDropped>(this));
}

void Charger::BubbleDropped(IBubble* bubble) {
  if (!dontChargeOnDrop) BubbleTurnsToEnergy(bubble);
}

void Charger::BubbleTurnsToEnergy(IBubble* bubble) {
  const int worth = settings->GetProperChargeAmount(bubble->ReasonForBubbleBeingConvertedToEnergy());
  if (worth > 0) StartChargeLink(bubble->BubbleObject().GetTransform().Position(), worth);
}

void Charger::StartChargeLink(Engine::Vec3 from, int worth) {
  if (currentState == States::Uninitialized || currentState == States::Restarting ||
      currentState == States::Disabled || Charged())
    return;
  ValueHolderPoolItem& holder = valueHolderPool.Spawn();
  holder.IntValue = worth;
  ++linksInFlight;
  if (auto* particle = gameplayService->BubblePool().GetSpecialPFX(SpecialPFX::ChargerLink, from))
    swarmLerperForChargeParticles->AddToSwarmAndLerp(&particle->Object(), particle, &holder);
  else
    ChargeLinkArrived(nullptr, nullptr, &holder);
}

void Charger::ChargeLinkArrived(Engine::SceneObject*, Engine::Tracked* particle, Engine::Tracked* worth) {
  auto& holder = dynamic_cast<ValueHolderPoolItem&>(*worth);
  const int amount = holder.IntValue;
  holder.Despawn();
  if (auto* link = dynamic_cast<Vexo::PoolSystem::PFX::ParticlePoolItem*>(particle))
    link->ParticleSystem().Stop();  // goes back to its pool when its last spark has gone out
  if (currentState == States::Restarting) return;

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

void Charger::Decharge(float dechargeInPercent) {
  if (currentState == States::Uninitialized || currentState == States::Restarting ||
      currentState == States::Disabled)
    return;
  const float share = static_cast<float>(fullChargeAmount) * dechargeInPercent / 100;
  chargeAmount = std::max(0, chargeAmount - static_cast<int>(share));
  fullyChargedPFX->Stop();
  currentState = States::FillingUp;
  specialBubbleImage->SetActive(false);
}

// ---- frame by frame

void Charger::Update() {
  if (!IsShown()) {
    // The bar rises gradually, but falls immediately.
    const float step = Vexo::Time::DeltaTime() * settings->ChargePerSecond();
    chargeAmountDisplayed = std::min(chargeAmountDisplayed + step, static_cast<float>(chargeAmount));
    Redraw();
  }
  if (currentState == States::FullAndWaitingForVisualEffect && chargeBar->Part() >= 1) {
    visualEffectShowTimer -= Vexo::Time::DeltaTime();
    if (visualEffectShowTimer <= 0) {
      currentState = States::Full;
      PlaySound(AudioActionNames::PlayEnergyFullSound);
    }
  }
  // Requests the special bubble immediately, so that the player can't shoot the loaded bubble first.
  if (currentState == States::Full && rack->IsReadyForNextMove())
    gameplayService->OnSpecialBubbleIsRequired().CallListeners(this);
}

void Charger::Redraw() {
  const float fill = std::clamp(chargeAmountDisplayed / static_cast<float>(fullChargeAmount), 0.f, 1.f);
  chargeBar->Set(fill);
  if (flameGlow) flameGlow->SetAlpha(fill);
  if (bubblePFXTransform) {
    Engine::Transform& particles = bubblePFXTransform->GetTransform();
    particles.SetLocalScale({particles.LocalScale().x, particles.LocalScale().y, fill});
  }
  standardOverlay->SetActive(fill < 1);
  specialOverlay->SetActive(fill >= 1);
}

void Charger::ShowBar(bool show) {
  barIsShown = show;
  animator->Set(shown, show);
}

Engine::Vec3 Charger::WorldPosition() const {
  const Engine::Vec3 place = center->GetTransform().Position();
  return {place.x, place.y, 0};
}

// ---- the player sacrifices a bubble

void Charger::ChargeBarTapped() {
  if (!Initialized() || currentState == States::Restarting || currentState == States::Disabled) return;
  if (!launcher->AllowInput() && !rack->IsReadyForNextMove()) return;
  PlaySound(AudioActionNames::PlayUISelectionSound);
  // If the bar is already full, the bubble would be wasted.
  if (linksInFlight > 0 || Charged() || !launcher->AskForSacrifice()) return;

  int amount = ChargeOfSacrifice();
  if (Engine::App::DebugBuild() && Engine::Settings::Int(cheatFullCharge) >= 1) amount = fullChargeAmount;
  sacrificeWasMade = amount > 0;
  onBubbleGotSacrificed.CallListeners();
  animator->Fire(tapped);
  const Engine::Vec3 from = launcher->FirstBubblePosition()->GetTransform().Position();
  for (int i = 0; i < amount; ++i) StartChargeLink(from, 1);
  const bool willBeFull = chargeAmount + amount >= fullChargeAmount;
  if (sacrificeEndsTurn) rack->EndTurnAfterSacrifice();
  // The sacrificed bubble may have been the last one.
  if (!willBeFull) gameplayService->CheckLevelEndConditions(true);
}

// ---- events of the level

void Charger::ComboChainBroken() {
  if (!dontResetOnComboBreak) Decharge();
}

/// Called when the charge bar or the level requests the special bubble. The new state prevents a second
/// request.
void Charger::SpecialBubbleRequired(Charger*) {
  currentState = States::FullAndSpecialBubbleTriggered;
  specialBubbleImage->SetActive(false);
  chargeAmountDisplayed = static_cast<float>(chargeAmount);
  ShowBar(false);
  if (ITutorialsInLevel* tutorials = gameplayService->Tutorials()) tutorials->ExplainFullChargeBar();
}

void Charger::SpecialBubbleUsed() {
  Decharge();
  ShowBar(true);
}

/// Ends the flights of all charge links immediately, as if the links had arrived.
void Charger::PowerUpRequired(PowerUpRequest) {
  ShowBar(false);
  swarmLerperForChargeParticles->Deactivate(true);
}

void Charger::PowerUpGone(ItemType) {
  if (!Charged() && currentState != States::Disabled) ShowBar(true);
}

}  // namespace QIV::Gameplay
