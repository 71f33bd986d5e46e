#include "game/gameplay/rack/rack_hex_field.h"

#include "engine/render/camera.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/rack/cluster_info.h"
#include "game/gameplay/rack/hex_circle.h"

namespace QIV::Gameplay {

void HexFieldTemplatePool::Describe(Engine::Description<HexFieldTemplatePool>& d) { d.Base<ScenePool>(); }

using Engine::Vec2, Engine::Vec3;

ENGINE_REGISTER(RackHexField, HexFieldTemplatePool);

void RackHexField::Describe(Engine::Description<RackHexField>& d) {
  d.Base<ScenePoolItem>().Fields<&RackHexField::width, &RackHexField::highlighted>();
}

void RackHexField::Initialize(IRackForFields& owner, int x, int y) {
  rack = &owner;
  column = x;
  row = y;
  anchors.reserve(2);
}

void RackHexField::Despawned() {
  SetTopRowSparkles(nullptr);
  RemoveCurrentBubble();
  rack = nullptr;
  clusterID = -1;
  column = row = 0;
  node.Clear();
  neighbours.fill(nullptr);
  anchors.clear();
  spawningState = SpawningState::Placed;
  justMatched = highlighted = false;
}

float RackHexField::Height() const { return HexMath::GetHeight(width); }

float RackHexField::SizeInPixels() const {
  if (!rack) {
    Engine::Log::Warning("has this " + Object().Name() + " not been destroyed from last level?");
    return 0;
  }
  const Engine::Camera* camera = rack->GameplayCamera();
  const RackHexField* beside = rack->Item(column ? column - 1 : 1, row);
  if (!camera || !beside) return 0;
  const Vec3 own = camera->WorldToScreen(GetTransform().Position());
  return HexMath::GetHeight(glm::distance(own, camera->WorldToScreen(beside->GetTransform().Position()))) *
         0.5f;
}

bool RackHexField::IsVisibleOnScreen() const { return rack && rack->IsVisibleOnScreen(*this); }

// ---- neighbours

void RackHexField::SetNeighbour(Direction d, RackHexField& neighbour) {
  if (d == Direction::Undefined) return;
  neighbours[static_cast<std::size_t>(d)] = &neighbour;
  neighbour.neighbours[static_cast<std::size_t>(HexOrientation::Invert(d))] = this;
}

bool RackHexField::HasNeighbourWithBubble() const {
  return std::any_of(neighbours.begin(), neighbours.end(), [](auto* n) { return n && n->currentBubble; });
}

RackHexField* RackHexField::GetFreeNeighbour(Vec2 vector, Direction preferred, Direction toAvoid) const {
  auto free = [](const RackHexField* f) { return f && !f->CurrentBubbleIsNotReplaceable(); };
  const Vec2 up(GetTransform().Up());
  const Direction d = HexOrientation::ToDirection(vector, up, preferred, toAvoid);
  if (free(Neighbour(d))) return Neighbour(d);
  if (toAvoid != Direction::Undefined) return nullptr;
  RackHexField* other = GetFreeNeighbour(vector, preferred, d);
  return free(other) ? other : Neighbour(HexOrientation::Turned(d, 1));
}

// ---- the bubble

BubbleType RackHexField::CurrentBubbleType() const {
  return currentBubble ? currentBubble->Type() : BubbleType::None;
}
BubbleStatus RackHexField::CurrentBubbleStatus() const {
  return currentBubble ? currentBubble->Status() : BubbleStatus::Default;
}
bool RackHexField::CurrentBubbleIsNotReplaceable() const {
  if (!currentBubble) return false;
  const BubbleStatus status = currentBubble->Status();
  return status == BubbleStatus::Default || status == BubbleStatus::Blocker;
}

void RackHexField::SetTopRowSparkles(Vexo::PoolSystem::ScenePoolItem* effect) {
  if (sparkles) sparkles->Despawn();
  sparkles = effect;
  if (sparkles) sparkles->Object().SetParent(&Object());
}
void RackHexField::ShowTopRowSparkles(bool show) {
  if (sparkles) sparkles->Object().SetActive(show);
}

void RackHexField::AssignBubble(IBubble* bubble, Assigning how) {
  currentBubble = bubble;
  ShowTopRowSparkles(!bubble);
  if (bubble) {
    Engine::SceneObject& object = bubble->BubbleObject();
    object.SetParent(&Object());
    if (how.reposition) object.GetTransform().SetLocalPosition({0, 0, 0});
    bubble->AssignParentHexField(this);
  }
  if (how.checkNeighbours) CheckNeighbours();
}

void RackHexField::RemoveCurrentBubble() {
  if (currentBubble) RemoveCurrentBubble({.despawn = true});
}

void RackHexField::RemoveCurrentBubble(Emptying how) {
  ShowTopRowSparkles(true);
  IBubble* removed = std::exchange(currentBubble, nullptr);
  if (how.despawn && removed) removed->Despawn();
  anchors.clear();
  if (how.checkNeighbours) CheckNeighbours();
  OnBubbleWasRemoved.CallListeners(this, removed);
}

IBubble* RackHexField::TakeCurrentBubbleOut(bool checkNeighbourConnectionToAnchor) {
  IBubble* bubble = currentBubble;
  if (bubble) RemoveBubble(rack->ResolutionStepNumber(), {.checkAnchor = checkNeighbourConnectionToAnchor});
  return bubble;
}

IBubble* RackHexField::TakeCurrentBubbleOutAndTreatAsDestruction() {
  if (!currentBubble) return nullptr;
  rack->AdvanceResolutionStep();
  rack->BubbleWasDestroyed(row, *currentBubble, *this, false);
  return TakeCurrentBubbleOut(true);
}

bool RackHexField::DestroyBubble(bool triggerMatchedParticles) {
  if (!currentBubble) return false;
  RackHexField* home = this;  // if the bubble is big, Destroyed changes this to its centre field
  IBubble* destroyed = currentBubble->Destroyed(home, triggerMatchedParticles);
  if (!destroyed) return false;
  const int step = rack->BubbleWasDestroyed(std::min(row, home->row), *destroyed, *this, true);
  home->RemoveBubble(step, {.checkAnchor = true});
  rack->FieldNeedsCheckupAfterDropping(*home);
  return true;
}

void RackHexField::Drop(ExecutedTurnAction action) {
  if (!currentBubble || currentBubble->IsProxy()) return;
  using enum ExecutedTurnAction;
  const ExecutedTurnAction reason = action == Match     ? DropByMatch
                                    : action == Destroy ? DropByDestruction
                                    : action == WonGame ? DropByWinningGame
                                                        : action;
  IBubble* dropped = currentBubble->Drop(reason);
  if (!dropped) {
    // The bubble is protected, or its state is wrong.
    if (currentBubble->CurrentState() != BubbleState::Idle) Engine::Log::Error("Failed to drop a bubble");
    CheckConnectionToAnchor(rack->AnchorProxyRow(), 1);
    return;
  }
  rack->BubbleDropped(*dropped, *this);
  // The dropped bubble may have been the only one that held a ghosting neighbour.
  for (RackHexField* n : neighbours)
    if (n && n->CurrentBubbleStatus() == BubbleStatus::Ghosting)
      rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*n);
  dropped->BubbleObject().SetParent(&rack->RackObject());
  RemoveCurrentBubble({.checkNeighbours = true});
}

