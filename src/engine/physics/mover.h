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
  enum class Kind { OverlapEnded, OverlapBegan, Bounced };
  struct Event {
    Kind kind;
    float distance;     // how far `first` had moved before the event; 0 if it was found after the movement
    Vec2 secondCentre;  // breaks ties in `distance`
    Collider *first, *second;
    std::uint32_t firstActivation, secondActivation;
    bool firstWasMoving;  // whether the body of `first` was moving
  };

  static void ScheduleOverlapChecks();
  bool MustStep() const;
  float FarthestMove(float seconds) const;
  void Move(Body& body, float seconds);
  void MoveStraight(Body& body, Vec2 direction, float distance);
  /// The nearest solid collider in the way of a body.
  struct Obstacle {
    float distance;  // to the obstacle; without one, as far as the body can move in this step
    Vec2 normal{0};  // of the obstacle's surface; 0 without an obstacle
    const CachedCollider* collider = nullptr;
    const CachedCollider* hitBy = nullptr;  // the body's collider
  };
  Obstacle FindObstacle(const Body& body, Vec2 direction, float distance);
  void RecordOverlapsOnPath(const Body& body, Vec2 direction, float distance);
  template <class F>
  void ForEachPossibleOverlap(const CachedCollider& own, Vec2 path, F&& call);
  void BounceOffOthers(Body& body);
  void RecordOverlapChanges(const CachedCollider& cached);
  void RecordEndedOverlaps(const CachedCollider& cached);
  void RecordNewOverlaps(const CachedCollider& cached);
  void RecordEvent(Kind kind, const CachedCollider& first, const CachedCollider& second, float distance = 0);
  void SortEvents(std::size_t first);
  static bool IsOutdated(const Event& event);
  static void NotifyListeners(const Event& event);

  std::vector<Event> events;
};

}  // namespace Engine
