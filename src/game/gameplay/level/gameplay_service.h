// Runs a level from its start to its result.
#pragma once
#include "engine/render/camera.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/i_desperate_buy_callback.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/launcher/launcher.h"
#include "game/gameplay/level/camera_shaker.h"
#include "game/gameplay/level/end_level_celebration.h"
#include "game/gameplay/level/game_objective_tracker.h"
#include "game/gameplay/level/gameplay_environment.h"
#include "game/gameplay/level/i_level_host.h"
#include "game/gameplay/level/level_events.h"
#include "game/gameplay/level/level_sounds.h"
#include "game/gameplay/level/score.h"
#include "game/gameplay/powers/power_up.h"
#include "game/gameplay/powers/special_power.h"
#include "game/gameplay/ui/gameplay_ui.h"

namespace QIV::Gameplay {

/// All levels share one GameplayService. The listeners that it adds for a level are removed at the end of the
/// level.
///
/// After each turn, GameplayService checks whether the level is won. If the player has no bubbles left, the
/// host offers more. At the end of a level, GameplayService pauses the input, celebrates a win, and lets the
/// host show the result.
class GameplayService : public Vexo::SceneBehaviour,
                        public LevelEvents,
                        public IGameplayServiceForBubbles,
                        public IDesperateBuyCallback,
                        public IHopperInformationCallback {
 public:
  static void Describe(Engine::Description<GameplayService>& d);

  /// Connects the parts of the level, once. From then on, events of `gameService` start and clear levels.
  void Initialize(IGameService& gameService, ILevelHost& levelHost);
  // The setup comes by value, so later changes to the caller's own copy don't reach the level. The
  // default mode matters: LevelSetup lets tunedHopperSize replace the level's hopper size in
  // Standard mode alone.
  void StartLevel(LevelSetup levelSetup,
                  QIV::Gameplay::GameplayMode mode = QIV::Gameplay::GameplayMode::Standard);
  void Clear();

  const Engine::Asset<LevelData>& Level() const { return setup.level; }  // null between levels
  bool IsHardLevel() const { return setup.hard; }
  const AllPowerUps& PowerUps() const { return *allPowerUps; }
  // Dereferences a reference that starts out unset, so call it only once the host has been
  // connected.
  ILevelHost& Host() const { return *host; }
  // Null as long as no backdrop has been activated, so callers must check it.
  const GameplayEnvironment* ActiveEnvironment() const { return activeGameplayEnvironment.Get(); }
  // The return type is written in full because, inside this class, the method's own name hides the
  // type of the same name. The same holds for Hopper, BubbleManager and GameplayMode.
  QIV::Gameplay::Rack& Rack() const { return *rack; }
  QIV::Gameplay::Hopper& Hopper() const { return *hopper; }
  // Has a longer name because Launcher() is taken by the override below, which returns the same
  // object as an ILauncher pointer.
  QIV::Gameplay::Launcher& LauncherOfLevel() const { return *launcher; }

  // ---- IGameplayService
  States State() const override { return state; }
  bool RackIsMoving() const override { return rack->RackIsMoving(); }
  int DailyChallengeLevelIndex() const override { return setup.dailyChallengeLevelIndex; }
  void RestartLevel() override;
  void ResetVisualsAndClear(bool closeGameplayUI) override;
  void BoostAditionalBubbles(int amount) override { hopper->BoostAditionalBubbles(amount); }
  // Hands out the list itself, not a copy. What callers add or remove here changes the data kept
  // for the LevelReport.
  std::vector<ItemType>& PreGameBoostersUses() override { return preGameBoostersUses; }
  int SpecialPowerIndex() const override;
  void SwitchSpecialPower(int specialPowerIndex) override;
  // Takes the same path as a real offer. The flag is there so that ContinueOffer can be marked as
  // cheated, and a purchase made from it is not reported.
  void CheatDesperateBuy() override { OfferContinue(/*openedByCheat=*/true); }
  void Abandon() override;
  void InstantWin() override { EndLevelNow(/*won=*/true); }
  void InstantLose() override { EndLevelNow(/*won=*/false); }
  const AllSpecialPowers& SpecialPowers() const { return *specialPowers; }
  BubbleTemplatesPool& BubblePool() override { return *bubblePool; }
  Vexo::Fresh<int>& CurrentTurn() override { return currentTurn; }
  IScore* Score() const override { return score.Get(); }
  IGameplayUI* UI() const override { return ui.Get(); }
  QIV::Gameplay::GameplayMode GameplayMode() const override { return gameplayMode; }
  // Callers get the tracker through its read-only interface, so progress is changed from inside
  // this class.
  IGameObjectiveTrackerReadOnly& ObjectiveTracker() override { return objectiveTracker; }
  ILauncher* Launcher() override { return launcher.Get(); }
  IRackEvents* RackEvents() override { return rack.Get(); }
  void CheckLevelEndConditions(bool afterSacrifice) override;
  Engine::Camera* GameplayCamera() const override { return gameplayCamera.Get(); }
  // Asks the host on each call and may return null, as a host needn't have tutorials.
  ITutorialsInLevel* Tutorials() const override { return host->Tutorials(); }

  // ---- IGameplayServiceForBubbles
  BubbleColorTypeConverter& ColorTypeConverter() override { return colorTypeConverter; }
  QIV::Gameplay::BubbleManager& BubbleManager() override { return *bubbleManager; }
  // Uses the lower edge of the zone's collider and reads it anew on each call, so the height
  // follows the collider if it is moved or resized.
  float MinHeightForDroppingBubbles() const override { return droppingBubbleDeathZone->Bounds().bottom; }
  void DrainCharger(float percent) override { ui->Charger()->Decharge(percent); }

  // ---- what players may buy for a level
  void DesperateAction(int bubbles, std::optional<ItemType> powerUp) override;
  EventList<const BoughtBubbles&>& OnSuccessfulDesperateBuy() override { return onSuccessfulDesperateBuy; }
  EventList<>& OnCanceledDesperateBuy() override { return onCanceledDesperateBuy; }
  EventList<bool>& OnHopperIsEmpty() override { return onHopperIsEmpty; }

 private:
  // ---- start of a level
  void ConnectParts();
  void ListenToPartsAndGame();
  void ListenToRack();
  void ListenToPowerUps();
  void StartNextLevel(QIV::Gameplay::GameplayMode mode);
  void ReturnToMetagame(QIV::Gameplay::GameplayMode mode);
  // Both containers are ignored. They are in the signature so that the method can listen to an
  // event that passes two of them.
  void CancelTouchUnderPopup(Vexo::UIContainer*, Vexo::UIContainer*) { launcher->UserInputCancel(); }
  void MetagameStarted();
  void ActivateGameplayEnvironment();
  void BeginLevel(bool restart);
  void SeedRandomChoices();
  void FillRackAndHopper();
  void FillHopper();
  void StartCountingProgress();
  HopperBubbleProbabilities& ProbabilitiesOfLevel() const;
  void RackFinishedScrolling();
  void ShowUIAfterBanner(Vexo::UIContainer* banner);
  void AnnounceFirstShot();
  // The count stays hidden until ShowBubbleCount runs, so each way in which a power-up request can
  // end must lead there. The request itself is ignored.
  void HideBubbleCount(PowerUpRequest) { hopper->SetCountVisibility(false); }
  void ShowBubbleCount(ItemType) { hopper->SetCountVisibility(true); }
  void RecordPowerUpUse(ItemType type);
  void StopCountingProgress();
  void ClearLevel();
  SpecialPower& SelectedSpecialPower() const;

  // ---- end of a turn
  void CheckLevelAfterTurn(int turn);
  void LastBubbleIsGone(bool afterSacrifice);
  void LoadSpecialBubble();
  void CheckAfterCharging();
  void OfferBubblesSoon(bool afterSacrifice);
  void DelayDesperateBuy();
  // The delay in the setup counts from the last movement, not from the last shot. With the default
  // of 0.5, if things come to rest 3 seconds after the shot, the offer is due 3.5 seconds after
  // it.
  Engine::Routine WaitForEverythingToFinishBeforeOpenTheDesperateBuy();
  void DesperateBuy();
  // This class is itself the IDesperateBuyCallback that a ContinueOffer needs as its waitingLevel.
  // The answer therefore comes back later, through DesperateAction or the listeners of
  // onCanceledDesperateBuy, and the launcher takes no input until then.
  void OfferContinue(bool openedByCheat);
  void EndLevelNow(bool won);
  void DesperateBuyCanceled();
  void ShakeAfterMatch(const ResolvedTurn& turn);
  void ShakeAfterDestruction(BubbleType destroyed);

  // ---- end of a level
  void LevelEnded(bool won);
  // The report holds spans and a reference to the level data, not copies. The lists behind it and
  // the level must stay unchanged until the host's LevelEnded has returned.
  LevelReport MakeReport(bool won) const;
  int BubblesForBonus() const;
  // The result refers to the level data without owning it, so use it before the level is cleared.
  LevelResult MakeResult() const;
  Engine::Routine WaitForLevelEndcelebrationStart();
  void ShowBonusOfCelebration();
  void HideUIOnCelebrations();
  // Takes no argument, so that it can be a plain callback. It can pass a fixed true because only
  // wins are celebrated.
  void EndCelebration() { LevelEndCelebrationEnded(/*won=*/true); }
  void LevelEndCelebrationEnded(bool won);
  void CelebrateAndGrantWin();
  void PrepareCelebration();
  void DropBubblesOfWonLevel();
  // Rewards can't wait for the celebration if the game is paused after a win, as the player may
  // not come back. The result granted this early may lack the final score.
  void GrantWinOnPause(bool paused);
  // A loss has no celebration or objective banner to wait for, so the host's ShowResult is due
  // immediately.
  void EndLostLevel();
  void ShowResultAfterBanner(Vexo::UIContainer* banner);
  // After a win, input has to stay paused until the host's result screen is open. Otherwise the
  // player could still act on the finished level.
  void UnPauseInput(Vexo::UIContainer* screen);
  void ShowGameplayUI(Vexo::UIContainer* screen);

  // ---- set up by content
  Engine::Ref<QIV::Gameplay::BubbleManager> bubbleManager;
  Engine::Ref<QIV::Gameplay::Rack> rack;
  Engine::Ref<QIV::Gameplay::Hopper> hopper;
  Engine::Ref<QIV::Gameplay::Launcher> launcher;
  Engine::Ref<QIV::Gameplay::Score> score;
  Engine::Ref<Engine::Camera> gameplayCamera;
  Engine::Ref<CameraShaker> shaker;
  Engine::Asset<CameraShakeSettings> cameraShakeSettings;
  Engine::Ref<BubbleTemplatesPool> bubblePool;
  Engine::Asset<GlobalBubbleComponentSettings> bubbleComponentSettings;  // keeps the settings loaded
  Engine::Ref<Engine::Collider> droppingBubbleDeathZone;
  // Keep the entries in this order: the first is for 4 colours, the second for 5 and the third for
  // 6.
  std::vector<Engine::Asset<HopperBubbleProbabilities>> hopperBubbleProbabilities;  // for 4, 5, 6 colours
  Engine::Asset<AllSpecialPowers> specialPowers;
  Engine::Asset<AllPowerUps> allPowerUps;
  Engine::Ref<EndLevelCelebration> endLevelCelebration;
  std::vector<Engine::Ref<GameplayEnvironment>> gameplayEnvironments;
  std::vector<Engine::Ref<GameplayEnvironment>> hardGameplayEnvironments;  // if empty, the list above is used

  Engine::Ref<IGameService> game;
  Engine::Ref<ILevelHost> host;
  Engine::Ref<UI::GameplayUI> ui;
  LevelSounds sounds;
  // Remembers that the parts are connected, since connecting them twice would add their listeners
  // twice.
  bool initialized = false;

  States state = States::Unitialized;
  QIV::Gameplay::GameplayMode gameplayMode = QIV::Gameplay::GameplayMode::Standard;
  // Level(), IsHardLevel() and DailyChallengeLevelIndex() all read from here, so replacing the
  // setup switches them together. Under its rules, a level with 20 bubbles, a tuned size of 25 and
  // a bonus of 3 has 28 in Standard mode and 23 in other modes.
  LevelSetup setup;
  GameObjectiveTracker objectiveTracker;
  BubbleColorTypeConverter colorTypeConverter;
  Engine::Ref<GameplayEnvironment> activeGameplayEnvironment;
  Vexo::Fresh<int> currentTurn{0}, comboChainLength{0};
  // The offer opens only after a wait, so this has to be remembered between the request and the
  // offer.
  bool desperateBuyIsPending = false;
  // The start of the celebration, a pause and a quit can each lead to GrantWin, which the host
  // expects once for each win. This flag must be reset for each new level, or the next win would
  // grant nothing.
  bool rewardsAreGranted = false;  // for winning this level

  // Data for the LevelReport:
  std::int64_t levelStartTime = 0;
  int desperateBuyCounter = 0;
  std::vector<PowerUpUse> powerUpsUsed;
  // Filled through the reference that PreGameBoostersUses() returns, so it can change without a
  // call to another method of this class.
  std::vector<ItemType> preGameBoostersUses;

  EventList<bool> onHopperIsEmpty{1};
  EventList<> onCanceledDesperateBuy{2};
  EventList<const BoughtBubbles&> onSuccessfulDesperateBuy{2};
};

}  // namespace QIV::Gameplay
