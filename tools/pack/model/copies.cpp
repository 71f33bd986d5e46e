#include "pack/model/copies.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>
#include <random>

#include "pack/model/sweep.h"

namespace Pack::Model {

namespace {

constexpr Vec3 upAxis(0, 1, 0);

int ToCount(const TextLine& line, float number) {
  if (number < 1 || number > 2000) line.Fail("the number of copies must be from 1 to 2000");
  return int(number);
}

/// Reads ring=count,radius. Returns transforms on a circle around `placement`, all facing outward. With
/// ring=count,radius,from,to they are on an arc between these angles.
std::vector<Mat4> CopiesInRing(const TextLine& line, const Mat4& placement) {
  const std::vector<float> ring = line.Numbers("ring");
  if (ring.size() != 2 && ring.size() != 4)
    line.Fail("expected ring=count,radius or ring=count,radius,from,to");
  const float count = ring[0], radius = ring[1];
  const bool isWholeCircle = ring.size() == 2;
  std::vector<Mat4> copies;
  for (int i = 0; i < ToCount(line, count); ++i) {
    // An arc has a copy at each of its ends. On a whole circle, both ends are the same place.
    const float degrees = isWholeCircle ? 360 * float(i) / count
                                        : glm::mix(ring[2], ring[3], float(i) / std::max(count - 1, 1.f));
    copies.push_back(placement * Rotation(degrees, upAxis) * Translation({0, 0, radius}));
  }
  return copies;
}

/// Reads row=count,x,y,z. Returns transforms in a straight row that begins at `placement`. x,y,z is the step
/// from one to the next.
std::vector<Mat4> CopiesInRow(const TextLine& line, const Mat4& placement) {
  const std::vector<float> row = line.Numbers("row");
  if (row.size() != 4) line.Fail("expected row=count,x,y,z");
  const Vec3 step(row[1], row[2], row[3]);
  std::vector<Mat4> copies;
  for (int i = 0; i < ToCount(line, row[0]); ++i) copies.push_back(Translation(step * float(i)) * placement);
  return copies;
}

/// Reads the points of along=. A point without a height is on the ground.
std::vector<Vec3> PointsAlong(const TextLine& line) {
  const std::string text = line.Text("along"), firstPoint = text.substr(0, text.find(' '));
  if (std::ranges::count(firstPoint, ',') == 2) return line.Points3("along", 1);
  std::vector<Vec3> points;
  for (const Vec2 point : line.Points2("along", 1)) points.emplace_back(point.x, 0, point.y);
  return points;
}

/// Returns `count` transforms at equal distances on a curve through the points, facing along the curve.
std::vector<Mat4> CopiesOnCurve(const std::vector<Vec3>& points, int count, const Mat4& placement) {
  const std::vector<Vec3> curve = SmoothCurve(points, /*steps=*/12, /*closed=*/false);
  std::vector<float> distances{0};  // from the start to each point, along the curve
  for (std::size_t i = 1; i < curve.size(); ++i)
    distances.push_back(distances.back() + glm::distance(curve[i - 1], curve[i]));
  std::vector<Mat4> copies;
  std::size_t next = 1;  // the curve's point after the copy
  for (int i = 0; i < count; ++i) {
    const float distance = distances.back() * float(i) / float(std::max(count - 1, 1));
    while (next + 1 < curve.size() && distances[next] < distance) ++next;
    const Vec3 step = curve[next] - curve[next - 1];
    const float fraction =
        (distance - distances[next - 1]) / std::max(distances[next] - distances[next - 1], 1e-6f);
    const float degrees = glm::degrees(std::atan2(step.x, step.z));  // turns the z axis along the step
    copies.push_back(Translation(curve[next - 1] + step * fraction) * Rotation(degrees, upAxis) * placement);
  }
  return copies;
}

/// Puts a copy at each point of along=. With count=, puts that many copies on a curve through the points.
std::vector<Mat4> CopiesAlong(const TextLine& line, const Mat4& placement) {
  const std::vector<Vec3> points = PointsAlong(line);
  if (line.Has("count")) {
    if (points.size() < 2) line.Fail("count= needs at least 2 points in along=");
    return CopiesOnCurve(points, ToCount(line, line.Number("count", 1)), placement);
  }
  std::vector<Mat4> copies;
  for (const Vec3 point : points) copies.push_back(Translation(point) * placement);
  return copies;
}

/// Reads scatter=count,x,z,seed. Returns random transforms within an ellipse around `placement` with the
/// radii x and z. They are always the same for a seed.
std::vector<Mat4> ScatteredCopies(const TextLine& line, const Mat4& placement) {
  const std::vector<float> scatter = line.Numbers("scatter");
  if (scatter.size() != 4) line.Fail("expected scatter=count,x,z,seed");
  std::mt19937 generator{unsigned(std::abs(scatter[3]))};
  // Returns a number between both. Uses no standard distribution, as its numbers depend on the library.
  const auto random = [&](float least, float most) {
    return glm::mix(least, most, float(generator() >> 8) / 16777216.f);
  };
  const float radiusX = scatter[1], radiusZ = scatter[2];
  const Vec3 centre(placement[3]);
  // At 0,0,0, a copy stays in its place when it is resized and turned.
  const Mat4 atOrigin = Translation(-centre) * placement;
  std::vector<Mat4> copies;
  for (int i = 0; i < ToCount(line, scatter[0]); ++i) {
    const float angle = random(0, 6.28f);
    const float distance = std::sqrt(random(0, 1));  // the root spreads the copies evenly over the area
    const float degrees = random(0, 360), size = random(0.75f, 1.25f);
    const Vec3 offset(std::cos(angle) * distance * radiusX, 0, std::sin(angle) * distance * radiusZ);
    const Mat4 resized = glm::scale(atOrigin, Vec3(size));
    copies.push_back(Translation(centre + offset) * Rotation(degrees, upAxis) * resized);
  }
  return copies;
}

/// Returns the copies that the line asks for, without their mirror images.
std::vector<Mat4> CopiesOnOneSide(const TextLine& line) {
  const Mat4 placement = Placement(line);
  if (line.Has("ring")) return CopiesInRing(line, placement);
  if (line.Has("row")) return CopiesInRow(line, placement);
  if (line.Has("along")) return CopiesAlong(line, placement);
  if (line.Has("scatter")) return ScatteredCopies(line, placement);
  return {placement};
}

}  // namespace

Mat4 Rotation(float degrees, Vec3 axis) { return glm::rotate(Mat4(1), glm::radians(degrees), axis); }
Mat4 Translation(Vec3 offset) { return glm::translate(Mat4(1), offset); }

Mat4 Placement(const TextLine& line) {
  std::vector<float> at = line.Numbers("at");
  if (at.size() == 2) at = {at[0], 0, at[1]};  // a place on the ground
  if (!at.empty() && at.size() != 3) line.Fail("expected at=x,y,z or at=x,z");
  const Vec3 size = line.Vector("size", Vec3(1));
  if (size.x * size.y * size.z == 0) line.Fail("size can't be 0");
  return glm::scale(Translation(at.empty() ? Vec3(0) : Vec3(at[0], at[1], at[2])) *
                        Rotation(line.Number("turn", 0), upAxis) *
                        Rotation(line.Number("tilt", 0), {1, 0, 0}) *
                        Rotation(line.Number("lean", 0), {0, 0, 1}),
                    size);
}

std::vector<Mat4> Copies(const TextLine& line) {
  if (line.Has("ring") + line.Has("row") + line.Has("along") + line.Has("scatter") > 1)
    line.Fail(
        "ring, row, along and scatter can't be combined: put the line into a group that has the other one");
  std::vector<Mat4> copies = CopiesOnOneSide(line);
  if (!line.Has("mirror")) return copies;
  std::vector<Mat4> mirrored;
  for (const Mat4& copy : copies) mirrored.push_back(glm::scale(Mat4(1), {-1, 1, 1}) * copy);
  // The last one comes first, so that an arc that ends near x = 0 continues on the other side.
  copies.insert(copies.end(), mirrored.rbegin(), mirrored.rend());
  return copies;
}

bool IsMirrored(const TextLine& line, std::size_t copy, std::size_t copyCount) {
  return line.Has("mirror") && copy >= copyCount / 2;  // Copies() puts them into the second half
}

}  // namespace Pack::Model
