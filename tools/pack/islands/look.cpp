#include "pack/islands/look.h"

#include <cmath>
#include <glm/mat3x3.hpp>

#include "pack/islands/templates.h"
#include "pack/model/pack_mesh.h"

namespace Pack::Islands {

namespace {

using Model::Mat4, Model::Piece, Model::Vec3, Model::Vec4;

/// Removes scale, shear and mirroring.
Mat4 WithoutScale(const Mat4& transform) {
  const Vec3 y = glm::normalize(Vec3(transform[1])), x = glm::normalize(glm::cross(y, Vec3(transform[2])));
  return {Vec4(x, 0), Vec4(y, 0), Vec4(glm::cross(x, y), 0), transform[3]};
}

float ScaleOf(const Mat4& transform) { return glm::length(Vec3(transform[1])); }

/// Returns the radius of the part of the mesh that this bone moves.
float RadiusMovedBy(int bone, const Piece& piece) {
  Model::Bounds box;
  for (const Model::Vertex& vertex : piece.shape.vertices)
    if (vertex.bones[0] == bone) box.Add(vertex.at);
  const Vec3 size = box.Empty() ? Vec3(0) : box.Size();
  return std::max({size.x, size.y, size.z}) / 2;
}

/// Returns the behaviour that shrinks a flying thing, such as a bird, when it is near the camera. Otherwise
/// the thing would hide the island. Empty if the bone moves nothing that needs this.
std::string GivesWayText(const Piece& piece, int bone) {
  constexpr float minSwarmRadius = 2;
  const float radius = RadiusMovedBy(bone, piece);
  const bool isSwarm = radius >= minSwarmRadius;  // many small things with gaps between them hide little
  if (radius == 0 || isSwarm) return "";
  return " +GivesWayToCamera radius=" + ToText(radius);
}

/// Returns 1 for each axis that has the same direction in the game as in the model's text, and -1 for each
/// that has the opposite direction.
Vec3 AxisSigns(const Piece::Extra& part) {
  // The game doesn't mirror objects. For a mirrored part, WithoutScale() has reversed the x axis instead.
  const bool isMirrored = glm::determinant(part.transform) < 0;
  return {isMirrored ? -1 : 1, 1, -1};  // the game's z axis always points the other way
}

/// Converts a distance along each axis from the model's text to the game's directions and units.
Vec3 ToGameShift(Vec3 shift, const Piece::Extra& part) {
  return shift * AxisSigns(part) * ScaleOf(part.transform);
}

/// Converts an angle about each axis from the model's text to the game's directions.
Vec3 ToGameTurn(Vec3 angles, const Piece::Extra& part) {
  // A turn about an axis moves points along the other two. If just one of these is reversed, so is the turn.
  const Vec3 signs = AxisSigns(part);
  return angles * Vec3(signs.y * signs.z, signs.x * signs.z, signs.x * signs.y);
}

/// With from=3 in its line, a part stands still until the player has built the island's third major, which is
/// a large upgrade. Returns the text for this, or an empty one.
std::string DelayedStartText(const Model::TextLine& line) {
  if (!line.Has("from")) return "";
  const int major = int(line.Number("from", 0));
  // At first, the part's +Motion has no strength.
  return " strength=0 +StartsWithMajor major=" + std::to_string(major);
}

/// Returns the +Motion behaviour of a moving part. It has the keywords of the part's `move` line, with values
/// in the game's units and directions.
std::string MotionText(const Piece::Extra& part) {
  const Model::TextLine& line = part.line;
  std::string text = " +Motion every=" + ToText(line.Number("every", 4)) +
                     " phase=" + ToText(line.Number("phase", 0) + part.phase);
  const auto add = [&](const std::string& key, const std::string& value) { text += ' ' + key + '=' + value; };
  for (const char* turn : {"spin", "sway"})
    if (line.Has(turn)) add(turn, ToText(ToGameTurn(line.Vector(turn, Vec3(0)), part)));
  for (const char* shift : {"bob", "drift"})
    if (line.Has(shift)) add(shift, ToText(ToGameShift(line.Vector(shift, Vec3(0)), part)));
  if (line.Has("swell")) add("swell", ToText(line.Vector("swell", Vec3(0))));
  for (const char* curve : {"curve", "grow"})
    if (line.Has(curve)) add(curve, '[' + line.Text(curve) + ']');
  return text + DelayedStartText(line);
}

/// Returns the object for a light, a shadow or another template. `pose` is its position and rotation relative
/// to its parent: "pos=… turn=…".
std::string ExtraText(const Piece::Extra& extra, const std::string& pose) {
  const Model::TextLine& line = extra.line;
  const float size = ScaleOf(extra.transform);
  if (line.head == "light")
    return "new Lamp " + pose + " +Lamp reach=" + ToText(line.Number("reach", 3) * size) +
           " halo=" + ToText(line.Number("halo", 1) * size) + " colour=" + ToHex(extra.colour) +
           " flicker=" + ToText(line.Number("flicker", 0));
  if (line.head == "shadow") {
    const Vec3 radius = line.Vector("r", Vec3(1)) * size;  // two radii: along x, and along z
    return "new Shadow " + pose + " scale=" + ToText({radius.x, 1, radius.y}) + " +BlobShadow radius=1";
  }
  if (!line.Has("from")) line.Fail("missing template: from=…");
  return "new Object from=" + line.Text("from") + ' ' + pose + " scale=" + ToText(size);
}

/// Returns the part that this bone moves. Bone 0 has none, as it moves the whole model.
const Piece::Extra& PartOfBone(const Piece& piece, int bone) {
  return piece.movingParts[std::size_t(bone - 1)];
}

/// Returns the name of the object that moves the bone.
std::string NameOfBone(int bone) { return "Part" + std::to_string(bone); }

/// Returns the path of the object that moves the bone, such as "Part1/Part2". Bone 0 is the model's own
/// object.
std::string PathOfBone(const Piece& piece, int bone) {
  if (bone == 0) return ".";
  const int parentBone = PartOfBone(piece, bone).parentBone;
  return parentBone ? PathOfBone(piece, parentBone) + '/' + NameOfBone(bone) : NameOfBone(bone);
}

/// Returns the transform from the model's space to that of the object that moves the bone. Such an object is
/// never scaled.
Mat4 ToSpaceOfBone(const Piece& piece, int bone) {
  if (bone == 0) return Mat4(1);
  return glm::inverse(WithoutScale(PartOfBone(piece, bone).transform));
}

/// Returns the object for a moving part: its bone follows this object. `toParent` converts from the model's
/// space to that of the object's parent.
std::string MovingPartText(const Piece& piece, int bone, const Mat4& toParent, bool shrinksNearCamera) {
  const Piece::Extra& part = PartOfBone(piece, bone);
  const std::string text =
      "new " + NameOfBone(bone) + ' ' + PoseText(toParent * WithoutScale(part.transform)) + MotionText(part);
  return shrinksNearCamera ? text + GivesWayText(piece, bone) : text;
}

/// Returns the lines for all objects that a moving part carries: lights, shadows and other moving parts, with
/// all that these carry. `bone` is the number of the part, or 0 for the whole model.
std::string CarriedObjects(const Piece& piece, bool shrinksNearCamera, int bone, int indentation) {
  const Mat4 toParent = ToSpaceOfBone(piece, bone);
  const std::string indent(std::size_t(indentation) * 2, ' ');
  std::string text;
  for (const Piece::Extra& extra : piece.extras)
    if (extra.parentBone == bone)
      text += indent + ExtraText(extra, PoseText(toParent * extra.transform)) + '\n';
  const int lastPart = int(piece.movingParts.size());
  for (int part = 1; part <= lastPart; ++part) {
    if (PartOfBone(piece, part).parentBone != bone) continue;
    text += indent + MovingPartText(piece, part, toParent, shrinksNearCamera) + '\n';
    text += CarriedObjects(piece, shrinksNearCamera, part, indentation + 1);
  }
  return text;
}

/// Returns which objects move the bones of the mesh: the model's own object for bone 0, and then the object
/// of each moving part. Empty if nothing moves.
std::string BonesText(const Piece& piece) {
  if (piece.movingParts.empty()) return "";
  std::string paths = PathOfBone(piece, 0);
  for (int bone = 1; bone <= int(piece.movingParts.size()); ++bone) paths += ' ' + PathOfBone(piece, bone);
  return " bones=[" + paths + ']';
}

/// Returns the longest distance that a vertex can move when parts turn, if each part makes half a turn.
float LongestMoveByTurning(const Piece& piece) {
  float farthest = 0;
  for (const Model::Vertex& vertex : piece.shape.vertices) {
    // The vertex turns about the pivot of its part. If another part carries this part, the vertex also turns
    // about the pivot of that one, and so on.
    float distanceFromPivots = 0;
    for (int bone = vertex.bones[0]; bone > 0; bone = PartOfBone(piece, bone).parentBone) {
      const Vec3 pivot(PartOfBone(piece, bone).transform[3]);
      distanceFromPivots += glm::distance(vertex.at, pivot);
    }
    farthest = std::max(farthest, distanceFromPivots);
  }
  return 2 * farthest;  // half a turn moves a point to the other side of its pivot
}

/// Returns the longest distance that a part shifts relative to its parent.
float LongestShift(const Piece& piece) {
  float farthest = 0;
  for (const Piece::Extra& part : piece.movingParts) {
    const float bob = glm::length(part.line.Vector("bob", Vec3(0))),
                drift = glm::length(part.line.Vector("drift", Vec3(0)));
    farthest = std::max(farthest, ScaleOf(part.transform) * (bob + drift));
  }
  return farthest;
}

/// Returns how far moving parts can leave the box around the resting mesh. This is only an estimate.
float MotionMargin(const Piece& piece) {
  // A part and its parent can both shift, but only the longer shift counts here. The margin is large enough
  // anyway, as hardly any part makes half a turn.
  return LongestMoveByTurning(piece) + LongestShift(piece);
}

/// Returns where the objects that move the mesh's bones are at rest. Empty if nothing moves.
std::vector<Mat4> RestPosesOfBones(const Piece& piece) {
  if (piece.movingParts.empty()) return {};
  std::vector<Mat4> poses{Mat4(1)};  // bone 0 is the whole model
  // The game's objects for moving parts have no scale: the mesh already has its final size.
  for (const Piece::Extra& part : piece.movingParts) poses.push_back(WithoutScale(part.transform));
  return poses;
}

/// Returns the angles of a rotation in radians. The game first turns by z, then by x, and then by y.
Vec3 AnglesOf(const Mat4& rotation) {
  const Vec3 xAxis(rotation[0]), yAxis(rotation[1]), zAxis(rotation[2]);  // after the rotation
  const float aboutX = std::asin(std::clamp(-zAxis.y, -1.f, 1.f));
  // If the z axis points straight up or down, turns about y and about z have the same effect. Use only y.
  const bool isVertical = std::abs(zAxis.y) >= 0.9999f;
  if (isVertical) return {aboutX, std::atan2(-xAxis.z, xAxis.x), 0};
  return {aboutX, std::atan2(zAxis.x, zAxis.z), std::atan2(xAxis.y, yAxis.y)};
}

}  // namespace

std::string PoseText(const Mat4& transform) {
  const Mat4 pose = Model::ToEngine(WithoutScale(transform));
  return "pos=" + ToText(Vec3(pose[3])) + " turn=" + ToText(glm::degrees(AnglesOf(pose)));
}

void Transform(Piece& piece, const Mat4& transform) {
  const Model::Shape oldShape = std::exchange(piece.shape, {});
  piece.shape.Add(oldShape, transform);
  for (auto* extras : {&piece.extras, &piece.movingParts})
    for (Piece::Extra& extra : *extras) extra.transform = transform * extra.transform;
}

std::string MeshObjectText(const Piece& piece, const MeshObject& object) {
  std::string text = std::string(std::size_t(object.indentation) * 2, ' ') + object.lineStart;
  const bool hasMesh = !piece.shape.indices.empty();
  if (hasMesh) text += " +SkinnedRenderer mesh=" + object.meshPath + BonesText(piece);
  return text + '\n' + CarriedObjects(piece, object.shrinksNearCamera, /*bone=*/0, object.indentation + 1);
}

void AddMesh(const Piece& piece, const Model::Kit& kit, const std::string& path, Product& product) {
  if (piece.shape.indices.empty()) return;
  const Model::PackOptions options{.bones = RestPosesOfBones(piece), .margin = MotionMargin(piece)};
  product.Add(path, Engine::AssetKind::Mesh, Model::PackMesh(piece.shape, kit.Palette(), options));
}

}  // namespace Pack::Islands
