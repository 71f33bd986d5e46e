#include "game/gameplay/bubbles/components/wheel.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentWheelData, BubbleComponentWheel);

namespace {
constexpr int rotationRadius = 2, maxAmountOfNeighbours = 6;
constexpr float degreesPerStep = 60;
}  // namespace

void BubbleComponentWheel::Describe(Engine::Description<BubbleComponentWheel>& d) {
  d.Base<BubbleComponent>()
      .Fields<&BubbleComponentWheel::visualsToRotate, &BubbleComponentWheel::visualsWithDirection,
              &BubbleComponentWheel::wind>();
}

BubbleComponentWheel::BubbleComponentWheel() {
  neighbourBubblesToAnimate.reserve(maxAmountOfNeighbours);
  fieldsInRing.reserve(maxAmountOfNeighbours);
  bubblesInRing.reserve(maxAmountOfNeighbours);
}

void BubbleComponentWheel::Created() {
  BubbleComponent::Created();
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentWheel::Clear>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(
      Listen<&BubbleComponentWheel::ResolveBubbleComponents>(this));
}

void BubbleComponentWheel::Initialize() {
  animationDuration.SetDurationLength(Data().WheelTurnAnimationDuration());
  lastFullyResolvedTurn = -1;
  stepsTurned = 0;
  TurnVisuals(0);
  // These pictures show a clockwise wheel. For other wheels, they are mirrored.
  for (auto& visual : visualsWithDirection)
    if (visual) visual->GetTransform().SetLocalScale({Data().RotateClockwise() ? 1 : -1, 1, 1});
  currentState = States::Initialized;
}

void BubbleComponentWheel::Clear() {
  if (wind) wind->SetActive(false);
  animationDuration.Reset(/*restartDirectly=*/false);
  neighbourBubblesToAnimate.clear();
  stepsTurned = 0;
  TurnVisuals(0);
  rackHexField = nullptr;
  lastFullyResolvedTurn = -1;
}

void BubbleComponentWheel::TurnVisuals(float degrees) {
  if (visualsToRotate)
    visualsToRotate->GetTransform().SetLocalRotation(
        glm::angleAxis(glm::radians(degrees), Engine::Vec3(0, 0, 1)));
}

/// Whether the wheel can't turn because a neighbour can't be moved. This can happen after another wheel has
/// moved this one.
static bool IsBlocked(const RackHexField& wheel) {
  return std::ranges::any_of(HexOrientation::AllDirections, [&wheel](HexOrientation::Direction d) {
    const RackHexField* beside = wheel.Neighbour(d);
    return beside && BubbleTypeExtension::IsFixedInPlace(beside->CurrentBubbleType());
  });
}

/// Called in each frame at the end of a turn. Starts to rotate if it is the wheel's turn, and keeps the rack
/// waiting until the wheel stands still.
void BubbleComponentWheel::ResolveBubbleComponents(RackHexField* field) {
  if (currentState == States::Uninitialized) {
    Engine::Log::Error("Resolving component in wrong state");
    return;
  }
  if (currentState == States::Rotating) return ContinueInNextFrame();

  const int turn = gameplayService->CurrentTurn();
  const bool isDoneWithTurn = lastFullyResolvedTurn >= turn;
  if (isDoneWithTurn) return;
  const bool mayRotate = IsTurnToAct(Data().WheelTurnAmount()) && !IsBlocked(*field);
  if (!mayRotate) {
    lastFullyResolvedTurn = turn;
    return;
  }
  rackHexField = field;
  PrepareBubbleMoves();
  Audio::PlaySound(Audio::AudioActionNames::PlayWheelTurnsSound);
  if (wind) wind->SetActive(true);
  animationDuration.Restart();
  currentState = States::Rotating;
  ContinueInNextFrame();
}

/// Stores for each bubble around the wheel that it moves to the next field. Update then animates these moves.
void BubbleComponentWheel::PrepareBubbleMoves() {
  neighbourBubblesToAnimate.clear();
  fieldsInRing.clear();
  for (RackHexField& field : HexCircle::Ring(*rackHexField, rotationRadius)) fieldsInRing.push_back(&field);
  for (std::size_t i = 0; i < fieldsInRing.size(); ++i) {
    const RackHexField& field = *fieldsInRing[i];
    const RackHexField& nextClockwise = *fieldsInRing[(i + 1) % fieldsInRing.size()];
    if (Data().RotateClockwise())
      PrepareBubbleMove(field, nextClockwise);
    else
      PrepareBubbleMove(nextClockwise, field);
  }
}

