// Keeps a list of all cameras and drawables, and draws each frame.
#pragma once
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
  std::vector<Camera*> cameras, ordered;
  DrawList list;
  bool drawing = false;

  /// Solid meshes hide what is behind them, so debug builds warn if one stands in front of a canvas.
  struct BlockedCanvasCheck {
    float farthestCanvasDistance = 0, nearestSolidDistance = 0;
    Drawable* nearestSolid = nullptr;  // the nearest drawable that no warning has named yet
    /// Call it right after `drawable` has added its items, the first of which is `firstItem`.
    void AddDrawable(Drawable& drawable, const DrawList& list, std::size_t firstItem);
    void WarnIfBlocked() const;
  };
};

}  // namespace Engine
