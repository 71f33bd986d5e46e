// Keeps a list of all cameras and drawables, and draws each frame.
#pragma once
#include <limits>

#include "engine/render/draw_list.h"
#include "engine/render/drawable.h"

namespace Engine {

class Stage {
 public:
  /// Draws all cameras by depth, then the canvases without a camera.
  static void DrawFrame();

  static const std::vector<Camera*>& Cameras();

 private:
  friend class Drawable;
  friend class Camera;
  static Stage& Current();
  void Add(Drawable& drawable);
  void Remove(Drawable& drawable);
  void DrawCamera(Camera& camera);
  void DrawMultisampled(Camera& camera);
  void DrawView(const View& view, const Camera* camera);

  std::vector<Drawable*> drawables;
  std::vector<Camera*> cameras, camerasByDepth;
  DrawList list;
  bool drawing = false;

  /// Solid meshes hide what is behind them, so debug builds warn if one stands in front of a canvas.
  struct BlockedCanvasCheck {
    float farthestCanvasDistance = 0;
    float nearestSolidDistance = std::numeric_limits<float>::infinity();
    Drawable* nearestSolid = nullptr;  // the drawable with the nearest solid mesh
    void AddCanvas(float distance);
    /// `distance` is that of the drawable's nearest solid mesh, or infinite if it has none.
    void AddSolid(Drawable& drawable, float distance);
    void WarnIfBlocked() const;
  };
};

}  // namespace Engine
