#include "engine/animate/tween.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

using Floats = std::array<float, 4>;

/// All running tweens, oldest first.
class Tweens {
 public:
  struct Motion {
    Tween::Value value;
    std::uint32_t number = 0;
    double since = 0;
    float delay = 0, seconds = 0;
    Ease ease = Ease::Linear;
    Floats from{}, to{}, punch{};
    int vibrato = 0;
    bool wobbles = false, turns = false, begun = false, over = false;
    Listener<> onStart, onDone;

    /// Returns the value at a point of the tween: `part` is 0 at the start, and 1 at the end.
    Floats At(float part) const;
  };

  static Tweens& Running() { return State::Part<Tweens>(); }
  Tweens() { motions.reserve(64); }  // more than any screen uses, so it never grows during play

  Motion& Add(const Tween::Value& value, float seconds) {
    Motion& m = motions.emplace_back();
    m.value = value;
    m.number = ++lastNumber;
    m.since = Frame::Time();
    m.seconds = seconds;
    return m;
  }
  /// Null when the tween is over.
  Motion* Find(std::uint32_t number) {
    const auto found = std::lower_bound(motions.begin(), motions.end(), number,
                                        [](auto& m, std::uint32_t n) { return m.number < n; });
    const bool runs =
        found != motions.end() && found->number == number && !found->over && found->value.target;
    return runs ? &*found : nullptr;
  }
  /// Where the value will be when its motion ends undisturbed.
  Floats Goal(const Tween::Value& value) const {
    for (auto& m : motions)
      if (m.begun && !m.over && m.value.Same(value)) return m.to;
    Floats now{};
    value.read(*value.target, now.data());
    return now;
  }
  void Stop(std::uint32_t number, bool complete) {
    Motion* m = Find(number);
    if (!m) return;
    m->over = true;
    const Motion last = *m;
    // Once a Tween::Punch has begun, it must end at `to`. Otherwise, the object would stay out of shape.
    if (last.wobbles ? last.begun : complete) last.value.write(*last.value.target, last.to.data());
    if (complete) Tell(last, last.onDone);
  }
  void Step() {
    const std::size_t n = motions.size();  // tweens started during this step wait for the next one
    for (std::size_t i = 0; i < n; ++i)
      if (Find(motions[i].number)) Step(i);
    std::erase_if(motions, [](auto& m) { return m.over || !m.value.target; });
  }

  std::vector<Motion> motions;

 private:
  void Step(std::size_t i);
  bool Begin(std::size_t i);
  static void Tell(const Motion& m, const Listener<>& listener) {
    Guarded(m.value.object.Get(), [&] { listener(); });
  }
  std::uint32_t lastNumber = 0;
};

Floats Tweens::Motion::At(float part) const {
  if (part >= 1) return to;
  Floats now;
  const float eased = Eased(ease, part);
  // A whole number of half swings, so that the swinging ends smoothly.
  const float swings = std::max(2.f, std::round(static_cast<float>(vibrato) * seconds));
  const float wave = wobbles ? std::sin(part * swings * 3.14159265f) * (1 - part) : 0;
  for (std::size_t i = 0; i < now.size(); ++i) now[i] = Lerp(from[i], to[i], eased) + punch[i] * wave;
  return now;
}

bool Tweens::Begin(std::size_t i) {
  const std::uint32_t number = motions[i].number;
  if (motions[i].wobbles) motions[i].to = Goal(motions[i].value);
  for (auto& other : motions)
    if (other.begun && other.number != number && other.value.Same(motions[i].value)) other.over = true;
  motions[i].begun = true;
  const Motion first = motions[i];
  Tell(first, first.onStart);
  if (!Find(number)) return false;
  Motion& m = motions[i];
  m.value.read(*m.value.target, m.from.data());
  if (m.wobbles) m.from = m.to;
  if (m.turns) m.from[0] = m.to[0] - std::remainder(m.to[0] - m.from[0], 360.f);
  return true;
}

void Tweens::Step(std::size_t i) {
  const double passed = Frame::Time() - motions[i].since - static_cast<double>(motions[i].delay);
  if (passed < 0 || (!motions[i].begun && !Begin(i))) return;
  Motion& m = motions[i];
  const float part = m.seconds > 0 ? static_cast<float>(passed) / m.seconds : 1;
  m.over = part >= 1;
  const Motion now = m;  // a copy, as the calls below may add motions
  now.value.write(*now.value.target, now.At(part).data());
  if (now.over) Tell(now, now.onDone);
}

