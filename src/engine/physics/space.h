// All enabled colliders. Only for files in physics/.
#pragma once
#include <array>
#include <tuple>

#include "engine/physics/physics.h"

namespace Engine {

class Space {
 public:
  struct Entry {
    Engine::Shape shape;
    float bound = 0;  // radius of a circle around the shape
    Collider* collider = nullptr;
    std::uint32_t version = 0;  // of the transform when `shape` was computed
    std::uint8_t layer = 0;
    bool trigger = false;
    bool movedFromOutside = true;  // moved or changed since the last step began
    bool movedByBody = false;      // in this step

    /// Orders colliders at the same distance by x, then y, so that the same one always comes first.
    bool Before(const Entry& other) const {
      return std::tie(shape.centre.x, shape.centre.y) < std::tie(other.shape.centre.x, other.shape.centre.y);
    }
  };

  /// Entries sorted by their lower edge, to find neighbours. Valid until an entry is added or removed.
  class SortedEntries {
   public:
    void Clear(std::size_t room);
    void Put(const Entry& entry);
    /// Until the next Sort, nothing may move farther than `reach`.
    void Sort(float reach);
    /// Calls `call` with all entries on these layers that `own` could touch along `way`, and with some that
    /// are too far away.
    template <class F>
    void Near(const Entry& own, Vec2 way, std::uint32_t layers, F&& call) const {
      for (const Entry* entry : tall)
        if (layers >> entry->layer & 1) call(*entry);
      const Box box = own.shape.Bounds();
      const float left = box.left + std::min(way.x, 0.f) - reach,
                  right = box.Right() + std::max(way.x, 0.f) + reach;
      const float low = box.bottom + std::min(way.y, 0.f) - reach,
                  high = box.Top() + std::max(way.y, 0.f) + reach;
      auto at = std::lower_bound(rising.begin(), rising.end(), low - tallest,
                                 [](const Place& place, float bottom) { return place.bottom < bottom; });
      for (; at != rising.end() && at->bottom <= high; ++at)
        if (at->left <= right && at->right >= left && layers >> at->entry->layer & 1) call(*at->entry);
    }

   private:
    struct Place {
      float bottom, left, right;
      const Entry* entry;
    };
    std::vector<Place> rising;
    std::vector<const Entry*> tall;
    float tallest = 0, reach = 0;
  };

  static Space& Current();
  ~Space();

  void Add(Collider& collider);
  void Remove(Collider& collider);
  Entry& Of(const Collider& collider) { return entries[static_cast<std::size_t>(collider.place)]; }
  std::vector<Entry>& Entries() { return entries; }
  /// Updates all entries whose transform or layer has changed.
  void Refresh();
  void Follow(Entry& entry);
  /// Marks the collider's shape as changed. The next Refresh() updates it.
  void Reshaped(const Collider& collider) { Of(collider).version = ~collider.GetTransform().Version(); }

  /// Before a step: sorts the entries and looks up which layers collide.
  void Sort(float reach);
  SortedEntries still, moving, triggers;  // solid colliders at rest, moving ones, and all triggers
  std::uint32_t Meets(const Entry& entry) const { return meets[entry.layer]; }

 private:
  std::vector<Entry> entries;
  std::array<std::uint32_t, Layers::count> meets{};
  std::uint32_t lastSince = 0;
};

}  // namespace Engine
