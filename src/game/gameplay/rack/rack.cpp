// Levels, and the road of a turn.
#include "game/gameplay/rack/rack.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/running_animations.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

namespace QIV::Gameplay {

using Engine::Listen, Engine::Vec2, Engine::Vec3;

ENGINE_REGISTER(TopRowCollider, Rack);

void Rack::Describe(Engine::Description<Rack>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Rack::hexFieldTemplatePool, &Rack::topRowCollider, &Rack::topRowVisual, &Rack::scrollSettings,
              &Rack::maxRowsToShow, &Rack::rackReactionDepth, &Rack::timeOffset,
              &Rack::rackReactionMultiplier, &Rack::depthFalloff>();
}

Rack::Rack() {
  lerpingBubbles.reserve(3);
  pendingEffectsFinishedChecks.reserve(8);
  matchedBubblesInformation.reserve(64);
  currentScoreInformation.reserve(64);
  barrierBubbles.reserve(10);
}
Rack::~Rack() = default;

float Rack::HexMathHeight(float width) { return HexMath::GetHeight(width); }
float Rack::FieldWidth() const { return hexFieldTemplatePool->Template()->Width(); }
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
  isPausingInput = false;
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

RackHexField& Rack::TakeField() {
  RackHexField& field = hexFieldTemplatePool->Spawn();
  field.OnHitByBubble.Clear();
  field.OnHitByEffectBubble.Clear();
  field.OnHitByBubble.RegisterListener(Listen<&Rack::BubbleHitRack>(this));
  field.OnHitByEffectBubble.RegisterListener(Listen<&Rack::EffectHitField>(this));
  hexFields.push_back(&field);
  return field;
}

void Rack::Initialize(RackData& data, const BubbleColorTypeConverter& levelConverter) {
  scroller.PlaceAtStart();
  scroller.StartIntro();
  if (topRowVisual) topRowVisual->SetActive(true);
  currentState = State::Initializing;
  droppedInTurn = droppedAndGone = 0;
  rackData = &data;
  converter = &levelConverter;
  clusters.Clear(levelConverter);
  lowestNotEmptyRow = -1;
  const int ceiling = randomizer.Initialize(data, levelConverter);
  anchorProxyRow.Reset();
  anchorProxyRow.Recompute(ceiling, -1, /*forced=*/true);
  if (gameplayService->ObjectiveTracker().GameMode() == GameMode::ClearTopRow)
    for (int column = 0; column < HexMath::evenColumns; ++column) {
      RackHexField* field = Item(column, 0);
      field->SetTopRowSparkles(
          BubblePool().GetSpecialPFX(SpecialPFX::TopRowSparkles, field->GetTransform().Position()));
      field->ShowTopRowSparkles(!field->CurrentBubble());
    }
  currentState = State::Idle;
  if (topRowCollider)
    topRowCollider->OnBubbleHitTopRow.RegisterListener(Listen<&Rack::BubbleHitTopRow>(this));
  CountTopRow();
  FindVisibleColors();
  onRackHasBeenCostructed.CallListeners();
  onInitialized.CallListeners();
}

void Rack::CheckLowestRowsAgainstHopper() {
  RackHopperRandomizationIntegration(*this, *hopper, *converter).CheckLowestRowsAgainstHopper();
}

void Rack::Clear() {
  scroller.Clear();
  randomizer.Clear();
  onRackHasBeenCostructed.Clear();
  bubblesAboutToDropNeedARecheckFirst = scrollIsDue = false;
  lerpingBubbles.clear();
  pendingEffectsFinishedChecks.clear();
  checkBeforeDropping.Clear();
  checkGhostingAfterDropping.Clear();
  checkAfterDropping.Clear();
  matchedBubblesInformation.clear();
  currentScoreInformation.clear();
  turnVariables = {};
  matchedByShot = poppedByShot = droppedInTurn = droppedAndGone = stillDroppingSinceLevelEnded = 0;
  resolveComponentsIndex = -1;
  lowestNotEmptyRow = topRowClearCount = resolutionStepNumber = 0;
  anchorProxyRow.Reset();
  currentState = State::Idle;
  for (std::size_t i = hexFields.size(); i-- > 0;) hexFields[i]->Despawn();
  hexFields.clear();
  barrierBubbles.clear();
  RackNode::ClearStatics();
  converter = nullptr;
  rackData = nullptr;
}

// ---- a shot

void Rack::Launched(int bubblesLaunched, ILaunchableBubble* first, ILaunchableBubble* second,
                    ILaunchableBubble* third) {
  isPausingInput = true;
  if (auto* input = Vexo::ServiceLocator::GetInputService())
    input->Pause(this, {.ui = true, .inputHandler = true});
  turnVariables.bubblesInFlight = bubblesLaunched;
  currentState = State::WaitingForBubblesToHitTheRack;
  ILaunchableBubble* const shot[] = {first, second, third};
  for (int i = 0; i < 3; ++i) {
    turnVariables.flying[i] = shot[i];
    if (shot[i])
      shot[i]->OnDespawnedWithReference().RegisterListener(Listen<&Rack::BubbleDespawnedInFlight>(this));
  }
}

void Rack::BubbleDespawnedInFlight(IBubble* bubble) {
  bubble->OnDespawnedWithReference().DeregisterListener(Listen<&Rack::BubbleDespawnedInFlight>(this));
  if (currentState != State::WaitingForBubblesToHitTheRack) return;
  --turnVariables.bubblesInFlight;
  onBubbleGotDespawnedMidFlight.CallListeners();
  if (turnVariables.bubblesInFlight > 0) return;
  // The others of the shot are on the rack already: their turn goes on.
  if (!lerpingBubbles.empty()) {
    currentState = State::WaitingForNewBubbleToLerpIntoPosition;
    if (turnVariables.bubblesLerping <= 0) AllBubblesGlided();
    return;
  }
  currentState = State::ResolvingTurn;
}

void Rack::BubbleHitRack(Bubble* bubble, RackHexField* hit, Vec2 flightDirection) {
  postponeSound = matchSoundPlayed = false;
  if (currentState != State::WaitingForBubblesToHitTheRack) return;
  const Vec3 position = bubble->GetTransform().Position();
  positionOfLastHit = position;
  typeHitLast = hit ? hit->CurrentBubbleType() : BubbleType::None;
  turnVariables.numberOfBouncesByTheBubble = bubble->NumberOfBounces();

  RackHexField* target = hit ? FindTargetHexfieldAfterBubbleCollision(position, *hit, flightDirection)
                             : FindHexFieldAfterTopCollision(position);
  if (!target || target->CurrentBubbleIsNotReplaceable()) target = NearestFreeField(position);
  if (!target) {  // nowhere to go: it counts as lost in flight
    bubble->Despawn();
    return;
  }
  bubble->OnDespawnedWithReference().DeregisterListener(Listen<&Rack::BubbleDespawnedInFlight>(this));
  const auto* coloured = dynamic_cast<IColoredBubble*>(bubble);
  BubbleInformation information;
  information.Position = target->GetTransform().Position();
  information.Color = coloured ? BubbleColorExtension::ToColor(coloured->Color()) : Engine::Colour{};
  information.BubbleTransform = &bubble->Object();
  information.LaunchDirection = flightDirection;
  information.Type = bubble->Type();
  onBubbleHitRack.CallListeners(information);
  AssignNewBubble(target, bubble, SpawningState::Placed);
  const float speed = glm::length(flightDirection);
  target->PlayImpactAnimation(depthFalloff, rackReactionMultiplier, timeOffset, rackReactionDepth,
                              speed > 0 ? flightDirection / speed : Vec2(0));
}

void Rack::AssignNewBubble(RackHexField* target, IBubble* bubble, SpawningState spawningState) {
  if (!target || target->CurrentBubbleIsNotReplaceable()) return;
  target->RemoveCurrentBubble();
  target->AssignBubble(bubble,
                       {.checkNeighbours = true, .reposition = spawningState != SpawningState::Placed});
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (const RackHexField* beside = target->Neighbour(d);
        beside && beside->CurrentBubble() && beside->CheckDropping())
      FieldNeedsToCheckConnectionToAnchorBeforeDropping(*target);  // what floats holds nobody
  // A shot, too, may settle in the proxy row apart from its run, held from below alone.
  const bool placed = spawningState == SpawningState::Placed;
  if (placed ? target->Row() == anchorProxyRow.Row() : target->Row() <= anchorProxyRow.Row())
    anchorProxyRow.Recompute(target->Row(), -1, /*forced=*/true);
  if (!placed) {
    target->NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(spawningState);
    target->NotifyNeighboursAboutNewlyAssignedBubble(resolutionStepNumber, spawningState);
    FindLowestNotEmptyRow();
    if (currentState == State::Idle && !scroller.AtTarget()) {  // it came after its turn
      scrollIsDue = true;
      ScrollWhenSettled();
    }
    return;
  }
  lerpingBubbles.push_back({bubble, target});
  turnVariables.bubblesInFlight = std::max(0, turnVariables.bubblesInFlight - 1);
  ++turnVariables.bubblesLerping;
  bubble->OnLerpedToParentHexField().RegisterListener(Listen<&Rack::BubbleFinishedGliding>(this));
  if (turnVariables.bubblesInFlight == 0) currentState = State::WaitingForNewBubbleToLerpIntoPosition;
  bubble->BubbleWasPlacedInRackAfterCollision();
}

void Rack::BubbleFinishedGliding(IBubble* bubble) {
  bubble->OnLerpedToParentHexField().DeregisterListener(Listen<&Rack::BubbleFinishedGliding>(this));
  --turnVariables.bubblesLerping;
  if (currentState == State::WaitingForNewBubbleToLerpIntoPosition && turnVariables.bubblesLerping <= 0)
    AllBubblesGlided();
}

void Rack::AllBubblesGlided() {
  currentState = State::EffectsPending;
  for (std::size_t i = 0; i < lerpingBubbles.size(); ++i)
    lerpingBubbles[i].field->NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState::Placed);
  CheckPendingEffects();
}

