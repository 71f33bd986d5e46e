// Makes smooth surfaces from lumps of clay that flow into each other, for lawns, treetops and pets.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

/// A piece of clay. Its transform can stretch a ball into an egg, or tilt a disc.
struct Lump {
  enum class Form { Ball, Limb, Disc, Box };

  Form form = Form::Ball;
  Mat4 transform{1}, inverse{1};
  float scale = 1;     // the smallest scale factor in `transform`
  Vec3 radius{1};      // disc: radius and half its height; limb: radius at both ends; box: half its sides
  Vec3 to{0};          // limb: its other end, relative to the first
  float round = 0.2f;  // disc and box: radius of the rounded edges
  float blend = 0.1f;  // width of the soft transition to the earlier lumps in Clay::lumps
  bool carve = false;  // removes clay instead of adding it
  int bone = 0;

  float Distance(Vec3 point) const;
};

class Clay {
 public:
  std::vector<Lump> lumps;

  /// Returns a box around all lumps, except those that remove clay.
  Bounds Box() const;
  /// Makes the surface from triangles whose sides are about as long as `cell`.
  Shape MakeSurface(float cell) const;
  /// Attaches a vertex to two bones: those that move the nearest lumps.
  void AttachToBones(Vertex& vertex) const;

 private:
  struct DistanceAndSlope {
    float distance;  // to the surface; negative inside
    Vec3 slope;      // how much the distance grows per unit along each axis, so it points outward
  };

  float Distance(Vec3 point) const;
  DistanceAndSlope MeasureAround(Vec3 point) const;
  /// Moves a point to the surface, by `cell` at most, and returns it as a vertex.
  Vertex MoveToSurface(Vec3 point, float cell) const;
  /// A copy with only the lumps that matter within `reach` of the point.
  Clay LumpsNear(Vec3 point, float reach) const;
};

}  // namespace Pack::Model
