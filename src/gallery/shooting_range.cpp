// A rack, and a launcher that keeps shooting at it: towards the finger, or else in random directions.
#include "engine/base/random.h"
#include "engine/input/input.h"
#include "engine/physics/physics.h"
#include "engine/render/camera.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Gallery {

using namespace Engine;

namespace {

// Lengths in local units, which the gallery page "Shots" scales down.
constexpr float bubbleSpacing = 98 / 80.f, bubbleRowSpacing = 85 / 80.f;  // from bubble to bubble
constexpr float bubbleRadius = 0.6f, shotRadius = 0.25f;
// Bubbles that fall below `lowestHeight` grow back.
constexpr float topRowHeight = 9.8f, lowestHeight = -13, wallDistance = 11 * bubbleSpacing / 2;
constexpr Vec2 muzzle(0, -6.45f);

constexpr float shotSpeed = 22;  // in world units per second
// A hit loosens all bubbles within this radius, and pushes them away.
constexpr float looseningRadius = 1.9f, impulseStrength = 3;
constexpr float secondsBetweenShots = 0.45f, secondsToGrow = 0.3f;
constexpr int dotCount = 26;
constexpr float dotSpacing = 0.55f;

constexpr int defaultLayer = 0, rackLayer = 28, wallLayer = 29, shotLayer = 30, fallingLayer = 31;

class ShootingRange : public Behaviour {
 public:
  static void Describe(Description<ShootingRange>& d) {
    d.Base<Behaviour>()
        .Fields<&ShootingRange::bubbles, &ShootingRange::glow, &ShootingRange::core, &ShootingRange::rows>();
  }
  void Created() override;
  void Update() override;
  void Hit(Vec2 hitPosition);

 private:
  struct Bubble {
    Body* body;
    Vec2 restPosition;
    float grownFraction = 1;  // less while the bubble grows back
  };
  void MakeRack();
  void MakeShot();
  void MakeAimDots();
  static void AddSprite(SceneObject& dot, const Asset<Sprite>& sprite, Colour colour);
  SceneObject& Make(const char* name, Vec2 at, int layer);
  Body& MakeBubble(Vec2 at, std::size_t colour);
  void MakeWall(Vec2 at, Vec2 size);
  void Aim();
  void PlaceDots();
  void Shoot();
  void GrowBack(Bubble& bubble);

  std::vector<Asset<Sprite>> bubbles;
  Asset<Sprite> glow, core;
  int rows = 10;

  std::vector<Bubble> rack;
  std::vector<Transform*> aimDots;
  Body* shot = nullptr;
  Vec2 aimDirection{0.6f, 0.8f};
  float secondsToNextShot = secondsBetweenShots;
  bool isShotFlying = false;
};

/// Moves along the path of a shot, which bounces off walls and ends at the first bubble.
class ShotPath {
 public:
  ShotPath(Vec2 start, Vec2 direction, float radius) : position(start), heading(direction), radius(radius) {
    FindNextHit();
  }
  void Advance(float distance) {
    while (!hasEnded && distance > nextHit.distance) {
      distance -= nextHit.distance;
      position += heading * nextHit.distance;
      BounceOrEnd();
    }
    position += heading * distance;
    nextHit.distance -= distance;
  }
  Vec2 Position() const { return position; }
  bool HasEnded() const { return hasEnded; }

 private:
  void FindNextHit() {
    nextHit = Physics::Sweep(position, heading, radius, endless, 1u << rackLayer | 1u << wallLayer);
  }
  void BounceOrEnd() {
    hasEnded = nextHit.collider->Object().Layer() != wallLayer;
    heading = glm::reflect(heading, nextHit.normal);
    FindNextHit();
  }

