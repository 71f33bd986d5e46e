// Where an object is: position, rotation and size, in its parent and in the world.
#pragma once
#include "engine/base/math.h"

namespace Engine {

class SceneObject;

/// A layout calculates the position of an object. Before Transform returns the position, it calls
/// UpdateLayout().
class ILayout {
 public:
  virtual ~ILayout() = default;
  virtual void UpdateLayout() = 0;
  /// Called when other code sets the local position.
  virtual void SetLocalPosition(Vec3 localPosition) = 0;

  /// Increases whenever objects in a layout may have moved or changed size.
  static std::uint32_t ChangeCount() { return changeCount; }
  static void MarkChanged() { ++changeCount; }

 private:
  static inline constinit std::uint32_t changeCount = 1;
};

/// Values are always up to date when read. An object always moves with its parent.
class Transform {
 public:
  explicit Transform(SceneObject& object) : object(object) {}
  Transform(const Transform&) = delete;
  Transform& operator=(const Transform&) = delete;

  SceneObject& Object() const { return object; }

  Vec3 LocalPosition() const {
    UpdateLayout();
    return position;
  }
  void SetLocalPosition(Vec3 value);
  Quat LocalRotation() const { return rotation; }
  void SetLocalRotation(Quat value);
  /// In degrees, applied about z, then x, then y. Returns the same angles that were set, even above 360.
  Vec3 LocalAngles() const { return angles; }
  void SetLocalAngles(Vec3 degrees);
  Vec3 LocalScale() const { return scale; }
  void SetLocalScale(Vec3 value);
  void SetLocalScale(float value) { SetLocalScale(Vec3(value)); }

  Vec3 Position() const { return Vec3(ToWorld()[3]); }
  void SetPosition(Vec3 value);
  Quat Rotation() const;
  void SetRotation(Quat value);
  Vec3 Angles() const { return ToEuler(Rotation()); }
  void SetAngles(Vec3 degrees) { SetRotation(FromEuler(degrees)); }
  /// The product of the scales of the object and all its parents. Ignores rotations.
  Vec3 Scale() const;

  void Move(Vec3 by) { SetPosition(Position() + by); }
  void LookAt(Vec3 point, Vec3 up = {0, 1, 0});
  Vec3 Right() const { return Rotation() * Vec3(1, 0, 0); }
  Vec3 Up() const { return Rotation() * Vec3(0, 1, 0); }
  Vec3 Forward() const { return Rotation() * Vec3(0, 0, 1); }

  const Mat4& ToWorld() const;
  Vec3 PointToWorld(Vec3 local) const { return Vec3(ToWorld() * Vec4(local, 1)); }
  Vec3 PointToLocal(Vec3 world) const;

  /// Called by the layout that places this object. From then on, reading the position first calls the
  /// layout's UpdateLayout().
  void SetLayout(ILayout* layout) { this->layout = layout; }
  ILayout* Layout() const { return layout; }
  /// For layouts: moves the object without a call of ILayout::SetLocalPosition.
  void PlaceByLayout(Vec3 localPosition);
  void PlaceByLayout(Vec3 localPosition, Quat localRotation, Vec3 localScale);
  /// Marks the matrices of this object and all its descendants as out of date.
  void MarkMoved();
  /// Like MarkMoved, but for an object with a new parent: always marks the descendants, too.
  void MarkReparented() {
    ILayout::MarkChanged();
    matrixOutdated = false;  // or else MarkMoved() would skip the descendants
    MarkMoved();
  }
  /// A number that changes when the object or one of its ancestors moves. After a change, it may miss further
  /// moves until ToWorld() is called.
  std::uint32_t Version() const { return version; }

 private:
  friend class SceneObject;
  // For SceneObject::Describe.
  static Vec3& PositionField(SceneObject& o);
  static Vec3& AnglesField(SceneObject& o);
  static Vec3& ScaleField(SceneObject& o);
  const Transform* Parent() const;
  void UpdateLayout() const {
    if (layout) layout->UpdateLayout();
  }

  SceneObject& object;
  Vec3 position{0}, angles{0}, scale{1};
  Quat rotation{1, 0, 0, 0};
  ILayout* layout = nullptr;
  std::uint32_t version = 0;
  mutable bool matrixOutdated = true;  // the matrices of this object and its descendants are out of date
  mutable Mat4 toWorld{1};
};

}  // namespace Engine
