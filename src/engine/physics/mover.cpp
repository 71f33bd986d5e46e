#include "engine/physics/mover.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
bool Flies(const Collider& collider) { return collider.Body() && collider.Body()->Moves(); }
bool Falls(const Body& body) { return body.Moves() && body.GravityScale() != 0; }
}  // namespace

Mover& Mover::Current() { return State::Part<Mover>(); }

void Mover::Step(float seconds) {
  Space& space = Space::Current();
  space.Refresh();
  auto& entries = space.Entries();
  bool idle =
      std::none_of(entries.begin(), entries.end(), [](auto& entry) { return entry.movedFromOutside; });
  float farthest = 0;
  for (const Body* body : bodies) {
    if (!body->Moves()) continue;
    const float gained = Physics::gravity * std::fabs(body->gravityScale) * seconds;
    farthest = std::max(farthest, (glm::length(body->velocity) + gained) * seconds);
    idle = false;
  }
  if (idle) return;
  space.Sort(farthest);

  events.clear();
  for (Body* body : bodies)
    if (body->Moves()) Move(*body, seconds);
  for (Body* body : bodies)
    if (Falls(*body)) BounceOffOthers(*body);
  for (const Entry& entry : entries)
    if (entry.movedFromOutside || entry.movedByBody) FindOverlaps(entry);
  // Marks the colliders that bodies have moved, so that the next step checks them again. If one has flown
  // right through a trigger, the next step calls TriggerLeft.
  for (Entry& entry : entries) entry.movedFromOutside = std::exchange(entry.movedByBody, false);

  for (std::size_t i = 0; i < events.size(); ++i) Tell(events[i]);
}

void Mover::Move(Body& body, float seconds) {
  body.velocity.y -= Physics::gravity * body.gravityScale * seconds;
  Transform& transform = body.GetTransform();
  const float speed = glm::length(body.velocity);
  if (speed > 0) {
    const std::size_t from = events.size();
    const Vec2 along = body.velocity / speed;
    float way = speed * seconds;
    const Vec2 normal = Bounce(body, along, way);
    FindTouches(body, along, way);
    Sort(from);
    transform.Move(Vec3(along * way, 0));
    const float kept = Falls(body) ? body.bounce : 1;
    body.velocity -= (1 + kept) * glm::dot(body.velocity, normal) * normal;
  }
  if (body.spin != 0)
    transform.SetLocalAngles(transform.LocalAngles() + Vec3(0, 0, glm::degrees(body.spin * seconds)));
  for (const Collider* collider : body.colliders) {
    Entry& entry = Space::Current().Of(*collider);
    Space::Current().Follow(entry);
    entry.movedByBody = true;
  }
}

// After a bounce, the body moves no further in this step. The next step continues in the new direction.
Vec2 Mover::Bounce(const Body& body, Vec2 along, float& way) {
  Space& space = Space::Current();
  Vec2 normal(0);
  const Entry *wall = nullptr, *mine = nullptr;
  for (const Collider* collider : body.colliders) {
    const Entry& own = space.Of(*collider);
    if (own.trigger || !own.shape.IsCircle()) continue;
    space.still.Near(own, along * way, space.Meets(own), [&](const Entry& other) {
      if (other.collider->Body() == &body) return;
      const Impact impact =
          FirstImpact(own.shape.centre, along, own.shape.radius, other.shape, Holding::Block);
      if (impact.distance > way || (wall && impact.distance == way && !other.Before(*wall))) return;
      way = impact.distance;
      normal = impact.normal;
      wall = &other, mine = &own;
    });
  }
  if (wall) RecordEvent(Kind::Bounced, way, *mine, *wall);
  return normal;
}

void Mover::FindTouches(const Body& body, Vec2 along, float way) {
  Space& space = Space::Current();
  for (const Collider* collider : body.colliders) {
    const Entry& own = space.Of(*collider);
    ForNewOverlaps(own, along * way, [&](const Entry& other) {
      float distance = endless;
      if (own.shape.IsCircle()) {
        distance = FirstImpact(own.shape.centre, along, own.shape.radius, other.shape, Holding::Hit).distance;
      } else if (other.shape.IsCircle()) {  // computes as if `other` moved towards `own`
        distance =
            FirstImpact(other.shape.centre, -along, other.shape.radius, own.shape, Holding::Hit).distance;
      } else {
        Shape there = own.shape;
        there.centre += along * way;
        if (there.Overlaps(other.shape)) distance = way;
      }
      if (distance <= way) RecordEvent(Kind::Entered, distance, own, other);
    });
  }
}

