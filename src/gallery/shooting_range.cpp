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
constexpr float targetsAcross = 98 / 80.f, targetsDown = 85 / 80.f;  // from bubble to bubble
constexpr float radius = 0.6f, flyingRadius = 0.25f;
constexpr float top = 9.8f, bottom = -13, wall = 11 * targetsAcross / 2;
constexpr Vec2 muzzle(0, -6.45f);

constexpr float speed = 22, loosened = 1.9f, push = 3;  // the speed is in world units per second
constexpr float secondsBetweenShots = 0.45f, secondsToGrow = 0.3f;
constexpr int dots = 26;
constexpr float betweenDots = 0.55f;

constexpr int rackLayer = 28, wallLayer = 29, flyingLayer = 30, fallingLayer = 31;

class ShootingRange : public Behaviour {
 public:
  static void Describe(Description<ShootingRange>& d) {
    d.Base<Behaviour>()
        .Fields<&ShootingRange::bubbles, &ShootingRange::glow, &ShootingRange::core, &ShootingRange::rows>();
  }
  void Created() override;
  void Update() override;
  void Hit(Vec2 at);

 private:
  struct Bubble {
    Body* body;
    Vec2 home;
    float age = 1;  // 0 to 1 while the bubble grows back
  };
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
  std::vector<Transform*> line;
  Body* shot = nullptr;
  Vec2 direction{0.6f, 0.8f};
  float wait = secondsBetweenShots;
  bool flying = false;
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
  for (const int layer : {rackLayer, fallingLayer}) Layers::SetCollide(layer, rackLayer, false);
  Layers::SetCollide(flyingLayer, fallingLayer, false);
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < 11 - row % 2; ++column) {
      const Vec2 home((float(column) + float(row % 2) / 2 - 5) * targetsAcross,
                      top - float(row) * targetsDown);
      const auto colour = static_cast<std::size_t>(row / 2 + column / 2 * 3) % bubbles.size();
      rack.push_back({&MakeBubble(home, colour), home});
      GrowBack(rack.back());
    }
  for (const float side : {-1.f, 1.f}) MakeWall({side * (wall + 1), 0}, {2, 60});
  MakeWall({0, top + 2}, {30, 2});

  shot = &MakeBubble(muzzle, 0);
  shot->Object().SetLayer(flyingLayer);
  shot->Get<Collider>()->SetRadius(flyingRadius);
  shot->Get<SpriteRenderer>()->SetOrder(1);  // between the launcher's back and front
  SceneObject& detector = World::Current().Make("HitDetector", &shot->Object());
  detector.SetLayer(flyingLayer);
  detector.Add<HitDetector>().range = this;
  auto& reach = detector.Add<Collider>();
  reach.SetTrigger(true);
  reach.SetRadius(radius * 0.9f);

  for (int i = 0; i < dots; ++i) {
    SceneObject& dot = Make("Dot", muzzle, 0);
    line.push_back(&dot.GetTransform());
    for (const auto& [sprite, colour] : {std::pair(glow, Colour{}), std::pair(core, Colour::Hex(0xffd0cb))}) {
      auto& renderer = World::Current().Make("Part", &dot).Add<SpriteRenderer>();
      renderer.SetSprite(sprite);
      renderer.SetColour(colour);
    }
  }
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
  object.Add<Collider>().SetRadius(radius);
  return body;
}

void ShootingRange::MakeWall(Vec2 at, Vec2 size) {
  Make("Wall", at, wallLayer).Add<Collider>().SetSize(size);
}

void ShootingRange::Update() {
  const float seconds = Frame::Delta();
  Aim();
  PlaceDots();
  if (!flying && (wait -= seconds) <= 0) Shoot();
  for (Bubble& bubble : rack) {
    if (bubble.body->GetTransform().LocalPosition().y < bottom) GrowBack(bubble);
    if (bubble.age >= 1) continue;
    bubble.age = std::min(1.f, bubble.age + seconds / secondsToGrow);
    bubble.body->GetTransform().SetLocalScale(bubble.age);
  }
}

// Aims at the finger. If no finger touches the screen, keeps the last direction.
void ShootingRange::Aim() {
  const Camera* camera = Camera::Main();
  if (Input::Touches().empty() || !camera) return;
  const Vec2 at(camera->ScreenToWorld(Vec3(Input::Touches()[0].position, 0)));
  const Vec2 way = at - Vec2(GetTransform().PointToWorld(Vec3(muzzle, 0)));
  if (way.y > 0.5f) direction = glm::normalize(way);
}

// Spaces the dots evenly along the shot's path, up to the bubble that it would hit.
void ShootingRange::PlaceDots() {
  const float scale = GetTransform().Scale().x;
  Vec2 at(GetTransform().PointToWorld(Vec3(muzzle, 0))), way = direction;
  const auto look = [&] {
    return Physics::Sweep(at, way, flyingRadius * scale, endless, 1u << rackLayer | 1u << wallLayer);
  };
  SweepHit ahead = look();
  bool ended = flying;
  for (std::size_t i = 0; i < line.size(); ++i) {
    float step = betweenDots * scale;
    while (!ended && step > ahead.distance) {
      at += way * ahead.distance;
      step -= ahead.distance;
      ended = ahead.collider->Object().Layer() != wallLayer;
      way = glm::reflect(way, ahead.normal);
      ahead = look();
    }
    at += way * step;
    ahead.distance -= step;
    line[i]->SetPosition(Vec3(at, 0));
    line[i]->SetLocalScale(ended ? 0 : 1 - 0.6f * float(i) / float(line.size()));
  }
}

void ShootingRange::Shoot() {
  flying = true;
  shot->Object().SetActive(true);
  shot->GetTransform().SetLocalPosition(Vec3(muzzle, 0));
  shot->SetDynamic(true);
  shot->SetVelocity(direction * speed);
}

void ShootingRange::Hit(Vec2 at) {
  if (!flying) return;
  flying = false;
  wait = secondsBetweenShots;
  shot->Sleep();
  shot->SetDynamic(false);
  shot->GetTransform().SetLocalPosition(Vec3(muzzle, 0));
  const float reach = loosened * GetTransform().Scale().x;
  for (Bubble& bubble : rack) {
    const Vec2 way = Vec2(bubble.body->GetTransform().Position()) - at;
    if (bubble.body->IsDynamic() || glm::length(way) > reach) continue;
    bubble.body->Object().SetLayer(fallingLayer);
    bubble.body->SetDynamic(true);
    bubble.body->SetGravityScale(3);
    bubble.body->AddImpulse(push * (way + Vec2(Random::Visuals().Float(-1, 1), 1)));
    bubble.body->AddTorque(Random::Visuals().Float(-4, 4));
  }
  const float angle = Random::Visuals().Float(0.45f, 2.7f);
  direction = {std::cos(angle), std::sin(angle)};
}

void ShootingRange::GrowBack(Bubble& bubble) {
  bubble.age = 0;
  bubble.body->Sleep();
  bubble.body->SetDynamic(false);
  bubble.body->Object().SetLayer(rackLayer);
  bubble.body->GetTransform().SetLocalPosition(Vec3(bubble.home, 0));
  bubble.body->GetTransform().SetLocalAngles(Vec3(0));
}

}  // namespace

}  // namespace Gallery
