#include "game/gameplay/bubbles/components/spawner.h"

#include "game/core/audio/audio_service.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentSpawnerData, BubbleComponentSpawner, BubbleComponentSpawnerUnderCoverData,
                BubbleComponentSpawnerUnderCover);

/// Replaces the bubble in the field, if any.
static void SpawnInto(RackHexField& field, BubbleType type, SpecialPFX effect, BubbleTemplatesPool& pool,
                      IRackForBubbles& rack) {
  field.RemoveCurrentBubble();
  rack.AssignNewBubble(&field, pool.GetBubble(type, field.GetTransform().Position()).bubble,
                       SpawningState::Spawned);
  pool.GetSpecialPFX(effect, field);  // also shows it
}

// ---- every few turns

void BubbleComponentSpawner::Describe(Engine::Description<BubbleComponentSpawner>& d) {
  using Self = BubbleComponentSpawner;
  d.Base<BubbleComponent>()
      .Fields<&Self::animator, &Self::spawnerTurnAmount, &Self::spawnerAmountOfBubblesToSpawn,
              &Self::spawnerSpawnRadius, &Self::timeBetweenAnimationAndSpawn,
              &Self::spawnColorsAvailableInThisLevelInsteadOfVisibleOnes, &Self::pfxForSpawnedBubbles,
              &Self::delayBeforeSpawning, &Self::spawnBubblesSound>();
}

void BubbleComponentSpawner::Created() {
  using Self = BubbleComponentSpawner;
  BubbleComponent::Created();
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::BubbleIsDestroyed>(this));
  bubble->OnDropped().RegisterListener(Listen<&Self::Stop>(this));
}

void BubbleComponentSpawner::Initialize() {
  bubble->OnResolveBubbleComponents().RegisterListener(
      Listen<&BubbleComponentSpawner::ResolveBubbleComponents>(this), GetEventOrder());
  currentState = State::Initialized;
}

void BubbleComponentSpawner::Clear() {
  bubble->OnResolveBubbleComponents().DeregisterListener(
      Listen<&BubbleComponentSpawner::ResolveBubbleComponents>(this));
  stage = visibleTurns = 0;
  lastVisibleTurn = -1;
}

/// Called at the end of a turn, and again in each frame in which a component still needs time. Spawns bubbles
/// every few turns, after a delay for which the turn waits.
void BubbleComponentSpawner::ResolveBubbleComponents(RackHexField* field) {
  if (currentState == State::SpawningDelayed) return SpawnWhenDelayIsOver();
  const int turn = gameplayService->CurrentTurn();
  const bool hasActedThisTurn = lastVisibleTurn >= turn;  // in an earlier frame
  const bool mayAct =
      currentState == State::Initialized && bubble->CurrentState() == BubbleState::ResolvingBubbleComponents;
  if (hasActedThisTurn || !mayAct || !field->IsVisibleOnScreen()) return;
  ++visibleTurns;
  lastVisibleTurn = turn;
  AdvanceStage();  // shows how near the next spawning is
  const bool spawnsThisTurn = spawnerTurnAmount > 0 && visibleTurns % spawnerTurnAmount == 0;
  if (!spawnsThisTurn) return;
  if (delayBeforeSpawning.DurationLength() > 0) {
    delayBeforeSpawning.Restart();
    currentState = State::SpawningDelayed;
    ContinueInNextFrame();
  } else {
    StartRoutine(Spawn());
  }
}

void BubbleComponentSpawner::SpawnWhenDelayIsOver() {
  if (!delayBeforeSpawning.Ended()) return ContinueInNextFrame();
  currentState = State::Initialized;
  StartRoutine(Spawn());
}

/// Lets the animator show how near the next spawning is.
void BubbleComponentSpawner::AdvanceStage() {
  static const Engine::ParameterId stageParameter = Engine::Animator::Id("Stage");
  if (++stage > spawnerTurnAmount) stage = 1;
  if (animator) animator->Set(stageParameter, stage);
}

/// Plays the spawner's animation, and then spawns the bubbles.
Engine::Routine BubbleComponentSpawner::Spawn() {
  if (!spawnBubblesSound.empty()) Vexo::Audio::PlaySound(std::string_view(spawnBubblesSound));
  const bool isBoss = BubbleTypeExtension::IsBossBubble(bubble->Type());
  OnNeedsAnimation.CallListeners({isBoss ? BubbleEvent::OnBossBeeSpawns : BubbleEvent::OnSpawnerSpawns});
  co_await Engine::Seconds(timeBetweenAnimationAndSpawn);
  // Meanwhile, the spawner may have been destroyed or dropped. Then it spawns nothing.
  RackHexField* field = bubble->ParentHexField();
  if (currentState != State::Uninitialized && field) SpawnAround(*field);
}

/// Whether a neighbour would hold a new bubble in this field. A neighbour that nothing holds doesn't count.
static bool HasHoldingNeighbour(const RackHexField& field) {
  return std::any_of(std::begin(HexOrientation::AllDirections), std::end(HexOrientation::AllDirections),
                     [&field](HexOrientation::Direction d) {
                       const RackHexField* beside = field.Neighbour(d);
                       return beside && beside->CurrentBubble() && !beside->CheckDropping();
                     });
}

static bool IsFreeForSpawning(const RackHexField& field) {
  return !field.CurrentBubble() && HasHoldingNeighbour(field);
}

