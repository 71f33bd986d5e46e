// Moves all bodies by one step and records their contacts. Only for files in physics/.
#pragma once
#include "engine/physics/space.h"

namespace Engine {

class Mover {
 public:
  static Mover& Current();
  Mover() { events.reserve(64); }
  /// Moves all bodies, then calls the ITouchListeners of all colliders that have touched or parted.
  void Step(float seconds);

  std::vector<Body*> bodies;  // the enabled ones

 private:
  using CachedCollider = Space::CachedCollider;
  enum class Kind { Left, Entered, Bounced };
  struct Event {
    Kind kind;
    float distance;     // how far `first` had moved before the event; 0 if it was found after the movement
    Vec2 secondCentre;  // breaks ties in `distance`
    Collider *first, *second;
    std::uint32_t firstActivation, secondActivation;
    bool firstWasMoving;  // whether the body of `first` was moving
  };

  bool MustStep() const;
  float FarthestMove(float seconds) const;
  /// Moves a body up to the first obstacle in its way, where it bounces.
  void Move(Body& body, float seconds);
  /// Finds the nearest solid collider in the way, and records a bounce. Shortens `distance` to this collider,
  /// and returns the normal of its surface. Returns 0 if nothing is in the way.
  Vec2 FindBounce(const Body& body, Vec2 direction, float& distance);
  void FindOverlapsOnPath(const Body& body, Vec2 direction, float distance);
  template <class F>
  void ForEachPossibleOverlap(const CachedCollider& own, Vec2 path, F&& call);
  void BounceOffOthers(Body& body);
  void FindOverlapChanges(const CachedCollider& cached);
  void FindEndedOverlaps(const CachedCollider& cached);
  void FindNewOverlaps(const CachedCollider& cached);
  void RecordEvent(Kind kind, const CachedCollider& first, const CachedCollider& second, float distance = 0);
  void SortEvents(std::size_t first);
  static void NotifyListeners(const Event& event);

  std::vector<Event> events;
};

}  // namespace Engine
