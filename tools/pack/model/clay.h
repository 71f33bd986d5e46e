// Lumps that flow into each other, and the skin over them: lawns, crowns, pets.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

/// Lies in a space of its own, so a ball may be an egg and a disc may lean.
struct Lump {
  enum class Form { Ball, Limb, Disc, Box };

  Form form = Form::Ball;
  Mat4 place{1}, inverse{1};
  float scale = 1;     // the smallest of its space
  Vec3 radius{1};      // disc: radius and half its height; limb: radius at both ends; box: half its sides
  Vec3 to{0};          // limb: its other end, seen from the first
  float round = 0.2f;  // disc and box: radius of the rim
  float blend = 0.1f;  // how wide it flows into what is there already
  bool carve = false;  // takes away instead
  int bone = 0;

  float Distance(Vec3 point) const;
};

class Clay {
 public:
  std::vector<Lump> lumps;

  /// Around all that isn't carved.
  Bounds Box() const;
  /// `cell` is about the length of its edges.
  Shape Skin(float cell) const;
  /// Ties a vertex to the two bones whose lumps are nearest.
  void Follow(Vertex& vertex) const;

 private:
  float Distance(Vec3 point) const;
  /// The vertex of the skin that is nearest to a point, which it leaves by a cell at most.
  Vertex Settle(Vec3 point, float cell) const;
  /// Without the lumps that have no say within `reach` of the point.
  Clay Near(Vec3 point, float reach) const;
};

}  // namespace Pack::Model