void RackHexField::SwitchBubbleGhostingMode(bool on) {
  const int step = rack->ReportTemporarilyGhostingBubble(row);
  if (on)
    RemoveBubble(step, {.ghosting = true, .checkAnchor = true});
  else
    node.CheckConnectionToAnchor(step, -1, rack->AnchorProxyRow());
  rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*this);
  rack->FieldNeedsCheckupAfterDropping(*this);
}

bool RackHexField::ResolveBubbleComponents() {
  return !currentBubble || currentBubble->IsProxy() || currentBubble->ResolveBubbleComponents(this);
}

void RackHexField::RevealIfNeeded() {
  if (currentBubble && !currentBubble->IsProxy() && BubbleTypeExtension::IsOilBubble(*currentBubble))
    currentBubble->NeedToBeRevealed();
}

// ---- clusters

void RackHexField::SetClusterID(int id) {
  const int old = std::exchange(clusterID, id);
  if (old == id) return;
  const bool counts = rack && !(currentBubble && currentBubble->IsProxy());
  if (counts) rack->Clusters().GrowCluster(id, 1);
  if (!rack) return;
  ClusterInfo& clusters = rack->Clusters();
  if (old >= 0) {
    for (RackHexField* n : neighbours) {
      if (!n) continue;
      const bool fits = clusters.CheckIfBubblesCouldFormACluster(currentBubble, n->currentBubble);
      if (n->clusterID != old && (n->clusterID == id || !fits)) continue;
      if (fits)
        n->SetClusterID(id);
      else if (n->currentBubble)
        n->SetClusterID(clusters.GetNewClusterID(n->CurrentBubbleType(), n->CurrentBubbleStatus()));
    }
    if (counts) clusters.ShrinkCluster(old, 1);
  }
  node.ClusterIDChanged(old);
}

