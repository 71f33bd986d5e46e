// Short movements that code starts: move, turn, scale, punch.
//
//   glide = Tween::Move(rack, target, 0.5f).Ease(Ease::OutCubic).OnDone(Listen<&Rack::Arrived>(this));
#pragma once
#include <cstring>
#include <functional>

#include "engine/animate/ease.h"
#include "engine/base/listener.h"
#include "engine/scene/scene_object.h"

namespace Engine {

/// Controls a movement, which runs in game time. A new tween ends earlier tweens of the same property. If the
/// object is destroyed, the tween ends without OnDone. Calls to a finished tween do nothing.
class Tween {
 public:
  Tween() = default;
  static Tween Move(SceneObject& object, Vec3 to, float seconds);  // `to` is in world space
  static Tween MoveLocal(SceneObject& object, Vec3 to, float seconds);
  /// Turns about the z axis, the shorter way round.
  static Tween Turn(SceneObject& object, float toDegrees, float seconds);
  static Tween Scale(SceneObject& object, Vec3 to, float seconds);
  /// Sets the scale to `from` at once, then changes it back to the object's own scale.
  static Tween ScaleFrom(SceneObject& object, Vec3 from, float seconds);
  /// Makes the object swell and shrink by up to `by`, and less with each swing. `vibrato` is the number of
  /// half swings per second.
  static Tween PunchScale(SceneObject& object, Vec3 by, float seconds, int vibrato = 10);
  /// Animates any value of up to four floats, such as the size of a bar:
  ///   Tween::Change<&Rect::Size, &Rect::SetSize>(bar, Vec2(300, 40), 0.5f);
  template <auto Read, auto Write, std::derived_from<Tracked> T, class V>
  static Tween Change(T& target, V to, float seconds);

  Tween& Delay(float seconds);
  Tween& Ease(Engine::Ease ease);
  Tween& OnStart(const Listener<>& listener);  // after the delay
  Tween& OnDone(const Listener<>& listener);

  bool IsRunning() const;
  /// Stops the movement where it is or, with `complete`, jumps to the end and calls OnDone.
  void Stop(bool complete = false);
  static bool IsRunning(const SceneObject& object);
  static void Stop(const SceneObject& object, bool complete = false);

 private:
  friend class Animation;
  friend class Tweens;
  struct Property {
    Ref<Tracked> target;
    Ref<SceneObject> object;
    void (*read)(Tracked&, float*) = nullptr;
    void (*write)(Tracked&, const float*) = nullptr;
    int floatCount = 0;
    bool IsSameAs(const Property& other) const { return target == other.target && write == other.write; }
  };
  template <auto Read, auto Write, class T, class V>
  static Property PropertyOf(T& target);
  static Tween Start(const Property& property, const void* to, float seconds);
  static void Step();

  std::uint32_t number = 0;
};

template <auto Read, auto Write, class T, class V>
Tween::Property Tween::PropertyOf(T& target) {
  static_assert(std::is_trivially_copyable_v<V> && sizeof(V) <= 16 && sizeof(V) % sizeof(float) == 0);
  Property property;
  property.target = &target;
  if constexpr (std::derived_from<T, Behaviour>)
    property.object = &target.Object();
  else
    property.object = &target;
  property.read = [](Tracked& t, float* to) {
    const V now = std::invoke(Read, static_cast<T&>(t));
    std::memcpy(to, &now, sizeof now);
  };
  property.write = [](Tracked& t, const float* from) {
    V now;
    std::memcpy(&now, from, sizeof now);
    std::invoke(Write, static_cast<T&>(t), now);
  };
  property.floatCount = sizeof(V) / sizeof(float);
  return property;
}

template <auto Read, auto Write, std::derived_from<Tracked> T, class V>
Tween Tween::Change(T& target, V to, float seconds) {
  return Start(PropertyOf<Read, Write, T, V>(target), &to, seconds);
}

}  // namespace Engine
