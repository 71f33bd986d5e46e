// The canvas that screens are drawn on. It fills the view of its camera; its units are pixels of a screen
// 1080 wide and 1920 high, of which nothing is ever cut off.
#pragma once
#include "engine/render/camera.h"
#include "engine/render/draw_list.h"
#include "engine/render/drawable.h"
#include "engine/render/sorting_layers.h"
#include "engine/ui/rect.h"

namespace Engine {

class HitTest;

/// Shows all graphics below it in the order of the hierarchy. Without a camera it lies over the finished
/// picture, and its world positions are pixels of the screen. One below another belongs to that one, but may
/// sort by itself.
class Canvas : public Drawable {
 public:
  static constexpr Vec2 area{1080, 1920};  // what always fits
  static void Describe(Description<Canvas>& d);
  ~Canvas() override;

  Camera* GetCamera() const { return camera.Get(); }
  void SetCamera(Camera* value) { camera = value; }
  /// How far in front of the camera.
  float Distance() const { return distance; }
  void SetDistance(float value) { distance = value; }

  /// Greater ones lie above. Of a canvas within another it counts once that sorts by itself.
  int Order() const { return order; }
  void SetOrder(int value) { order = value; }
  int SortingLayer() const { return sorting.id; }
  void SetSortingLayer(int id) { sorting.id = id; }
  bool SortsItself() const { return sortsItself; }
  void SetSortsItself(bool value) { sortsItself = value; }

  /// The one around all others; often itself.
  Canvas* Outermost() const { return Rect::Of(Object())->GetCanvas(); }
  Vec2 Size();
  /// Of the screen, for one unit of the canvas.
  float PixelsPerUnit();

  /// Those that are active.
  static const std::vector<const Canvas*>& All();

  void Enabled() override;
  void Disabled() override;
  bool SeenBy(const Camera* camera) const override;
  void Draw(DrawList& list) override;
  bool IsScreen() const override { return true; }
  /// For a caller that fills it with a picture of all below. Models on screens are still drawn.
  void SetHidesWorld(bool value) { hidesWorld = value; }
  bool HidesWorld() const override { return hidesWorld; }

 protected:
  void Attached() override;

 private:
  friend class Rect;
  friend class HitFinder;
  friend class HitTest;
  /// All that the place in the world follows from.
  struct Standpoint {
    const Camera* camera = nullptr;
    std::uint32_t cameraMoves = 0, parentMoves = 0;
    float halfHeight = 0, fieldOfView = 0, distance = 0;
    int width = 0, height = 0;
    Vec2 pivot{0};
    friend bool operator==(const Standpoint&, const Standpoint&) = default;
  };
  struct Light;
  Standpoint Look() const;
  void Follow();  // moves in front of the camera
  void Stand();
  void Draw(DrawList& list, DrawItem& look, const SceneObject& object, Light light);
  static DrawItem Marked(DrawList& list, DrawItem& look, const Graphic& graphic, const Crop* crop);

  Ref<Camera> camera;
  Ref<HitTest> hitTest;
  float distance = 10;
  Engine::SortingLayer sorting;
  int order = 0;
  bool sortsItself = false, hidesWorld = false;
  Standpoint stood;
  Vec2 size = area;
  float pixelsPerUnit = 1;
};

/// Fades all below, and says whether they take hits.
class CanvasGroup : public Behaviour {
 public:
  static void Describe(Description<CanvasGroup>& d);
  float Alpha() const { return alpha; }
  void SetAlpha(float value) { alpha = value; }
  bool TakesHits() const { return hits; }
  void SetTakesHits(bool value) { hits = value; }

 protected:
  void Attached() override;

 private:
  float alpha = 1;
  bool hits = true;
};

/// What lies below shows, and is hit, only inside the rectangle.
class Crop : public Behaviour {
 public:
  static void Describe(Description<Crop>& d);

 protected:
  void Attached() override;

 private:
  friend class Canvas;
  /// Works out what shows within an outer one.
  void Frame(const Crop* outer);
  Box open{};  // in its own coordinates
  Cropping edges{};
};

}  // namespace Engine
