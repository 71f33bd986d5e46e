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
  void Draw(Camera& camera);
  void DrawSampled(Camera& camera);
  void Draw(const View& view, const Camera* camera);

  std::vector<Drawable*> drawables;
  std::vector<Camera*> cameras, ordered;
  DrawList list;
  bool drawing = false;

  /// Solid meshes hide what is behind them, so debug builds warn if one stands in front of a canvas.
  struct Watch {
    float farthestScreen = 0, nearest = 0;
    Drawable* solid = nullptr;  // the nearest drawable that no warning has named yet
    void Look(Drawable& drawable, const DrawList& list, std::size_t since);
    void Report() const;
  };
};

}  // namespace Engine
