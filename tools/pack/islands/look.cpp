#include "pack/islands/look.h"

#include <cmath>
#include <glm/mat3x3.hpp>

#include "pack/islands/templates.h"
#include "pack/model/pack_mesh.h"

namespace Pack::Islands {

namespace {

using Model::Mat4, Model::Piece, Model::Vec3, Model::Vec4;

/// Removes scale, shear and mirroring.
Mat4 Rigid(const Mat4& place) {
  const Vec3 y = glm::normalize(Vec3(place[1])), x = glm::normalize(glm::cross(y, Vec3(place[2])));
  return {Vec4(x, 0), Vec4(y, 0), Vec4(glm::cross(x, y), 0), place[3]};
}

float SizeOf(const Mat4& place) { return glm::length(Vec3(place[1])); }

/// Returns the radius of the thing that this bone moves. Returns 0 if the radius is large, as the bone then
/// moves a whole swarm of small things.
float RadiusOfThing(const Piece& piece, int bone) {
  constexpr float swarm = 2;
  Model::Bounds box;
  for (const Model::Vertex& vertex : piece.shape.vertices)
    if (vertex.bones[0] == bone) box.Add(vertex.at);
  const Vec3 size = box.Empty() ? Vec3(0) : box.Size();
  const float radius = std::max({size.x, size.y, size.z}) / 2;
  return radius < swarm ? radius : 0;
}

std::string MotionWords(const Piece::Extra& part) {
  const Model::Line& line = part.line;
  const float side = glm::determinant(part.place) < 0 ? -1.f : 1.f;  // a mirrored part moves the other way
  std::string words = " +Motion every=" + Figure(line.Number("every", 4)) +
                      " phase=" + Figure(line.Number("phase", 0) + part.phase);
  const auto add = [&](const char* key, Vec3 factor) {
    if (line.Has(key)) words += std::string(" ") + key + '=' + Figures(line.Vector(key, Vec3(0)) * factor);
  };
  for (const char* turning : {"spin", "sway"}) add(turning, {-1, -side, side});
  for (const char* way : {"bob", "drift"}) add(way, Vec3(side, 1, -1) * SizeOf(part.place));
  add("swell", Vec3(1));
  for (const char* curve : {"curve", "grow"})
    if (line.Has(curve)) words += std::string(" ") + curve + "=[" + line.Text(curve) + ']';
  if (line.Has("from"))
    words += " strength=0 +StartsWithMajor major=" + std::to_string(int(line.Number("from", 0)));
  return words;
}

std::string ExtraLine(const Piece::Extra& extra, const Mat4& local) {
  const Model::Line& line = extra.line;
  const float size = SizeOf(extra.place);
  if (line.head == "light")
    return "new Lamp " + Standing(local) + " +Lamp reach=" + Figure(line.Number("reach", 3) * size) +
           " halo=" + Figure(line.Number("halo", 1) * size) + " colour=" + Hex(extra.colour) +
           " flicker=" + Figure(line.Number("flicker", 0));
  if (line.head == "shadow") {
    const Vec3 radius = line.Vector("r", Vec3(1)) * size;
    return "new Shadow " + Standing(local) + " scale=" + Figures({radius.x, 1, radius.y}) +
           " +BlobShadow radius=1";
  }
  if (!line.Has("from")) line.Fail("missing template: from=…");
  return "new Object from=" + line.Text("from") + ' ' + Standing(local) + " scale=" + Figure(size);
}

/// Returns the template's lines for the objects that move with the bone. Writes the path of each moving part
/// into `paths`.
std::string Carried(const Piece& piece, bool flies, int bone, int depth, std::vector<std::string>& paths) {
  const Mat4 toBone = bone ? glm::inverse(Rigid(piece.moving[std::size_t(bone - 1)].place)) : Mat4(1);
  const std::string indent(std::size_t(depth) * 2, ' ');
  std::string text;
  for (const Piece::Extra& extra : piece.extras)
    if (extra.bone == bone) text += indent + ExtraLine(extra, toBone * extra.place) + '\n';
  for (std::size_t i = 0; i < piece.moving.size(); ++i) {
    const Piece::Extra& part = piece.moving[i];
    if (part.bone != bone) continue;
    const std::string name = "Part" + std::to_string(i + 1);
    paths[i + 1] = bone ? paths[std::size_t(bone)] + '/' + name : name;
    text += indent + "new " + name + ' ' + Standing(toBone * Rigid(part.place)) + MotionWords(part);
    if (const float radius = flies ? RadiusOfThing(piece, int(i + 1)) : 0; radius > 0)
      text += " +GivesWayToCamera radius=" + Figure(radius);
    text += '\n' + Carried(piece, flies, int(i + 1), depth + 1, paths);
  }
  return text;
}

/// Returns the largest distance that a moving part can travel from its rest position.
float Margin(const Piece& piece) {
  float margin = 0;
  for (const Model::Vertex& vertex : piece.shape.vertices) {
    float way = 0;
    for (int bone = vertex.bones[0]; bone > 0; bone = piece.moving[std::size_t(bone - 1)].bone)
      way += glm::distance(vertex.at, Vec3(piece.moving[std::size_t(bone - 1)].place[3]));
    margin = std::max(margin, way);
  }
  float longest = 0;
  for (const Piece::Extra& part : piece.moving)
    longest = std::max(longest, SizeOf(part.place) * (glm::length(part.line.Vector("bob", Vec3(0))) +
                                                      glm::length(part.line.Vector("drift", Vec3(0)))));
  return 2 * margin + longest;
}

}  // namespace

std::string Standing(const Mat4& place) {
  const Mat4 m = Model::ToEngine(Rigid(place));
  const bool upright = std::abs(m[2][1]) < 0.9999f;
  const Vec3 angles(std::asin(std::clamp(-m[2][1], -1.f, 1.f)),
                    upright ? std::atan2(m[2][0], m[2][2]) : std::atan2(-m[0][2], m[0][0]),
                    upright ? std::atan2(m[0][1], m[1][1]) : 0);
  return "pos=" + Figures(Vec3(m[3])) + " turn=" + Figures(glm::degrees(angles));
}

void Move(Piece& piece, const Mat4& by) {
  const Model::Shape before = std::exchange(piece.shape, {});
  piece.shape.Add(before, by);
  for (auto* extras : {&piece.extras, &piece.moving})
    for (Piece::Extra& extra : *extras) extra.place = by * extra.place;
}

std::string AddLook(const Piece& piece, const Model::Kit& kit, const LookText& text, Product& product) {
  std::vector<std::string> paths(piece.moving.size() + 1, ".");
  const std::string carried = Carried(piece, text.flies, 0, text.depth + 1, paths);
  std::string line = std::string(std::size_t(text.depth) * 2, ' ') + text.object;
  if (piece.shape.indices.empty()) return line + '\n' + carried;

  Model::PackOptions options{.margin = Margin(piece)};
  line += " +SkinnedRenderer mesh=" + text.mesh;
  if (!piece.moving.empty()) {
    options.bones.emplace_back(1);
    for (const Piece::Extra& part : piece.moving) options.bones.push_back(Rigid(part.place));
    line += " bones=[";
    for (const std::string& path : paths) line += path + ' ';
    line.back() = ']';
  }
  product.Add(text.mesh, Engine::AssetKind::Mesh, Model::PackMesh(piece.shape, kit.Palette(), options));
  return line + '\n' + carried;
}

}  // namespace Pack::Islands
