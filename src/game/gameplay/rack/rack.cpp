// The rack's setup for a level, and the steps of a turn.
#include "game/gameplay/rack/rack.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/running_animations.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/placement.h"
#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

namespace QIV::Gameplay {

using Engine::Listen, Engine::Vec2, Engine::Vec3;

ENGINE_REGISTER(TopRowCollider, Rack);

namespace {
bool HasLooseNeighbour(const RackHexField& field) {
  return std::ranges::any_of(HexOrientation::AllDirections, [&field](HexOrientation::Direction direction) {
    const RackHexField* neighbour = field.Neighbour(direction);
    return neighbour && neighbour->CurrentBubble() && neighbour->CheckDropping();
  });
}
}  // namespace

void Rack::Describe(Engine::Description<Rack>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Rack::hexFieldTemplatePool, &Rack::topRowCollider, &Rack::topRowVisual, &Rack::scrollSettings,
              &Rack::maxRowsToShow, &Rack::rackReactionDepth, &Rack::timeOffset,
              &Rack::rackReactionMultiplier, &Rack::depthFalloff>();
}

Rack::Rack() { barrierBubbles.reserve(10); }
Rack::~Rack() = default;

float Rack::FieldWidth() const { return hexFieldTemplatePool->Template()->Width(); }
float Rack::FieldHeight() const { return HexMath::GetHeight(FieldWidth()); }
Engine::Camera* Rack::GameplayCamera() const {
  return gameplayService ? gameplayService->GameplayCamera() : nullptr;
}
int Rack::CurrentTurn() const { return gameplayService->CurrentTurn(); }
bool Rack::ObjectiveComplete() const { return objectiveTracker && objectiveTracker->ObjectiveComplete(); }
bool Rack::LauncherIsEmpty() const {
  const ILauncher* launcher = gameplayService->Launcher();
  return launcher && launcher->IsEmpty();
}
int Rack::RemainingHopperBubbles() const { return hopper ? hopper->RemainingBubbles() : 0; }

void Rack::ReleaseInput() {
  if (auto* input = Vexo::ServiceLocator::GetInputService()) input->UnPause(this);
  turn.isPausingInput = false;
}

// ---- a level

void Rack::Inject(IGameplayService& service, Vexo::Fresh<int>& comboChain, IGameObjectiveTracker& tracker,
                  IHopperInfoForRack& newHopper) {
  gameplayService = &service;
  comboChainLength = &comboChain;
  objectiveTracker = &tracker;
  hopper = &newHopper;
  service.OnLevelEndAnimationStart().RegisterListener(Listen<&Rack::DropAllRemainingBubbles>(this));
}

RackHexField& Rack::AddField() {
  RackHexField& field = hexFieldTemplatePool->Spawn();
  // The field may still have the listeners of an earlier level.
  field.OnHitByBubble.Clear();
  field.OnHitByEffectBubble.Clear();
  field.OnHitByBubble.RegisterListener(Listen<&Rack::BubbleHitRack>(this));
  field.OnHitByEffectBubble.RegisterListener(Listen<&Rack::WaitForEffect>(this));
  hexFields.push_back(&field);
  return field;
}

void Rack::Initialize(RackData& data, const BubbleColorTypeConverter& levelConverter) {
  scroller.PlaceAtStart();
  scroller.StartIntro();
  if (topRowVisual) topRowVisual->SetActive(true);
  turn.state = State::Initializing;
  colors.Initialize(levelConverter);
  clusters.Clear(levelConverter);
  BuildRows(data, levelConverter);
  if (LevelMode() == GameMode::ClearTopRow) AddTopRowSparkles();
  turn.state = State::Idle;
  if (topRowCollider)
    topRowCollider->OnBubbleHitTopRow.RegisterListener(Listen<&Rack::BubbleHitTopRow>(this));
  UpdateTopRowClearCount();
  colors.UpdateVisible();
  onRackHasBeenCostructed.CallListeners();  // for the bubbles
  onInitialized.CallListeners();            // for everything outside the rack
}

/// Fills the rack with the fields and bubbles of a level.
void Rack::BuildRows(RackData& data, const BubbleColorTypeConverter& levelConverter) {
  lowestNotEmptyRow = -1;
  const int lowestRowWithoutGap = randomizer.Initialize(data, levelConverter);  // builds the rows
  rowConnectedToTop.Reset();
  // Searches upwards for a row whose bubbles are all connected to the top, usually this one. What hangs from
  // them can't be loose, so searches for loose bubbles end there.
  rowConnectedToTop.ChooseFrom(lowestRowWithoutGap);
}

void Rack::AddTopRowSparkles() {
  for (int column = 0; column < HexMath::columnsInEvenRows; ++column) {
    RackHexField* field = Item(column, 0);
    field->SetTopRowSparkles(
        BubblePool().GetSpecialPFX(SpecialPFX::TopRowSparkles, field->GetTransform().Position()));
    field->ShowTopRowSparkles(!field->CurrentBubble());
  }
}

void Rack::CheckLowestRowsAgainstHopper() {
  RackHopperRandomizationIntegration(*this, *hopper, colors.Converter()).CheckLowestRowsAgainstHopper();
}

void Rack::Clear() {
  scroller.Clear();
  randomizer.Clear();
  onRackHasBeenCostructed.Clear();
  turn = {};
  rowConnectedToTop.Reset();
  lowestNotEmptyRow = topRowClearCount = 0;
  // In reverse order, because the pool reuses the last field first. So the next level gets its fields in the
  // same order.
  for (std::size_t i = hexFields.size(); i-- > 0;) hexFields[i]->Despawn();
  hexFields.clear();
  barrierBubbles.clear();
  RackNode::ClearStatics();
  colors.Clear();
}

// ---- a shot

void Rack::Launched(int bubblesLaunched, ILaunchableBubble* first, ILaunchableBubble* second,
                    ILaunchableBubble* third) {
  turn.isPausingInput = true;
  if (auto* input = Vexo::ServiceLocator::GetInputService())
    input->Pause(this, {.ui = true, .gestures = true});
  turn.variables.bubblesInFlight = bubblesLaunched;
  turn.state = State::WaitingForBubblesToHitTheRack;
  ILaunchableBubble* const bubbles[] = {first, second, third};
  for (int i = 0; i < 3; ++i) {
    turn.variables.flying[i] = bubbles[i];
    if (bubbles[i])
      bubbles[i]->OnDespawnedWithReference().RegisterOnce(Listen<&Rack::BubbleDespawnedInFlight>(this));
  }
}

/// Called when a bubble of the shot has disappeared before it reached the rack.
void Rack::BubbleDespawnedInFlight(IBubble*) {
  if (turn.state != State::WaitingForBubblesToHitTheRack) return;
  --turn.variables.bubblesInFlight;
  onBubbleGotDespawnedMidFlight.CallListeners();
  if (turn.variables.bubblesInFlight > 0) return;
  const bool othersHaveHitRack = !turn.placedBubbles.empty();  // of the same shot
  if (othersHaveHitRack) {
    turn.state = State::WaitingForNewBubbleToLerpIntoPosition;
    StartEffectsIfShotHasSettled();
  } else {
    turn.state = State::ResolvingTurn;  // Update then ends the turn
  }
}

/// Called when a shot has hit the bubble of `hitField` or, if that is null, the top of the rack.
void Rack::BubbleHitRack(Bubble* bubble, RackHexField* hitField, Vec2 flightDirection) {
  turn.ForgetLastMatchSound();  // if this hit makes a match, the match gets its own sound
  if (turn.state != State::WaitingForBubblesToHitTheRack) return;
  const Vec3 position = bubble->GetTransform().Position();
  turn.positionOfLastHit = position;
  turn.typeOfLastHit = hitField ? hitField->CurrentBubbleType() : BubbleType::None;
  turn.variables.numberOfBouncesByTheBubble = bubble->NumberOfBounces();

  RackHexField* target = FieldForShot(*this, position, hitField, flightDirection);
  const bool hitTopOfRack = !hitField;
  const bool settlesInTopRow = target && target->Row() == 0;
  if (hitTopOfRack && !settlesInTopRow)
    Engine::Log::Warning("Bubble hit top row but the slot it's supposed to be placed at isn't empty");
  if (!target) {
    bubble->Despawn();  // the rack is full; BubbleDespawnedInFlight listens to this
    return;
  }
  PlaceShot(*bubble, *target, flightDirection);
}

/// Lets the shot glide into its field, and pushes the bubbles around it aside.
void Rack::PlaceShot(Bubble& bubble, RackHexField& target, Vec2 flightDirection) {
  // The bubble has arrived, so it is no longer in flight when it despawns.
  bubble.OnDespawnedWithReference().DeregisterListener(Listen<&Rack::BubbleDespawnedInFlight>(this));
  BubbleInformation information;
  information.Position = target.GetTransform().Position();
  information.Color = ColourOf(bubble);
  information.BubbleTransform = &bubble.Object();
  information.LaunchDirection = flightDirection;
  information.Type = bubble.Type();
  onBubbleHitRack.CallListeners(information);
  AssignNewBubble(&target, &bubble, SpawningState::Placed);
  const float length = glm::length(flightDirection);
  const Vec2 unitDirection = length > 0 ? flightDirection / length : Vec2(0);
  target.PlayImpactAnimation(depthFalloff, rackReactionMultiplier, timeOffset, rackReactionDepth,
                             unitDirection);
}

/// Puts a new bubble into the field `target`. A shot glides there, while all other bubbles appear in the
/// field.
void Rack::AssignNewBubble(RackHexField* target, IBubble* bubble, SpawningState spawningState) {
  if (!IsFree(target)) return;
  const bool wasShot = spawningState == SpawningState::Placed;
  target->RemoveCurrentBubble();  // free fields can hold a see-through or frozen bubble, which is replaced
  target->AssignBubble(bubble, {.checkNeighbours = true, .reposition = !wasShot});
  // A new bubble beside a loose one, which is about to fall, may be loose, too.
  if (HasLooseNeighbour(*target)) QueueConnectionCheck(*target);
  UpdateRowConnectedToTop(*target, wasShot);
  if (wasShot)
    GlideIntoField(bubble, *target);
  else
    AnnounceNewBubble(*target, spawningState);
}

/// Called when `changedField` has got a bubble, which may not be connected to the top.
void Rack::UpdateRowConnectedToTop(const RackHexField& changedField, bool wasShot) {
  const int currentRow = rowConnectedToTop.Row();
  // A shot only matters in the current row itself. Bubbles that a wheel has moved also matter above this row,
  // because they may have left a gap there.
  const bool matters = wasShot ? changedField.Row() == currentRow : changedField.Row() <= currentRow;
  if (matters) rowConnectedToTop.ChooseFrom(changedField.Row());
}

/// Called when a bubble that wasn't shot has appeared in the field.
void Rack::AnnounceNewBubble(RackHexField& field, SpawningState spawningState) {
  // Some bubbles react to a new neighbour before it is matched, and others after that. Only shots are
  // matched, so here the second call follows at once.
  NotifyNeighboursBeforeMatch(field, spawningState);
  MatchAndNotifyNeighbours(field, spawningState);
  UpdateLowestNotEmptyRow();
  const bool isTurnOver = turn.state == State::Idle;
  if (isTurnOver) ScrollAgain();  // the lowest row may have changed since the end of the turn
}

void Rack::NotifyNeighboursBeforeMatch(RackHexField& field, SpawningState spawningState) {
  field.NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(spawningState);
}

/// Despite its name, the called function also matches the bubble, if it was shot.
void Rack::MatchAndNotifyNeighbours(RackHexField& field, SpawningState spawningState) {
  field.NotifyNeighboursAboutNewlyAssignedBubble(turn.resolutionStepNumber, spawningState);
}

void Rack::ScrollAgain() {
  const bool isInPlace = !RackIsMoving() && scroller.AtTarget();
  if (isInPlace) return;
  turn.scrollIsDue = true;
  ScrollWhenSettled();
}

/// The neighbours are notified when the shot has arrived.
void Rack::GlideIntoField(IBubble* shot, RackHexField& target) {
  turn.placedBubbles.push_back({shot, &target});
  turn.variables.bubblesInFlight = std::max(0, turn.variables.bubblesInFlight - 1);
  ++turn.variables.bubblesLerping;
  shot->OnLerpedToParentHexField().RegisterOnce(Listen<&Rack::BubbleFinishedGliding>(this));
  if (turn.variables.bubblesInFlight == 0) turn.state = State::WaitingForNewBubbleToLerpIntoPosition;
  shot->BubbleWasPlacedInRackAfterCollision();  // starts the movement
}

void Rack::BubbleFinishedGliding(IBubble*) {
  --turn.variables.bubblesLerping;
  StartEffectsIfShotHasSettled();
}

/// Continues the turn when all bubbles of the shot have glided into their fields.
void Rack::StartEffectsIfShotHasSettled() {
  if (turn.state == State::WaitingForNewBubbleToLerpIntoPosition && turn.variables.bubblesLerping <= 0)
    StartEffectsOfShot();
}

/// Tells the bubbles around the shot that it has arrived, which may start effects. When these have finished,
/// the turn goes on with the matches.
void Rack::StartEffectsOfShot() {
  turn.state = State::EffectsPending;
  for (std::size_t i = 0; i < turn.placedBubbles.size(); ++i)
    NotifyNeighboursBeforeMatch(*turn.placedBubbles[i].field, SpawningState::Placed);
  CheckPendingEffects();
}

// ---- effects, matches, components

void Rack::Update() {
  switch (turn.state) {
    case State::EffectsPending:
    case State::ResolvingTurn: return CheckPendingEffects();
    case State::ResolvingBubbleComponents: return ResolveBubbleComponents();
    case State::RemainingBubblesAreDropping:
      if (turn.bubblesStillDropping <= 0) FinishWonLevelDrop();
      return;
    case State::Initializing:
    case State::Idle:
    case State::WaitingForBubblesToHitTheRack:
    case State::WaitingForNewBubbleToLerpIntoPosition: return;
  }
}

void Rack::WaitForEffect(std::function<bool()> isFinished) {
  turn.pendingEffectsFinishedChecks.push_back(std::move(isFinished));
}

void Rack::ForgetFinishedEffects() {
  auto& checks = turn.pendingEffectsFinishedChecks;
  for (std::size_t i = 0; i < checks.size();) {
    const auto isFinished = checks[i];  // a copy, as the call may add checks
    if (isFinished())
      checks.erase(checks.begin() + static_cast<std::ptrdiff_t>(i));
    else
      ++i;
  }
}

/// Continues the turn when all effects have finished.
void Rack::CheckPendingEffects() {
  ForgetFinishedEffects();
  if (EffectsArePending()) return;
  onAllPendingEffectsFinished.CallListeners();
  // The effects of the shot's arrival come before its match, and those of the match before the rest of the
  // turn.
  if (turn.state == State::EffectsPending)
    MatchPlacedBubbles();
  else if (turn.state == State::ResolvingTurn)
    ContinueIfAllMatchesHavePopped();
}

/// Looks for matches around the bubbles of the shot, and pops them.
void Rack::MatchPlacedBubbles() {
  // Protects the loop below: while bubbles are still to be matched, nothing can continue the turn.
  turn.variables.bubblesResolving = static_cast<int>(turn.placedBubbles.size());
  turn.state = State::ResolvingTurn;
  for (std::size_t i = 0; i < turn.placedBubbles.size(); ++i) {
    PopIfMatched(*turn.placedBubbles[i].field);
    --turn.variables.bubblesResolving;
  }
  turn.placedBubbles.clear();
  UpdateLowestNotEmptyRow();
  ContinueIfAllMatchesHavePopped();  // at once if there was no match
}

/// If the field's bubble and its cluster are a match, removes them. Then notifies this bubble and those
/// beside its field.
void Rack::PopIfMatched(RackHexField& field) {
  ++turn.resolutionStepNumber;  // earlier results about what holds a bubble are no longer valid
  MatchAndNotifyNeighbours(field, SpawningState::Placed);
}

/// Continues the turn if all matched bubbles have popped. Otherwise, Update tries again in the next frame.
void Rack::CheckThatTurnResolvesCompletelyOnceReady() {
  if (turn.variables.bubblesResolving == 0 && !EffectsArePending() && turn.matchedBubblesToPop == 0)
    DropAndStartComponents();
}

void Rack::DropAndStartComponents() {
  turn.matchedBubblesToPop = 0;  // a sacrifice ends the turn without waiting for them
  DropLooseBubbles();
  colors.UpdateVisible();
  turn.resolveComponentsIndex = static_cast<int>(hexFields.size()) - 1;
  turn.state = State::ResolvingBubbleComponents;
}

/// Lets special bubbles act through their components, from the last field to the first. If a bubble needs
/// more time, continues with it in the next frame.
void Rack::ResolveBubbleComponents() {
  while (turn.resolveComponentsIndex >= 0) {
    if (!FieldAt(turn.resolveComponentsIndex).ResolveBubbleComponents()) return;
    --turn.resolveComponentsIndex;
  }
  DropLooseBubblesAtEndOfTurn();
  BubbleComponentsCompletelyResoloved();
}

/// Ends the turn.
void Rack::BubbleComponentsCompletelyResoloved() {
  turn.resolveComponentsIndex = -1;
  UpdateTopRowClearCount();
  UpdateComboChain();
  PlaySoundIfMissed();
  turn.state = State::Idle;
  turn.placedBubbles.clear();
  const int turnNumber = CurrentTurn();
  onCompletelyResoloved.CallListeners(turn.variables);
  turn.scrollIsDue = true;
  ScrollWhenSettled();
  turn.variables = {.turn = turnNumber + 1};
  gameplayService->CurrentTurn().Set(turnNumber + 1);  // the level then checks whether it is over
}

/// Tells all listeners whether the shot has removed bubbles. If so, the combo chain grows.
void Rack::UpdateComboChain() {
  if (!turn.variables.ShotMissed()) {
    comboChainLength->Set(*comboChainLength + 1);
    onBubblesMatchedAndTurnResolved.CallListeners({.matched = turn.matchedBubblesInformation,
                                                   .bounces = turn.variables.numberOfBouncesByTheBubble,
                                                   .comboChainLength = *comboChainLength,
                                                   .soundWasPostponed = turn.postponeSound});
    turn.matchedBubblesInformation.clear();
  } else {
    onComboChainBroken.CallListeners();
    comboChainLength->Set(0);
    OnTurnEndedWithoutMatch.CallListeners();
  }
}

void Rack::PlaySoundIfMissed() const {
  if (*comboChainLength == 0 && turn.typeOfLastHit == BubbleType::BlockerBubble)
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleHitStaticBlockerSound);
  else if (turn.variables.bubblesMatched == 0 && turn.variables.bubblesDestroyed == 0)
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleHitRackNegativeSound);
}

