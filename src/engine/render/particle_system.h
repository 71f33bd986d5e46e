// Many short-lived pictures: sparks, drops, dust, confetti.
#pragma once
#include "engine/base/curve.h"
#include "engine/describe/event.h"
#include "engine/render/particle_area.h"
#include "engine/render/renderer.h"

namespace Engine {

/// A range for random values. In content, "2,5" means from 2 to 5, and "2" means always 2.
struct Span {
  float least = 0, most = 0;
  Span(float both = 0) : least(both), most(both) {}
  Span(float least, float most) : least(least), most(most) {}
  float At(float fraction) const { return Lerp(least, most, fraction); }
  void Read(std::string_view text, const ReadContext& context);
  friend bool operator==(Span, Span) = default;
};

/// Emits `least` to `most` particles at once, `time` seconds after the start. Looping systems repeat this.
struct Burst {
  static void Describe(Description<Burst>& d) { d.Fields<&Burst::time, &Burst::least, &Burst::most>(); }
  float time = 0;
  int least = 0, most = 0;
};

/// How particles look and move, in their object's local space. Curves run from 0 to 1 over a particle's life.
struct ParticleLook {
  /// The area where particles start. They fly upwards from a Fan, Cone or Box, and outwards from a Circle or
  /// Sphere. Fan and Circle are flat.
  enum class Shape { Fan, Circle, Cone, Sphere, Box };

  Span life = 1, speed = 1, size = 0.2f;  // size: length of the longer side
  Span turn, spin;                        // degrees, and degrees per second
  std::vector<Colour> colours;            // a random one for each particle; empty: white
  std::vector<Colour> fades;              // factors for the colour, from first to last over a particle's life
  Curve sizeOverLife, alphaOverLife;      // factors for size and opacity; an empty curve changes nothing
  float gravity = 0;                      // 1: as on earth, if a unit is a metre
  float drag = 0;                         // speed is multiplied by exp(-drag) each second
  bool alongWay = false;                  // the picture's top points in the direction of flight

  Shape shape = Shape::Fan;
  float radius = 0;   // particles start within this distance of the centre
  bool rim = false;   // particles start only at the distance `radius`
  float angle = 25;   // greatest angle from straight up, in degrees
  Vec3 box{1, 1, 0};  // width, height and depth

  Vec2 sheet{1, 1};     // frames in the picture, across and down
  Span frame;           // index of the shown frame, divided by the number of frames
  Curve frameOverLife;  // added to `frame`
};

/// Takes random values from Random::Visuals. Without graphics, a system has no particles, but ends at the
/// same time as with graphics.
class ParticleSystem : public Renderer {
 public:
  enum class Space { Local, World };  // particles go with the object, or stay behind
  static void Describe(Description<ParticleSystem>& d);

  /// Starts from the beginning, or resumes if paused.
  void Play(bool withChildren = true);
  /// Stops emitting. Existing particles live on.
  void Stop(bool withChildren = true);
  void Pause(bool withChildren = true);
  void Clear(bool withChildren = true);
  /// True from Play until Stop or the end, even while paused.
  bool Playing() const { return phase != Phase::Stopped; }
  /// True while it plays or has particles left.
  bool Alive(bool withChildren = true) const;

  /// Emits particles immediately, even while stopped.
  void Emit(int count);
  void SetRate(float particlesPerSecond) { rate = particlesPerSecond; }
  const std::vector<Burst>& Bursts() const { return bursts; }
  void SetBursts(std::vector<Burst> value) { bursts = std::move(value); }

  bool Looping() const { return looping; }
  /// Speed factor; 2 plays twice as fast.
  float Pace() const { return pace; }
  void SetPace(float value) { pace = value; }

  const Asset<Engine::Sprite>& Sprite() const { return sprite; }
  void SetSprite(Asset<Engine::Sprite> value) { sprite = std::move(value); }
  /// Changes to start values, such as `speed`, only affect new particles.
  ParticleLook& Look() { return look; }
  void SetStartColour(Colour colour) { look.colours.assign(1, colour); }

  /// Called with the number of particles that have entered this system's areas in this frame.
  Event<int> OnEntered;

  /// Called once a frame: advances all systems.
  static void StepAll(float seconds);

  void Enabled() override;
  void Disabled() override;
  void Draw(DrawList& list) override;

 private:
  enum class Phase { Stopped, Playing, Paused };
  struct Particle {
    Vec3 start, velocity;  // in world space if `space` is World
    float age, life, size, turn, spin, frame;
    Colour colour;
    bool inside = false;
  };
  /// Values that all particles share, calculated once for all of them.
  struct Motion {
    Vec3 gravity;
    const Mat4* toWorld;  // null: particles are in world space already
  };
  template <class F>
  void ForEachSystem(bool withChildren, F&& call) const;
  template <auto Member>
  static auto& LookField(ParticleSystem& system) {
    return system.look.*Member;
  }
  template <auto... Members>
  static void DescribeLook(Description<ParticleSystem>& d) {
    (d.Part<&ParticleSystem::LookField<Members>>(Detail::NameOf<Members>()), ...);
  }

  void ReserveParticles();
  void Step(float seconds);
  void AgeParticles(float seconds);
  /// Gives the same result without graphics, although `particles` is always empty then.
  bool HasParticlesLeft() const { return secondsUntilEmpty > 0; }
  /// The step that is being made, in seconds.
  struct StepTime {
    float length, left;
  };
  float EmissionSeconds() const;
  void EmitDuringStep(float stepSeconds);
  void EmitBursts(float seconds, const StepTime& step);
  void EmitAtRate(float seconds, const StepTime& step);
  void EmitAfter(float delay, int count, const StepTime& step);
  void EmitAged(int count, float age, Vec3 movedSinceBirth);
  void MoveToWorld(Particle& particle, Vec3 movedSinceBirth) const;
  Motion CurrentMotion() const;
  Vec3 PositionOf(const Particle& particle, const Motion& motion) const;
  Vec3 VelocityOf(const Particle& particle, const Motion& motion) const;
  void ReportParticlesEnteringAreas();

  ParticleLook look;
  Asset<Engine::Sprite> sprite;
  Space space = Space::Local;
  float duration = 1, pace = 1, rate = 0;
  bool looping = false, autoplay = true, emitting = true;
  bool full = false;  // starts as if it had been playing for a while
  std::vector<Burst> bursts;
  std::vector<Ref<ParticleArea>> areas;

  Phase phase = Phase::Stopped;
  float time = 0;               // seconds since the start; a loop sets it back to 0
  float particlesDue = 0;       // grows by `rate` a second; at 1, a particle is emitted
  float secondsUntilEmpty = 0;  // until the last particle is gone
  Vec3 positionInLastStep{0};   // of the object
  std::vector<Particle> particles;
};
Enum<ParticleLook::Shape::Fan, ParticleLook::Shape::Box> Names(ParticleLook::Shape);
Enum<ParticleSystem::Space::Local, ParticleSystem::Space::World> Names(ParticleSystem::Space);

}  // namespace Engine
