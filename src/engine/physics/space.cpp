/*
 * Keeps a compact array with a copy of each added collider's shape, layer and kind, while the
 * collider itself stores its index in that array. Refresh finds outdated copies by comparing
 * transform versions and layers. PrepareStep then distributes the copies among three sorted lists
 * for neighbour searches. It reads the copies as they are, so they must be refreshed first if
 * anything has changed. The lists point into the array, so adding or removing a collider makes
 * them invalid.
 */
#include "engine/physics/space.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
constexpr float maxShortHeight = 5;  // higher colliders are kept in `tallColliders`
}  // namespace

Space& Space::Current() { return State::Get<Space>(); }

// The colliders live longer than the space, so they must forget their index in it.
Space::~Space() {
  for (auto& cached : colliders) {
    cached.collider->cacheIndex = -1;
    cached.collider->activation = 0;
    cached.collider->overlapping.clear();
  }
}

void Space::Add(Collider& collider) {
  collider.cacheIndex = static_cast<int>(colliders.size());
  // Numbers start at 1, as 0 marks a collider that isn't in the space. A collider that is added
  // again gets a new number.
  collider.activation = ++lastActivation;
  CachedCollider& cached = colliders.emplace_back();
  cached.collider = &collider;
  UpdateCache(cached);
}

void Space::Remove(Collider& collider) {
  // Fills the gap with the last collider.
  CachedCollider& gap = CacheOf(collider);
  gap = colliders.back();
  // With five colliders, removing the one at index 1 moves the one from index 4 there. If the
  // removed collider is itself the last, this changes nothing, and its index must be reset only
  // afterwards.
  gap.collider->cacheIndex = collider.cacheIndex;
  colliders.pop_back();
  collider.cacheIndex = -1;
  collider.activation = 0;
}

void Space::UpdateCache(CachedCollider& cached) {
  const Collider& collider = *cached.collider;
  cached.transformVersion = collider.GetTransform().Version();
  cached.shape = collider.Shape();
  // For a box this is half the diagonal, so it holds however the box is turned: a half size of 3
  // by 4 gives 5.
  cached.boundingRadius = cached.shape.IsCircle() ? cached.shape.radius : glm::length(cached.shape.halfSize);
  cached.isTrigger = collider.IsTrigger();
  cached.layer = static_cast<std::uint8_t>(collider.Object().Layer());
}

void Space::Refresh() {
  for (CachedCollider& cached : colliders) {
    const SceneObject& object = cached.collider->Object();
    if (cached.transformVersion == object.GetTransform().Version() && cached.layer == object.Layer())
      continue;
    UpdateCache(cached);
    cached.needsOverlapCheck = true;
  }
}

void Space::PrepareStep(float farthestMove) {
  for (int layer = 0; layer < Layers::count; ++layer)
    collidingLayers[std::size_t(layer)] = Layers::CollisionMask(layer);
  // Each list gets room for all colliders, since all of them may be of the same kind.
  for (SortedColliders* sorted : {&resting, &moving, &triggers})
    sorted->Reset(/*capacity=*/colliders.size(), farthestMove);
  for (const CachedCollider& cached : colliders) {
    const Body* body = cached.collider->Body();
    if (cached.isTrigger)
      triggers.Add(cached);
    else if (body && body->Moves())
      moving.Add(cached);
    else
      resting.Add(cached);
  }
  for (SortedColliders* sorted : {&resting, &moving, &triggers}) sorted->Sort();
}

void Space::SortedColliders::Reset(std::size_t capacity, float farthestMove) {
  this->farthestMove = farthestMove;
  shortColliders.clear();
  shortColliders.reserve(capacity);  // so that later steps don't allocate
  tallColliders.clear();
  maxHeight = 0;
}

void Space::SortedColliders::Add(const CachedCollider& cached) {
  const Box bounds = cached.shape.Bounds();
  if (bounds.height > maxShortHeight) {  // such as a wall: among the others, it would slow down each search
    tallColliders.push_back(&cached);
  } else {
    shortColliders.push_back({bounds.bottom, bounds.left, bounds.Right(), &cached});
    // ForEachNear starts its search this far below the lowest edge it looks for. With a
    // `maxHeight` of 2 and an edge at 10, it starts at 8, as a collider from there can still reach
    // up to 10.
    maxHeight = std::max(maxHeight, bounds.height);
  }
}

void Space::SortedColliders::Sort() {
  // The binary search in ForEachNear, and its early end above the path, rely on this order.
  std::sort(shortColliders.begin(), shortColliders.end(),
            [](const ShortCollider& a, const ShortCollider& b) { return a.bottom < b.bottom; });
}

}  // namespace Engine