void RackHexField::CheckNeighbours(BubbleTypeCounter* counter, bool initialCheck) {
  if (!rack) return;
  ClusterInfo& clusters = rack->Clusters();
  const BubbleType type = CurrentBubbleType();
  const BubbleStatus status = CurrentBubbleStatus();
  int seen[7], seenCount = 0;
  auto see = [&](int id) { seen[seenCount++] = id; };
  // While the rack is being built, only the fields above and to the left exist.
  const std::size_t directions = initialCheck ? 3 : 6;
  for (std::size_t i = 0; i < directions; ++i) {
    RackHexField* n = neighbours[i];
    if (!n || n->clusterID < 0 || std::find(seen, seen + seenCount, n->clusterID) != seen + seenCount)
      continue;
    if (clusters.CheckIfTypeIsPartOfCluster(n->clusterID, type, status))
      SetClusterID(n->clusterID);
    else if (clusterID == n->clusterID && n->currentBubble &&
             !clusters.CheckIfBubblesCouldFormACluster(currentBubble, n->currentBubble))
      n->SetClusterID(clusters.GetNewClusterID(n->CurrentBubbleType(), n->CurrentBubbleStatus()));
    see(n->clusterID);
  }
  if (!clusters.CheckIfTypeIsPartOfCluster(clusterID, type, status)) {
    SetClusterID(clusters.GetNewClusterID(type, status));
    see(clusterID);
  }
  if (!counter) return;
  for (int i = 0; i < seenCount; ++i) {
    const auto cluster = clusters.GetCluster(seen[i]);
    int others = 0;  // size of all other clusters of this type that touch the field
    counter->TryGetValue(cluster.BubbleType, others);
    counter->Set(cluster.BubbleType, others + static_cast<int>(cluster.Size));
  }
}

bool RackHexField::NeigbourIsValidMatch(const RackHexField& neighbour, int id) {
  return neighbour.currentBubble && neighbour.clusterID == id &&
         neighbour.currentBubble->Status() == BubbleStatus::Default &&
         dynamic_cast<IColoredBubble*>(neighbour.currentBubble);
}

bool RackHexField::PropagateMatch(int resolutionStepNumber, int id) {
  return NeigbourIsValidMatch(*this, id) &&
         RemoveBubble(resolutionStepNumber, {.wasAMatch = true, .checkAnchor = true});
}

bool RackHexField::RemoveBubble(int step, Removing how) {
  if (!currentBubble) return false;
  ClusterInfo& clusters = rack->Clusters();
  const bool matching = how.wasAMatch && !how.ghosting;
  int previous = -1;
  if (matching) {
    const Vec3 at = currentBubble->BubbleObject().GetTransform().Position();
    const float delay =
        glm::distance(rack->PositionOfLastHit(), at) * GlobalBubbleComponentSettings::MatchDelay();
    IBubble* matched = currentBubble->Matched(step, true, delay);
    if (!matched) return false;
    rack->BubbleMatched(clusterID, *matched, *this);
  } else {
    previous = std::exchange(clusterID, -1);
  }
  if (!how.ghosting && currentBubble) RemoveCurrentBubble({.despawn = false});

  // The old cluster may have been split. Its parts need new ids before the search for an anchor, because the
  // search stores one result for each id.
  if (!matching)
    for (RackHexField* n : neighbours)
      if (n && n->currentBubble && n->clusterID == previous)
        n->SetClusterID(clusters.GetNewClusterID(n->CurrentBubbleType(), n->CurrentBubbleStatus()));
  for (RackHexField* n : neighbours) {
    if (!n) continue;
    if (matching && NeigbourIsValidMatch(*n, clusterID))
      n->RemoveBubble(step, how);
    else if (!n->currentBubble)
      rack->FieldNeedsCheckupAfterDropping(*n);
    else if (how.checkAnchor)
      n->node.CheckConnectionToAnchor(step, clusterID, rack->AnchorProxyRow());
  }
  if (!matching) {
    clusterID = clusters.GetNewClusterID(CurrentBubbleType(), CurrentBubbleStatus());
    clusters.GrowCluster(clusterID, 1);
    rack->FieldNeedsCheckupAfterDropping(*this);
  }
  return true;
}

