#include "pack/pets/pet_figure.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>

namespace Pack::Pets {

using Model::Vec3;

namespace {
// Heights on the standard pet, for which all parts are designed.
constexpr float bellyBottom = 0.1f, hips = 0.2f, waist = 0.45f, chin = 0.72f, faceMiddle = 1.11f,
                crown = 1.55f, hatRim = crown - 0.15f;

void ReadWidths(const Model::TextLine& part, float (&values)[4]) {
  const std::vector<float> widths = part.Numbers("wide");
  if (widths.size() != 4) part.Fail("wide: expected 4 numbers, from the bottom to the top");
  std::ranges::copy(widths, values);
}

/// Returns where a squarer head moves a point of the face: away from the face's middle, but only at the
/// corners of the face.
Vec3 StretchCorners(Vec3 point, float squareness) {
  const float x = point.x, y = point.y - faceMiddle;
  // 1 or -1 at the corners of the face, and 0 straight above, below and beside its middle. With the 0.05, it
  // is also small near the middle.
  const float diagonal = 2 * x * y / (x * x + y * y + 0.05f);
  const float stretch = 1 + squareness * diagonal * diagonal;
  return {x * stretch, faceMiddle + y * stretch, point.z};
}
}  // namespace

float Figure::Widths::At(float height) const {
  const float t = std::clamp((height - bottom) / (top - bottom), 0.f, 1.f), u = 1 - t;
  return values[0] * u * u * u + values[1] * 3 * u * u * t + values[2] * 3 * u * t * t +
         values[3] * t * t * t;
}

Figure::Figure(const Model::TextLine& skeleton, const Model::TextLine& head, const Model::TextLine& body,
               float hatLift)
    : skeleton(skeleton),
      headWidths{chin, crown, {}},
      bodyWidths{bellyBottom, chin, {}},
      headHeight(head.Number("tall", 1)),
      headSquareness(head.Number("square", 0)),
      headSize(body.Number("headSize", 1)),
      bodyHeight(body.Number("tall", 1)),
      limbSize(body.Number("limbs", 1)) {
  ReadWidths(head, headWidths.values);
  ReadWidths(body, bodyWidths.values);
  const std::pair<std::string_view, Bending> bendingsByName[] = {
      {"body", Bending::Body}, {"head", Bending::Head}, {"hat", Bending::Hat},
      {"limb", Bending::Limb}, {"leg", Bending::Leg},   {"floating", Bending::Floating}};
  for (const Model::TextLine& line : skeleton.children) {
    line.AllowOnly({"on at bends"});
    const int number = int(bones.size()), parent = line.Has("on") ? BoneNamed(line.Text("on")) : -1;
    Bending bending = parent < 0 ? Bending::None : bendings[std::size_t(parent)];
    if (line.Has("bends")) {
      const auto found =
          std::ranges::find(bendingsByName, line.Text("bends"), [](auto& pair) { return pair.first; });
      if (found == std::end(bendingsByName))
        line.Fail("bends: expected body, head, hat, limb, leg or floating, got \"" + line.Text("bends") +
                  '"');
      bending = found->second;
    }
    const Vec3 lift(0, bending == Bending::Hat ? hatLift : 0, 0);
    bones.push_back({line.head, parent, line.Vector("at", Vec3(0)) + lift, number});
    bendings.push_back(bending);
    anchors.push_back(line.Has("bends") || parent < 0 ? number : anchors[std::size_t(parent)]);
  }
  // The right arm is named "armR". It and the bone "arm" get each other's index.
  for (Bone& bone : bones)
    if (skeleton.FindChild(bone.name + 'R'))
      std::swap(bone.mirror, bones[std::size_t(BoneNamed(bone.name + 'R'))].mirror);
  neck = bones[std::size_t(BoneNamed("Head"))].pivot;
}

int Figure::BoneNamed(std::string_view name) const {
  const auto found = std::ranges::find(bones, name, &Bone::name);
  if (found == bones.end())
    skeleton.Fail("missing bone " + std::string(name) + "; it must come before the bones that use it");
  return int(found - bones.begin());
}

/// Returns where a point on the standard pet's body is on this pet. This pet's body may be wider and taller,
/// but its hips are at the same height.
Vec3 Figure::BendWithBody(Vec3 p) const {
  const float widthFactor = bodyWidths.At(p.y);
  return {p.x * widthFactor, p.y > hips ? hips + (p.y - hips) * bodyHeight : p.y,
          p.z * glm::mix(1.f, widthFactor, 0.8f)};
}

/// Returns where a point on the standard pet's head is on this pet. This pet's head may be wider, taller and
/// squarer, and moves with the neck.
Vec3 Figure::BendWithHead(Vec3 p) const {
  const Vec3 squarer = StretchCorners(p, headSquareness);
  const float widthFactor = headWidths.At(p.y);
  const float depthFactor = glm::mix(1.f, widthFactor, 0.4f);  // a wide head is also deeper, but less so
  // Relative to the neck, which is at x = 0 and z = 0.
  const Vec3 fromNeck(squarer.x * widthFactor, (squarer.y - neck.y) * headHeight, squarer.z * depthFactor);
  return BendWithBody(neck) + fromNeck * headSize;
}

/// Returns where a limb joins the body of this pet. A wide belly also pushes limbs outward that are above it,
/// so these get the width of the waist.
Vec3 Figure::BendLimbAnchor(Vec3 anchor) const {
  const Vec3 belly = BendWithBody({anchor.x, std::min(anchor.y, waist), anchor.z});
  return {belly.x, BendWithBody(anchor).y, belly.z};
}

/// Returns where a point of a limb is on this pet. A limb keeps its form: it only changes in size, and moves
/// with its anchor, where it joins the body.
Vec3 Figure::MoveWithLimb(Vec3 point, Vec3 anchor) const {
  return BendLimbAnchor(anchor) + (point - anchor) * limbSize;
}

/// Returns where a point of a hat is on this pet. A hat keeps its form, but is as wide as the head at its
/// rim. It moves with its anchor, where it sits on the head.
Vec3 Figure::MoveWithHat(Vec3 point, Vec3 anchor) const {
  const float headWidth = headWidths.At(hatRim);
  return BendWithHead(anchor) + (point - anchor) * headSize * headWidth;
}

/// Returns where the bone's limb or hat joins the body or the head. Like all pivots, this is a point on the
/// standard pet.
Vec3 Figure::AnchorOnStandardPet(int bone) const {
  const int anchorBone = anchors[std::size_t(bone)];
  return bones[std::size_t(anchorBone)].pivot;
}

/// The parts of all pets are modelled on one standard pet, and then moved to where this pet has them.
Vec3 Figure::FromStandardPet(Vec3 point, int bone) const {
  const Vec3 anchor = AnchorOnStandardPet(bone);
  switch (bendings[std::size_t(bone)]) {
    case Bending::Body: return BendWithBody(point);
    case Bending::Head: return BendWithHead(point);
    case Bending::Hat: return MoveWithHat(point, anchor);
    case Bending::Limb: return MoveWithLimb(point, anchor);
    case Bending::Leg: {
      const Vec3 moved = MoveWithLimb(point, anchor);
      return {moved.x, point.y, moved.z};  // at the old height, so that the feet stay on the ground
    }
    case Bending::Floating: return point + BendWithBody(neck) - neck;  // moves with the neck
    default: return point;
  }
}

/// Moves all vertices to their places on this pet, and turns their normals along.
void Figure::Bend(Model::Shape& shape) const {
  constexpr float step = 0.02f;
  for (Model::Vertex& vertex : shape.vertices) {
    const int bone = vertex.bones[0];
    const Vec3 bentPoint = FromStandardPet(vertex.at, bone);
    glm::mat3 stretch;  // how the space around this point is bent, from three points nearby
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 nearby = vertex.at;
      nearby[axis] += step;
      stretch[axis] = (FromStandardPet(nearby, bone) - bentPoint) / step;
    }
    // With this matrix, normals stay at right angles to the bent surface.
    const glm::mat3 normalMatrix = glm::transpose(glm::inverse(stretch));
    vertex.at = bentPoint;
    vertex.normal = Model::NormalisedOr(normalMatrix * vertex.normal, vertex.normal);
    vertex.outlineDirection =
        Model::NormalisedOr(normalMatrix * vertex.outlineDirection, vertex.outlineDirection);
  }
}

Model::Shape Figure::Mirrored(const Model::Shape& shape) const {
  Model::Shape mirrored;
  mirrored.Add(shape, glm::scale(Model::Mat4(1), {-1, 1, 1}));
  for (Model::Vertex& vertex : mirrored.vertices)
    for (int& bone : vertex.bones) bone = bones[std::size_t(bone)].mirror;
  return mirrored;
}

}  // namespace Pack::Pets