  Vec2 position, heading;
  float radius;
  SweepHit nextHit;
  bool hasEnded = false;
};

/// Detects hits with a larger radius than the shot's. Otherwise, the shot could slip between two bubbles.
class HitDetector : public Behaviour, public ITouchListener {
 public:
  static void Describe(Description<HitDetector>& d) { d.Base<Behaviour>(); }
  void TriggerEntered(Collider& other) override {
    if (range && other.Object().Layer() == rackLayer) range->Hit(other.Centre());
  }
  Ref<ShootingRange> range;
};

ENGINE_REGISTER(ShootingRange, HitDetector);

void ShootingRange::Created() {
  // Bubbles of the rack don't collide with each other, and falling ones pass through the rack and the shot.
  for (const int layer : {rackLayer, fallingLayer}) Layers::SetCollide(layer, rackLayer, false);
  Layers::SetCollide(shotLayer, fallingLayer, false);
  MakeRack();
  for (const float side : {-1.f, 1.f}) MakeWall({side * (wallDistance + 1), 0}, {2, 60});
  MakeWall({0, topRowHeight + 2}, {30, 2});
  MakeShot();
  MakeAimDots();
}

void ShootingRange::MakeRack() {
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < 11 - row % 2; ++column) {
      const Vec2 restPosition((float(column) + float(row % 2) / 2 - 5) * bubbleSpacing,
                              topRowHeight - float(row) * bubbleRowSpacing);
      // Groups of two by two bubbles have the same colour.
      const auto colour = static_cast<std::size_t>(row / 2 + column / 2 * 3) % bubbles.size();
      rack.push_back({&MakeBubble(restPosition, colour), restPosition});
      GrowBack(rack.back());  // the first bubbles also grow, like those that replace fallen ones
    }
}

void ShootingRange::MakeShot() {
  shot = &MakeBubble(muzzle, /*colour=*/0);
  shot->Object().SetLayer(shotLayer);
  shot->Get<Collider>()->SetRadius(shotRadius);
  shot->Get<SpriteRenderer>()->SetOrder(1);  // between the launcher's back and front
  // The shot is so small that it could slip between two bubbles. So a larger collider detects its hits.
  SceneObject& detector = World::Current().Make("HitDetector", &shot->Object());
  detector.SetLayer(shotLayer);
  detector.Add<HitDetector>().range = this;
  auto& detectorCollider = detector.Add<Collider>();
  detectorCollider.SetTrigger(true);
  detectorCollider.SetRadius(bubbleRadius * 0.9f);
}

/// Each dot has two parts: a glow, and a core in front of it.
void ShootingRange::MakeAimDots() {
  for (int i = 0; i < dotCount; ++i) {
    SceneObject& dot = Make("Dot", muzzle, defaultLayer);
    aimDots.push_back(&dot.GetTransform());
    AddSprite(dot, glow, Colour{});
    AddSprite(dot, core, Colour::Hex(0xffd0cb));
  }
}

void ShootingRange::AddSprite(SceneObject& dot, const Asset<Sprite>& sprite, Colour colour) {
  auto& renderer = World::Current().Make("Part", &dot).Add<SpriteRenderer>();
  renderer.SetSprite(sprite);
  renderer.SetColour(colour);
}

SceneObject& ShootingRange::Make(const char* name, Vec2 at, int layer) {
  SceneObject& object = World::Current().Make(name, &Object());
  object.SetLayer(layer);
  object.GetTransform().SetLocalPosition(Vec3(at, 0));
  return object;
}

Body& ShootingRange::MakeBubble(Vec2 at, std::size_t colour) {
  SceneObject& object = Make("Bubble", at, rackLayer);
  object.Add<SpriteRenderer>().SetSprite(bubbles[colour]);
  auto& body = object.Add<Body>();
  body.SetDynamic(false);
  object.Add<Collider>().SetRadius(bubbleRadius);
  return body;
}

void ShootingRange::MakeWall(Vec2 at, Vec2 size) {
  Make("Wall", at, wallLayer).Add<Collider>().SetSize(size);
}