// ---- effects, matches, components

void Rack::Update() {
  switch (currentState) {
    case State::EffectsPending:
    case State::ResolvingTurn: return CheckPendingEffects();
    case State::ResolvingBubbleComponents: return WalkBubbleComponents();
    case State::RemainingBubblesAreDropping:
      if (stillDroppingSinceLevelEnded <= 0) FinishWonLevelDrop();
      return;
    case State::Initializing:
    case State::Idle:
    case State::WaitingForBubblesToHitTheRack:
    case State::WaitingForNewBubbleToLerpIntoPosition: return;
  }
}

void Rack::EffectHitField(std::function<bool()> check) {
  pendingEffectsFinishedChecks.push_back(std::move(check));
}

void Rack::CheckPendingEffects() {
  auto& checks = pendingEffectsFinishedChecks;
  for (std::size_t i = 0; i < checks.size();) {
    const auto check = checks[i];  // asking may bring new ones
    if (check())
      checks.erase(checks.begin() + static_cast<std::ptrdiff_t>(i));
    else
      ++i;
  }
  if (!checks.empty()) return;
  onAllPendingEffectsFinished.CallListeners();
  if (currentState == State::ResolvingTurn)
    CheckThatTurnResolvesCompletelyOnceReady();
  else if (currentState == State::EffectsPending)
    ResolveQueuedBubbles();
}

