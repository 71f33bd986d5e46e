#include "engine/physics/mover.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
bool HasMovingBody(const Collider& collider) { return collider.Body() && collider.Body()->Moves(); }
// Whether gravity acts on the moving body.
bool IsFalling(const Body& body) { return body.Moves() && body.GravityScale() != 0; }

// Returns how far `moving` moves until it touches `other`. The result is larger than `distance` if the shape
// can move that far without touching `other`.
float TouchDistance(const Shape& moving, Vec2 direction, float distance, const Shape& other) {
  if (moving.IsCircle())
    return FirstImpact(moving.centre, direction, moving.radius, other, IfOverlapping::Hit).distance;
  if (other.IsCircle())  // computes as if `other` moved towards `moving`
    return FirstImpact(other.centre, -direction, other.radius, moving, IfOverlapping::Hit).distance;
  // FirstImpact can't move boxes. So two boxes only count as touching if they overlap after the movement.
  Shape movedBox = moving;
  movedBox.centre += direction * distance;
  return movedBox.Overlaps(other) ? distance : endless;
}
}  // namespace

Mover& Mover::Current() { return State::Get<Mover>(); }

void Mover::Step(float seconds) {
  Space& space = Space::Current();
  space.Refresh();
  if (!MustStep()) return;
  space.PrepareStep(FarthestMove(seconds));

  events.clear();
  for (Body* body : bodies)
    if (body->Moves()) Move(*body, seconds);
  for (Body* body : bodies)
    if (IsFalling(*body)) BounceOffOthers(*body);
  for (const CachedCollider& cached : space.Colliders())
    if (cached.needsOverlapCheck || cached.movedByBody) RecordOverlapChanges(cached);
  ScheduleOverlapChecks();

  for (std::size_t i = 0; i < events.size(); ++i) NotifyListeners(events[i]);
}

// Makes the next step check all colliders again that bodies have moved in this step. If one of them has flown
// right through a trigger, this step only calls TriggerEntered, and the next one TriggerLeft.
void Mover::ScheduleOverlapChecks() {
  for (CachedCollider& cached : Space::Current().Colliders()) {
    cached.needsOverlapCheck = cached.movedByBody;
    cached.movedByBody = false;
  }
}

// Whether any body moves, or any collider has moved or changed.
bool Mover::MustStep() const {
  return std::ranges::any_of(bodies, &Body::Moves) ||
         std::ranges::any_of(Space::Current().Colliders(), &CachedCollider::needsOverlapCheck);
}

// Returns a distance that no body exceeds in this step.
float Mover::FarthestMove(float seconds) const {
  float farthestMove = 0;
  for (const Body* body : bodies) {
    if (!body->Moves()) continue;
    const float gainedSpeed = Physics::gravity * std::fabs(body->gravityScale) * seconds;
    farthestMove = std::max(farthestMove, (glm::length(body->velocity) + gainedSpeed) * seconds);
  }
  return farthestMove;
}

void Mover::Move(Body& body, float seconds) {
  body.velocity.y -= Physics::gravity * body.gravityScale * seconds;
  const float speed = glm::length(body.velocity);
  if (speed > 0) MoveStraight(body, /*direction=*/body.velocity / speed, /*distance=*/speed * seconds);
  Transform& transform = body.GetTransform();
  if (body.angularVelocity != 0)
    transform.SetLocalAngles(transform.LocalAngles() +
                             Vec3(0, 0, glm::degrees(body.angularVelocity * seconds)));
  for (const Collider* collider : body.colliders) {
    CachedCollider& cached = Space::Current().CacheOf(*collider);
    Space::Current().UpdateCache(cached);
    cached.movedByBody = true;
  }
}

// Moves the body up to the first obstacle, where it bounces. The next step continues in the new direction.
void Mover::MoveStraight(Body& body, Vec2 direction, float distance) {
  const Obstacle obstacle = FindObstacle(body, direction, distance);
  const std::size_t firstEvent = events.size();
  if (obstacle.collider) RecordEvent(Kind::Bounced, *obstacle.hitBy, *obstacle.collider, obstacle.distance);
  RecordOverlapsOnPath(body, direction, obstacle.distance);
  SortEvents(firstEvent);  // so that listeners hear of the colliders in the order in which the body met them
  body.GetTransform().Move(Vec3(direction * obstacle.distance, 0));
  const float bounciness = IsFalling(body) ? body.bounce : 1;  // without gravity, a body keeps its speed
  // Reverses the speed towards the obstacle. Without an obstacle, the normal is 0, and nothing changes.
  body.velocity -= (1 + bounciness) * glm::dot(body.velocity, obstacle.normal) * obstacle.normal;
}

