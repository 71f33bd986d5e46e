#include "engine/render/debug_lines.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
struct Line {
  Vec3 from, to;
  Colour colour;
  double until;
  bool seen = false;
};
struct Lines {
  std::vector<Line> all;
  bool shown = false;
};
constexpr float pixels = 3;  // the width of a line
}  // namespace

void DebugLine(Vec3 from, Vec3 to, Colour colour, float seconds) {
  auto& lines = State::Part<Lines>();
  if (lines.shown) lines.all.push_back({from, to, colour, Frame::Time() + double(seconds)});
}

void DebugLines::Show(bool show) {
  auto& lines = State::Part<Lines>();
  lines.shown = show;
  if (!show) lines.all.clear();
}

bool DebugLines::Shown() { return State::Part<Lines>().shown; }

void DebugLines::Draw(DrawList& list) {
  auto& lines = State::Part<Lines>().all;
  // Removes old lines. Lines of this frame stay, as a screenshot draws the frame a second time.
  std::erase_if(lines, [](const Line& line) { return line.seen && line.until < Frame::Time(); });
  if (lines.empty()) return;
  const View& view = list.View();
  Vertex* v = list.Quads({.sorting = {.layer = 2047, .order = 500000}}, static_cast<int>(lines.size()));
  for (Line& line : lines) {
    line.seen = true;
    const Vec3 along = line.to - line.from, across = glm::cross(along, view.forward);
    const float length = glm::length(across);
    for (int i = 0; i < 4; ++i) {
      const Vec3 end = i & 2 ? line.to : line.from;
      const Vec3 side = length > 0 ? across / length : view.right;
      *v++ = {
          end + side * (view.PixelAt(end) * (i & 1 ? pixels / 2 : -pixels / 2)), {}, Multiplied(line.colour)};
    }
  }
}

}  // namespace Engine
