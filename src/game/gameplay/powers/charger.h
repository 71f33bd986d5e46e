// The charge bar: popped bubbles fill it, and a full one puts a special bubble into the launcher.
#pragma once
#include "engine/animate/animator.h"
#include "engine/render/particle_system.h"
#include "engine/ui/canvas.h"
#include "engine/ui/value_controls.h"
#include "game/gameplay/contracts/i_charger.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/ui/animation/swarm_lerper.h"
#include "game/ui/value_holder_pool.h"

namespace QIV::Gameplay {

class Bubble;

class ChargerSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<ChargerSettings>& d);

  float ChargePerSecond() const { return chargePerSecond; }
  int FullChargeAmount() const { return fullChargeAmount; }
  int ChargeAmountForSacrificeInPercent() const { return chargeAmountForSacrificeInPercent; }
  int GetProperChargeAmount(ExecutedTurnAction reason) const;

 private:
  float chargePerSecond = 3;                    // how fast the bar rises to its new charge
  int fullChargeAmount = 100;                   // how many charge points fill the bar
  int chargeAmountForSacrificeInPercent = 100;  // of a full bar
  // Charge points for each bubble:
  int chargeAmountForMatch = 1, chargeAmountForDestruction = 1, chargeAmountForDroppingByWon = 1,
      chargeAmountForDroppingByDestruction = 1, chargeAmountForDroppingByMatch = 1;
};

/// Each bubble that leaves the rack sends a charge link, which counts when it arrives. The end of a turn
/// waits for the links, too.
class Charger : public Vexo::SceneBehaviour, public ICharger {
 public:
  enum class States {
    Uninitialized,
    FillingUp,
    JustToppedUp,
    FullAndWaitingForVisualEffect,
    Full,
    FullAndSpecialBubbleTriggered,
    Restarting,  // the level has ended, so nothing charges the bar
    Disabled     // this level has no charge bar
  };
  static void Describe(Engine::Description<Charger>& d);

  EventList<Charger*> OnFullyCharged{2};
  EventList<> OnGotCharged{1};
  EventList<> OnGotAllChargeOfThisRound{1};  // called when the last charge link has arrived

  void Inject(IGameplayService& gameplayService, ILauncherForCharger& launcher, IRackForCharger& rack);
  void Initialize();
  void Clear();

  void ChargeBarTapped();
  void Decharge() { Decharge(100); }
  void Decharge(float dechargeInPercent);

  States State() const { return currentState; }
  bool Initialized() const { return currentState != States::Uninitialized; }
  int ChargeAmount() const { return chargeAmount; }
  int FullChargeAmount() const { return fullChargeAmount; }
  int ChargeOfSacrifice() const {
    return fullChargeAmount * settings->ChargeAmountForSacrificeInPercent() / 100;
  }

  // ---- ICharger
  bool Charged() const override { return chargeAmount >= fullChargeAmount; }
  bool IsFinishedCharging() const override { return linksInFlight <= 0 && BarShowsCharge(); }
  bool WillBeChargedThisTurn() const override { return linksInFlight > 0; }
  bool SacrificeWasMade() const override { return sacrificeWasMade; }
  EventList<>& OnBubbleGotSacrificed() override { return onBubbleGotSacrificed; }
  Engine::Vec3 WorldPosition() const override;

  void Enabled() override { ShowBar(barIsShown); }
  void Update() override;

 private:
  void RegisterPermanentListeners();
  void Start();
  void ResetCharge();
  /// False between levels, and in levels without a charge bar.
  bool LevelHasBar() const {
    return currentState != States::Uninitialized && currentState != States::Restarting &&
           currentState != States::Disabled;
  }
  /// Whether the bar has risen to the current charge.
  bool BarShowsCharge() const { return chargeAmountDisplayed == static_cast<float>(chargeAmount); }
  void Redraw();
  void ShowBar(bool show);

  // charge links
  void ListenToNewBubble(Bubble* bubble);
  void SendChargeOf(IBubble* bubble);
  void SendChargeOfDroppedBubble(IBubble* bubble);
  void SendChargeOfSacrifice();
  void LetLauncherLoadNextBubble();
  void EndTurnOfSacrifice(bool willBeFull);
  void StartChargeLink(Engine::Vec3 from, int charge);
  void FlyToBar(Vexo::PoolSystem::ScenePoolItem& particle, ValueHolderPoolItem& chargeHolder);
  void ChargeLinkArrived(Engine::SceneObject*, Engine::Tracked* particle, Engine::Tracked* chargeHolder);
  void Charge(int amount);

  // events of the level
  void ComboChainBroken();
  void LevelEnded(bool won);
  void StopCharging();
  void HideBarForSpecialBubble(Charger* charger);
  void EmptyBarAfterSpecialBubble();
  void HideBarForPowerUp(PowerUpRequest);
  void ShowBarAfterPowerUp(ItemType type);

  // ---- set up by content
  Engine::Asset<ChargerSettings> settings;
  Engine::Ref<Engine::Slider> chargeBar;
  Engine::Ref<Engine::SceneObject> center, specialBubbleImage;
  Engine::Ref<Engine::CanvasGroup> flameGlow;                        // gets brighter as the bar fills
  Engine::Ref<Engine::SceneObject> bubblePFXTransform;               // its z scale is the bar's fill
  Engine::Ref<Engine::SceneObject> standardOverlay, specialOverlay;  // a full bar shows specialOverlay
  Engine::Ref<Engine::ParticleSystem> fullyChargedPFX, arrivalPFX;
  Engine::Ref<Vexo::SwarmLerperAnimation> swarmLerperForChargeParticles;
  Engine::Ref<Engine::Animator> animator;  // has a bool "Shown" and a trigger "Tap"
  bool dontChargeOnDrop = false, dontResetOnComboBreak = false, sacrificeEndsTurn = true;

  IGameplayService* gameplayService = nullptr;
  ILauncherForCharger* launcher = nullptr;
  IRackForCharger* rack = nullptr;
  ValueHolderPool valueHolderPool;  // the values of the flying charge links

  States currentState = States::Uninitialized;
  int fullChargeAmount = 10, chargeAmount = 0;
  float chargeAmountDisplayed = 0;
  int linksInFlight = 0;
  float visualEffectShowTimer = 0;  // seconds that a full bar is shown before its special bubble comes
  bool initialized = false, sacrificeWasMade = false, barIsShown = false;
  EventList<> onBubbleGotSacrificed{1};
};

}  // namespace QIV::Gameplay
