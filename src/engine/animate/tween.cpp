#include "engine/animate/tween.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

using Floats = std::array<float, 4>;

/// All running tweens, oldest first.
class Tweens {
 public:
  struct Movement {
    Tween::Property property;
    std::uint32_t number = 0;
    double createdAt = 0;
    float delay = 0, seconds = 0;
    Ease ease = Ease::Linear;
    Floats from{}, to{};
    Floats swingSize{};           // of a punch, which swings around `to`
    int halfSwingsPerSecond = 0;  // of a punch
    bool isPunch = false, isTurn = false, hasBegun = false, isOver = false;
    Listener<> onStart, onDone;

    /// Returns the value when this fraction of the tween's time has passed.
    Floats ValueAt(float fraction) const;
    float SwingAt(float fraction) const;
    void SetStartValue();
  };

  static Tweens& All() { return State::Get<Tweens>(); }
  Tweens() { movements.reserve(64); }  // more than any screen uses, so it never grows during play

  Movement& Add(const Tween::Property& property, float seconds) {
    Movement& added = movements.emplace_back();
    added.property = property;
    added.number = ++lastNumber;
    added.createdAt = Frame::Time();
    added.seconds = seconds;
    return added;
  }
  /// Null when the tween is over.
  Movement* Find(std::uint32_t number) {
    const auto found = std::lower_bound(movements.begin(), movements.end(), number,
                                        [](auto& m, std::uint32_t wanted) { return m.number < wanted; });
    const bool isRunning =
        found != movements.end() && found->number == number && !found->isOver && found->property.target;
    return isRunning ? &*found : nullptr;
  }
  /// Returns the value that the object will have when its present tween is done. Without a tween, returns the
  /// present value.
  Floats FinalValue(const Tween::Property& property) const {
    for (auto& m : movements)
      if (m.hasBegun && !m.isOver && m.property.IsSameAs(property)) return m.to;
    Floats present{};
    property.read(*property.target, present.data());
    return present;
  }
  void Stop(std::uint32_t number, bool complete) {
    Movement* found = Find(number);
    if (!found) return;
    found->isOver = true;
    const Movement stopped = *found;  // a copy, as the calls below may add movements
    // Once a Tween::PunchScale has begun, it must end at `to`. Otherwise, the object would stay out of shape.
    const bool jumpsToEnd = stopped.isPunch ? stopped.hasBegun : complete;
    if (jumpsToEnd) stopped.property.write(*stopped.property.target, stopped.to.data());
    if (complete) CallListener(stopped, stopped.onDone);
  }
  void StepAll() {
    const std::size_t count = movements.size();  // tweens started during this step wait for the next one
    for (std::size_t i = 0; i < count; ++i)
      if (Find(movements[i].number)) Step(i);
    std::erase_if(movements, [](auto& m) { return m.isOver || !m.property.target; });
  }

  std::vector<Movement> movements;

 private:
  void Step(std::size_t index);
  bool Begin(std::size_t index);
  void ReplaceEarlierTween(Movement& starting);
  static void CallListener(const Movement& movement, const Listener<>& listener) {
    CatchAndLog(movement.property.object.Get(), [&] { listener(); });
  }
  std::uint32_t lastNumber = 0;
};

Floats Tweens::Movement::ValueAt(float fraction) const {
  if (fraction >= 1) return to;
  Floats result;
  const float progress = Eased(ease, fraction);
  const float swing = isPunch ? SwingAt(fraction) : 0;  // a punch swings around its final value
  for (std::size_t i = 0; i < result.size(); ++i)
    result[i] = Lerp(from[i], to[i], progress) + swingSize[i] * swing;
  return result;
}

/// Returns how far a punch has swung, from -1 to 1. It swings to both sides, and less and less until the end.
float Tweens::Movement::SwingAt(float fraction) const {
  // A whole number of half swings, so that the swinging ends smoothly.
  const float halfSwings = std::max(2.f, std::round(static_cast<float>(halfSwingsPerSecond) * seconds));
  return std::sin(fraction * halfSwings * 3.14159265f) * (1 - fraction);
}

/// Starts a movement after its delay. Returns false if OnStart has stopped the tween.
bool Tweens::Begin(std::size_t index) {
  ReplaceEarlierTween(movements[index]);
  movements[index].hasBegun = true;
  const Movement copy = movements[index];  // as OnStart may add movements, so that the list is reallocated
  CallListener(copy, copy.onStart);
  if (!Find(copy.number)) return false;
  movements[index].SetStartValue();  // the index still fits, as StepAll only removes movements at its end
  return true;
}

/// Ends an earlier tween of the same property.
void Tweens::ReplaceEarlierTween(Movement& starting) {
  // A punch ends at the value to which the earlier tween leads, or else at the present one.
  if (starting.isPunch) starting.to = FinalValue(starting.property);
  for (auto& other : movements)
    if (other.hasBegun && &other != &starting && other.property.IsSameAs(starting.property))
      other.isOver = true;
}

void Tweens::Movement::SetStartValue() {
  if (isPunch) {
    from = to;  // swings around the final value
    return;
  }
  property.read(*property.target, from.data());
  if (isTurn) {
    const float shorterWay = std::remainder(to[0] - from[0], 360.f);  // from -180 to 180 degrees
    from[0] = to[0] - shorterWay;
  }
}

