// Everything that a camera draws: the solid meshes first, then sprites, texts, lines, particles and canvases
// in one sorted order. A class that shows something derives from Drawable (drawable.h) and adds its corners
// when a camera asks:
//
//   void Label::Draw(DrawList& list) {
//     Vertex* corner = list.AddQuads({.texture = font->Page(), .sorting = sorting}, glyphs.size());
//     for (auto& glyph : glyphs) *corner++ = …;     // four for each
//   }
//
// Items are sorted by layer, order, distance (farthest first) and index in the hierarchy. Items that are
// equal in all of these are drawn in the order in which they were added. This is how a canvas orders its
// parts. Items with the same material and texture share a draw call, unless something drawn between them
// overlaps the later one on the screen.
//
// To cut a hole into panels, take a number from NewHole. With this number, first add the shape of the hole
// (Hole::Cut), and then the panels (Hole::LeaveOpen).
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
  int layer = 0;       // id of the sorting layer
  int order = 0;       // within ± 500,000
  float distance = 0;  // list.View().Distance(point); differences below 0.001 don't count
  std::uint32_t hierarchyIndex = 0;
};

/// Cuts off what lies outside a rectangle in space. A point p is inside if dot(plane, (p, 1)) >= 0 for all
/// four planes.
struct Cropping {
  Vec4 planes[4];
  static Cropping Around(const Box& rectangle, const Mat4& toWorld);
};

enum class Hole : std::uint8_t { None, Cut, LeaveOpen };

/// Everything it points to must live until the picture is drawn.
struct DrawItem {
  const Material* material = nullptr;     // null: the engine's "sprite" shader
  const Texture* texture = nullptr;       // what the shader reads as _MainTex; null: white
  const Properties* overrides = nullptr;  // replaces the material's values; needs a draw call of its own
  Sorting sorting{};
  const Cropping* crop = nullptr;
  Hole hole = Hole::None;
  std::uint8_t holeNumber = 0;
  std::span<const Mat4> bones = {};  // of a model: how each bone has moved from its rest pose, in mesh space
};

struct Lighting {
  struct Lamp {
    Vec3 at;
    float reach, strength;
  };
  Vec3 dusk{1};                    // factor for colours where no lamp is near
  Vec3 haze{0.52f, 0.47f, 0.70f};  // the colour that distant models fade into
  std::vector<Lamp> lamps;
};

class DrawList {
 public:
  /// Null for canvases that are drawn over the finished picture.
  const Camera* GetCamera() const { return camera; }
  const Engine::View& View() const { return view; }

  /// Adds quads and returns their corners, to be filled in: lower left, lower right, upper left and upper
  /// right of each. The pointer is valid until the next call.
  Vertex* AddQuads(const DrawItem& item, int count);
  /// Meshes with a solid material are drawn before everything else.
  void AddMesh(const DrawItem& item, const Mesh& mesh, int part, const Mat4& toWorld, Colour tint = {},
               float additive = 0);

  Engine::Lighting& Lighting() { return lighting; }
  const Engine::Lighting& Lighting() const { return lighting; }

  /// Returns a number from 1 to 255 for DrawItem::holeNumber. After Begin, the numbers start at 1 again.
  std::uint8_t NewHole();

  std::size_t ItemCount() const { return items.size(); }
  /// Returns the distance of the nearest solid mesh that could hide a canvas, or infinity. Skips the items
  /// before `firstItem`.
  float NearestSolidDistance(std::size_t firstItem) const;

  // The rest is for Stage and painter.cpp, which draw the finished list.
  struct Call {
    DrawItem look;
    const Mesh* mesh = nullptr;  // null: draws `indexCount` indices, starting with Indices()[firstIndex]
    int part = 0;
    Mat4 toWorld{1};
    Rgba tint;
    std::uint32_t firstIndex = 0, indexCount = 0;
  };
  void Begin(const Engine::View& view, const Camera* camera);
  /// Sorts the items and joins them into draw calls. Nothing may be added afterwards.
  void Finish();
  /// The solid items, from near to far.
  std::span<const Call> Solids() const { return solids; }
  std::span<const Call> Calls() const { return calls; }
  std::span<const Vertex> Vertices() const { return vertices; }
  std::span<const std::uint32_t> Indices() const { return indices; }

 private:
  struct Item {
    Call call;
    std::uint32_t firstVertex, vertexCount;
    std::uint32_t nextInGroup;  // the next item of the same draw call
  };
  /// The column and row of a cell in the grid that CoveredCells lays over the screen.
  using Cell = glm::ivec2;
  /// Divides the screen into a grid, and marks the cells that an item touches.
  struct CoveredCells {
    static constexpr int gridSize = 32;
    std::uint32_t rows[gridSize] = {};  // a bit for each column
    /// Returns the column or row of a position, which is from -1 to 1 on the screen.
    static int IndexAt(float position);
    /// Adds the cells of a rectangle that lie on the screen.
    void AddRectangle(Cell lowerLeft, Cell upperRight);
    /// Adds the smallest rectangle that contains all these cells.
    void AddRectangleAround(std::span<const Cell> cells);
    void Add(const CoveredCells& other);
    bool IsEmpty() const;
    bool Touches(const CoveredCells& other) const;
  };
  /// Items that share a draw call.
  struct Group {
    CoveredCells covered;
    std::uint32_t firstItem, lastItem;
  };
  struct SortedItem {
    std::uint64_t key;
    std::uint32_t hierarchyIndex, item;
  };
  Item& AddItem(const DrawItem& look);
  void SortItems();
  void Clip(Item& item);
  bool IsInside(const Cropping& crop, const Item& item) const;
  void AddClippedTriangle(const Cropping& crop, std::uint32_t firstIndex);
  CoveredCells FindCoveredCells(const Item& item);
  void AddTriangleCells(const Item& item, CoveredCells& covered) const;
  bool UpdatePointCells(const Item& item);
  bool AddPointCell(Vec3 position);
  void AddToGroup(std::uint32_t item, const CoveredCells& covered);
  void AppendIndices(const Call& item);

  Engine::View view;
  const Camera* camera = nullptr;
  std::uint8_t lastHoleNumber = 0;
  Engine::Lighting lighting;
  // These lists keep their capacity between frames.
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> addedIndices, indices;  // `indices` are in drawing order
  std::vector<Item> items;
  std::vector<SortedItem> sortedItems;
  std::vector<Group> groups;
  std::vector<Cell> pointCells;  // set by UpdatePointCells
  std::vector<Call> solids, calls;
};

}  // namespace Engine
