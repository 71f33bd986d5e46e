#include "pack/model/copies.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>
#include <random>

#include "pack/model/sweep.h"

namespace Pack::Model {

namespace {

constexpr Vec3 upAxis(0, 1, 0);

int CountOf(const Line& line, float count) {
  if (count < 1 || count > 2000) line.Fail("the number of copies must be from 1 to 2000");
  return int(count);
}

std::vector<Mat4> InRing(const Line& line, const Mat4& own) {
  const std::vector<float> ring = line.Numbers("ring");
  if (ring.size() != 2 && ring.size() != 4)
    line.Fail("expected ring=count,radius or ring=count,radius,from,to");
  std::vector<Mat4> copies;
  for (int i = 0; i < CountOf(line, ring[0]); ++i) {
    const float turn = ring.size() == 4 ? glm::mix(ring[2], ring[3], float(i) / std::max(ring[0] - 1, 1.f))
                                        : 360 * float(i) / ring[0];
    copies.push_back(own * Turned(turn, upAxis) * Moved({0, 0, ring[1]}));
  }
  return copies;
}

std::vector<Mat4> InRow(const Line& line, const Mat4& own) {
  const std::vector<float> row = line.Numbers("row");
  if (row.size() != 4) line.Fail("expected row=count,x,y,z");
  std::vector<Mat4> copies;
  for (int i = 0; i < CountOf(line, row[0]); ++i)
    copies.push_back(Moved(Vec3(row[1], row[2], row[3]) * float(i)) * own);
  return copies;
}

/// Returns a place at each point of along=. With count=, returns that many places at equal distances on a
/// curve through the points, facing along the curve.
std::vector<Mat4> Along(const Line& line, const Mat4& own) {
  const std::string text = line.Text("along"), first = text.substr(0, text.find(' '));
  std::vector<Vec3> points;
  if (std::ranges::count(first, ',') == 2)
    points = line.Points3("along", 1);
  else
    for (const Vec2 point : line.Points2("along", 1)) points.emplace_back(point.x, 0, point.y);
  std::vector<Mat4> copies;
  if (!line.Has("count")) {
    for (const Vec3 point : points) copies.push_back(Moved(point) * own);
    return copies;
  }
  if (points.size() < 2) line.Fail("count= needs at least 2 points in along=");
  points = Soften(points, 12, false);
  std::vector<float> ways{0};
  for (std::size_t i = 1; i < points.size(); ++i)
    ways.push_back(ways.back() + glm::distance(points[i - 1], points[i]));
  const int count = CountOf(line, line.Number("count", 1));
  std::size_t next = 1;
  for (int i = 0; i < count; ++i) {
    const float way = ways.back() * float(i) / float(std::max(count - 1, 1));
    while (next + 1 < points.size() && ways[next] < way) ++next;
    const Vec3 step = points[next] - points[next - 1];
    const float part = (way - ways[next - 1]) / std::max(ways[next] - ways[next - 1], 1e-6f);
    copies.push_back(Moved(points[next - 1] + step * part) *
                     Turned(glm::degrees(std::atan2(step.x, step.z)), upAxis) * own);
  }
  return copies;
}

std::vector<Mat4> Scattered(const Line& line, const Mat4& own) {
  const std::vector<float> scatter = line.Numbers("scatter");
  if (scatter.size() != 4) line.Fail("expected scatter=count,x,z,seed");
  std::mt19937 dice{unsigned(std::abs(scatter[3]))};
  const auto next = [&](float least, float most) {
    return glm::mix(least, most, float(dice() >> 8) / 16777216.f);
  };
  const Vec3 at(own[3]);
  std::vector<Mat4> copies;
  for (int i = 0; i < CountOf(line, scatter[0]); ++i) {
    const float angle = next(0, 6.28f), out = std::sqrt(next(0, 1)), turn = next(0, 360),
                size = next(0.75f, 1.25f);
    const Vec3 spot(std::cos(angle) * out * scatter[1], 0, std::sin(angle) * out * scatter[2]);
    copies.push_back(Moved(at + spot) * Turned(turn, upAxis) * glm::scale(Moved(-at) * own, Vec3(size)));
  }
  return copies;
}

}  // namespace

Mat4 Turned(float degrees, Vec3 axis) { return glm::rotate(Mat4(1), glm::radians(degrees), axis); }
Mat4 Moved(Vec3 way) { return glm::translate(Mat4(1), way); }

Mat4 Placement(const Line& line) {
  std::vector<float> at = line.Numbers("at");
  if (at.size() == 2) at = {at[0], 0, at[1]};  // a place on the ground
  if (!at.empty() && at.size() != 3) line.Fail("expected at=x,y,z or at=x,z");
  const Vec3 size = line.Vector("size", Vec3(1));
  if (size.x * size.y * size.z == 0) line.Fail("size can't be 0");
  return glm::scale(Moved(at.empty() ? Vec3(0) : Vec3(at[0], at[1], at[2])) *
                        Turned(line.Number("turn", 0), upAxis) * Turned(line.Number("tilt", 0), {1, 0, 0}) *
                        Turned(line.Number("lean", 0), {0, 0, 1}),
                    size);
}

std::vector<Mat4> Copies(const Line& line) {
  if (line.Has("ring") + line.Has("row") + line.Has("along") + line.Has("scatter") > 1)
    line.Fail(
        "ring, row, along and scatter can't be combined: put the line into a group that has the other one");
  const Mat4 own = Placement(line);
  std::vector<Mat4> copies = line.Has("ring")      ? InRing(line, own)
                             : line.Has("row")     ? InRow(line, own)
                             : line.Has("along")   ? Along(line, own)
                             : line.Has("scatter") ? Scattered(line, own)
                                                   : std::vector{own};
  if (line.Has("mirror"))
    for (std::size_t i = copies.size(); i-- > 0;)
      copies.push_back(glm::scale(Mat4(1), {-1, 1, 1}) * copies[i]);
  return copies;
}

}  // namespace Pack::Model
