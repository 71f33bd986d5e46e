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

/// Returns the radius of the thing that this bone moves. Returns 0 if the radius is large, as the bone then
/// moves a whole swarm of small things.
float RadiusOfThing(const Piece& piece, int bone) {
  constexpr float swarmRadius = 2;
  Model::Bounds box;
  for (const Model::Vertex& vertex : piece.shape.vertices)
    if (vertex.bones[0] == bone) box.Add(vertex.at);
  const Vec3 size = box.Empty() ? Vec3(0) : box.Size();
  const float radius = std::max({size.x, size.y, size.z}) / 2;
  return radius < swarmRadius ? radius : 0;
}

/// Returns the +Motion behaviour of a moving part. Its keywords are those of the model's text, in the game's
/// units and directions.
std::string MotionText(const Piece::Extra& part) {
  const Model::Line& line = part.line;
  const float sideSign = glm::determinant(part.transform) < 0 ? -1.f : 1.f;  // -1 for a mirrored part
  std::string text = " +Motion every=" + ToText(line.Number("every", 4)) +
                     " phase=" + ToText(line.Number("phase", 0) + part.phase);
  const auto add = [&](const char* key, Vec3 factor) {
    if (line.Has(key)) text += std::string(" ") + key + '=' + ToText(line.Vector(key, Vec3(0)) * factor);
  };
  // The game's z axis points the other way. This reverses turns about x and y, and shifts along z. Mirroring
  // a part at x = 0 reverses turns about y and z, and shifts along x.
  for (const char* rotation : {"spin", "sway"}) add(rotation, {-1, -sideSign, sideSign});
  for (const char* offset : {"bob", "drift"}) add(offset, Vec3(sideSign, 1, -1) * ScaleOf(part.transform));
  add("swell", Vec3(1));
  for (const char* curve : {"curve", "grow"})
    if (line.Has(curve)) text += std::string(" ") + curve + "=[" + line.Text(curve) + ']';
  if (line.Has("from"))  // the part starts to move when this many majors are built
    text += " strength=0 +StartsWithMajor major=" + std::to_string(int(line.Number("from", 0)));
  return text;
}

/// Returns the object for a light, a shadow or another template. `local` is its transform relative to the
/// parent.
std::string ExtraText(const Piece::Extra& extra, const Mat4& local) {
  const Model::Line& line = extra.line;
  const float size = ScaleOf(extra.transform);
  if (line.head == "light")
    return "new Lamp " + PoseText(local) + " +Lamp reach=" + ToText(line.Number("reach", 3) * size) +
           " halo=" + ToText(line.Number("halo", 1) * size) + " colour=" + ToHex(extra.colour) +
           " flicker=" + ToText(line.Number("flicker", 0));
  if (line.head == "shadow") {
    const Vec3 radius = line.Vector("r", Vec3(1)) * size;  // two radii: along x, and along z
    return "new Shadow " + PoseText(local) + " scale=" + ToText({radius.x, 1, radius.y}) +
           " +BlobShadow radius=1";
  }
  if (!line.Has("from")) line.Fail("missing template: from=…");
  return "new Object from=" + line.Text("from") + ' ' + PoseText(local) + " scale=" + ToText(size);
}

/// Returns the part that this bone moves. Bone 0 has none, as it moves the whole model.
const Piece::Extra& PartOfBone(const Piece& piece, int bone) {
  return piece.movingParts[std::size_t(bone - 1)];
}

/// Returns the template's lines for the objects that move with the bone: lights, shadows and other moving
/// parts, with what moves with those. Writes the path of each moving part into `bonePaths`.
std::string ObjectsOfBone(const Piece& piece, bool shrinksNearCamera, int bone, int indentation,
                          std::vector<std::string>& bonePaths) {
  const Mat4 toBone = bone ? glm::inverse(WithoutScale(PartOfBone(piece, bone).transform)) : Mat4(1);
  const std::string indent(std::size_t(indentation) * 2, ' ');
  std::string text;
  for (const Piece::Extra& extra : piece.extras)
    if (extra.bone == bone) text += indent + ExtraText(extra, toBone * extra.transform) + '\n';
  for (int child = 1; child <= int(piece.movingParts.size()); ++child) {
    const Piece::Extra& part = PartOfBone(piece, child);
    if (part.bone != bone) continue;
    const std::string name = "Part" + std::to_string(child);
    bonePaths[std::size_t(child)] = bone ? bonePaths[std::size_t(bone)] + '/' + name : name;
    text += indent + "new " + name + ' ' + PoseText(toBone * WithoutScale(part.transform)) + MotionText(part);
    if (const float radius = shrinksNearCamera ? RadiusOfThing(piece, child) : 0; radius > 0)
      text += " +GivesWayToCamera radius=" + ToText(radius);
    text += '\n' + ObjectsOfBone(piece, shrinksNearCamera, child, indentation + 1, bonePaths);
  }
  return text;
}