void Rack::ResolveQueuedBubbles() {
  turnVariables.bubblesResolving = static_cast<int>(lerpingBubbles.size());
  currentState = State::ResolvingTurn;
  for (std::size_t i = 0; i < lerpingBubbles.size(); ++i) {
    RackHexField& field = *lerpingBubbles[i].field;
    ++resolutionStepNumber;
    field.NotifyNeighboursAboutNewlyAssignedBubble(resolutionStepNumber, SpawningState::Placed);
    --turnVariables.bubblesResolving;
  }
  lerpingBubbles.clear();
  FindLowestNotEmptyRow();
  CheckThatTurnResolvesCompletelyOnceReady();
}

void Rack::CheckThatTurnResolvesCompletelyOnceReady() {
  if (turnVariables.bubblesResolving == 0 && pendingEffectsFinishedChecks.empty() &&
      matchedByShot == poppedByShot)
    TurnResolved();
}

void Rack::TurnResolved() {
  matchedByShot = poppedByShot = 0;
  DropPass(DropReason(), false);
  FindVisibleColors();
  resolveComponentsIndex = static_cast<int>(hexFields.size()) - 1;
  currentState = State::ResolvingBubbleComponents;
}

// From the last field to the first; one that needs time is asked again in the next frame.
void Rack::WalkBubbleComponents() {
  while (resolveComponentsIndex >= 0) {
    if (!hexFields[static_cast<std::size_t>(resolveComponentsIndex)]->ResolveBubbleComponents()) return;
    --resolveComponentsIndex;
  }
  DropPass(DropReason(), true);
  BubbleComponentsCompletelyResoloved();
}

