#include "engine/render/particle_system.h"

#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(ParticleSystem);

namespace {

constexpr float earth = 9.81f;

struct Systems {
  std::vector<ParticleSystem*> on;
};

/// Generates all random values of a particle from one number of Random::Visuals. A program without graphics
/// takes this number, too. So its later random values are the same as with graphics.
struct Chance {
  std::uint32_t state;
  float operator()() {
    state = state * 747796405u + 2891336453u;
    const std::uint32_t word = ((state >> ((state >> 28) + 4)) ^ state) * 277803737u;
    return static_cast<float>(((word >> 22) ^ word) >> 8) / 16777216.f;
  }
  float operator()(Span span) { return span.At((*this)()); }
};

float Times(const Curve& curve, float at) { return curve.Empty() ? 1 : curve.At(at); }

/// Blends through evenly spaced colours, for `at` from 0 to 1.
Colour Along(const std::vector<Colour>& colours, float at) {
  if (colours.empty()) return {};
  const float place = std::clamp(at, 0.f, 1.f) * static_cast<float>(colours.size() - 1);
  const auto index = static_cast<std::size_t>(place);
  return Lerp(colours[index], colours[std::min(index + 1, colours.size() - 1)],
              place - static_cast<float>(index));
}

/// Returns the direction that is this many degrees to the right of straight up.
Vec3 Leaning(float degrees) {
  const float angle = glm::radians(degrees);
  return {std::sin(angle), std::cos(angle), 0};
}

}  // namespace

void Span::Read(std::string_view text, const ReadContext& c) {
  if (text.find(',') != text.npos) return ReadParts(text, c, least, most);
  ReadValue(least, text, c);
  most = least;
}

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

template <class F>
void ParticleSystem::ForEachSystem(bool withChildren, F&& call) const {
  call(const_cast<ParticleSystem&>(*this));
  if (!withChildren) return;
  Object().Visit(false, [&](const SceneObject& object) {
    for (auto& behaviour : object.Behaviours())
      if (auto* system = dynamic_cast<ParticleSystem*>(behaviour.get()); system && system != this)
        call(*system);
    return true;
  });
}

void ParticleSystem::Play(bool withChildren) {
  ForEachSystem(withChildren, [](ParticleSystem& s) {
    const bool over = !s.looping && s.time >= s.duration;
    if (s.phase == Phase::Stopped || over) {
      s.time = s.due = 0;
      s.before = s.GetTransform().Position();
    }
    const bool begins = std::exchange(s.phase, Phase::Playing) == Phase::Stopped;
    if (begins && s.full) s.Step(s.look.life.most / std::max(s.pace, 0.01f));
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
    s.lastLife = 0;
  });
}
bool ParticleSystem::Alive(bool withChildren) const {
  bool alive = false;
  ForEachSystem(withChildren, [&](ParticleSystem& s) { alive |= s.Playing() || s.lastLife > 0; });
  return alive;
}

void ParticleSystem::Enabled() {
  Renderer::Enabled();
  Engine::State::Part<Systems>().on.push_back(this);
  MakeRoom();
  if (autoplay) Play(false);
}
void ParticleSystem::Disabled() {
  Renderer::Disabled();
  std::erase(Engine::State::Part<Systems>().on, this);
  Stop(false);
  Clear(false);
}

/// Reserves memory for as many particles as can exist at once.
void ParticleSystem::MakeRoom() {
  if (!Graphics::Drawing()) return;
  int most = 0;
  for (const Burst& burst : bursts) most += std::max(burst.least, burst.most);
  const float rounds = looping ? std::ceil(look.life.most / std::max(duration, 0.01f)) + 1 : 1;
  particles.reserve(static_cast<std::size_t>(static_cast<float>(most) * rounds + rate * look.life.most) + 1);
}

void ParticleSystem::StepAll(float seconds) {
  auto& systems = Engine::State::Part<Systems>().on;
  for (std::size_t i = 0; i < systems.size(); ++i)
    systems[i]->Step(seconds);  // by index, as a listener may disable systems
}