/// Returns the largest distance that a moving part can travel from its rest position.
float FarthestMotion(const Piece& piece) {
  float farthestFromPivots = 0;
  for (const Model::Vertex& vertex : piece.shape.vertices) {
    // The sum for its own part and for the parts that move this one. transform[3] is a part's pivot.
    float fromPivots = 0;
    for (int bone = vertex.bones[0]; bone > 0; bone = PartOfBone(piece, bone).bone)
      fromPivots += glm::distance(vertex.at, Vec3(PartOfBone(piece, bone).transform[3]));
    farthestFromPivots = std::max(farthestFromPivots, fromPivots);
  }
  float farthestShift = 0;
  for (const Piece::Extra& part : piece.movingParts)
    farthestShift =
        std::max(farthestShift, ScaleOf(part.transform) * (glm::length(part.line.Vector("bob", Vec3(0))) +
                                                           glm::length(part.line.Vector("drift", Vec3(0)))));
  return 2 * farthestFromPivots + farthestShift;  // half a turn moves a point to the other side of its pivot
}

}  // namespace

/// Computes the angles in which the game applies them: first about z, then x, then y.
std::string PoseText(const Mat4& transform) {
  const Mat4 m = Model::ToEngine(WithoutScale(transform));
  // m[0], m[1] and m[2] are the directions of the turned axes. The z axis, m[2], leaves its place only by
  // turns about x and y, and so shows these. If the z axis points straight up or down, turns about y and z do
  // the same. Then use only y.
  const bool isVertical = std::abs(m[2][1]) >= 0.9999f;
  const Vec3 angles(std::asin(std::clamp(-m[2][1], -1.f, 1.f)),
                    isVertical ? std::atan2(-m[0][2], m[0][0]) : std::atan2(m[2][0], m[2][2]),
                    isVertical ? 0 : std::atan2(m[0][1], m[1][1]));
  return "pos=" + ToText(Vec3(m[3])) + " turn=" + ToText(glm::degrees(angles));
}

void Transform(Piece& piece, const Mat4& transform) {
  const Model::Shape oldShape = std::exchange(piece.shape, {});
  piece.shape.Add(oldShape, transform);
  for (auto* extras : {&piece.extras, &piece.movingParts})
    for (Piece::Extra& extra : *extras) extra.transform = transform * extra.transform;
}

std::string AddMeshObject(const Piece& piece, const Model::Kit& kit, const MeshObject& object,
                          Product& product) {
  std::vector<std::string> bonePaths(piece.movingParts.size() + 1, ".");  // the object itself is bone 0
  const std::string carriedObjects =
      ObjectsOfBone(piece, object.shrinksNearCamera, 0, object.indentation + 1, bonePaths);
  std::string line = std::string(std::size_t(object.indentation) * 2, ' ') + object.lineStart;
  if (piece.shape.indices.empty()) return line + '\n' + carriedObjects;

  Model::PackOptions options{.margin = FarthestMotion(piece)};
  line += " +SkinnedRenderer mesh=" + object.meshPath;
  if (!piece.movingParts.empty()) {
    options.bones.emplace_back(1);
    for (const Piece::Extra& part : piece.movingParts) options.bones.push_back(WithoutScale(part.transform));
    line += " bones=[";
    for (const std::string& path : bonePaths) line += path + ' ';
    line.back() = ']';
  }
  product.Add(object.meshPath, Engine::AssetKind::Mesh, Model::PackMesh(piece.shape, kit.Palette(), options));
  return line + '\n' + carriedObjects;
}

}  // namespace Pack::Islands