// When two falling bodies touch, they exchange their speeds along the line between them.
void Mover::BounceOffOthers(Body& body) {
  Space& space = Space::Current();
  for (const Collider* collider : body.colliders) {
    const Entry& own = space.Of(*collider);
    if (own.trigger || !own.shape.IsCircle()) continue;
    space.moving.Near(own, Vec2(0), space.Meets(own), [&](const Entry& other) {
      if (&other <= &own || !other.shape.IsCircle() || !own.shape.Overlaps(other.shape)) return;
      Body& neighbour = *other.collider->Body();
      const Vec2 apart = other.shape.centre - own.shape.centre;
      if (&neighbour == &body || !Falls(neighbour) || apart == Vec2(0)) return;
      const Vec2 line = glm::normalize(apart);
      const float closing = glm::dot(body.velocity - neighbour.velocity, line);
      if (closing <= 0) return;
      body.velocity -= closing * line;
      neighbour.velocity += closing * line;
      RecordEvent(Kind::Bounced, endless, own, other);
    });
  }
}

void Mover::FindOverlaps(const Entry& entry) {
  Space& space = Space::Current();
  const std::size_t from = events.size();
  for (const Collider* collider : entry.collider->inside) {
    const Entry& other = space.Of(*collider);
    const bool meet = (entry.trigger || other.trigger) && space.Meets(entry) >> other.layer & 1;
    if (!meet || !entry.shape.Overlaps(other.shape)) RecordEvent(Kind::Left, 0, entry, other);
  }
  if (!entry.movedByBody)  // FindTouches has already checked the colliders that bodies moved
    ForNewOverlaps(entry, Vec2(0), [&](const Entry& other) {
      // Skips pairs that FindTouches or an earlier call has checked.
      const bool found = other.movedByBody || (other.movedFromOutside && &other < &entry);
      if (!found && entry.shape.Overlaps(other.shape)) RecordEvent(Kind::Entered, 0, entry, other);
    });
  Sort(from);
}

template <class F>
void Mover::ForNewOverlaps(const Entry& own, Vec2 way, F&& call) {
  const Space& space = Space::Current();
  const Body* body = own.collider->body;
  const auto ifNew = [&](const Entry& other) {
    const bool same = &other == &own || (body && body == other.collider->body);
    if (!same && !own.collider->Holds(*other.collider)) call(other);
  };
  space.triggers.Near(own, way, space.Meets(own), ifNew);
  if (!own.trigger) return;
  space.still.Near(own, way, space.Meets(own), ifNew);
  space.moving.Near(own, way, space.Meets(own), ifNew);
}

void Mover::RecordEvent(Kind kind, float distance, const Entry& first, const Entry& second) {
  events.push_back({kind, distance, second.shape.centre, first.collider, second.collider,
                    first.collider->since, second.collider->since, Flies(*first.collider)});
}

void Mover::Sort(std::size_t from) {
  std::sort(events.begin() + static_cast<std::ptrdiff_t>(from), events.end(),
            [](const Event& a, const Event& b) {
              return std::tie(a.distance, a.place.x, a.place.y) < std::tie(b.distance, b.place.x, b.place.y);
            });
}

void Mover::Tell(const Event& event) {
  Collider &first = *event.first, &second = *event.second;
  // Skips the event if an earlier listener has disabled one of the colliders, or stopped or moved `first`.
  if (first.place < 0 || first.since != event.firstSince || second.place < 0 ||
      second.since != event.secondSince)
    return;
  if (Space::Current().Of(first).version != first.GetTransform().Version()) return;
  if (event.flying && !Flies(first)) return;
  const bool inside = first.Holds(second);
  if (event.kind == Kind::Entered && !inside) first.BeginOverlap(second);
  if (event.kind == Kind::Left && inside) first.EndOverlap(second);
  if (event.kind == Kind::Bounced) {
    first.Tell(&ITouchListener::Contact, second);
    if (first.place >= 0 && second.place >= 0) second.Tell(&ITouchListener::Contact, first);
  }
}

}  // namespace Engine
