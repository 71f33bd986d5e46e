#include "engine/render/particle_system.h"

#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(ParticleSystem);

namespace {

constexpr float earthGravity = 9.81f;
constexpr float minDuration = 0.01f;  // in seconds

struct EnabledSystems {
  std::vector<ParticleSystem*> all;
};

/// Generates all random values of a particle from one number of Random::Visuals. A program without graphics
/// takes this number, too. So its later random values are the same as with graphics.
struct ParticleRandom {
  std::uint32_t state;
  /// Returns a number from 0 to 1.
  float Fraction() {
    state = state * 747796405u + 2891336453u;
    const std::uint32_t word = ((state >> ((state >> 28) + 4)) ^ state) * 277803737u;
    return static_cast<float>(((word >> 22) ^ word) >> 8) / 16777216.f;
  }
  /// Returns a number from -1 to 1.
  float Signed() { return Fraction() * 2 - 1; }
  float In(Span span) { return span.At(Fraction()); }
};

float FactorAt(const Curve& curve, float lifeFraction) { return curve.Empty() ? 1 : curve.At(lifeFraction); }

/// Blends through evenly spaced colours.
Colour ColourAt(const std::vector<Colour>& colours, float lifeFraction) {
  if (colours.empty()) return {};
  const float position = std::clamp(lifeFraction, 0.f, 1.f) * static_cast<float>(colours.size() - 1);
  const auto index = static_cast<std::size_t>(position);
  return Lerp(colours[index], colours[std::min(index + 1, colours.size() - 1)],
              position - static_cast<float>(index));
}

/// Returns the direction that is this many degrees to the right of straight up.
Vec3 TurnedFromUp(float degrees) {
  const float angle = glm::radians(degrees);
  return {std::sin(angle), std::cos(angle), 0};
}

/// Where a particle starts, and in which direction it flies.
struct Launch {
  Vec3 start, direction;
};

/// Starts on a horizontal line, and flies upwards. `side` is from -1 to 1: a particle that starts on the left
/// also flies to the left.
Launch LaunchFromFan(const ParticleLook& look, float side) {
  const float start = look.rim ? std::copysign(1.f, side) : side;
  return {.start = {start * look.radius, 0, 0}, .direction = TurnedFromUp(side * look.angle)};
}

/// Starts in an upright disc, and flies away from its centre.
Launch LaunchFromCircle(const ParticleLook& look, float degrees, float distance) {
  const Vec3 outwards = TurnedFromUp(degrees);
  return {.start = outwards * distance * look.radius, .direction = outwards};
}

/// Starts in a horizontal disc, and flies upwards. `lean` is from -1 (inwards) to 1 (outwards).
Launch LaunchFromCone(const ParticleLook& look, float degrees, float distance, float lean) {
  const Quat turn = FromEuler({0, degrees, 0});
  return {.start = turn * Vec3(distance * look.radius, 0, 0),
          .direction = turn * TurnedFromUp(lean * look.angle)};
}

/// Starts in a ball, and flies away from its centre. `height` is from -1 to 1. Evenly chosen heights spread
/// the directions evenly.
Launch LaunchFromSphere(const ParticleLook& look, float degrees, float distance, float height) {
  const Vec3 outwards = TurnedFromUp(degrees) * std::sqrt(1 - height * height) + Vec3(0, 0, height);
  return {.start = outwards * distance * look.radius, .direction = outwards};
}

/// Starts in a box, and flies upwards. `lean` is from -1 (to the left) to 1 (to the right).
Launch LaunchFromBox(const ParticleLook& look, float lean, ParticleRandom& random) {
  // Braces, not parentheses: they evaluate in the same order with every compiler.
  const Vec3 positionInBox{random.Fraction() - 0.5f, random.Fraction() - 0.5f, random.Fraction() - 0.5f};
  return {.start = positionInBox * look.box, .direction = TurnedFromUp(lean * look.angle)};
}

/// Chooses a point in the shape where particles start, and the direction in which the particle flies from
/// there.
Launch RandomLaunch(const ParticleLook& look, ParticleRandom& random) {
  const float degrees = random.Fraction() * 360;  // around the centre of the shape
  const float distance = random.Fraction();       // from the centre, as a fraction of the radius
  const float height = random.Signed(), lean = random.Signed();  // from -1 to 1
  // The roots spread the particles evenly. Without them, the particles would be densest at the centre.
  const float distanceInDisc = look.rim ? 1 : std::sqrt(distance);
  const float distanceInBall = look.rim ? 1 : std::cbrt(distance);
  switch (look.shape) {
    case ParticleLook::Shape::Fan: return LaunchFromFan(look, lean);
    case ParticleLook::Shape::Circle: return LaunchFromCircle(look, degrees, distanceInDisc);
    case ParticleLook::Shape::Cone: return LaunchFromCone(look, degrees, distanceInDisc, lean);
    case ParticleLook::Shape::Sphere: return LaunchFromSphere(look, degrees, distanceInBall, height);
    case ParticleLook::Shape::Box: break;
  }
  return LaunchFromBox(look, lean, random);
}

/// A frame of a sprite, without its trimmed edges.
struct SheetFrame {
  Vec2 lowerLeft, upperRight;  // from the frame's centre
  Box uv;
};

/// Divides a sprite into frames, across and down.
struct Sheet {
  const Sprite* sprite;  // null: a plain square
  Vec2 frames;
  Vec2 size = sprite ? sprite->Size() : Vec2(1), frameSize = size / frames;
  Box trimmed = sprite ? sprite->TrimmedArea() : Box{0, 0, 1, 1};