namespace {
Vec3 Place(SceneObject& o) { return o.GetTransform().Position(); }
void SetPlace(SceneObject& o, Vec3 to) { o.GetTransform().SetPosition(to); }
Vec3 LocalPlace(SceneObject& o) { return o.GetTransform().LocalPosition(); }
void SetLocalPlace(SceneObject& o, Vec3 to) { o.GetTransform().SetLocalPosition(to); }
Vec3 LocalScale(SceneObject& o) { return o.GetTransform().LocalScale(); }
void SetLocalScale(SceneObject& o, Vec3 to) { o.GetTransform().SetLocalScale(to); }
float Degrees(SceneObject& o) { return o.GetTransform().LocalAngles().z; }
void SetDegrees(SceneObject& o, float to) {
  const Vec3 angles = o.GetTransform().LocalAngles();
  o.GetTransform().SetLocalAngles({angles.x, angles.y, to});
}
}  // namespace

Tween Tween::Start(const Value& value, const void* to, float seconds) {
  auto& m = Tweens::Running().Add(value, seconds);
  std::memcpy(m.to.data(), to, sizeof(float) * static_cast<std::size_t>(value.floats));
  Tween tween;
  tween.number = m.number;
  return tween;
}

Tween Tween::Move(SceneObject& o, Vec3 to, float seconds) { return Change<Place, SetPlace>(o, to, seconds); }
Tween Tween::MoveLocal(SceneObject& o, Vec3 to, float seconds) {
  return Change<LocalPlace, SetLocalPlace>(o, to, seconds);
}
Tween Tween::Scale(SceneObject& o, Vec3 to, float seconds) {
  return Change<LocalScale, SetLocalScale>(o, to, seconds);
}

Tween Tween::Turn(SceneObject& o, float to, float seconds) {
  const Tween tween = Change<Degrees, SetDegrees>(o, to, seconds);
  Tweens::Running().motions.back().turns = true;
  return tween;
}

Tween Tween::ScaleFrom(SceneObject& o, Vec3 from, float seconds) {
  const Value value = ValueOf<LocalScale, SetLocalScale, SceneObject, Vec3>(o);
  const Floats own = Tweens::Running().Goal(value);
  o.GetTransform().SetLocalScale(from);
  return Start(value, own.data(), seconds);
}

Tween Tween::Punch(SceneObject& o, Vec3 by, float seconds, int vibrato) {
  const Tween tween = Change<LocalScale, SetLocalScale>(o, Vec3(1), seconds);
  auto& m = Tweens::Running().motions.back();
  m.wobbles = true;
  m.punch = {by.x, by.y, by.z};
  m.vibrato = vibrato;
  return tween;
}

Tween& Tween::Delay(float seconds) {
  if (auto* m = Tweens::Running().Find(number)) m->delay = seconds;
  return *this;
}
Tween& Tween::Ease(Engine::Ease ease) {
  if (auto* m = Tweens::Running().Find(number)) m->ease = ease;
  return *this;
}
Tween& Tween::OnStart(const Listener<>& listener) {
  if (auto* m = Tweens::Running().Find(number)) m->onStart = listener;
  return *this;
}
Tween& Tween::OnDone(const Listener<>& listener) {
  if (auto* m = Tweens::Running().Find(number)) m->onDone = listener;
  return *this;
}

bool Tween::Running() const { return Tweens::Running().Find(number) != nullptr; }
void Tween::Stop(bool complete) { Tweens::Running().Stop(number, complete); }

bool Tween::Running(const SceneObject& object) {
  for (auto& m : Tweens::Running().motions)
    if (!m.over && m.value.object.Get() == &object) return true;
  return false;
}
void Tween::Stop(const SceneObject& object, bool complete) {
  auto& all = Tweens::Running();
  const std::size_t n = all.motions.size();
  for (std::size_t i = 0; i < n; ++i)
    if (all.motions[i].value.object.Get() == &object) all.Stop(all.motions[i].number, complete);
}

void Tween::Step() { Tweens::Running().Step(); }

}  // namespace Engine
