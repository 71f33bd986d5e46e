// Moves all bodies by one step and records their contacts. Only for files in physics/.
#pragma once
#include "engine/physics/space.h"

namespace Engine {

class Mover {
 public:
  static Mover& Current();
  Mover() { events.reserve(64); }
  void Step(float seconds);

  std::vector<Body*> bodies;  // the enabled ones

 private:
  using Entry = Space::Entry;
  enum class Kind { Left, Entered, Bounced };
  struct Event {
    Kind kind;
    float distance;  // how far `first` had moved before the event
    Vec2 place;      // of `second`; breaks ties in `distance`
    Collider *first, *second;
    std::uint32_t firstSince, secondSince;
    bool flying;  // whether the body of `first` was moving
  };

  void Move(Body& body, float seconds);
  /// Shortens `way` to the nearest solid collider, and returns the normal of its surface. Returns 0 if
  /// nothing is in the way.
  Vec2 Bounce(const Body& body, Vec2 along, float& way);
  void FindTouches(const Body& body, Vec2 along, float way);
  /// Calls `call` with each collider that `own` may start to overlap along `way`. Skips a collider if
  /// neither it nor `own` is a trigger.
  template <class F>
  void ForNewOverlaps(const Entry& own, Vec2 way, F&& call);
  void BounceOffOthers(Body& body);
  void FindOverlaps(const Entry& entry);
  void RecordEvent(Kind kind, float distance, const Entry& first, const Entry& second);
  void Sort(std::size_t from);
  static void Tell(const Event& event);

  std::vector<Event> events;
};

}  // namespace Engine
