// The canvas that screens are drawn on. It fills its camera's view, and is at least 1080 units wide and 1920
// units high.
#pragma once
#include "engine/render/camera.h"
#include "engine/render/draw_list.h"
#include "engine/render/drawable.h"
#include "engine/render/sorting_layers.h"
#include "engine/ui/rect.h"

namespace Engine {

class HitTest;

/// Draws the graphics of its object and of all descendants, in the order of the hierarchy. Without a camera,
/// the canvas is drawn over the finished frame, and its world positions are pixels. A canvas inside another
/// canvas is drawn as a part of it, unless SortsItself() is true.
class Canvas : public Drawable {
 public:
  static constexpr Vec2 minimumSize{1080, 1920};  // in canvas units; the view is always at least this large
  static void Describe(Description<Canvas>& d);
  ~Canvas() override;

  Camera* GetCamera() const { return camera.Get(); }
  void SetCamera(Camera* value) { camera = value; }
  /// The distance from the camera.
  float Distance() const { return distance; }
  void SetDistance(float value) { distance = value; }

  /// A canvas with a greater order covers the others of its sorting layer. For a canvas inside another
  /// canvas, the order only counts if SortsItself() is true.
  int Order() const { return order; }
  void SetOrder(int value) { order = value; }
  int SortingLayer() const { return sorting.id; }
  void SetSortingLayer(int id) { sorting.id = id; }
  bool SortsItself() const { return sortsItself; }
  void SetSortsItself(bool value) { sortsItself = value; }

  /// The outermost canvas around this one, or this one if there is no other around it.
  Canvas* Outermost() const { return Rect::Of(Object())->GetCanvas(); }
  Vec2 Size();
  float PixelsPerUnit();

  /// All active canvases.
  static const std::vector<const Canvas*>& All();

  void Enabled() override;
  void Disabled() override;
  bool SeenBy(const Camera* camera) const override;
  void Draw(DrawList& list) override;
  bool IsCanvas() const override { return true; }
  /// Set this to true while the canvas covers the whole world, so that the world's models are not drawn.
  void SetHidesWorld(bool value) { hidesWorld = value; }
  bool HidesWorld() const override { return hidesWorld; }

 protected:
  void Attached() override;

 private:
  friend class Rect;
  friend class HitFinder;
  friend class HitTest;
  /// Everything that UpdateTransform depends on.
  struct TransformInputs {
    const Camera* camera = nullptr;
    std::uint32_t cameraVersion = 0, parentVersion = 0;  // see Transform::Version
    float halfHeight = 0, fieldOfView = 0, distance = 0;
    int width = 0, height = 0;
    Vec2 pivot{0};
    friend bool operator==(const TransformInputs&, const TransformInputs&) = default;
  };
  struct Inherited;
  TransformInputs CurrentTransformInputs() const;
  void FollowCamera();
  void UpdateTransform();
  void DrawTree(DrawList& list, DrawItem& sharedItem, const SceneObject& object, Inherited inherited);
  static void DrawGraphic(DrawList& list, DrawItem& sharedItem, Graphic& graphic, const Inherited& inherited);

  Ref<Camera> camera;
  Ref<HitTest> hitTest;
  float distance = 10;
  Engine::SortingLayer sorting;
  int order = 0;
  bool sortsItself = false, hidesWorld = false;
  TransformInputs transformInputs;  // those of the last UpdateTransform
  Vec2 size = minimumSize;
  float pixelsPerUnit = 1;
};

/// Fades its object and all descendants, and can let taps pass through them.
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

/// Crops its object's descendants to the object's rectangle. Taps outside the rectangle don't reach them.
class Crop : public Behaviour {
 public:
  static void Describe(Description<Crop>& d);

 protected:
  void Attached() override;

 private:
  friend class Canvas;
  /// Calculates the visible area. `outer` is the Crop of the nearest parent that has one, or null.
  void UpdateVisibleArea(const Crop* outer);
  Box visibleArea{};  // in this object's coordinates
  Cropping cropping{};
};

}  // namespace Engine