// Scrolls if the turn has ended and no bubble is falling. Called at the end of the turn and after each fall.
void Rack::ScrollWhenSettled() {
  if (!turn.scrollIsDue || turn.state != State::Idle || turn.fallingBubbles > 0) return;
  turn.scrollIsDue = false;
  scroller.ScrollToLowestRows();
}

void Rack::EndTurnAfterSacrifice() { DropAndStartComponents(); }

bool Rack::IsReadyForNextMove() const {
  const IGameplayUI* ui = gameplayService->UI();
  const bool isCharging = ui && ui->Charger() && ui->Charger()->WillBeChargedThisTurn();
  return turn.state == State::Idle && !turn.isPausingInput && scroller.AtTarget() &&
         !RunningAnimations::Any() && !isCharging;
}

std::string Rack::DescribeWaits() const {
  std::string text = turn.DescribeWaits();
  if (!scroller.AtTarget()) text += ", scrolling";
  if (RunningAnimations::Any()) text += ", animations running";
  return text;
}

// ---- the end of a level

/// Called at the end of a level. After a lost level, the bubbles stay.
void Rack::DropAllRemainingBubbles(bool won) {
  if (won) DropBubblesOfWonLevel();
  OnBubblesDroppedAfterWinGame.CallListeners();  // despite its name, also after a lost level
}

/// FinishWonLevelDrop is called when the last of these bubbles has left the screen.
void Rack::DropBubblesOfWonLevel() {
  if (turn.state != State::Idle) Engine::Log::Error("Dropping all remaining bubbles while Rack isn't idle");
  turn.state = State::RemainingBubblesAreDropping;
  for (RackHexField* field : hexFields) field->Drop(ExecutedTurnAction::WonGame);
  // Drop has counted the bubbles of this new turn in `bubblesDropped`.
  turn.bubblesStillDropping += turn.variables.bubblesDropped;
}

void Rack::FinishWonLevelDrop() {
  turn.state = State::Idle;
  OnAllBubblesFinishedDroppingAfterGameWasWon.CallListeners();
}

void Rack::HideAllTopSparkles() {
  for (RackHexField* field : hexFields) field->ShowTopRowSparkles(false);
  if (topRowVisual) topRowVisual->SetActive(false);
}

}  // namespace QIV::Gameplay