void ShootingRange::Update() {
  const float seconds = Frame::Delta();
  Aim();
  PlaceDots();
  if (!isShotFlying) {
    secondsToNextShot -= seconds;
    if (secondsToNextShot <= 0) Shoot();
  }
  for (Bubble& bubble : rack) {
    if (bubble.body->GetTransform().LocalPosition().y < lowestHeight) GrowBack(bubble);
    if (bubble.grownFraction >= 1) continue;
    bubble.grownFraction = std::min(1.f, bubble.grownFraction + seconds / secondsToGrow);
    bubble.body->GetTransform().SetLocalScale(bubble.grownFraction);
  }
}

// Aims at the finger. If no finger touches the screen, keeps the last direction.
void ShootingRange::Aim() {
  const Camera* camera = Camera::Main();
  if (Input::Touches().empty() || !camera) return;
  const Vec2 finger(camera->ScreenToWorld(Vec3(Input::Touches()[0].position, 0)));
  const Vec2 fromMuzzle = finger - Vec2(GetTransform().PointToWorld(Vec3(muzzle, 0)));
  if (fromMuzzle.y > 0.5f)  // never aims down
    aimDirection = glm::normalize(fromMuzzle);
}

// Spaces the dots evenly along the shot's path, up to the bubble that it would hit. Hides them during a shot.
void ShootingRange::PlaceDots() {
  const float scale = GetTransform().Scale().x;
  const Vec2 start(GetTransform().PointToWorld(Vec3(muzzle, 0)));
  ShotPath path(start, aimDirection, shotRadius * scale);
  for (std::size_t i = 0; i < aimDots.size(); ++i) {
    path.Advance(dotSpacing * scale);
    aimDots[i]->SetPosition(Vec3(path.Position(), 0));
    const bool isHidden = isShotFlying || path.HasEnded();
    const float dotScale = 1 - 0.6f * float(i) / float(aimDots.size());  // later dots are smaller
    aimDots[i]->SetLocalScale(isHidden ? 0 : dotScale);
  }
}

void ShootingRange::Shoot() {
  isShotFlying = true;
  shot->Object().SetActive(true);
  shot->GetTransform().SetLocalPosition(Vec3(muzzle, 0));
  shot->SetDynamic(true);
  shot->SetVelocity(aimDirection * shotSpeed);
}

/// Takes the shot back into the launcher, makes the bubbles around the hit fall, and aims in a random
/// direction.
void ShootingRange::Hit(Vec2 hitPosition) {
  if (!isShotFlying) return;  // the shot can touch several bubbles at once, but only the first counts
  isShotFlying = false;
  secondsToNextShot = secondsBetweenShots;
  shot->Sleep();  // stops it
  shot->SetDynamic(false);
  shot->GetTransform().SetLocalPosition(Vec3(muzzle, 0));
  const float worldRadius = looseningRadius * GetTransform().Scale().x;
  for (Bubble& bubble : rack) {
    const Vec2 offset = Vec2(bubble.body->GetTransform().Position()) - hitPosition;
    if (bubble.body->IsDynamic() || glm::length(offset) > worldRadius) continue;
    bubble.body->Object().SetLayer(fallingLayer);
    bubble.body->SetDynamic(true);
    bubble.body->SetGravityScale(3);
    bubble.body->AddImpulse(impulseStrength * (offset + Vec2(Random::Visuals().Float(-1, 1), 1)));
    bubble.body->AddTorque(Random::Visuals().Float(-4, 4));
  }
  const float angle = Random::Visuals().Float(0.45f, 2.7f);  // in radians; always upwards
  aimDirection = {std::cos(angle), std::sin(angle)};
}

/// Puts the bubble back into the rack, where Update lets it grow.
void ShootingRange::GrowBack(Bubble& bubble) {
  bubble.grownFraction = 0;
  bubble.body->Sleep();
  bubble.body->SetDynamic(false);
  bubble.body->Object().SetLayer(rackLayer);
  bubble.body->GetTransform().SetLocalPosition(Vec3(bubble.restPosition, 0));
  bubble.body->GetTransform().SetLocalAngles(Vec3(0));
}

}  // namespace

}  // namespace Gallery