  /// `position` is the frame's index, divided by the number of frames.
  SheetFrame FrameAt(float position) const {
    const float count = frames.x * frames.y;
    // Adds 0.001, as rounding can make `position * count` slightly smaller than the index of the frame.
    const float index = std::floor(std::clamp(position * count + 0.001f, 0.f, count - 1));
    const float row = std::floor(index / frames.x), column = index - row * frames.x;
    const Vec2 corner(column * frameSize.x, size.y - (row + 1) * frameSize.y);
    const float left = std::max(corner.x, trimmed.left), bottom = std::max(corner.y, trimmed.bottom);
    const float right = std::min(corner.x + frameSize.x, trimmed.Right());
    const float top = std::min(corner.y + frameSize.y, trimmed.Top());
    return {.lowerLeft = Vec2(left, bottom) - corner - frameSize / 2.f,
            .upperRight = Vec2(right, top) - corner - frameSize / 2.f,
            .uv = sprite ? sprite->UvOf({left, bottom, right - left, top - bottom}) : Box{0, 0, 1, 1}};
  }
};

/// Sets the four corners of a quad that faces the camera and shows this frame. `angle` is in radians, and
/// turns the quad to the left.
void SetCorners(Vertex* corners, Vec3 position, float angle, float scale, const SheetFrame& frame,
                Rgba colour, const View& view) {
  const float cosine = std::cos(angle) * scale, sine = std::sin(angle) * scale;
  const Vec3 across = view.right * cosine + view.up * sine, up = view.up * cosine - view.right * sine;
  for (int i = 0; i < 4; ++i) {
    const bool isRight = i & 1, isUpper = i & 2;
    const float x = isRight ? frame.upperRight.x : frame.lowerLeft.x;
    const float y = isUpper ? frame.upperRight.y : frame.lowerLeft.y;
    const Vec2 uv(isRight ? frame.uv.Right() : frame.uv.left, isUpper ? frame.uv.Top() : frame.uv.bottom);
    corners[i] = {position + across * x + up * y, uv, colour};
  }
}

}  // namespace

void Span::Read(std::string_view text, const ReadContext& context) {
  if (text.find(',') != text.npos) return ReadParts(text, context, least, most);
  ReadValue(least, text, context);
  most = least;
}

/// Lists the fields that content can set. Those of `look` are written like the system's own.
void ParticleSystem::Describe(Description<ParticleSystem>& d) {
  using Look = ParticleLook;
  using System = ParticleSystem;
  d.Base<Renderer>()
      .Fields<&System::sprite, &System::space, &System::duration, &System::pace, &System::rate,
              &System::looping, &System::autoplay, &System::emitting, &System::full, &System::bursts,
              &System::areas, &System::OnEntered>();
  DescribeLook<&Look::life, &Look::speed, &Look::size, &Look::turn, &Look::spin, &Look::colours, &Look::fades,
               &Look::sizeOverLife, &Look::alphaOverLife, &Look::gravity, &Look::drag, &Look::alongWay,
               &Look::shape, &Look::radius, &Look::rim, &Look::angle, &Look::box, &Look::sheet, &Look::frame,
               &Look::frameOverLife>(d);
}

