// All enabled colliders. Only for files in physics/.
#pragma once
#include <array>
#include <tuple>

#include "engine/physics/physics.h"

namespace Engine {

class Space {
 public:
  /// What a physics step needs to know about a collider.
  struct Entry {
    Engine::Shape shape;
    float boundingRadius = 0;  // radius of a circle around the shape
    Collider* collider = nullptr;
    std::uint32_t version = 0;  // of the transform when `shape` was computed
    std::uint8_t layer = 0;
    bool trigger = false;
    bool movedFromOutside = true;  // moved or changed since the last step began
    bool movedByBody = false;      // in this step

    /// Orders colliders at the same distance by x, then y, so that the same one always comes first.
    bool ComesBefore(const Entry& other) const {
      return std::tie(shape.centre.x, shape.centre.y) < std::tie(other.shape.centre.x, other.shape.centre.y);
    }
  };

  /// Entries sorted by their lower edge, to find neighbours. Valid until an entry is added or removed.
  class SortedEntries {
   public:
    void Reset(std::size_t capacity);
    void Add(const Entry& entry);
    /// Until the next Sort, nothing may move farther than `farthestMove`.
    void Sort(float farthestMove);
    /// Calls `call` with all entries on these layers that `own` could touch along `path`, and with some that
    /// are too far away.
    template <class F>
    void ForEachNear(const Entry& own, Vec2 path, std::uint32_t layers, F&& call) const {
      for (const Entry* entry : tallEntries)
        if (layers >> entry->layer & 1) call(*entry);
      const Box box = own.shape.Bounds();
      const float left = box.left + std::min(path.x, 0.f) - farthestMove,
                  right = box.Right() + std::max(path.x, 0.f) + farthestMove;
      const float low = box.bottom + std::min(path.y, 0.f) - farthestMove,
                  high = box.Top() + std::max(path.y, 0.f) + farthestMove;
      auto at =
          std::lower_bound(sorted.begin(), sorted.end(), low - maxHeight,
                           [](const SortedEntry& entry, float bottom) { return entry.bottom < bottom; });
      for (; at != sorted.end() && at->bottom <= high; ++at)
        if (at->left <= right && at->right >= left && layers >> at->entry->layer & 1) call(*at->entry);
    }

   private:
    struct SortedEntry {
      float bottom, left, right;
      const Entry* entry;
    };
    std::vector<SortedEntry> sorted;  // by `bottom`
    std::vector<const Entry*> tallEntries;
    float maxHeight = 0;  // of the entries in `sorted`
    float farthestMove = 0;
  };

  static Space& Current();
  ~Space();

  void Add(Collider& collider);
  void Remove(Collider& collider);
  Entry& EntryOf(const Collider& collider) { return entries[static_cast<std::size_t>(collider.entryIndex)]; }
  std::vector<Entry>& Entries() { return entries; }
  /// Updates all entries whose transform or layer has changed.
  void Refresh();
  /// Copies shape, layer and so on from the entry's collider.
  void UpdateEntry(Entry& entry);
  /// Makes the versions of entry and transform differ, so that the next Refresh() updates the entry.
  void MarkChanged(const Collider& collider) {
    EntryOf(collider).version = ~collider.GetTransform().Version();
  }

  /// Sorts the entries and looks up which layers collide. In the coming step, nothing may move farther than
  /// `farthestMove`.
  void PrepareStep(float farthestMove);
  SortedEntries resting, moving, triggers;  // solid colliders at rest, moving ones, and all triggers
  std::uint32_t CollidingLayers(const Entry& entry) const { return collidingLayers[entry.layer]; }

 private:
  std::vector<Entry> entries;
  std::array<std::uint32_t, Layers::count> collidingLayers{};
  std::uint32_t lastActivation = 0;
};

}  // namespace Engine