void ParticleSystem::Step(float seconds) {
  if (phase == Phase::Paused) return;
  seconds *= pace;
  lastLife = std::max(lastLife - seconds, 0.f);
  for (Particle& particle : particles) particle.age += seconds;
  std::erase_if(particles, [](const Particle& p) { return p.age >= p.life; });
  if (phase == Phase::Playing) {
    const float round = std::max(duration, 0.01f);
    for (float rest = seconds; rest > 0 && (looping || time < round);) {
      const float until = std::min(rest, round - time);
      EmitDuring(until, rest, seconds);
      rest -= until;
      time += until;
      if (looping && time >= round) time = 0;
    }
    if (!looping && time >= round && lastLife <= 0) phase = Phase::Stopped;
  }
  before = GetTransform().Position();
  if (!areas.empty()) CountEntered();
}

/// Emits the particles of the next `seconds`. These are a part of the current step, which is `whole` seconds
/// long and has `rest` seconds left.
void ParticleSystem::EmitDuring(float seconds, float rest, float whole) {
  if (!emitting) return;
  auto emit = [&](int count, float after) { Emit(count, rest - after, 1 - (rest - after) / whole); };
  for (std::size_t i = 0; i < bursts.size(); ++i)
    if (const Burst& burst = bursts[i]; burst.time >= time && burst.time < time + seconds)
      emit(Random::Visuals().Int(burst.least, std::max(burst.least, burst.most) + 1), burst.time - time);
  if (rate <= 0) return;
  const float start = due;
  due += rate * seconds;
  for (float next = 1; due >= 1; --due, ++next) emit(1, (next - start) / rate);
}

void ParticleSystem::Emit(int count) { Emit(count, 0, 1); }

/// Emits particles that are already `age` seconds old. `part` is the fraction of this step that had passed
/// when they were born.
void ParticleSystem::Emit(int count, float age, float part) {
  for (int i = 0; i < count; ++i) {
    const std::uint32_t seed = Random::Visuals().Next();
    const float life = Chance{seed}(look.life);
    if (life <= age) continue;
    lastLife = std::max(lastLife, life - age);
    if (!Graphics::Drawing()) continue;
    Chance chance{seed};
    Particle& p = particles.emplace_back();
    p.age = age;
    p.life = chance(look.life);
    p.size = chance(look.size);
    p.turn = chance(look.turn);
    p.spin = chance(look.spin);
    p.frame = chance(look.frame);
    const auto colour = static_cast<std::size_t>(chance() * static_cast<float>(look.colours.size()));
    p.colour = look.colours.empty() ? Colour{} : look.colours[colour];
    const float speed = chance(look.speed);

    const float around = chance() * 360, wide = chance(), high = chance() * 2 - 1, lean = chance() * 2 - 1;
    Vec3 way = Leaning(lean * look.angle);
    switch (look.shape) {
      case ParticleLook::Shape::Fan:
        p.from = {(look.rim ? std::copysign(1.f, lean) : lean) * look.radius, 0, 0};
        break;
      case ParticleLook::Shape::Circle:
        way = Leaning(around);
        p.from = way * (look.rim ? 1 : std::sqrt(wide)) * look.radius;
        break;
      case ParticleLook::Shape::Cone:
        way = FromEuler({0, around, 0}) * way;
        p.from = FromEuler({0, around, 0}) * Vec3((look.rim ? 1 : std::sqrt(wide)) * look.radius, 0, 0);
        break;
      case ParticleLook::Shape::Sphere: {
        const float flat = std::sqrt(1 - high * high);
        way = Leaning(around) * flat + Vec3(0, 0, high);
        p.from = way * (look.rim ? 1 : std::cbrt(wide)) * look.radius;
        break;
      }
      case ParticleLook::Shape::Box:
        // Braces, not parentheses: they evaluate in the same order with every compiler.
        p.from = Vec3{chance() - 0.5f, chance() - 0.5f, chance() - 0.5f} * look.box;
        break;
    }
    p.velocity = way * speed;
    if (space == Space::Local) continue;
    const Transform& transform = GetTransform();
    const Vec3 behind = (before - transform.Position()) * (1 - part);
    p.from = transform.PointToWorld(p.from) + behind;
    p.velocity = Vec3(transform.ToWorld() * Vec4(p.velocity, 0));
    p.size *= transform.Scale().x;
  }
}

ParticleSystem::Moment ParticleSystem::CurrentMoment() const {
  const Transform& transform = GetTransform();
  const Vec3 fall(0, -earth * look.gravity, 0);
  if (space == Space::World) return {fall * transform.Scale().y, nullptr};
  return {glm::inverse(transform.Rotation()) * fall, &transform.ToWorld()};
}

