#include "game/gameplay/bubbles/components/big_bubble.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;
using HexOrientation::Direction;

ENGINE_REGISTER(BubbleComponentBigBubbleData, BubbleComponentBigBubble, BubbleComponentTriangleBubbleData,
                BubbleComponentTriangleBubble);

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::Created() {
  using Self = BubbleComponentBiggerThan1Bubble;
  BubbleComponent<T>::Created();
  this->bubble->OnClear().RegisterListener(Listen<&Self::ForgetFields>(this));
  this->bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::AboutToBeDestroyed>(this));
  this->bubble->OnMatched().RegisterListener(Listen<&Self::PlayPopSound>(this));
}

/// Called for each use of the bubble, before it covers any fields of the rack. Later, a proxy stands for the
/// bubble in each field that it covers around its centre.
template <class T>
void BubbleComponentBiggerThan1Bubble<T>::Initialize() {
  using Self = BubbleComponentBiggerThan1Bubble;
  const int order = this->GetEventOrder();
  this->bubble->OnPreparingForMatching().RegisterListener(Listen<&Self::AboutToBeMatched>(this), order);
  this->bubble->OnDropped().RegisterListener(Listen<&Self::DestroyProxies>(this), order);
  ReserveFieldLists();
  ForgetFields();  // of the last use
}

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::ReserveFieldLists() {
  const auto coveredFields = static_cast<std::size_t>(AmountOfFieldsToBeCoveredAccordingToData());
  fieldsOfTheProxies.reserve(coveredFields);
  proxies.reserve(coveredFields);
  surroundingHexFields.reserve(static_cast<std::size_t>(AmountOfSurroundingFieldsAccordingToData()));
}

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::ForgetFields() {
  fieldsOfTheProxies.clear();
  proxies.clear();
  surroundingHexFields.clear();
  centerWhenMatched = nullptr;
}

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::SpawnProxyOnNeighbourHexField(RackHexField& field,
                                                                        BubbleTemplatesPool& factory) {
  if (field.CurrentBubble()) return;
  IBubble& proxy = factory.GetProxyBubble(*this->bubble, field.GetTransform().Position());
  fieldsOfTheProxies.push_back(&field);
  proxies.push_back(&proxy);
  field.AssignBubble(&proxy, {.reposition = true});
}

/// Spreads the match to matching bubbles around this one. Then this bubble leaves the rack.
template <class T>
void BubbleComponentBiggerThan1Bubble<T>::AboutToBeMatched(const PendingMatch& match) {
  centerWhenMatched = this->bubble->ParentHexField();
  for (RackHexField* field : surroundingHexFields) {
    if (!field) continue;
    field->RevealIfNeeded();  // if oil hides its bubble, the oil clears
    field->PropagateMatch(match.resolutionStepNumber, match.clusterID);
  }
  // Waits, as the match is still spreading through the fields.
  Vexo::DelayedEventCaller::CallMeDelayed(Listen<&BubbleComponentBiggerThan1Bubble::LeaveTheRack>(this),
                                          /*frameDelay=*/0, /*inLatePhase=*/true);
}

/// Frees all fields that the matched bubble covers.
template <class T>
void BubbleComponentBiggerThan1Bubble<T>::LeaveTheRack() {
  DestroyProxies();  // frees the fields around the centre
  RackHexField* center = centerWhenMatched;
  centerWhenMatched = nullptr;
  if (center) LeaveCenter(*center);
}

/// Usually, the match has already taken the bubble out of its centre. But if only the edge of the bubble was
/// matched, the bubble is still there.
template <class T>
void BubbleComponentBiggerThan1Bubble<T>::LeaveCenter(RackHexField& center) {
  const bool isStillThere = center.CurrentBubble() == this->bubble.Get();
  if (!isStillThere) return;
  center.Rack()->AdvanceResolutionStep();  // outdates what the rack knows about loose bubbles
  center.TakeCurrentBubbleOut(/*checkNeighbourConnectionToAnchor=*/true);
}

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::PlayPopSound(IBubble*) {
  Audio::PlaySound(Audio::AudioActionNames::PlayBigBubblePoppedSound);
}

template <class T>
void BubbleComponentBiggerThan1Bubble<T>::AboutToBeDestroyed(RackHexField*) {
  Audio::PlaySound(Audio::AudioActionNames::PlayBigBubblePoppedSound);
  DestroyProxies();
}

/// Takes a proxy off the rack, which may let bubbles around it drop.
static void TakeProxyOut(RackHexField& field) {
  field.Rack()->FieldNeedsCheckupAfterDropping(field);  // after the drops, the rack updates the clusters
  field.TakeCurrentBubbleOutAndTreatAsDestruction()->Despawn();
}

