// The rack: the playing field of a level, and the core of every turn.
#pragma once
#include "game/core/i_gameplay_component.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/rack/cluster_info.h"
#include "game/gameplay/rack/rack_colors.h"
#include "game/gameplay/rack/rack_hex_field.h"
#include "game/gameplay/rack/rack_randomizer.h"
#include "game/gameplay/rack/rack_scroller.h"
#include "game/gameplay/rack/row_connected_to_top.h"
#include "game/gameplay/rack/running_turn.h"

namespace QIV::Gameplay {

// Drives a turn over a flat list of hex fields and tells listeners what happens to the bubbles.
// Hits on a field and hits on the top both go through BubbleHitRack. Fields and bubbles then
// report back through the small interfaces, and the rack counts, queues and announces what they
// report. The running turn holds the shared state: counters of bubbles that have yet to despawn,
// queues of fields to check, and a resolution step number that outdates earlier connection results
// when it rises. The gameplay service must be set before the level mode or the bubble pool is
// asked for.
class BubbleTemplatesPool;
class IHopperInfoForRack;

/// Reports shots that reach the top of the rack.
class TopRowCollider : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TopRowCollider>& d) { d.Base<Vexo::SceneBehaviour>(); }
  EventList<Bubble*, Engine::Vec2 /*velocity*/> OnBubbleHitTopRow{2};
  void BubbleHitTopRow(Bubble* bubble, Engine::Vec2 velocity) {
    OnBubbleHitTopRow.CallListeners(bubble, velocity);
  }
};

