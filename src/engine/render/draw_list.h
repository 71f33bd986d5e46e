// What a camera draws after the solid meshes: sprites, texts, lines, particles and whole canvases, all in one
// order. A class that shows something derives from Drawable (drawable.h) and hands over its corners when a
// camera asks:
//
//   void Label::Draw(DrawList& list) {
//     Vertex* corner = list.Quads({.material = material, .page = font->Page(), .sorting = sorting}, glyphs);
//     for (auto& glyph : …) *corner++ = …;     // four for each
//   }
//
// Smaller numbers are drawn first: sorting layer, then order, then distance (the farthest first), then place
// in the hierarchy, then the order of the calls. So a canvas gives all its parts one layer, order and
// distance, and calls in the order of its hierarchy. Neighbours with equal material and page go out in one
// call, also when others stand between them that neither touches on the screen.
//
// A hole in a canvas: take a number from NewHole, hand over what cuts with Hole::Cut first, then the panels
// that are to have the hole with Hole::Spare.
#pragma once
#include <span>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/vertex.h"
#include "engine/render/view.h"

namespace Engine {

class Camera;
class Mesh;

struct Sorting {
  int layer = 0;            // id of the sorting layer
  int order = 0;            // within ± 500,000
  float distance = 0;       // list.View().Distance(point); differences below 0.001 don't count
  std::uint32_t place = 0;  // in the hierarchy
};

/// Cuts off what lies outside a rectangle in space: a point p is inside when dot(plane, (p, 1)) >= 0 for all
/// four.
struct Cropping {
  Vec4 planes[4];
  /// The rectangle lies in a space that `toWorld` leads out of.
  static Cropping Around(const Box& rectangle, const Mat4& toWorld);
};

enum class Hole : std::uint8_t { None, Cut, Spare };

/// All that is pointed at must stay until the picture is done.
struct DrawItem {
  const Material* material = nullptr;  // none: plain pictures
  const Texture* page = nullptr;       // what the shader reads as _MainTex; none: white
  const Properties* own = nullptr;     // instead of the material's; such an item goes out alone
  Sorting sorting{};
  const Cropping* crop = nullptr;
  Hole hole = Hole::None;
  std::uint8_t holeNumber = 0;
  std::span<const Mat4> bones = {};  // of a model: how each has moved from its rest, in the mesh's space
};

/// What lights the models of one picture.
struct Lighting {
  struct Lamp {
    Vec3 at;
    float reach, strength;
  };
  Vec3 dusk{1};                    // what is left of a colour where no lamp is near
  Vec3 haze{0.52f, 0.47f, 0.70f};  // what far things fade into
  std::vector<Lamp> lamps;
};

class DrawList {
 public:
  /// None for canvases that lie over the finished picture.
  const Camera* GetCamera() const { return camera; }
  const Engine::View& View() const { return view; }

  /// Four corners for each: lower left, lower right, upper left, upper right. Good until the next call.
  Vertex* Quads(const DrawItem& item, int count);
  /// With a solid material it is drawn before everything else.
  void Add(const DrawItem& item, const Mesh& mesh, int part, const Mat4& toWorld, Colour tint = {},
           float light = 0);

  Engine::Lighting& Lighting() { return lighting; }
  const Engine::Lighting& Lighting() const { return lighting; }

  /// 1 to 255, anew for every picture.
  std::uint8_t NewHole();

  std::size_t Count() const { return items.size(); }
  /// How near the solid things come that were added since the count was this and could hide a screen;
  /// infinite when there are none.
  float NearestSolid(std::size_t since) const;

  // For the painter:
  struct Call {
    DrawItem look;
    const Mesh* mesh = nullptr;  // none: indices of the list
    int part = 0;
    Mat4 toWorld{1};
    Rgba tint;
    std::uint32_t first = 0, count = 0;
  };
  void Begin(const Engine::View& view, const Camera* camera);
  /// Sorts and joins. Nothing may be added after it.
  void Finish();
  /// Near ones first.
  std::span<const Call> Solids() const { return solids; }
  std::span<const Call> Calls() const { return calls; }
  std::span<const Vertex> Vertices() const { return vertices; }
  std::span<const std::uint32_t> Indices() const { return indices; }

 private:
  struct Item {
    Call call;
    std::uint32_t firstCorner, corners;
    std::uint32_t next;  // of the same call
  };
  /// Which cells of a grid over the screen something touches.
  struct Cover {
    static constexpr int cells = 32;
    std::uint32_t rows[cells] = {};
    void Add(int left, int bottom, int right, int top);
    void Add(const Cover& other);
    bool Touches(const Cover& other) const;
  };
  struct Group {
    Cover cover;
    std::uint32_t first, last;
  };
  struct Place {
    std::uint64_t key;
    std::uint32_t place, item;
  };
  struct Cell {
    int x, y;
  };
  Item& New(const DrawItem& item);
  void Cut(Item& item);
  bool CoverOf(const Item& item, Cover& cover);
  void Join(std::uint32_t item, const Cover& cover);

  Engine::View view;
  const Camera* camera = nullptr;
  std::uint8_t holes = 0;
  Engine::Lighting lighting;
  // All keep their room from picture to picture.
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> given, indices;  // as handed over, and in the order of drawing
  std::vector<Item> items;
  std::vector<Place> order;
  std::vector<Group> groups;
  std::vector<Cell> cells;
  std::vector<Call> solids, calls;
};

}  // namespace Engine
