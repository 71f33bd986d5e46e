// A pet's skeleton, and how its head and body shapes bend the one pet that all parts are modelled on.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Pets {

class Figure {
 public:
  struct Bone {
    std::string name;
    int parent = -1;
    Model::Vec3 pivot{0};  // before bending
    int mirror = 0;        // its partner on the other side, or itself
  };

  /// `hatLift` raises the bone Hat over wool.
  Figure(const Model::Line& skeleton, const Model::Line& head, const Model::Line& body, float hatLift);

  const std::vector<Bone>& Bones() const { return bones; }
  /// Throws when there is none.
  int BoneNamed(std::string_view name) const;
  /// Where a point that hangs on this bone comes to lie.
  Model::Vec3 Bent(Model::Vec3 point, int bone) const;
  void Bend(Model::Shape& shape) const;
  /// The other one of a pair, on the partners of its bones.
  Model::Shape Mirrored(const Model::Shape& shape) const;

 private:
  /// How wide something is between two heights: a smooth curve that four values pull on.
  struct Widths {
    float bottom, top, values[4];
    float At(float height) const;
  };
  enum class Bending { Not, Body, Head, Hat, Limb, Leg, Floating };

  Model::Vec3 BentBody(Model::Vec3 point) const;
  Model::Vec3 BentHead(Model::Vec3 point) const;

  Model::Line skeleton;
  std::vector<Bone> bones;
  std::vector<Bending> bendings;
  std::vector<int> anchors;  // of each bone of a limb: the one that the limb hangs on the body with
  Widths headWidths, bodyWidths;
  float headTall, headSquare, headSize, bodyTall, limbs;
  Model::Vec3 neck;
};

}  // namespace Pack::Pets