Vec3 ParticleSystem::PlaceOf(const Particle& p, const Moment& now) const {
  Vec3 place = p.from;
  if (look.drag > 0) {
    const float gone = (1 - std::exp(-look.drag * p.age)) / look.drag;
    place += p.velocity * gone + now.fall * ((p.age - gone) / look.drag);
  } else {
    place += p.velocity * p.age + now.fall * (p.age * p.age / 2);
  }
  return now.toWorld ? Vec3(*now.toWorld * Vec4(place, 1)) : place;
}

Vec3 ParticleSystem::WayOf(const Particle& p, const Moment& now) const {
  const float left = std::exp(-look.drag * p.age);
  const Vec3 way = p.velocity * left + now.fall * (look.drag > 0 ? (1 - left) / look.drag : p.age);
  return now.toWorld ? Vec3(*now.toWorld * Vec4(way, 0)) : way;
}

void ParticleSystem::CountEntered() {
  const Moment now = CurrentMoment();
  int entered = 0;
  for (Particle& p : particles) {
    const Vec3 place = PlaceOf(p, now);
    const bool inside =
        std::any_of(areas.begin(), areas.end(), [&](auto& area) { return area && area->Holds(place); });
    entered += inside && !p.inside;
    p.inside = inside;
  }
  if (entered) OnEntered(entered);
}

void ParticleSystem::Draw(DrawList& list) {
  if (particles.empty()) return;
  const Moment now = CurrentMoment();
  const View& view = list.View();
  DrawItem item = Item(list);
  if (sprite) item.page = &sprite->Page();
  const Vec2 whole = sprite ? sprite->Size() : Vec2(1), cell = whole / look.sheet;
  const Box drawn = sprite ? sprite->Drawn() : Box{0, 0, 1, 1};
  const float longer = std::max(cell.x, cell.y), cells = look.sheet.x * look.sheet.y;
  // Local particles turn and scale with their object.
  float roll = 0, grown = 1;
  if (now.toWorld) {
    const Vec3 across((*now.toWorld)[0]);
    roll = std::atan2(glm::dot(across, view.up), glm::dot(across, view.right));
    grown = glm::length(across);
  }
  Vertex* v = list.Quads(item, static_cast<int>(particles.size()));
  for (const Particle& p : particles) {
    const float part = p.age / p.life;
    const float frame = p.frame + (look.frameOverLife.Empty() ? 0 : look.frameOverLife.At(part));
    // Adds 0.001, as rounding can make `frame * cells` slightly smaller than the index of the frame.
    const float number = std::floor(std::clamp(frame * cells + 0.001f, 0.f, cells - 1));
    const float row = std::floor(number / look.sheet.x), column = number - row * look.sheet.x;
    const Vec2 corner(column * cell.x, whole.y - (row + 1) * cell.y);
    const float left = std::max(corner.x, drawn.left), right = std::min(corner.x + cell.x, drawn.Right());
    const float bottom = std::max(corner.y, drawn.bottom), top = std::min(corner.y + cell.y, drawn.Top());
    const Box uv = sprite ? sprite->UvOf({left, bottom, right - left, top - bottom}) : Box{0, 0, 1, 1};

    float angle = roll + glm::radians(p.turn + p.spin * p.age);
    if (look.alongWay) {
      const Vec3 way = WayOf(p, now);
      angle += std::atan2(-glm::dot(way, view.right), glm::dot(way, view.up)) - roll;
    }
    const float size = p.size * grown * Times(look.sizeOverLife, part) / longer;
    const float cosine = std::cos(angle) * size, sine = std::sin(angle) * size;
    const Vec3 across = view.right * cosine + view.up * sine, up = view.up * cosine - view.right * sine;
    const Vec3 place = PlaceOf(p, now);
    Colour colour = GetColour() * p.colour * Along(look.fades, part);
    colour.a *= Times(look.alphaOverLife, part);
    const Rgba bytes = Multiplied(colour, Light());
    for (int i = 0; i < 4; ++i) {
      const Vec2 from = Vec2(i & 1 ? right : left, i & 2 ? top : bottom) - corner - cell / 2.f;
      *v++ = {place + across * from.x + up * from.y,
              {i & 1 ? uv.Right() : uv.left, i & 2 ? uv.Top() : uv.bottom},
              bytes};
    }
  }
}

}  // namespace Engine
