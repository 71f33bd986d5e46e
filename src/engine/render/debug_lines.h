// Debug lines: paths, rays, borders.
#pragma once
#include "engine/render/draw_list.h"

namespace Engine {

/// In the world, drawn over everything that the main camera sees. Costs nothing while lines are not shown.
void DebugLine(Vec3 from, Vec3 to, Colour colour = {}, float seconds = 0);

class DebugLines {
 public:
  /// The application shows them in debug builds.
  static void Show(bool show);
  static bool Shown();
  static void Draw(DrawList& list);
};

}  // namespace Engine