/// A big bubble covers several fields. In all but the one in its centre, a proxy stands for it. Removes such
/// a proxy.
static void RemoveProxy(IBubble& proxy, RackHexField& field) {
  const bool isStillInField = field.CurrentBubble();
  if (isStillInField) return TakeProxyOut(field);
  field.CheckNeighbours();  // a match has emptied the field, so this updates the clusters
  proxy.Despawn();
}

/// Frees the fields that the bubble covers around its centre. In each of them, a proxy stands for the bubble.
template <class T>
void BubbleComponentBiggerThan1Bubble<T>::DestroyProxies() {
  for (std::size_t i = 0; i < fieldsOfTheProxies.size(); ++i)
    RemoveProxy(*proxies[i], *fieldsOfTheProxies[i]);
  fieldsOfTheProxies.clear();
  proxies.clear();
}

// ---- shapes

int BubbleComponentBigBubble::AmountOfFieldsToBeCoveredAccordingToData() const {
  return HexCircle::GetMaxIDForCircle(bubbleRadius) + 1;
}
int BubbleComponentBigBubble::AmountOfSurroundingFieldsAccordingToData() const {
  return HexCircle::GetMaxIDForCircle(bubbleRadius + 1) + 1;
}

bool BubbleComponentBigBubble::CheckIfBubbleFitsOnRack(RackHexField& center) {
  int coveredFields = 0;
  for ([[maybe_unused]] RackHexField& field : HexCircle::Filled(center, bubbleRadius)) ++coveredFields;
  return coveredFields == AmountOfFieldsToBeCoveredAccordingToData();
}

void BubbleComponentBigBubble::ClearOutOverlappingNeighbours(RackHexField& center,
                                                             const DestroyAction& destroy) {
  for (RackHexField& field : HexCircle::Filled(center, bubbleRadius))
    if (IBubble* other = field.CurrentBubble(); other && other != bubble.Get())
      destroy(other->BubbleObject());
}

void BubbleComponentBigBubble::FillNeighboursWithProxies(RackHexField& center, BubbleTemplatesPool& factory) {
  for (RackHexField& field : HexCircle::Hollow(center, /*minRadius=*/2, bubbleRadius))
    SpawnProxyOnNeighbourHexField(field, factory);
  surroundingHexFields.clear();
  for (RackHexField& field : HexCircle::Ring(center, bubbleRadius + 1))
    surroundingHexFields.push_back(&field);
}

bool BubbleComponentTriangleBubble::CheckIfBubbleFitsOnRack(RackHexField& center) {
  const bool isFlatTopped = Data().FlatTopped();
  return center.Neighbour(isFlatTopped ? Direction::UpLeft : Direction::DownLeft) &&
         center.Neighbour(isFlatTopped ? Direction::UpRight : Direction::DownRight);
}

void BubbleComponentTriangleBubble::ClearOutOverlappingNeighbours(RackHexField& center,
                                                                  const DestroyAction& destroy) {
  using enum Direction;
  const bool isFlatTopped = Data().FlatTopped();
  for (Direction side : {isFlatTopped ? UpLeft : DownLeft, isFlatTopped ? UpRight : DownRight})
    if (const RackHexField* field = center.Neighbour(side); field && field->CurrentBubble())
      destroy(field->CurrentBubble()->BubbleObject());
}

void BubbleComponentTriangleBubble::FillNeighboursWithProxies(RackHexField& center,
                                                              BubbleTemplatesPool& factory) {
  using enum Direction;
  const bool isFlatTopped = Data().FlatTopped();
  // The centre is one of three corners. These directions lead from it to the others, and away from them.
  const Direction toLeftCorner = isFlatTopped ? UpLeft : DownLeft,
                  toRightCorner = isFlatTopped ? UpRight : DownRight;
  const Direction awayToLeft = isFlatTopped ? DownLeft : UpLeft,
                  awayToRight = isFlatTopped ? DownRight : UpRight;
  RackHexField& leftCorner = *center.Neighbour(toLeftCorner);
  RackHexField& rightCorner = *center.Neighbour(toRightCorner);
  SpawnProxyOnNeighbourHexField(leftCorner, factory);
  SpawnProxyOnNeighbourHexField(rightCorner, factory);
  // A match spreads to these fields in this order.
  surroundingHexFields = {center.Neighbour(Left),
                          center.Neighbour(awayToLeft),
                          center.Neighbour(awayToRight),
                          center.Neighbour(Right),
                          leftCorner.Neighbour(Left),
                          leftCorner.Neighbour(toLeftCorner),
                          leftCorner.Neighbour(toRightCorner),
                          rightCorner.Neighbour(toRightCorner),
                          rightCorner.Neighbour(Right)};
}

}  // namespace QIV::Gameplay::BubbleComponents