/// Does nothing if `from` is empty.
void BubbleComponentWheel::PrepareBubbleMove(const RackHexField& from, const RackHexField& to) {
  IBubble* neighbour = from.CurrentBubble();
  if (!neighbour) return;
  neighbour->OnBubbleNeedsToAbortImpactAnimation().CallListeners();  // both animations would move it
  neighbourBubblesToAnimate.push_back(
      {neighbour, neighbour->BubbleObject().GetTransform().Position(), to.GetTransform().Position()});
}

/// Turns the wheel and moves the bubbles around it, by one field in each turn.
void BubbleComponentWheel::Update() {
  if (currentState != States::Rotating) return;
  const float signedDegreesPerStep = Data().RotateClockwise() ? -degreesPerStep : degreesPerStep;
  if (animationDuration.JustEnded()) {
    if (wind) wind->SetActive(false);
    onRotate.CallListeners();
    OnNeedsAnimation.CallListeners({BubbleEvent::OnRotatorRotates});
    WheelRotationFinished();
    stepsTurned = (stepsTurned + 1) % maxAmountOfNeighbours;
    return TurnVisuals(signedDegreesPerStep * static_cast<float>(stepsTurned));
  }
  const float progress = animationDuration.PercentagePassed();
  TurnVisuals(signedDegreesPerStep * (static_cast<float>(stepsTurned) + progress));
  for (const AnimationData& movingBubble : neighbourBubblesToAnimate)
    movingBubble.bubble->BubbleObject().GetTransform().SetPosition(
        Engine::Lerp(movingBubble.startPosition, movingBubble.targetPosition, progress));
}

/// Gives the bubbles their new fields, and ends the wheel's part of the turn.
void BubbleComponentWheel::WheelRotationFinished() {
  const int topRowOfRing = rackHexField->Row() - 1;
  rackHexField->Rack()->BubblesAreAboutToMove(/*fromRow=*/topRowOfRing);
  RotateBubbles();
  MarkLooseBubbles();
  currentState = States::Initialized;  // the wheel stands still again
  lastFullyResolvedTurn = gameplayService->CurrentTurn();
  // The wheel has kept its bubble's other components waiting. Now they can act.
  bubble->OnResolveBubbleComponents().CallListeners(bubble->ParentHexField());
}

/// Gives each bubble in the ring around the wheel the next field of the ring.
void BubbleComponentWheel::RotateBubbles() {
  rack->TriggerNextResolutionStep();  // invalidates what the rack knows about connections to its top
  bubblesInRing.clear();
  auto fields = HexCircle::Ring(*rackHexField, rotationRadius);
  for (RackHexField& field : fields)
    bubblesInRing.push_back(field.TakeCurrentBubbleOut(/*checkNeighbourConnectionToAnchor=*/false));
  const std::size_t count = bubblesInRing.size();
  // The ring is in clockwise order. So a clockwise wheel gives each field the bubble of the field before it.
  const std::size_t offset = Data().RotateClockwise() ? count - 1 : 1;
  std::size_t i = 0;
  for (RackHexField& field : fields) {
    IBubble* newBubble = bubblesInRing[(i + offset) % count];
    if (newBubble) rack->AssignNewBubble(&field, newBubble, SpawningState::Relocated);
    ++i;
  }
}

/// Marks the bubbles on and around the ring that nothing holds any more. The rack drops them later.
void BubbleComponentWheel::MarkLooseBubbles() {
  IRackForFields& rackForFields = *rackHexField->Rack();
  // The rack reuses the results of connection checks until the next resolution step. The bubbles have moved,
  // so this starts a new step.
  rackForFields.AdvanceResolutionStep();
  const int rowConnectedToTop = rackForFields.RowConnectedToTop();
  // Checks all bubbles on and around the ring, and marks those that are connected neither to this row nor to
  // an anchor.
  rackHexField->CheckConnectionToAnchor(rowConnectedToTop, /*radius=*/rotationRadius + 1);
  // Another wheel may still reconnect marked bubbles, so the rack must check them again before it drops them.
  rackForFields.BubblesAboutToDropNeedARecheckFirst();
}

}  // namespace QIV::Gameplay::BubbleComponents