/// Whether the field has a plain bubble that a spawned one may replace.
static bool HasReplaceableBubble(const RackHexField& field) {
  // A shot that is still gliding into its field must not be replaced, or the turn would never end.
  return BubbleTypeExtension::IsBasicColoredType(field.CurrentBubbleType()) &&
         field.CurrentBubble()->CurrentState() == BubbleState::Idle && HasHoldingNeighbour(field);
}

/// Spawns bubbles in free fields around the spawner. If there are too few, replaces plain bubbles, too.
void BubbleComponentSpawner::SpawnAround(RackHexField& center) {
  HexCircle surroundings = HexCircle::Hollow(center, /*minRadius=*/2, spawnerSpawnRadius);
  const int spawned = SpawnInRandomFields(surroundings, spawnerAmountOfBubblesToSpawn, &IsFreeForSpawning);
  const int missing = spawnerAmountOfBubblesToSpawn - spawned;
  SpawnInRandomFields(surroundings, missing, &HasReplaceableBubble);
}

/// Chooses up to `amount` visible fields that are suitable. Returns how many it has found.
int BubbleComponentSpawner::SpawnInRandomFields(HexCircle& fields, int amount,
                                                const std::function<bool(const RackHexField&)>& isSuitable) {
  if (amount <= 0) return 0;
  const int found = fields.SelectRandomFieldsInRange(amount, isSuitable, /*onlyVisibleFields=*/true);
  while (fields.MoveToNextSelectedRandomField()) {
    const BubbleType type = spawnColorsAvailableInThisLevelInsteadOfVisibleOnes
                                ? rack->GetRandomAvailableBubbleType()
                                : rack->GetRandomVisibleBubbleType();
    SpawnInto(fields.Current(), type, pfxForSpawnedBubbles, gameplayService->BubblePool(), *rack);
  }
  return found;
}

// ---- under a cover

void BubbleComponentSpawnerUnderCover::Describe(Engine::Description<BubbleComponentSpawnerUnderCover>& d) {
  using Self = BubbleComponentSpawnerUnderCover;
  d.Base<BubbleComponent>()
      .Fields<&Self::coverRadius, &Self::typeToSpawn,
              &Self::spawnColorsAvailableInThisLevelInsteadOfVisibleOnes, &Self::pfxForSpawnedBubbles>();
}

void BubbleComponentSpawnerUnderCover::Created() {
  using Self = BubbleComponentSpawnerUnderCover;
  BubbleComponent::Created();
  // The rack also listens, to go on with the turn when the cover has gone. OrderOnCover() lets this component
  // be called first, so that the new bubbles are already on the rack then.
  bubble->OnMatched().RegisterListener(Listen<&Self::Matched>(this), OrderOnCover());
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::AboutToBeDestroyed>(this), OrderOnCover());
  bubble->OnDespawnedWithReference().RegisterListener(Listen<&Self::SpawnHiddenBubbles>(this),
                                                      OrderOnCover());
}

void BubbleComponentSpawnerUnderCover::RememberField(RackHexField* field, State next) {
  if (currentState != State::Initialized) return;
  fieldOfCover = field;
  currentState = next;
}

/// Whether a new bubble may replace the one in this field. Big bubbles, bosses, barriers and animals must
/// stay.
static bool MayBeReplaced(const RackHexField& field) {
  const BubbleType type = field.CurrentBubbleType();
  return !BubbleTypeExtension::IsFixedInPlace(type) && !BubbleTypeExtension::IsAnimalRescue(type);
}

/// If typeToSpawn is a random type, gives it a random colour.
BubbleType BubbleComponentSpawnerUnderCover::ChooseType() const {
  if (!BubbleTypeExtension::IsRandom(typeToSpawn)) return typeToSpawn;
  const BubbleColor color = spawnColorsAvailableInThisLevelInsteadOfVisibleOnes
                                ? rack->GetRandomAvailableBubbleColor()
                                : rack->GetRandomVisibleBubbleColor();
  return gameplayService->ColorTypeConverter().Convert(typeToSpawn, color);
}

/// Called when the cover has gone.
void BubbleComponentSpawnerUnderCover::SpawnHiddenBubbles(IBubble*) {
  const bool wasPopped = currentState == State::Matching || currentState == State::Destroyed;
  if (!wasPopped) return;  // for example, because the cover fell off the rack
  currentState = State::Despawned;
  const bool levelIsOver = !fieldOfCover || !fieldOfCover->Rack();
  if (!levelIsOver) FillCoveredFields();
}

/// Spawns a bubble in each field that the cover has hidden. At the end of the turn, the rack drops all loose
/// bubbles, so it must then check the new ones, too.
void BubbleComponentSpawnerUnderCover::FillCoveredFields() {
  IRackForFields& rackForFields = *fieldOfCover->Rack();  // the same object as `rack`, with other functions
  for (RackHexField& field : HexCircle::Filled(*fieldOfCover, coverRadius)) {
    if (!MayBeReplaced(field)) continue;
    SpawnInto(field, ChooseType(), pfxForSpawnedBubbles, gameplayService->BubblePool(), *rack);
    rackForFields.FieldNeedsToCheckConnectionToAnchorBeforeDropping(field);  // the new bubble may be loose
  }
  // Bubbles that were loose until now may hang from the new ones.
  rackForFields.BubblesAboutToDropNeedARecheckFirst();
}

}  // namespace QIV::Gameplay::BubbleComponents
