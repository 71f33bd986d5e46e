// Moves all bodies by one step and records their contacts. Inside physics only.
#pragma once
#include "engine/physics/space.h"

namespace Engine {

class Mover {
 public:
  static Mover& Current();
  Mover() { events.reserve(64); }
  void Step(float seconds);

  std::vector<Body*> bodies;  // those that are on

 private:
  using Entry = Space::Entry;
  enum class Kind { Left, Entered, Bounced };
  struct Event {
    Kind kind;
    float distance;  // on the way of the first
    Vec2 place;      // of the second: equal distances come by x, then y
    Collider *first, *second;
    std::uint32_t firstSince, secondSince;
    bool flying;  // the first, by its body
  };

  void Move(Body& body, float seconds);
  /// The nearest solid collider along `way`, which is shortened to it.
  Vec2 Bounce(const Body& body, Vec2 along, float& way);
  void FindTouches(const Body& body, Vec2 along, float way);
  /// The colliders that may newly be entered along `way`: of two, at least one is a trigger.
  template <class F>
  void ForNews(const Entry& own, Vec2 way, F&& call);
  void Jostle(Body& body);
  void FindOverlaps(const Entry& entry);
  void Note(Kind kind, float distance, const Entry& first, const Entry& second);
  void Sort(std::size_t from);
  static void Tell(const Event& event);

  std::vector<Event> events;
};

}  // namespace Engine
