#include "engine/physics/mover.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
bool HasMovingBody(const Collider& collider) { return collider.Body() && collider.Body()->Moves(); }
// Whether gravity acts on the moving body.
bool IsFalling(const Body& body) { return body.Moves() && body.GravityScale() != 0; }

// Returns how far a shape moves until it touches the other one. Above `distance` if it doesn't on its way.
float TouchDistance(const Shape& moving, Vec2 direction, float distance, const Shape& other) {
  if (moving.IsCircle())
    return FirstImpact(moving.centre, direction, moving.radius, other, IfOverlapping::Hit).distance;
  if (other.IsCircle())  // computes as if `other` moved towards `moving`
    return FirstImpact(other.centre, -direction, other.radius, moving, IfOverlapping::Hit).distance;
  // FirstImpact only moves circles. So between two boxes, only the place where the movement ends counts.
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
    if (cached.needsOverlapCheck || cached.movedByBody) FindOverlapChanges(cached);
  // The next step checks the colliders of moved bodies again: if one has flown right through a trigger, this
  // step calls TriggerEntered, and the next one TriggerLeft.
  for (CachedCollider& cached : space.Colliders()) {
    cached.needsOverlapCheck = cached.movedByBody;
    cached.movedByBody = false;
  }

  for (std::size_t i = 0; i < events.size(); ++i) NotifyListeners(events[i]);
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
  Transform& transform = body.GetTransform();
  const float speed = glm::length(body.velocity);
  if (speed > 0) {
    const std::size_t firstEvent = events.size();
    const Vec2 direction = body.velocity / speed;
    float distance = speed * seconds;
    const Vec2 normal = FindBounce(body, direction, distance);  // may shorten `distance`
    FindOverlapsOnPath(body, direction, distance);
    SortEvents(firstEvent);
    transform.Move(Vec3(direction * distance, 0));
    const float bounciness = IsFalling(body) ? body.bounce : 1;  // without gravity, a body keeps its speed
    // Reverses the speed towards the obstacle. Without an obstacle, `normal` is 0, and nothing changes.
    body.velocity -= (1 + bounciness) * glm::dot(body.velocity, normal) * normal;
  }
  if (body.angularVelocity != 0)
    transform.SetLocalAngles(transform.LocalAngles() +
                             Vec3(0, 0, glm::degrees(body.angularVelocity * seconds)));
  for (const Collider* collider : body.colliders) {
    CachedCollider& cached = Space::Current().CacheOf(*collider);
    Space::Current().UpdateCache(cached);
    cached.movedByBody = true;
  }
}

// After a bounce, the body moves no further in this step. The next step continues in the new direction.
Vec2 Mover::FindBounce(const Body& body, Vec2 direction, float& distance) {
  Space& space = Space::Current();
  Vec2 normal(0);
  const CachedCollider* obstacle = nullptr;
  const CachedCollider* bouncing = nullptr;  // the body's collider that hits the obstacle
  for (const Collider* collider : body.colliders) {
    const CachedCollider& own = space.CacheOf(*collider);
    if (own.isTrigger || !own.shape.IsCircle()) continue;  // only solid circles bounce
    const Vec2 path = direction * distance;
    // Only looks for resting colliders: two moving bodies only bounce if they fall, see BounceOffOthers.
    space.resting.ForEachNear(own, path, space.CollidingLayers(own), [&](const CachedCollider& other) {
      if (other.collider->Body() == &body) return;
      const Impact impact =
          FirstImpact(own.shape.centre, direction, own.shape.radius, other.shape, IfOverlapping::Block);
      if (impact.distance > distance) return;
      // If two obstacles are equally near, their positions decide, not the order in which they are found.
      const bool isTie = obstacle && impact.distance == distance;
      if (isTie && !other.ComesBefore(*obstacle)) return;
      distance = impact.distance;
      normal = impact.normal;
      obstacle = &other;
      bouncing = &own;
    });
  }
  if (obstacle) RecordEvent(Kind::Bounced, *bouncing, *obstacle, distance);
  return normal;
}

// Records the colliders that the moving body starts to overlap on its way.
void Mover::FindOverlapsOnPath(const Body& body, Vec2 direction, float distance) {
  Space& space = Space::Current();
  for (const Collider* collider : body.colliders) {
    const CachedCollider& own = space.CacheOf(*collider);
    ForEachPossibleOverlap(own, direction * distance, [&](const CachedCollider& other) {
      const float touchDistance = TouchDistance(own.shape, direction, distance, other.shape);
      if (touchDistance <= distance) RecordEvent(Kind::Entered, own, other, touchDistance);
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
void Mover::FindOverlapChanges(const CachedCollider& cached) {
  const std::size_t firstEvent = events.size();
  FindEndedOverlaps(cached);
  if (!cached.movedByBody) FindNewOverlaps(cached);  // or else FindOverlapsOnPath has found them
  SortEvents(firstEvent);
}

void Mover::FindEndedOverlaps(const CachedCollider& cached) {
  Space& space = Space::Current();
  for (const Collider* collider : cached.collider->overlapping) {
    const CachedCollider& other = space.CacheOf(*collider);
    // The layers may have changed since the overlap began, or a trigger may have become solid.
    const bool canOverlap =
        (cached.isTrigger || other.isTrigger) && space.CollidingLayers(cached) >> other.layer & 1;
    if (!canOverlap || !cached.shape.Overlaps(other.shape)) RecordEvent(Kind::Left, cached, other);
  }
}

void Mover::FindNewOverlaps(const CachedCollider& cached) {
  ForEachPossibleOverlap(cached, /*path=*/Vec2(0), [&](const CachedCollider& other) {
    if (other.movedByBody) return;  // FindOverlapsOnPath has checked this pair
    // Step checks the colliders in the order of their list, so it may have checked this pair from the other
    // side.
    const bool wasCheckedBefore = other.needsOverlapCheck && &other < &cached;
    if (!wasCheckedBefore && cached.shape.Overlaps(other.shape)) RecordEvent(Kind::Entered, cached, other);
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

// Calls the listeners of both colliders. BeginOverlap and EndOverlap do so, too.
void Mover::NotifyListeners(const Event& event) {
  Collider &first = *event.first, &second = *event.second;
  // Skips the event if an earlier listener has disabled one of the colliders, or moved or stopped `first`.
  const auto wasDisabled = [](const Collider& collider, std::uint32_t activation) {
    const bool isEnabledAgain = collider.activation != activation;
    return collider.cacheIndex < 0 || isEnabledAgain;
  };
  if (wasDisabled(first, event.firstActivation) || wasDisabled(second, event.secondActivation)) return;
  const bool wasMoved = Space::Current().CacheOf(first).version != first.GetTransform().Version();
  const bool wasStopped = event.firstWasMoving && !HasMovingBody(first);
  if (wasMoved || wasStopped) return;
  const bool overlapping = first.IsOverlapping(second);
  if (event.kind == Kind::Entered && !overlapping) first.BeginOverlap(second);
  if (event.kind == Kind::Left && overlapping) first.EndOverlap(second);
  if (event.kind == Kind::Bounced) {
    first.NotifyListeners(&ITouchListener::Contact, second);
    if (first.cacheIndex >= 0 && second.cacheIndex >= 0)
      second.NotifyListeners(&ITouchListener::Contact, first);
  }
}

}  // namespace Engine