/// Calls `call` with this system and, if `withChildren`, with all systems on active objects below it. It is
/// const although `call` may change the systems, as const functions need it, too.
template <class F>
void ParticleSystem::ForEachSystem(bool withChildren, F&& call) const {
  call(const_cast<ParticleSystem&>(*this));
  if (!withChildren) return;
  Object().Visit(/*inactiveToo=*/false, [&](const SceneObject& object) {
    for (auto& behaviour : object.Behaviours())
      if (auto* system = dynamic_cast<ParticleSystem*>(behaviour.get()); system && system != this)
        call(*system);
    return true;  // goes on with the next object
  });
}

void ParticleSystem::Play(bool withChildren) {
  ForEachSystem(withChildren, [](ParticleSystem& s) {
    const bool wasStopped = s.phase == Phase::Stopped;
    const bool hasEnded = !s.looping && s.time >= s.duration;
    if (wasStopped || hasEnded) {
      s.time = s.particlesDue = 0;
      s.positionInLastStep = s.GetTransform().Position();
    }
    s.phase = Phase::Playing;
    // A full system starts as if it had been playing for as long as a particle can live. Step multiplies its
    // argument by `pace`.
    if (wasStopped && s.full) s.Step(s.look.life.most / std::max(s.pace, 0.01f));
  });
}
void ParticleSystem::Stop(bool withChildren) {
  ForEachSystem(withChildren, [](ParticleSystem& s) { s.phase = Phase::Stopped; });
}
void ParticleSystem::Pause(bool withChildren) {
  ForEachSystem(withChildren, [](ParticleSystem& s) {
    if (s.phase == Phase::Playing) s.phase = Phase::Paused;
  });
}
void ParticleSystem::Clear(bool withChildren) {
  ForEachSystem(withChildren, [](ParticleSystem& s) {
    s.particles.clear();
    s.secondsUntilEmpty = 0;
  });
}
bool ParticleSystem::Alive(bool withChildren) const {
  bool alive = false;
  ForEachSystem(withChildren, [&](ParticleSystem& s) { alive |= s.Playing() || s.HasParticlesLeft(); });
  return alive;
}

void ParticleSystem::Enabled() {
  Renderer::Enabled();
  Engine::State::Get<EnabledSystems>().all.push_back(this);
  ReserveParticles();
  if (autoplay) Play(/*withChildren=*/false);
}
void ParticleSystem::Disabled() {
  Renderer::Disabled();
  std::erase(Engine::State::Get<EnabledSystems>().all, this);
  Stop(/*withChildren=*/false);
  Clear(/*withChildren=*/false);
}

/// Reserves memory for as many particles as can exist at once.
void ParticleSystem::ReserveParticles() {
  if (!Graphics::Drawing()) return;  // then no particles are kept
  int burstParticles = 0;
  for (const Burst& burst : bursts) burstParticles += std::max(burst.least, burst.most);
  // Particles of earlier loops can still live.
  const float loops = looping ? std::ceil(look.life.most / EmissionSeconds()) + 1 : 1;
  const float count = static_cast<float>(burstParticles) * loops + rate * look.life.most;
  particles.reserve(static_cast<std::size_t>(count) + 1);
}

void ParticleSystem::StepAll(float seconds) {
  auto& systems = Engine::State::Get<EnabledSystems>().all;
  // By index, as a listener may disable systems.
  for (std::size_t i = 0; i < systems.size(); ++i) systems[i]->Step(seconds);
}

void ParticleSystem::Step(float seconds) {
  if (phase == Phase::Paused) return;
  seconds *= pace;
  AgeParticles(seconds);
  if (phase == Phase::Playing) {
    EmitDuringStep(seconds);  // advances `time`
    const bool emitsNoMore = !looping && time >= EmissionSeconds();
    if (emitsNoMore && !HasParticlesLeft()) phase = Phase::Stopped;
  }
  positionInLastStep = GetTransform().Position();  // tells the next step how far the object has moved
  ReportParticlesEnteringAreas();                  // to the listeners of OnEntered
}

