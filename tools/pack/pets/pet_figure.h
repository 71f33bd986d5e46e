// A pet's skeleton. All parts are designed for one standard pet, and then bent to fit this pet's head and
// body.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Pets {

class Figure {
 public:
  struct Bone {
    std::string name;
    int parent = -1;
    Model::Vec3 pivot{0};  // position on the standard pet, before Bend() deforms it
    int mirror = 0;        // index of the same bone on the other side; a middle bone has its own index
  };

  /// `hatLift` raises the bone Hat, so that a hat sits on top of the wool.
  Figure(const Model::TextLine& skeleton, const Model::TextLine& head, const Model::TextLine& body,
         float hatLift);

  const std::vector<Bone>& Bones() const { return bones; }
  /// Throws if no bone has this name.
  int BoneNamed(std::string_view name) const;
  /// Returns where a point of the standard pet is on this pet. `bone` is the bone that moves the point.
  Model::Vec3 FromStandardPet(Model::Vec3 point, int bone) const;
  void Bend(Model::Shape& shape) const;
  /// Returns the mirror image of the shape, which moves with the bones of the other side.
  Model::Shape Mirrored(const Model::Shape& shape) const;

 private:
  /// How the width changes from `bottom` to `top`. `values` are the control values of a Bézier curve.
  struct Widths {
    float bottom, top, values[4];
    float At(float height) const;
  };
  enum class Bending { None, Body, Head, Hat, Limb, Leg, Floating };

  Model::Vec3 BendWithBody(Model::Vec3 point) const;
  Model::Vec3 BendWithHead(Model::Vec3 point) const;
  Model::Vec3 BendLimbAnchor(Model::Vec3 anchor) const;
  Model::Vec3 MoveWithLimb(Model::Vec3 point, Model::Vec3 anchor) const;
  Model::Vec3 MoveWithHat(Model::Vec3 point, Model::Vec3 anchor) const;
  Model::Vec3 AnchorOnStandardPet(int bone) const;

  Model::TextLine skeleton;
  std::vector<Bone> bones;
  std::vector<Bending> bendings;
  std::vector<int> anchors;  // for each bone, the index of the bone that joins its limb to the body
  Widths headWidths, bodyWidths;
  float headHeight, headSquareness, headSize, bodyHeight, limbSize;
  Model::Vec3 neck;
};

}  // namespace Pack::Pets
