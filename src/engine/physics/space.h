// All enabled colliders. Only for files in physics/.
#pragma once
#include <array>
#include <tuple>

#include "engine/physics/physics.h"

namespace Engine {

class Space {
 public:
  /// A copy of what a physics step needs to know about a collider.
  struct CachedCollider {
    Engine::Shape shape;
    float boundingRadius = 0;  // radius of a circle around the shape
    Collider* collider = nullptr;
    std::uint32_t transformVersion = 0;  // of the transform when `shape` was computed
    std::uint8_t layer = 0;
    bool isTrigger = false;
    bool needsOverlapCheck = true;  // it has moved or changed, so overlaps may have begun or ended
    bool movedByBody = false;       // in this step

    /// Orders colliders at the same distance by x, then y, so that the same one always comes first.
    bool ComesBefore(const CachedCollider& other) const {
      return std::tie(shape.centre.x, shape.centre.y) < std::tie(other.shape.centre.x, other.shape.centre.y);
    }
  };

  /// Colliders sorted by their lower edge, to find neighbours. Valid until a collider is added or removed.
  class SortedColliders {
   public:
    /// Removes all colliders. Those that are added next may move by `farthestMove` and are still found.
    void Reset(std::size_t capacity, float farthestMove);
    /// Adds a collider at the end. Call Sort after the last one.
    void Add(const CachedCollider& cached);
    void Sort();
    /// Calls `call` with all colliders on these layers that `own` could touch along `path`, and with some
    /// that are too far away.
    template <class F>
    void ForEachNear(const CachedCollider& own, Vec2 path, std::uint32_t layers, F&& call) const {
      for (const CachedCollider* cached : tallColliders)
        if (layers >> cached->layer & 1) call(*cached);
      const Box box = own.shape.Bounds();
      const float left = box.left + std::min(path.x, 0.f) - farthestMove,
                  right = box.Right() + std::max(path.x, 0.f) + farthestMove;
      const float low = box.bottom + std::min(path.y, 0.f) - farthestMove,
                  high = box.Top() + std::max(path.y, 0.f) + farthestMove;
      auto at = std::lower_bound(
          shortColliders.begin(), shortColliders.end(), low - maxHeight,
          [](const ShortCollider& candidate, float bottom) { return candidate.bottom < bottom; });
      for (; at != shortColliders.end() && at->bottom <= high; ++at)
        if (at->left <= right && at->right >= left && layers >> at->collider->layer & 1) call(*at->collider);
    }

   private:
    struct ShortCollider {
      float bottom, left, right;
      const CachedCollider* collider;
    };
    std::vector<ShortCollider> shortColliders;  // sorted by `bottom`
    std::vector<const CachedCollider*> tallColliders;
    float maxHeight = 0;  // of the `shortColliders`
    float farthestMove = 0;
  };

  static Space& Current();
  ~Space();

  void Add(Collider& collider);
  void Remove(Collider& collider);
  CachedCollider& CacheOf(const Collider& collider) {
    return colliders[static_cast<std::size_t>(collider.cacheIndex)];
  }
  std::vector<CachedCollider>& Colliders() { return colliders; }
  /// Updates the cache of all colliders whose transform or layer has changed.
  void Refresh();
  /// Copies shape, layer and so on from the collider.
  void UpdateCache(CachedCollider& cached);
  /// Makes `transformVersion` differ from the transform's, so that the next Refresh() updates the
  /// cache.
  void MarkChanged(const Collider& collider) {
    CacheOf(collider).transformVersion = ~collider.GetTransform().Version();
  }

  /// Sorts the colliders and looks up which layers collide. In the coming step, nothing may move farther than
  /// `farthestMove`.
  void PrepareStep(float farthestMove);
  SortedColliders resting, moving, triggers;  // solid colliders at rest, moving ones, and all triggers
  std::uint32_t CollidingLayers(const CachedCollider& cached) const { return collidingLayers[cached.layer]; }

 private:
  std::vector<CachedCollider> colliders;
  std::array<std::uint32_t, Layers::count> collidingLayers{};
  std::uint32_t lastActivation = 0;
};

}  // namespace Engine
