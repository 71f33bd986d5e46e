// Debug lines: paths, rays, borders.
#pragma once
#include "engine/render/draw_list.h"

namespace Engine {

/// Draws a line in the world, over everything the main camera sees. Costs nothing while lines are hidden.
void DebugLine(Vec3 from, Vec3 to, Colour colour = {}, float seconds = 0);

class DebugLines {
 public:
  /// Called by App::SetDebugBuild, as only debug builds show the lines.
  static void Show(bool show);
  static bool Shown();
  static void Draw(DrawList& list);
};

}  // namespace Engine