/// Plays a turn: the launcher announces its shot, the shot glides into a field, running effects finish,
/// matches pop, loose bubbles drop, special bubbles act field by field, and the rack scrolls. One rack serves
/// all levels.
class Rack : public Vexo::SceneBehaviour,
             public IGameplayComponent,
             public IRackForLauncher,
             public IRackForCharger,
             public IRackForBubbles,
             public IRackForFields {
 public:
  using State = RackState;
  static void Describe(Engine::Description<Rack>& d);
  Rack();
  ~Rack() override;

  void Inject(IGameplayService& gameplayService, Vexo::Fresh<int>& comboChainLength,
              IGameObjectiveTracker& objectiveTracker, IHopperInfoForRack& hopper);
  void Initialize(RackData& data, const BubbleColorTypeConverter& converter);
  /// Despite its name, changes the hopper: gives its first bubbles colours that match something within reach.
  void CheckLowestRowsAgainstHopper();
  void Clear() override;
  void Update() override;

  State CurrentState() const { return turn.state; }
  bool RackIsMoving() const { return scroller.RackIsMoving(); }
  int TopRowClearCount() const { return topRowClearCount; }
  // Counts bubbles, not clusters, and a destroyed boss adds one as well. A match of 4 bubbles and
  // one defeated boss give 5.
  int MatchesThisTurn() const { return turn.variables.bubblesMatched; }
  void HideAllTopSparkles();
  /// Says what the running turn waits for.
  std::string DescribeWaits() const;

  // ---- events that no interface declares
  EventList<int> OnBubblesMatchedSound{1};  // called for the first bubble that pops after a shot
  EventList<> OnTurnEndedWithoutMatch{2}, OnRackMoves{2}, OnBubblesDroppedAfterWinGame{2},
      OnAllBubblesFinishedDroppingAfterGameWasWon{2};

  // ---- IRackEvents
  EventList<>& OnAllPendingEffectsFinished() override { return onAllPendingEffectsFinished; }
  bool EffectsArePending() const override { return !turn.pendingEffectsFinishedChecks.empty(); }
  EventList<>& OnInitialized() override { return onInitialized; }
  // ClusterMatched calls this once for a whole cluster, with the cluster's size as the number.
  EventList<BubbleType, int>& OnBubblesMatched() override { return onBubblesMatched; }
  // BubbleDropped calls this for each bubble separately with a count of 1, so five falling bubbles
  // give five calls. Listeners have to add them up.
  EventList<BubbleType, int>& OnBubblesDropped() override { return onBubblesDropped; }
  EventList<TurnVariables>& OnCompletelyResoloved() override { return onCompletelyResoloved; }
  // BubbleWasDestroyed calls this after the counters and the row connected to the top are updated,
  // but before the objective and the score are reported.
  EventList<BubbleType>& OnBubbleDestroyed() override { return onBubbleDestroyed; }
  EventList<const ResolvedTurn&>& OnBubblesMatchedAndTurnResolved() override {
    return onBubblesMatchedAndTurnResolved;
  }
  EventList<>& OnComboChainBroken() override { return onComboChainBroken; }
  EventList<BubbleInformation>& OnBubbleHitRack() override { return onBubbleHitRack; }
  EventList<>& OnBubbleGotDespawnedMidFlight() override { return onBubbleGotDespawnedMidFlight; }
  // The list is cleared as soon as the listeners return, so a listener must copy what it wants to
  // keep.
  EventList<const std::vector<UIScoreInformation>&>& OnBubblesTriggeredScore() override {
    return onBubblesTriggeredScore;
  }
  EventList<>& OnRackFinishedScrolling() override { return onRackFinishedScrolling; }
  // ReportToObjective passes the object of the field here, not that of the bubble, and only in
  // levels whose mode is ClearTopRow.
  EventList<Engine::SceneObject*>& OnTopRowSpotCleared() override { return onTopRowSpotCleared; }
  EventList<>& OnAnimalCollected() override { return onAnimalCollected; }
  // Receives the object of the animal bubble itself, unlike the events for the top row and the
  // boss, which receive the field.
  EventList<Engine::SceneObject*>& OnAnimalCollectedWithInfo() override { return onAnimalCollectedWithInfo; }
  EventList<>& OnBossStageCleared() override { return onBossStageCleared; }
  EventList<Engine::SceneObject*>& OnBossStageClearedWithInfo() override {
    return onBossStageClearedWithInfo;
  }
  bool IsReadyForNextMove() const override;
  void EndTurnAfterSacrifice() override;

  // ---- IRackForLauncher
  bool BubbleColorStillAvailable(BubbleType type) const override;
  Engine::Vec2 TopLeftHexfieldPixelCenterPoint() const override;
  Engine::Vec2 BottomRightHexfieldPixelCenterPoint() const override;
  Engine::Vec2 RackPixelDimensionInPixel() const override;
  void Launched(int bubblesLaunched, ILaunchableBubble* first, ILaunchableBubble* second,
                ILaunchableBubble* third) override;
  bool IsIdle() const override { return turn.state == State::Idle; }

  // ---- IRackForBubbles
  EventList<>& OnRackHasBeenCostructed() override { return onRackHasBeenCostructed; }
  int UpWardsAnchorProxyRow() const override { return rowConnectedToTop.Row(); }
  void AssignNewBubble(RackHexField* target, IBubble* bubble, SpawningState spawningState) override;
  BubbleType GetRandomVisibleBubbleType(BubbleColor exclude) override;
  BubbleColor GetRandomVisibleBubbleColor(BubbleColor exclude) override;
  BubbleType GetRandomAvailableBubbleType(BubbleColor exclude) override;
  BubbleColor GetRandomAvailableBubbleColor(BubbleColor exclude) override;
  bool DestroyBubbleAtPositionIfPossible(int column, int row) override;
  void RegisterBarrierBubble(IBubble* bubble) override;
  void DeregisterBarrierBubble(IBubble* bubble) override;
  // Has to be called before the first bubble of a match starts to wait. StartMatchSoundOnce reads
  // the flag at that moment and returns early for the bubbles after it.
  void PostponeMatchSound() override { turn.postponeSound = true; }
  void TriggerNextResolutionStep() override { ++turn.resolutionStepNumber; }

  // ---- IRackForFields
  int ResolutionStepNumber() const override { return turn.resolutionStepNumber; }
  ClusterInfo& Clusters() override { return clusters; }
  // Returns the number after the increase: at step 7 it returns 8. Results that were computed for
  // step 7 are then outdated.
  int AdvanceResolutionStep() override { return ++turn.resolutionStepNumber; }
  int RowConnectedToTop() const override { return rowConnectedToTop.Row(); }
  bool IsVisibleOnScreen(const RackHexField& field) const override;
  RackHexField* Item(int column, int row) const override;
  Engine::SceneObject& RackObject() const override { return Object(); }
  Engine::Camera* GameplayCamera() const override;
  Engine::Vec3 PositionOfLastHit() const override { return turn.positionOfLastHit; }
  // The field must still hold its bubble, because the type for the event is read from it.
  void ClusterMatched(int clusterID, RackHexField& field) override;
  // Adds the bubble to those the turn waits for, and only its despawning takes it off again. The
  // cluster ID of the latest call is what MatchedClusterID returns.
  void BubbleMatched(int clusterID, IBubble& bubble, RackHexField& formerField) override;
  // Returns the new resolution step number. If changeScoreAndObjective is false, the bubble still
  // counts as destroyed or matched and OnBubbleDestroyed is still called; only its score and the
  // objective events are left out. A collectible bubble gets no score in either case.
  int BubbleWasDestroyed(int row, IBubble& bubble, RackHexField& formerField,
                         bool changeScoreAndObjective) override;
  // Unlike ReportTemporarilyGhostingBubble, this moves the row connected to the top without the
  // temporary variant, after it has invalidated the row to restore.
  void BubblesAreAboutToMove(int fromRow) override;
  void BubbleDropped(IBubble& bubble, RackHexField& formerField) override;
  int ReportTemporarilyGhostingBubble(int row) override;
  // These fields are checked only by DropLooseBubblesAtEndOfTurn. The drop right after the matches
  // leaves them queued.
  void FieldWithGhostingBubbleNeedsCheckingAfterDropping(const RackHexField& field) override;
  // Both kinds of drop work off this queue, after the loose bubbles have left their fields.
  void FieldNeedsCheckupAfterDropping(const RackHexField& field) override;
  void FieldNeedsToCheckConnectionToAnchorBeforeDropping(const RackHexField& field) override;
  // Makes the next drop test every field again that is marked for dropping, not just the queued
  // ones. A bubble that has found a new hold can so stay on the rack.
  void BubblesAboutToDropNeedARecheckFirst() override { turn.bubblesAboutToDropNeedARecheckFirst = true; }

  // ---- where a shot settles (placement.h); also used by the aim
  RackHexField* FindTargetHexfieldAfterBubbleCollision(Engine::Vec3 position, RackHexField& hit,
                                                       Engine::Vec2 flight) const;
  RackHexField* FindHexFieldAfterTopCollision(Engine::Vec3 position) const;
  bool CheckIfValidIndexForEmptyTopRowHexField(int column, RackHexField*& field) const;

  /// Returns the colours of the bubbles on the rack. In boss levels, returns all colours of the level. The
  /// list is valid until the next call.
  const std::vector<BubbleColor>& GetAvailableBubbleColors() const;

  // ---- rows
  const std::vector<RackHexField*>& Fields() const { return hexFields; }  // row after row
  int LowestNotEmptyRow() const { return lowestNotEmptyRow; }             // -1 when the rack is empty
  int TopRowToShow() const;
  IBubble* GetLowestBossBubble() const;
  float FieldWidth() const;
  float FieldHeight() const;

  // ---- for the helpers of the rack
  const RackScrollSettings& ScrollSettings() const { return scrollSettings; }
  const IGameplayService* GameplayService() const { return gameplayService; }
  // Needs the gameplay service: the pointer starts as null and is not tested here.
  GameMode LevelMode() const { return gameplayService->ObjectiveTracker().GameMode(); }
  BubbleTemplatesPool& BubblePool() const { return gameplayService->BubblePool(); }
  /// Takes a field from the pool, and appends it to Fields().
  RackHexField& AddField();
  void UpdateLowestNotEmptyRow();
  int CurrentTurn() const;
  int MatchedClusterID() const { return turn.variables.matchedClusterID; }  // of this turn's last match
  bool ObjectiveComplete() const;
  bool LauncherIsEmpty() const;
  int RemainingHopperBubbles() const;
  void ReleaseInput();

 private:
  void BuildRows(RackData& data, const BubbleColorTypeConverter& converter);
  void AddTopRowSparkles();

  // the turn
  void BubbleHitRack(Bubble* bubble, RackHexField* hitField, Engine::Vec2 flightDirection);
  // A hit on the top has no field that was hit, so BubbleHitRack must accept null for it. The
  // velocity is passed on as it is, not scaled to length 1.
  void BubbleHitTopRow(Bubble* bubble, Engine::Vec2 velocity) { BubbleHitRack(bubble, nullptr, velocity); }
  void WaitForEffect(std::function<bool()> isFinished);
  void BubbleDespawnedInFlight(IBubble* bubble);
  void PlaceShot(Bubble& bubble, RackHexField& target, Engine::Vec2 flightDirection);
  void UpdateRowConnectedToTop(const RackHexField& changedField, bool wasShot);
  void GlideIntoField(IBubble* shot, RackHexField& target);
  void AnnounceNewBubble(RackHexField& field, SpawningState spawningState);
  static void NotifyNeighboursBeforeMatch(RackHexField& field, SpawningState spawningState);
  void MatchAndNotifyNeighbours(RackHexField& field, SpawningState spawningState);
  void ScrollAgain();
  void BubbleFinishedGliding(IBubble* bubble);
  void StartEffectsIfShotHasSettled();
  void StartEffectsOfShot();
  void ForgetFinishedEffects();
  void CheckPendingEffects();
  void MatchPlacedBubbles();
  void PopIfMatched(RackHexField& field);
  void CheckThatTurnResolvesCompletelyOnceReady();
  // Tests nothing itself, despite its name. The called function has to find out whether matched
  // bubbles are still left.
  void ContinueIfAllMatchesHavePopped() { CheckThatTurnResolvesCompletelyOnceReady(); }
  void DropAndStartComponents();
  void ResolveBubbleComponents();
  void BubbleComponentsCompletelyResoloved();
  void UpdateComboChain();
  void PlaySoundIfMissed() const;
  void ScrollWhenSettled();
  void DropAllRemainingBubbles(bool won);
  void DropBubblesOfWonLevel();
  // Called when bubblesStillDropping reaches 0, which counts bubbles that leave the screen, not
  // those that despawn. With 3 bubbles left, the third one to leave leads here.
  void FinishWonLevelDrop();

  // matches, destruction, drops
  RackHexField& FieldAt(int index) const { return *hexFields[static_cast<std::size_t>(index)]; }
  /// Before the next bubbles drop, the rack checks whether something holds the bubble of this field.
  void QueueConnectionCheck(const RackHexField& field) {
    FieldNeedsToCheckConnectionToAnchorBeforeDropping(field);
  }
  // Reads the reason before anything drops, since dropping changes the turn's counters. The
  // connections are rechecked first, so that no bubble falls because of an outdated result.
  void DropLooseBubbles();
  // The temporary move of the row is undone first, so that the connections are checked against the
  // restored row. Ghosts come after the ordinary loose bubbles, which may have held them.
  void DropLooseBubblesAtEndOfTurn();
  void UpdateFieldsAfterDropping();
  // The number of entries is read once before the loop and the queue is cleared after it, so a
  // field that is queued meanwhile may not get its check.
  void UpdateClustersOfChangedFields();
  // Raises the step number once for both rechecks: from 7, both work with 8. If nothing is queued
  // and the flag is not set, the number stays and earlier results remain valid.
  void RecheckConnectionsBeforeDropping();
  void RecheckNewBubbles();
  // Resets the flag before the loop, so that a request made during the loop is kept for the next
  // drop.
  void RecheckLooseBubbles();
  // Goes from the last field to the first. Fields without a bubble are skipped, even if they are
  // marked for dropping.
  void DropDisconnectedBubbles(ExecutedTurnAction reason);
  void DropLooseGhosts(ExecutedTurnAction reason);
  // The mode decides alone: in ClearTopRow any type of bubble in row 0 counts, while an animal in
  // row 3 does not. In RescueAnimals the row does not matter.
  bool CountsForObjective(const IBubble& bubble, const RackHexField& field) const;
  void ListenToMatchedBubble(IBubble& bubble, RackHexField& formerField);
  // A bubble at distance 4 from the hit shows its score after 4 times MatchDelay(); with a delay
  // of 0.05 that would be 0.2.
  void MatchedBubbleWaitsToPop(IBubble* bubble);
  // Marks the match as begun before it looks at postponeSound, so a postponed sound is not started
  // by the next bubble of the match either.
  void StartMatchSoundOnce();
  void ObjectiveBubblePopped(RackHexField* formerField, IBubble* bubble);
  // Removes the other two listeners in case the bubble despawns without having popped; otherwise
  // they could still fire if the same object is matched later. The former field must be the one
  // given at registration, or the listener is not found.
  void MatchedBubbleDespawned(RackHexField* formerField, IBubble* bubble);
  // Animal and boss events do not depend on the level mode, but the top row event does. An animal
  // that drops from row 0 in a ClearTopRow level causes all three: top row spot, animal, and
  // animal with info.
  void ReportToObjective(BubbleType type, Engine::SceneObject& bubble, const RackHexField& formerField);
  void DroppedBubbleLeftScreen(IBubble* bubble);
  // Removes the listener for leaving the screen, so a bubble that despawns earlier brings no
  // score. The counter is tested before it is lowered, so it never goes below 0 here.
  void DroppedBubbleDespawned(IBubble* bubble);
  // Only collects. The position is read now, so the points appear where the bubble is at this
  // moment, even if it moves before TriggerScore reports them.
  void QueueScore(const IBubble& bubble, ScoreReason reason, float delay);
  void TriggerScore();
  void UpdateTopRowClearCount();
  int FindLowestNotEmptyRow() const;
  void KeepEmptyRowBelowBubbles();

  // ---- set up by content
  Engine::Ref<HexFieldTemplatePool> hexFieldTemplatePool;
  Engine::Ref<TopRowCollider> topRowCollider;
  Engine::Ref<Engine::SceneObject> topRowVisual;
  RackScrollSettings scrollSettings;
  int maxRowsToShow = 12;
  int rackReactionDepth = 3;         // rings of bubbles that a hit pushes aside
  float timeOffset = 0.3f;           // delays the push of distant bubbles
  float rackReactionMultiplier = 3;  // length of the push in units, scaled by the impactCurve
  bool depthFalloff = false;         // if true, distant bubbles are pushed less

  IGameplayService* gameplayService = nullptr;
  Vexo::Fresh<int>* comboChainLength = nullptr;
  IGameObjectiveTracker* objectiveTracker = nullptr;
  IHopperInfoForRack* hopper = nullptr;
  ClusterInfo clusters;

  RackRandomizer randomizer{*this};
  RackScroller scroller{*this};
  RackColors colors{*this};
  // The type needs its full name, because the member function RowConnectedToTop hides it inside
  // this class. Members are constructed in the order of their declaration, so the constructors of
  // these helpers must not use hexFields or turn, which follow below.
  QIV::Gameplay::RowConnectedToTop rowConnectedToTop{*this};
  // The order must match HexMath::FlatIndex, because the queues of the turn store such indices and
  // FieldAt looks them up here without a range check.
  std::vector<RackHexField*> hexFields;
  std::vector<IBubble*> barrierBubbles;
  int lowestNotEmptyRow = 0, topRowClearCount = 0;
  RunningTurn turn;

  EventList<> onAllPendingEffectsFinished{2}, onInitialized{2}, onComboChainBroken{2},
      onBubbleGotDespawnedMidFlight{1}, onRackFinishedScrolling{2}, onAnimalCollected{1},
      onBossStageCleared{1}, onRackHasBeenCostructed{2};
  EventList<BubbleType, int> onBubblesMatched{2}, onBubblesDropped{2};
  EventList<TurnVariables> onCompletelyResoloved{2};
  EventList<BubbleType> onBubbleDestroyed{1};
  EventList<const ResolvedTurn&> onBubblesMatchedAndTurnResolved{2};
  EventList<BubbleInformation> onBubbleHitRack{1};
  EventList<const std::vector<UIScoreInformation>&> onBubblesTriggeredScore{2};
  EventList<Engine::SceneObject*> onTopRowSpotCleared{1}, onAnimalCollectedWithInfo{1},
      onBossStageClearedWithInfo{1};
};

}  // namespace QIV::Gameplay