void Tweens::Step(std::size_t index) {
  const double passed =
      Frame::Time() - movements[index].createdAt - static_cast<double>(movements[index].delay);
  // Returns if the delay isn't over yet, or if OnStart has stopped the tween.
  if (passed < 0 || (!movements[index].hasBegun && !Begin(index))) return;
  Movement& stepped = movements[index];
  const float fraction = stepped.seconds > 0 ? static_cast<float>(passed) / stepped.seconds : 1;
  stepped.isOver = fraction >= 1;
  const Movement copy = stepped;  // as the calls below may add movements
  copy.property.write(*copy.property.target, copy.ValueAt(fraction).data());
  if (copy.isOver) CallListener(copy, copy.onDone);
}

namespace {
Vec3 WorldPosition(SceneObject& o) { return o.GetTransform().Position(); }
void SetWorldPosition(SceneObject& o, Vec3 position) { o.GetTransform().SetPosition(position); }
Vec3 LocalPosition(SceneObject& o) { return o.GetTransform().LocalPosition(); }
void SetLocalPosition(SceneObject& o, Vec3 position) { o.GetTransform().SetLocalPosition(position); }
Vec3 LocalScale(SceneObject& o) { return o.GetTransform().LocalScale(); }
void SetLocalScale(SceneObject& o, Vec3 scale) { o.GetTransform().SetLocalScale(scale); }
float AngleAboutZ(SceneObject& o) { return o.GetTransform().LocalAngles().z; }
void SetAngleAboutZ(SceneObject& o, float degrees) {
  const Vec3 angles = o.GetTransform().LocalAngles();
  o.GetTransform().SetLocalAngles({angles.x, angles.y, degrees});
}
}  // namespace

/// `to` points to as many floats as the property has.
Tween Tween::Start(const Property& property, const void* to, float seconds) {
  auto& movement = Tweens::All().Add(property, seconds);
  std::memcpy(movement.to.data(), to, sizeof(float) * static_cast<std::size_t>(property.floatCount));
  Tween tween;
  tween.number = movement.number;
  return tween;
}

Tween Tween::Move(SceneObject& o, Vec3 to, float seconds) {
  return Change<WorldPosition, SetWorldPosition>(o, to, seconds);
}
Tween Tween::MoveLocal(SceneObject& o, Vec3 to, float seconds) {
  return Change<LocalPosition, SetLocalPosition>(o, to, seconds);
}
Tween Tween::Scale(SceneObject& o, Vec3 to, float seconds) {
  return Change<LocalScale, SetLocalScale>(o, to, seconds);
}

Tween Tween::Turn(SceneObject& o, float toDegrees, float seconds) {
  const Tween tween = Change<AngleAboutZ, SetAngleAboutZ>(o, toDegrees, seconds);
  Tweens::All().movements.back().isTurn = true;  // the movement that Change has added
  return tween;
}

Tween Tween::ScaleFrom(SceneObject& o, Vec3 from, float seconds) {
  const Property property = PropertyOf<LocalScale, SetLocalScale, SceneObject, Vec3>(o);
  const Floats ownScale = Tweens::All().FinalValue(property);
  o.GetTransform().SetLocalScale(from);
  return Start(property, ownScale.data(), seconds);
}

Tween Tween::PunchScale(SceneObject& o, Vec3 by, float seconds, int vibrato) {
  // The target of 1 is provisional: Begin() replaces it by the object's own scale.
  const Tween tween = Change<LocalScale, SetLocalScale>(o, Vec3(1), seconds);
  auto& movement = Tweens::All().movements.back();  // added by Change
  movement.isPunch = true;
  movement.swingSize = {by.x, by.y, by.z};
  movement.halfSwingsPerSecond = vibrato;
  return tween;
}

Tween& Tween::Delay(float seconds) {
  if (auto* movement = Tweens::All().Find(number)) movement->delay = seconds;
  return *this;
}
Tween& Tween::Ease(Engine::Ease ease) {
  if (auto* movement = Tweens::All().Find(number)) movement->ease = ease;
  return *this;
}
Tween& Tween::OnStart(const Listener<>& listener) {
  if (auto* movement = Tweens::All().Find(number)) movement->onStart = listener;
  return *this;
}
Tween& Tween::OnDone(const Listener<>& listener) {
  if (auto* movement = Tweens::All().Find(number)) movement->onDone = listener;
  return *this;
}

bool Tween::IsRunning() const { return Tweens::All().Find(number) != nullptr; }
void Tween::Stop(bool complete) { Tweens::All().Stop(number, complete); }

bool Tween::IsRunning(const SceneObject& object) {
  for (auto& movement : Tweens::All().movements)
    if (!movement.isOver && movement.property.object.Get() == &object) return true;
  return false;
}
void Tween::Stop(const SceneObject& object, bool complete) {
  auto& tweens = Tweens::All();
  const std::size_t count = tweens.movements.size();  // leaves out tweens that OnDone starts
  for (std::size_t i = 0; i < count; ++i)
    if (tweens.movements[i].property.object.Get() == &object)
      tweens.Stop(tweens.movements[i].number, complete);
}

void Tween::Step() { Tweens::All().StepAll(); }

}  // namespace Engine
