// Turns the lines of a model's text (see content/README.md) into triangles, lights and moving parts.
#pragma once
#include "pack/model/clay.h"
#include "pack/model/kit.h"
#include "pack/model/shape.h"

namespace Pack::Model {

struct Piece {
  /// A copy of what a `light`, `shadow`, `object` or `move` line describes.
  struct Extra {
    TextLine line;  // without its child lines
    Mat4 transform;
    int parentBone = 0;  // the bone that moves this copy
    Vec3 colour{1};      // colour of a light; white for all others
    float phase = 0;     // where the motion starts, 0 to 1; differs between copies
  };
  Shape shape;
  std::vector<Extra> extras;
  std::vector<Extra> movingParts;  // movingParts[0] is bone 1, as bone 0 is the whole model
};

/// A circle on the ground in which nothing is scattered.
struct Clearing {
  Vec2 at;
  float radius;
};

class Builder {
 public:
  explicit Builder(const Kit& kit) : kit(kit) {}

  /// Players see an upgrade's neglected look until they build the upgrade. Lines below `new` only belong to
  /// the built look, and those below `old` only to the neglected one.
  enum class Look { Built, Neglected };
  Look look = Look::Built;
  std::map<std::string, int> bones;  // by name; if a part uses "arm", its mirrored copy uses "armR"
  const Shape* ground = nullptr;     // the surface that the keywords `drop` and `cover` use
  std::vector<Clearing> clearings;
  bool hasBuiltOldBlock = false;  // whether Build() has built an `old` block

  /// Builds what a line and its child lines describe. With roof=coral in the line, the colour, shape or thing
  /// "coral" replaces "roof" everywhere in the result.
  void Build(const TextLine& line, const Mat4& transform, Piece& piece);
  /// Returns the point of the ground directly below `from`.
  std::optional<Vertex> GroundBelow(Vec3 from) const;

 private:
  /// Makes this bone alone move the whole shape.
  static void SetBone(int bone, Shape& shape);
  void BuildChildren(const TextLine& parent, const Mat4& transform, Piece& piece);
  void BuildChildrenOnBone(int bone, const TextLine& parent, const Mat4& transform, Piece& piece);
  void BuildWornLook(const TextLine& oldWorn, const TextLine& parent, const Mat4& transform, Piece& piece);
  void AddWornShape(const Shape& shape, const Mat4& transform, bool mayBeMissing, Piece& piece);
  Shape CopyForOtherSide(const TextLine& line, Shape shape) const;
  void BuildSurface(const TextLine& line, const Mat4& transform, Piece& piece);
  void BuildThing(const TextLine& line, const Mat4& transform, Piece& piece);
  void BuildMoving(const TextLine& line, const Mat4& transform, Piece& piece);
  int AddMovingPart(const TextLine& line, const Mat4& transform, float phase, Piece& piece) const;
  void BuildWithoutMotion(const TextLine& line, const Mat4& transform, Piece& piece);
  void BuildExtra(const TextLine& line, const Mat4& transform, Piece& piece);
  Vec3 ColourOfLight(const TextLine& line) const;
  void BuildCover(const TextLine& line, const Mat4& transform, Piece& piece);
  Shape CopyGround(const TextLine& line, const Mat4& transform) const;
  std::vector<Mat4> PlaceCopies(const TextLine& line, const Mat4& transform) const;
  bool IsFree(const TextLine& line, const Vertex& groundPoint) const;

  // Defined in generators.cpp:
  Shape GenerateSurface(const TextLine& line);
  Shape MakeGeometricShape(const TextLine& line) const;
  Shape MakeSlab(const TextLine& line) const;
  Clay ReadClay(const TextLine& line) const;
  void AttachClayToBones(const Clay& clay, Shape& shape) const;
  void SimplifyAndPaint(const TextLine& line, Shape& shape) const;
  std::vector<Vec2> ReadOutline(const TextLine& line) const;
  Vec2 OutlineCentre(const TextLine& line) const;
  const TextLine& FindOutlineShape(const TextLine& line) const;
  void PaintArea(const TextLine& line, int tone, float detail, Shape& shape) const;
  Shape MakeMarks(const TextLine& surfaceLine, const Shape& surface) const;
  void AddMarkCopies(const TextLine& markLine, const Shape& surface, Shape& marks) const;

  TextLine FillPlaceholders(const TextLine& line) const;
  std::string RequireSetting(const std::string& name, const TextLine& user) const;
  std::string FindSetting(const std::string& name) const;
  std::string ResolveName(std::string name, const std::function<bool(std::string_view)>& exists) const;
  int ToneOf(const TextLine& line, std::string_view otherwise = {}) const;
  int BoneOf(const TextLine& line, bool mirrored = false) const;

  const Kit& kit;
  /// The text lines that Build() is working on. Each line describes a part of what the line before it
  /// describes. Settings such as roof=coral come from them.
  std::vector<const TextLine*> lineStack;
  /// The kit's definitions of the things that Build() is making. If `lineStack` has no value for a setting,
  /// its default comes from here.
  std::vector<const TextLine*> thingStack;
  int currentBone = 0;  // the bone that moves whatever Build() adds next
  /// A neglected look can be a worn copy of the built one: dull, tilted, without lights and movement, and
  /// with parts missing. See `old worn` in content/README.md.
  struct WornLook {
    float heightLimit;         // parts that are completely above this height are left out
    float missingFraction;     // how many copies are left out: 0.25 is a quarter
    float maxTilt;             // the remaining copies are tilted by up to this many degrees
    unsigned randomCount = 0;  // how many random numbers were used
  };
  std::optional<WornLook> wornLook;  // only set while Build() makes such a copy
};

}  // namespace Pack::Model