// Searches only resting colliders. Falling bodies bounce off each other in BounceOffOthers, and all other
// moving bodies pass through each other.
Mover::Obstacle Mover::FindObstacle(const Body& body, Vec2 direction, float distance) {
  Space& space = Space::Current();
  Obstacle nearest{.distance = distance};
  for (const Collider* collider : body.colliders) {
    const CachedCollider& own = space.CacheOf(*collider);
    if (own.isTrigger || !own.shape.IsCircle()) continue;  // only solid circles bounce
    const Vec2 path = direction * nearest.distance;
    space.resting.ForEachNear(own, path, space.CollidingLayers(own), [&](const CachedCollider& other) {
      if (other.collider->Body() == &body) return;
      const Impact impact =
          FirstImpact(own.shape.centre, direction, own.shape.radius, other.shape, IfOverlapping::Block);
      if (impact.distance > nearest.distance) return;  // without an impact, the distance is endless
      // If two obstacles are equally near, their positions decide, not the order in which they are found.
      const bool isTie = nearest.collider && impact.distance == nearest.distance;
      if (isTie && !other.ComesBefore(*nearest.collider)) return;
      nearest = {impact.distance, impact.normal, &other, &own};
    });
  }
  return nearest;
}

// Records the colliders that the moving body starts to overlap on its way.
void Mover::RecordOverlapsOnPath(const Body& body, Vec2 direction, float distance) {
  Space& space = Space::Current();
  for (const Collider* collider : body.colliders) {
    const CachedCollider& own = space.CacheOf(*collider);
    ForEachPossibleOverlap(own, direction * distance, [&](const CachedCollider& other) {
      const float touchDistance = TouchDistance(own.shape, direction, distance, other.shape);
      if (touchDistance <= distance) RecordEvent(Kind::OverlapBegan, own, other, touchDistance);
    });
  }
}

// When two falling bodies touch, they exchange their speeds along the line between them.
void Mover::BounceOffOthers(Body& body) {
  Space& space = Space::Current();
  for (const Collider* collider : body.colliders) {
    const CachedCollider& own = space.CacheOf(*collider);
    if (own.isTrigger || !own.shape.IsCircle()) continue;  // only solid circles bounce
    space.moving.ForEachNear(own, Vec2(0), space.CollidingLayers(own), [&](const CachedCollider& other) {
      // Each pair bounces only once: when `own` is the collider that comes first.
      if (&other <= &own || !other.shape.IsCircle() || !own.shape.Overlaps(other.shape)) return;
      Body& neighbour = *other.collider->Body();
      const Vec2 toNeighbour = other.shape.centre - own.shape.centre;
      if (&neighbour == &body || !IsFalling(neighbour) || toNeighbour == Vec2(0)) return;
      const Vec2 towards = glm::normalize(toNeighbour);
      const float closingSpeed = glm::dot(body.velocity - neighbour.velocity, towards);
      if (closingSpeed <= 0) return;
      body.velocity -= closingSpeed * towards;
      neighbour.velocity += closingSpeed * towards;
      RecordEvent(Kind::Bounced, own, other);
    });
  }
}

// Records which overlaps have begun or ended at the collider's new position.
void Mover::RecordOverlapChanges(const CachedCollider& cached) {
  const std::size_t firstEvent = events.size();
  RecordEndedOverlaps(cached);
  if (!cached.movedByBody) RecordNewOverlaps(cached);  // or else RecordOverlapsOnPath has done so
  SortEvents(firstEvent);
}