void RackHexField::CheckConnectionToAnchor(int upWardsAnchorProxyRow, int radius) {
  for (RackHexField& f : HexCircle::Filled(*this, radius))
    f.node.CheckConnectionToAnchor(rack->ResolutionStepNumber(), -1, upWardsAnchorProxyRow);
}

void RackHexField::CheckGostingBubbleAfterDropping(ExecutedTurnAction action) {
  const int step = rack->ReportTemporarilyGhostingBubble(row);
  node.CheckConnectionToAnchor(step, -1, rack->AnchorProxyRow());
  if (node.IsDisconnected()) Drop(action);
}

// ---- notifications to the bubbles around

void RackHexField::NotifyNeighboursAboutNewlyAssignedBubble(int step, SpawningState state) {
  spawningState = state;
  if (IBubble* arrived = currentBubble) {
    if (state == SpawningState::Placed) MatchNewlyPlacedBubble(step);
    SendNotificationsAboutNewNeighbour(true, arrived);
    CheckNeighbours();
  }
  justMatched = false;
  spawningState = SpawningState::Placed;
}

void RackHexField::MatchNewlyPlacedBubble(int step) {
  constexpr int enoughForAMatch = 3;
  ClusterInfo& clusters = rack->Clusters();
  justMatched = clusters.GetClusterSize(clusterID) >= enoughForAMatch;
  if (!justMatched || !NeigbourIsValidMatch(*this, clusterID)) return;
  const BubbleStatus status = currentBubble->Status();
  rack->ClusterMatched(clusterID, *this);
  if (!RemoveBubble(step, {.wasAMatch = true, .checkAnchor = true})) return;
  // The field joins the cluster of an empty neighbour.
  int space = -1;
  for (RackHexField& n : HexCircle::Ring(*this, 2))
    if (!n.currentBubble) {
      space = n.clusterID;
      break;
    }
  SetClusterID(space >= 0 ? space : clusters.GetNewClusterID(BubbleType::None, status));
}

void RackHexField::NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState state) {
  spawningState = state;
  SendNotificationsAboutNewNeighbour(false, currentBubble);
  spawningState = SpawningState::Placed;
}

void RackHexField::SendNotificationsAboutNewNeighbour(bool afterMatching, IBubble* cachedBubble) {
  NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, cachedBubble);
  for (RackHexField* n : neighbours)
    if (n && n->currentBubble) n->NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, nullptr);
}

void RackHexField::NotifyBubbleAboutNewBubbleOnNeighbour(RackHexField& neighbour, bool afterMatching,
                                                         IBubble* cachedBubble) {
  IBubble* told = cachedBubble ? cachedBubble : currentBubble;
  if (!told) return;
  if (&neighbour == this && afterMatching) told->NotificationAfterBubbleWasPlaced(this);
  if (afterMatching)
    told->NotificationAfterBubbleWasPlacedInNeighbourHood(this, &neighbour);
  else
    told->NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(this, &neighbour);
}

// ---- the impact of a shot

void RackHexField::PlayImpactAnimation(bool depthFalloff, float rackReactionMultiplier, float timeOffset,
                                       int rackReactionDepth, Vec2 direction, int neighbourAmount) {
  if (!currentBubble) return;
  currentBubble->PlayHitAnimation(0, this, direction);
  PlayImpactAround(*this, depthFalloff, rackReactionMultiplier, timeOffset, rackReactionDepth + 1,
                   rackReactionDepth, neighbourAmount);
}

// Pushes some bubbles several times, but a bubble that is already moving ignores further pushes.
void RackHexField::PlayImpactAround(const RackHexField& start, bool depthFalloff, float multiplier,
                                    float timeOffset, int depth, int reactionDepth, int neighbourAmount) {
  const Vec3 from = start.GetTransform().Position();
  for (int i = 0; i < std::min(neighbourAmount, 6); ++i) {
    RackHexField* n = neighbours[static_cast<std::size_t>(i)];
    if (!n || !n->currentBubble) continue;
    const Vec3 way = n->GetTransform().Position() - from;
    const float distance = glm::length(way);
    const float strength = depthFalloff && distance > 0 ? multiplier / distance : multiplier;
    const Vec2 push = distance > 0 ? Vec2(way / distance) * strength : Vec2(0);
    n->currentBubble->PlayHitAnimation(distance * timeOffset / static_cast<float>(reactionDepth), n, push);
    if (depth - 1 >= 2)
      n->PlayImpactAround(start, depthFalloff, multiplier, timeOffset, depth - 1, reactionDepth,
                          neighbourAmount);
  }
}

}  // namespace QIV::Gameplay
