/*
 * Collects lines in one shared list while they are shown, and turns them into quads when a draw
 * list asks. Draw first drops expired lines, then adds the rest as a single item.
 */
#include "engine/render/debug_lines.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
struct Line {
  Vec3 from, to;
  Colour colour;
  double visibleUntil;
  // Keeps a line of 0 seconds until Draw has used it once, even if its time has passed by then.
  bool drawn = false;
};
struct Lines {
  std::vector<Line> all;
  bool shown = false;
};
constexpr float lineWidth = 3;  // in pixels
// 2047 is the highest layer that fits the 12 bits of DrawList's sort key.
constexpr Sorting aboveEverything{.layer = 2047, .order = 500000};
}  // namespace

void DebugLine(Vec3 from, Vec3 to, Colour colour, float seconds) {
  auto& lines = State::Get<Lines>();
  if (lines.shown) lines.all.push_back({from, to, colour, Frame::Time() + double(seconds)});
}

void DebugLines::Show(bool show) {
  auto& lines = State::Get<Lines>();
  lines.shown = show;
  if (!show) lines.all.clear();
}

bool DebugLines::Shown() { return State::Get<Lines>().shown; }

void DebugLines::Draw(DrawList& list) {
  auto& lines = State::Get<Lines>().all;
  // Removes old lines. Lines of this frame stay, as a screenshot draws the frame a second time.
  std::erase_if(lines, [](const Line& line) { return line.drawn && line.visibleUntil < Frame::Time(); });
  if (lines.empty()) return;
  const View& view = list.View();
  Vertex* corner = list.AddQuads({.sorting = aboveEverything}, static_cast<int>(lines.size()));
  // Each line is a narrow quad that faces the camera.
  for (Line& line : lines) {
    line.drawn = true;
    const Vec3 crossProduct = glm::cross(line.to - line.from, view.forward);
    const float length = glm::length(crossProduct);
    // The length is 0 if the line is a point or runs along the view direction.
    const Vec3 sideways = length > 0 ? crossProduct / length : view.right;
    for (int i = 0; i < 4; ++i) {
      // Bit 1 picks the end and bit 0 the side, so i = 2 is the negative side of `to`.
      const Vec3 end = i & 2 ? line.to : line.from;
      const float halfWidth = view.PixelSizeAt(end) * lineWidth / 2;
      *corner++ = {end + sideways * (i & 1 ? halfWidth : -halfWidth), {}, Premultiplied(line.colour)};
    }
  }
}

}  // namespace Engine