void Mover::RecordEndedOverlaps(const CachedCollider& cached) {
  Space& space = Space::Current();
  for (const Collider* collider : cached.collider->overlapping) {
    const CachedCollider& other = space.CacheOf(*collider);
    // The layers may have changed since the overlap began, or a trigger may have become solid.
    const bool canOverlap =
        (cached.isTrigger || other.isTrigger) && space.CollidingLayers(cached) >> other.layer & 1;
    if (!canOverlap || !cached.shape.Overlaps(other.shape)) RecordEvent(Kind::OverlapEnded, cached, other);
  }
}

void Mover::RecordNewOverlaps(const CachedCollider& cached) {
  ForEachPossibleOverlap(cached, /*path=*/Vec2(0), [&](const CachedCollider& other) {
    if (other.movedByBody) return;  // RecordOverlapsOnPath has checked this pair
    // If both colliders need a check, the pair comes up twice, but is only recorded the first time. Step
    // checks the colliders in the order of their addresses.
    const bool wasCheckedBefore = other.needsOverlapCheck && &other < &cached;
    if (wasCheckedBefore) return;
    if (cached.shape.Overlaps(other.shape)) RecordEvent(Kind::OverlapBegan, cached, other);
  });
}

// Calls `call` with each collider that `own` may start to overlap along `path`. Skips a collider if neither
// it nor `own` is a trigger.
template <class F>
void Mover::ForEachPossibleOverlap(const CachedCollider& own, Vec2 path, F&& call) {
  const Space& space = Space::Current();
  const Body* body = own.collider->body;
  const auto callIfNew = [&](const CachedCollider& other) {
    const bool sameBody = &other == &own || (body && body == other.collider->body);
    if (!sameBody && !own.collider->IsOverlapping(*other.collider)) call(other);
  };
  space.triggers.ForEachNear(own, path, space.CollidingLayers(own), callIfNew);
  if (!own.isTrigger) return;  // solid colliders only overlap triggers
  space.resting.ForEachNear(own, path, space.CollidingLayers(own), callIfNew);
  space.moving.ForEachNear(own, path, space.CollidingLayers(own), callIfNew);
}

void Mover::RecordEvent(Kind kind, const CachedCollider& first, const CachedCollider& second,
                        float distance) {
  events.push_back({kind, distance, second.shape.centre, first.collider, second.collider,
                    first.collider->activation, second.collider->activation, HasMovingBody(*first.collider)});
}

// Sorts the events from this index on by distance.
void Mover::SortEvents(std::size_t first) {
  std::sort(events.begin() + static_cast<std::ptrdiff_t>(first), events.end(),
            [](const Event& a, const Event& b) {
              return std::tie(a.distance, a.secondCentre.x, a.secondCentre.y) <
                     std::tie(b.distance, b.secondCentre.x, b.secondCentre.y);
            });
}

// Whether the event no longer holds, as the listener of an earlier one has disabled one of the colliders, or
// has moved or stopped the first.
bool Mover::IsOutdated(const Event& event) {
  const Collider &first = *event.first, &second = *event.second;
  // A collider that was disabled has no activation number, or a new one if it was enabled again.
  const bool wasDisabled =
      first.activation != event.firstActivation || second.activation != event.secondActivation;
  if (wasDisabled) return true;
  const bool wasMoved = Space::Current().CacheOf(first).transformVersion != first.GetTransform().Version();
  const bool wasStopped = event.firstWasMoving && !HasMovingBody(first);
  return wasMoved || wasStopped;
}

// Calls the listeners of both colliders. BeginOverlap and EndOverlap do so, too.
void Mover::NotifyListeners(const Event& event) {
  if (IsOutdated(event)) return;
  Collider &first = *event.first, &second = *event.second;
  const bool overlapping = first.IsOverlapping(second);
  if (event.kind == Kind::OverlapBegan && !overlapping) first.BeginOverlap(second);
  if (event.kind == Kind::OverlapEnded && overlapping) first.EndOverlap(second);
  if (event.kind == Kind::Bounced) {
    // Solid colliders bounce, and don't count as overlapping.
    first.NotifyListeners(&ITouchListener::Contact, second, /*whileOverlapping=*/false);
    // A listener may have disabled one of the colliders, which then gets no more calls.
    const bool areBothEnabled = first.IsInSpace() && second.IsInSpace();
    if (areBothEnabled) second.NotifyListeners(&ITouchListener::Contact, first, /*whileOverlapping=*/false);
  }
}

}  // namespace Engine