void Rack::BubbleComponentsCompletelyResoloved() {
  resolveComponentsIndex = -1;
  CountTopRow();
  if (!turnVariables.ShotMissed()) {
    comboChainLength->Set(*comboChainLength + 1);
    onBubblesMatchedAndTurnResolved.CallListeners({.matched = matchedBubblesInformation,
                                                   .bounces = turnVariables.numberOfBouncesByTheBubble,
                                                   .comboChainLength = *comboChainLength,
                                                   .soundWasPostponed = postponeSound});
    matchedBubblesInformation.clear();
  } else {
    onComboChainBroken.CallListeners();
    comboChainLength->Set(0);
    OnTurnEndedWithoutMatch.CallListeners();
  }
  if (*comboChainLength == 0 && typeHitLast == BubbleType::BlockerBubble)
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleHitStaticBlockerSound);
  else if (turnVariables.bubblesMatched == 0 && turnVariables.bubblesDestroyed == 0)
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleHitRackNegativeSound);
  currentState = State::Idle;
  lerpingBubbles.clear();
  const int turn = CurrentTurn();
  onCompletelyResoloved.CallListeners(turnVariables);
  scrollIsDue = true;
  ScrollWhenSettled();
  turnVariables = {};
  turnVariables.turn = turn + 1;
  gameplayService->CurrentTurn().Set(turn + 1);
}

// Whichever comes last: the end of the turn, or the last bubble that fell.
void Rack::ScrollWhenSettled() {
  if (!scrollIsDue || currentState != State::Idle || droppedAndGone < droppedInTurn) return;
  scrollIsDue = false;
  droppedInTurn = droppedAndGone = 0;
  scroller.MoveToTarget();
}

void Rack::EndTurnAfterSacrifice() { TurnResolved(); }

bool Rack::IsReadyForNextMove() const {
  const IGameplayUI* ui = gameplayService->UI();
  const bool charging = ui && ui->Charger() && ui->Charger()->WillBeChargedThisTurn();
  return currentState == State::Idle && !isPausingInput && scroller.AtTarget() && !RunningAnimations::Any() &&
         !charging;
}

std::string Rack::OpenWaits() const {
  std::string text(Engine::NamesOf<State>::Name(currentState));
  auto add = [&text](const char* what, int count) {
    if (count) text += std::string(", ") + what + ' ' + std::to_string(count);
  };
  add("in flight", turnVariables.bubblesInFlight);
  add("gliding", turnVariables.bubblesLerping);
  add("effects", static_cast<int>(pendingEffectsFinishedChecks.size()));
  add("matched but not popped", matchedByShot - poppedByShot);
  add("falling", droppedInTurn - droppedAndGone);
  if (resolveComponentsIndex >= 0) add("components of field", resolveComponentsIndex);
  if (isPausingInput) text += ", input paused";
  if (!scroller.AtTarget()) text += ", not scrolled";
  if (RunningAnimations::Any()) text += ", animations run";
  return text;
}

// ---- the end of a level

void Rack::DropAllRemainingBubbles(bool won) {
  if (won) {
    if (currentState != State::Idle)
      Engine::Log::Error("Dropping all remaining bubbles while Rack isn't idle");
    currentState = State::RemainingBubblesAreDropping;
    for (RackHexField* field : hexFields) field->Drop(ExecutedTurnAction::WonGame);
    stillDroppingSinceLevelEnded += turnVariables.bubblesDropped;
  }
  OnBubblesDroppedAfterWinGame.CallListeners();
}

void Rack::FinishWonLevelDrop() {
  currentState = State::Idle;
  OnAllBubblesFinishedDroppingAfterGameWasWon.CallListeners();
}

void Rack::HideAllTopSparkles() {
  for (RackHexField* field : hexFields) field->ShowTopRowSparkles(false);
  if (topRowVisual) topRowVisual->SetActive(false);
}

}  // namespace QIV::Gameplay