/// Makes all particles older, and removes those whose life has ended.
void ParticleSystem::AgeParticles(float seconds) {
  for (Particle& particle : particles) particle.age += seconds;
  std::erase_if(particles, [](const Particle& p) { return p.age >= p.life; });
  secondsUntilEmpty = std::max(secondsUntilEmpty - seconds, 0.f);
}

/// How long the system emits particles, or how long each of its loops takes. Never 0, as
/// EmitDuringStep would then loop forever.
float ParticleSystem::EmissionSeconds() const { return std::max(duration, minDuration); }

/// Emits the particles of this step, and advances `time` by it. If a loop ends during the step, the next one
/// begins in the same step.
void ParticleSystem::EmitDuringStep(float stepSeconds) {
  const float loopSeconds = EmissionSeconds();
  StepTime step{.length = stepSeconds, .left = stepSeconds};
  while (step.left > 0 && (looping || time < loopSeconds)) {
    const float seconds = std::min(step.left, loopSeconds - time);  // to the end of the step or the loop
    if (emitting) {
      EmitBursts(seconds, step);
      EmitAtRate(seconds, step);
    }
    step.left -= seconds;
    time += seconds;
    if (looping && time >= loopSeconds) time = 0;
  }
}

/// Emits the bursts that are due in the next `seconds`.
void ParticleSystem::EmitBursts(float seconds, const StepTime& step) {
  for (const Burst& burst : bursts) {
    const bool isDue = burst.time >= time && burst.time < time + seconds;
    if (!isDue) continue;
    const int count = Random::Visuals().Int(burst.least, std::max(burst.least, burst.most) + 1);
    EmitAfter(/*delay=*/burst.time - time, count, step);
  }
}

/// Emits `rate` particles a second during the next `seconds`, evenly spaced.
void ParticleSystem::EmitAtRate(float seconds, const StepTime& step) {
  if (rate <= 0) return;
  const float dueBefore = particlesDue;  // a fraction of a particle, left over from the last call
  particlesDue += rate * seconds;
  // While `particlesDue` grew, a particle was born each time it reached a whole number.
  const int count = static_cast<int>(particlesDue);
  for (int number = 1; number <= count; ++number) {
    const float delay = (static_cast<float>(number) - dueBefore) / rate;
    EmitAfter(delay, /*count=*/1, step);
  }
  particlesDue -= static_cast<float>(count);
}

/// Emits particles that are born `delay` seconds from now, but still in this step.
void ParticleSystem::EmitAfter(float delay, int count, const StepTime& step) {
  const float age = step.left - delay;         // at the end of the step
  const float bornAt = 1 - age / step.length;  // as a fraction of the step
  const Vec3 movedInStep = GetTransform().Position() - positionInLastStep;
  EmitAged(count, age, /*movedSinceBirth=*/movedInStep * (1 - bornAt));
}

void ParticleSystem::Emit(int count) { EmitAged(count, /*age=*/0, /*movedSinceBirth=*/Vec3(0)); }

/// Emits particles that are already `age` seconds old. `movedSinceBirth` is how far the object has moved in
/// this time.
void ParticleSystem::EmitAged(int count, float age, Vec3 movedSinceBirth) {
  for (int i = 0; i < count; ++i) {
    ParticleRandom random{Random::Visuals().Next()};
    const float life = random.In(look.life);
    if (life <= age) continue;
    secondsUntilEmpty = std::max(secondsUntilEmpty, life - age);
    if (!Graphics::Drawing()) continue;  // then only the end of the last particle matters
    Particle& p = particles.emplace_back();
    p.age = age;
    p.life = life;
    p.size = random.In(look.size);
    p.turn = random.In(look.turn);
    p.spin = random.In(look.spin);
    p.frame = random.In(look.frame);
    const auto colour = static_cast<std::size_t>(random.Fraction() * static_cast<float>(look.colours.size()));
    p.colour = look.colours.empty() ? Colour{} : look.colours[colour];
    const float speed = random.In(look.speed);
    const Launch launch = RandomLaunch(look, random);
    p.start = launch.start;
    p.velocity = launch.direction * speed;
    if (space == Space::World) MoveToWorld(p, movedSinceBirth);
  }
}

/// Converts a new particle to world space, and moves it to where the object was when it was born.
void ParticleSystem::MoveToWorld(Particle& p, Vec3 movedSinceBirth) const {
  const Transform& transform = GetTransform();
  p.start = transform.PointToWorld(p.start) - movedSinceBirth;
  p.velocity = Vec3(transform.ToWorld() * Vec4(p.velocity, 0));
  p.size *= transform.Scale().x;
}

