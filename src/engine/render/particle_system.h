// Many short-lived pictures: sparks, drops, dust, confetti.
#pragma once
#include "engine/base/curve.h"
#include "engine/describe/event.h"
#include "engine/render/particle_area.h"
#include "engine/render/renderer.h"

namespace Engine {

/// "2" or "2,5": somewhere between.
struct Span {
  float least = 0, most = 0;
  Span(float both = 0) : least(both), most(both) {}
  Span(float least, float most) : least(least), most(most) {}
  float At(float part) const { return Lerp(least, most, part); }
  void Read(std::string_view text, const ReadContext& c);
  friend bool operator==(Span, Span) = default;
};

/// So many particles at once, at a time after the start.
struct Burst {
  static void Describe(Description<Burst>& d) { d.Fields<&Burst::time, &Burst::least, &Burst::most>(); }
  float time = 0;
  int least = 0, most = 0;
};

/// How particles look and move, in lengths and directions of their object. Curves run from 0 to 1 over a
/// life.
struct ParticleLook {
  /// Fan and Circle are flat; Cone and Sphere are round in space. A Fan, a Cone and what leaves a Box fly up,
  /// the others away from the middle.
  enum class Shape { Fan, Circle, Cone, Sphere, Box };

  Span life = 1, speed = 1, size = 0.2f;  // size: of the longer side
  Span turn, spin;                        // degrees, and degrees a second
  std::vector<Colour> colours;            // one of them; none: white
  std::vector<Colour> fades;              // times these, one after the other
  Curve sizeOverLife, alphaOverLife;      // times these; without: 1
  float gravity = 0;                      // 1: as things fall on earth, with a unit a metre
  float drag = 0;                         // how much of its speed it loses, at first, in a second
  bool alongWay = false;                  // the picture's top is ahead

  Shape shape = Shape::Fan;
  float radius = 0;   // they start within it
  bool rim = false;   // or just there
  float angle = 25;   // to each side of up
  Vec3 box{1, 1, 0};  // its sides

  Vec2 sheet{1, 1};     // the picture holds so many, across and down
  Span frame;           // 0: the first, 1: behind the last
  Curve frameOverLife;  // added to that
};

/// Draws from Random::Looks. Without graphics only the times are kept: a system ends in the same frame all
/// the same.
class ParticleSystem : public Renderer {
 public:
  enum class Space { Local, World };  // particles go with the object, or stay behind
  static void Describe(Description<ParticleSystem>& d);

  /// From the start; a paused one goes on.
  void Play(bool withChildren = true);
  /// Emits no more; the particles that are there live on.
  void Stop(bool withChildren = true);
  void Pause(bool withChildren = true);
  /// Removes all particles.
  void Clear(bool withChildren = true);
  /// Started, and neither stopped nor at its end.
  bool Playing() const { return phase != Phase::Stopped; }
  /// Still playing, or some of its particles are there.
  bool Alive(bool withChildren = true) const;

  /// At once, also while stopped.
  void Emit(int count);
  void SetRate(float particlesPerSecond) { rate = particlesPerSecond; }
  const std::vector<Burst>& Bursts() const { return bursts; }
  void SetBursts(std::vector<Burst> value) { bursts = std::move(value); }

  bool Looping() const { return looping; }
  /// How fast its time runs.
  float Pace() const { return pace; }
  void SetPace(float value) { pace = value; }

  const Asset<Engine::Sprite>& Sprite() const { return sprite; }
  void SetSprite(Asset<Engine::Sprite> value) { sprite = std::move(value); }
  /// For particles that come from now on.
  ParticleLook& Look() { return look; }
  void SetStartColour(Colour colour) { look.colours.assign(1, colour); }

  /// So many have come into one of its areas in this frame.
  Event<int> OnEntered;

  /// Step 11 of the frame, for all.
  static void StepAll(float seconds);

  void Enabled() override;
  void Disabled() override;
  void Draw(DrawList& list) override;

 private:
  enum class Phase { Stopped, Playing, Paused };
  struct Particle {
    Vec3 from, velocity;
    float age, life, size, turn, spin, frame;
    Colour colour;
    bool inside = false;
  };
  /// What is the same for all particles in one moment.
  struct Moment {
    Vec3 fall;
    const Mat4* toWorld;  // none: they are in the world already
  };
  template <class F>
  void ForEachSystem(bool withChildren, F&& call) const;
  template <auto Member>
  static auto& Part(ParticleSystem& system) {
    return system.look.*Member;
  }
  template <auto... Members>
  static void DescribeLook(Description<ParticleSystem>& d) {
    (d.Part<&ParticleSystem::Part<Members>>(Detail::NameOf<Members>()), ...);
  }

  void MakeRoom();
  void Step(float seconds);
  void EmitDuring(float seconds, float rest, float whole);
  void Emit(int count, float age, float part);
  Moment CurrentMoment() const;
  Vec3 PlaceOf(const Particle& particle, const Moment& now) const;
  Vec3 WayOf(const Particle& particle, const Moment& now) const;
  void CountEntered();

  ParticleLook look;
  Asset<Engine::Sprite> sprite;
  Space space = Space::Local;
  float duration = 1, pace = 1, rate = 0;
  bool looping = false, autoplay = true, emitting = true;
  bool full = false;  // begins as if it had played for long
  std::vector<Burst> bursts;
  std::vector<Ref<ParticleArea>> areas;

  Phase phase = Phase::Stopped;
  float time = 0;      // of this round
  float due = 0;       // part of the next particle that the rate has made
  float lastLife = 0;  // until the last one is gone
  Vec3 before{0};      // where the object was in the last step
  std::vector<Particle> particles;
};
Enum<ParticleLook::Shape::Fan, ParticleLook::Shape::Box> Names(ParticleLook::Shape);
Enum<ParticleSystem::Space::Local, ParticleSystem::Space::World> Names(ParticleSystem::Space);

}  // namespace Engine