ParticleSystem::Motion ParticleSystem::CurrentMotion() const {
  const Transform& transform = GetTransform();
  const Vec3 gravity(0, -earthGravity * look.gravity, 0);
  if (space == Space::World) return {gravity * transform.Scale().y, nullptr};
  return {glm::inverse(transform.Rotation()) * gravity, &transform.ToWorld()};
}

Vec3 ParticleSystem::PositionOf(const Particle& p, const Motion& motion) const {
  Vec3 position = p.start;
  if (look.drag > 0) {
    // The time in which the particle would fly as far without drag.
    const float seconds = (1 - std::exp(-look.drag * p.age)) / look.drag;
    // Drag also limits the speed of the fall: it approaches gravity / drag.
    position += p.velocity * seconds + motion.gravity * ((p.age - seconds) / look.drag);
  } else {
    position += p.velocity * p.age + motion.gravity * (p.age * p.age / 2);
  }
  return motion.toWorld ? Vec3(*motion.toWorld * Vec4(position, 1)) : position;
}

Vec3 ParticleSystem::VelocityOf(const Particle& p, const Motion& motion) const {
  const float speedFactor = std::exp(-look.drag * p.age);  // the fraction of its first speed
  const float fallSeconds = look.drag > 0 ? (1 - speedFactor) / look.drag : p.age;
  const Vec3 velocity = p.velocity * speedFactor + motion.gravity * fallSeconds;
  return motion.toWorld ? Vec3(*motion.toWorld * Vec4(velocity, 0)) : velocity;
}

/// Calls OnEntered if particles have entered one of the `areas` since the last step.
void ParticleSystem::ReportParticlesEnteringAreas() {
  if (areas.empty()) return;
  const Motion motion = CurrentMotion();
  int enteredCount = 0;
  for (Particle& p : particles) {
    const Vec3 position = PositionOf(p, motion);
    const bool inside =
        std::any_of(areas.begin(), areas.end(), [&](auto& area) { return area && area->Contains(position); });
    if (inside && !p.inside) ++enteredCount;
    p.inside = inside;
  }
  if (enteredCount) OnEntered(enteredCount);
}

void ParticleSystem::Draw(DrawList& list) {
  if (particles.empty()) return;
  const Motion motion = CurrentMotion();
  const View& view = list.View();
  DrawItem item = MakeItem(list);
  if (sprite) item.texture = &sprite->Page();
  const Sheet sheet{.sprite = sprite.Get(), .frames = look.sheet};
  const float longerSide = std::max(sheet.frameSize.x, sheet.frameSize.y);
  // Local particles turn and scale with their object.
  float objectAngle = 0, objectScale = 1;
  if (motion.toWorld) {
    const Vec3 across((*motion.toWorld)[0]);  // the object's x axis
    objectAngle = std::atan2(glm::dot(across, view.up), glm::dot(across, view.right));
    objectScale = glm::length(across);
  }
  Vertex* corners = list.AddQuads(item, static_cast<int>(particles.size()));
  for (const Particle& p : particles) {
    const float lifeFraction = p.age / p.life;
    const float frameShift = look.frameOverLife.Empty() ? 0 : look.frameOverLife.At(lifeFraction);
    const SheetFrame frame = sheet.FrameAt(p.frame + frameShift);

    float angle = objectAngle + glm::radians(p.turn + p.spin * p.age);
    if (look.alongWay) {
      // Turns the upper side of the picture to where the particle flies. This direction is in world space,
      // so the object's angle doesn't count.
      const Vec3 velocity = VelocityOf(p, motion);
      const float fromStraightUp = std::atan2(-glm::dot(velocity, view.right), glm::dot(velocity, view.up));
      angle += fromStraightUp - objectAngle;
    }
    const float scale = p.size * objectScale * FactorAt(look.sizeOverLife, lifeFraction) / longerSide;
    Colour colour = GetColour() * p.colour * ColourAt(look.fades, lifeFraction);
    colour.a *= FactorAt(look.alphaOverLife, lifeFraction);
    SetCorners(corners, PositionOf(p, motion), angle, scale, frame, Premultiplied(colour, Additive()), view);
    corners += 4;
  }
}

}  // namespace Engine
