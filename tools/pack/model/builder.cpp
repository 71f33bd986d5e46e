#include "pack/model/builder.h"

#include <cmath>

#include "engine/describe/tree.h"
#include "pack/model/copies.h"

namespace Pack::Model {

namespace {

constexpr std::size_t deepestNesting = 40;
/// The keywords that put copies on the ground, or only on ground in certain colours.
constexpr std::string_view groundWords = "drop on";

bool IsOneOf(std::string_view word, std::string_view list) {
  bool found = false;
  Engine::ForEachWord(list, [&](std::string_view candidate) { found = found || candidate == word; });
  return found;
}

/// Whether the value of a keyword is a placeholder, such as "$width".
bool IsPlaceholder(const TextLine::Pair& pair) { return pair.value.starts_with('$'); }

bool IsSurface(const TextLine& line) { return IsOneOf(line.head, "lathe tube slab box sphere clay"); }

/// Whether the line has a $name to fill in. For surfaces, also searches the child lines.
bool HasPlaceholder(const TextLine& line) {
  return std::ranges::any_of(line.pairs, IsPlaceholder) ||
         (IsSurface(line) && std::ranges::any_of(line.children, HasPlaceholder));
}

TextLine WithoutChildren(const TextLine& line) { return {line.head, line.pairs, {}, line.file, line.number}; }

/// Returns the keywords that only a `light`, a `shadow` or an `object` line can have.
std::string_view KeywordsOfExtra(std::string_view head) {
  if (head == "light") return "c reach halo flicker";
  if (head == "shadow") return "r";
  return "from";
}

}  // namespace

void Builder::SetBone(int bone, Shape& shape) {
  // A vertex can follow two bones. Here, both are the same one.
  for (Vertex& vertex : shape.vertices) vertex.bones[0] = vertex.bones[1] = bone;
}

/// Adds what the line describes to the piece. The head of the line says what that is: a group, a surface and
/// so on, or else the name of a thing from the kit.
void Builder::Build(const TextLine& line, const Mat4& transform, Piece& piece) {
  if (HasPlaceholder(line))  // such as r=$width
    return Build(FillPlaceholders(line), transform, piece);
  if (lineStack.size() > deepestNesting) line.Fail(line.head + " contains itself");
  lineStack.push_back(&line);
  const int outerBone = currentBone;
  if (line.Has("bone")) currentBone = BoneOf(line);

  if (line.head == "new") {  // only for an upgrade's built look, and for worn copies of this look
    line.AllowOnly({});
    if (look == Look::Built || wornLook) BuildChildren(line, transform, piece);
  } else if (line.head == "old") {  // only for the neglected look
    line.AllowOnly({"worn at turn tilt lean size top missing shake"});
    if (look == Look::Neglected && !wornLook) {
      hasBuiltOldBlock = true;  // the caller reports an upgrade without a neglected look
      BuildChildren(line, transform, piece);
    }
  } else if (line.head == "alive") {
    if (!wornLook) BuildChildren(line, transform, piece);  // nothing lives in a worn copy
  } else if (line.head == "group") {
    for (const Mat4& copy : PlaceCopies(line, transform)) BuildChildren(line, copy, piece);
  } else if (IsSurface(line)) {
    BuildSurface(line, transform, piece);
  } else if (line.head == "cover") {
    BuildCover(line, transform, piece);
  } else if (line.head == "clear") {
    line.AllowOnly({placingWords, "r"});
    for (const Mat4& copy : PlaceCopies(line, transform))
      clearings.push_back({{copy[3].x, copy[3].z}, line.Number("r", 1)});
  } else if (line.head == "move") {
    BuildMoving(line, transform, piece);
  } else if (IsOneOf(line.head, "light shadow object")) {
    BuildExtra(line, transform, piece);
  } else {
    BuildThing(line, transform, piece);
  }
  currentBone = outerBone;
  lineStack.pop_back();
}

/// Builds all lines below `parent`. For the neglected look, the line `old worn` also adds a worn copy of the
/// `new` blocks beside it.
void Builder::BuildChildren(const TextLine& parent, const Mat4& transform, Piece& piece) {
  for (const TextLine& line : parent.children) {
    const bool isOldWorn = line.head == "old" && line.Has("worn");
    if (isOldWorn && look == Look::Neglected && !wornLook) BuildWornLook(line, parent, transform, piece);
    Build(line, transform, piece);
  }
}

/// Makes this bone move what the lines below `parent` describe.
void Builder::BuildChildrenOnBone(int bone, const TextLine& parent, const Mat4& transform, Piece& piece) {
  const int outerBone = currentBone;
  currentBone = bone;
  BuildChildren(parent, transform, piece);
  currentBone = outerBone;
}

/// Until players build an upgrade, they see its neglected look. This can be a worn copy of the built look: in
/// dull colours, without lights and movement. Makes such a copy of the `new` blocks below `parent`, as they
/// describe the built look. The line `oldWorn` says how worn the copy is, such as `old worn missing=.5`.
void Builder::BuildWornLook(const TextLine& oldWorn, const TextLine& parent, const Mat4& transform,
                            Piece& piece) {
  const float top = oldWorn.Number("top", 1e6f);  // relative to the parent
  // While `wornLook` is set, all that Build() makes is worn.
  wornLook = WornLook{.heightLimit = (transform * Vec4(0, top, 0, 1)).y,
                      .missingFraction = oldWorn.Number("missing", 0.25f),  // of fence posts and the like
                      .maxTilt = oldWorn.Number("shake", 4)};
  for (const TextLine& line : parent.children)
    if (line.head == "new") Build(line, transform * Placement(oldWorn), piece);
  wornLook.reset();
}

/// Returns the shape for the mirrored copies of a surface: if the left arm moves the surface, then the right
/// arm moves these copies.
Shape Builder::CopyForOtherSide(const TextLine& line, Shape shape) const {
  const bool hasSingleBone = line.Has("bone") && line.head != "clay";  // lumps of clay have their own bones
  if (hasSingleBone) SetBone(BoneOf(line, /*mirrored=*/true), shape);
  return shape;
}

/// Generates the surface once, and adds all copies of it that the line asks for.
void Builder::BuildSurface(const TextLine& line, const Mat4& transform, Piece& piece) {
  const Shape shape = GenerateSurface(line);
  const Shape shapeForOtherSide = CopyForOtherSide(line, shape);
  const std::vector<Mat4> copies = PlaceCopies(line, transform);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    const Shape& copied = IsMirrored(line, i, copies.size()) ? shapeForOtherSide : shape;
    // A neglected upgrade looks worn. Some of many copies are missing then, but not one of a pair.
    if (wornLook)
      AddWornShape(copied, copies[i], /*mayBeMissing=*/copies.size() > 2, piece);
    else
      piece.shape.Add(copied, copies[i]);
  }
}

/// Adds the shape as it looks after years of neglect: tilted a little around its centre. Leaves it out if all
/// of it is above wornLook->heightLimit. If `mayBeMissing` is true, also leaves it out at random.
void Builder::AddWornShape(const Shape& shape, const Mat4& transform, bool mayBeMissing, Piece& piece) {
  // Returns numbers from 0 to 1 that look random, but are the same each time: multiples of the golden ratio
  // without their whole part.
  const auto random = [&] { return std::fmod(float(++wornLook->randomCount) * 0.618034f, 1.f); };
  const Bounds box = shape.Box();
  // Shapes with a radius above 1 are tilted less.
  const float degrees = (2 * random() - 1) * wornLook->maxTilt / std::max(glm::length(box.Size()) / 2, 1.f);
  Shape tilted;
  tilted.Add(shape, transform * Translation(box.Centre()) * Rotation(degrees, {0.4f, 0, 1}) *
                        Translation(-box.Centre()));
  if (mayBeMissing && random() < wornLook->missingFraction) return;
  if (tilted.Box().least.y < wornLook->heightLimit) piece.shape.Add(tilted);
}

/// Returns the value of a setting such as width=2. The innermost line that has this setting counts: of the
/// lines in a model's text first, and then of the defaults in the kit. If there is none, returns the
/// placeholder itself: "$width".
std::string Builder::FindSetting(const std::string& name) const {
  std::string value = '$' + name;
  // From the outermost line to the innermost. Lines without the setting leave `value` as it is.
  for (const TextLine* thing : thingStack) value = thing->Text(name, value);
  for (const TextLine* line : lineStack) value = line->Text(name, value);
  return value;
}

/// Returns the value of a setting that the line `user` needs. Fails if the model's text doesn't set it.
std::string Builder::RequireSetting(const std::string& name, const TextLine& user) const {
  const std::string value = FindSetting(name);
  const bool isMissing = value.starts_with('$');  // a default can't be a placeholder, either
  if (isMissing) {
    // `user` is part of a thing in the kit. The setting is missing in the line that places this thing.
    const TextLine& faulty = lineStack.empty() ? user : *lineStack.back();
    faulty.Fail("missing " + name + "=…");
  }
  return value;
}

/// The lines of a thing in the kit can have placeholders: r=$width becomes r=2 where the thing is placed with
/// width=2. Returns the line with the values of these settings.
TextLine Builder::FillPlaceholders(const TextLine& line) const {
  TextLine filled = line;
  for (TextLine::Pair& pair : filled.pairs)
    if (IsPlaceholder(pair)) pair.value = RequireSetting(/*name=*/pair.value.substr(1), line);
  if (IsSurface(line))  // its child lines never pass through Build(), which fills in all others
    for (TextLine& child : filled.children) child = FillPlaceholders(child);
  return filled;
}

/// Builds a thing from the kit, and then what the child lines of `line` describe, at positions relative to
/// the thing.
void Builder::BuildThing(const TextLine& line, const Mat4& transform, Piece& piece) {
  const auto exists = [&](std::string_view thing) {
    return thing == "none" || kit.FindThing(thing) != nullptr;
  };
  const std::string name = ResolveName(line.head, exists);  // Roof=OnionRoof makes "Roof" an "OnionRoof"
  if (name == "none") return;  // a setting such as Roof=none leaves this thing out
  const TextLine* thing = kit.FindThing(name);
  if (!thing) line.Fail("unknown thing \"" + name + '"');
  thingStack.push_back(thing);  // has the defaults for the settings that `line` lacks
  const std::vector<Mat4> copies = PlaceCopies(line, transform);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    const int bone = BoneOf(line, IsMirrored(line, i, copies.size()));  // such as the left or the right arm
    BuildChildrenOnBone(bone, *thing, copies[i], piece);
    BuildChildrenOnBone(bone, line, copies[i], piece);
  }
  thingStack.pop_back();
}

/// Builds a group that moves by itself. Each copy of the group gets a bone of its own.
void Builder::BuildMoving(const TextLine& line, const Mat4& transform, Piece& piece) {
  line.AllowOnly({placingWords, groundWords, "spin sway bob drift swell every phase curve grow from"});
  const bool standsStill = wornLook.has_value();  // nothing moves in the worn copy of an upgrade
  if (standsStill) {
    BuildWithoutMotion(line, transform, piece);
    return;
  }
  const std::vector<Mat4> copies = PlaceCopies(line, transform);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    const float phase = float(i) / float(copies.size());  // different, so that the copies don't move in step
    const int bone = AddMovingPart(line, copies[i], phase, piece);
    BuildChildrenOnBone(bone, line, copies[i], piece);
  }
}

/// Adds a bone that moves as the `move` line says. Returns the bone.
int Builder::AddMovingPart(const TextLine& line, const Mat4& transform, float phase, Piece& piece) const {
  constexpr int maxParts = int(Engine::PackedMesh::mostBones) - 1;  // bone 0 is the whole model
  piece.movingParts.push_back(
      {.line = WithoutChildren(line), .transform = transform, .parentBone = currentBone, .phase = phase});
  const int partCount = int(piece.movingParts.size());
  if (partCount > maxParts)
    line.Fail("a model can have at most " + std::to_string(maxParts) + " moving groups");
  return partCount;  // the first part has bone 1, and so on
}

/// Builds a `move` group for the worn look of a neglected upgrade, where nothing moves.
void Builder::BuildWithoutMotion(const TextLine& line, const Mat4& transform, Piece& piece) {
  const bool onlyExistsInMotion = line.Has("drift") || line.Has("grow");  // such as smoke
  if (onlyExistsInMotion) return;
  for (const Mat4& copy : PlaceCopies(line, transform)) {
    const bool isGone = copy[3].y >= wornLook->heightLimit;  // the upgrade's upper parts have fallen off
    if (!isGone) BuildChildren(line, copy, piece);
  }
}

/// Returns the colour that a `light` line sets, or else the kit's colour "lamplight".
Vec3 Builder::ColourOfLight(const TextLine& line) const {
  const Tone& tone = kit.Palette()[std::size_t(ToneOf(line, /*otherwise=*/"lamplight"))];
  return tone.body;
}

/// Adds a light, a shadow or an object to the piece.
void Builder::BuildExtra(const TextLine& line, const Mat4& transform, Piece& piece) {
  line.AllowOnly({placingWords, groundWords, KeywordsOfExtra(line.head)});
  if (wornLook && line.head != "shadow") return;  // a worn, neglected upgrade has neither lights nor objects
  const Vec3 colour = line.head == "light" ? ColourOfLight(line) : Vec3(1);
  for (const Mat4& copy : PlaceCopies(line, transform))
    piece.extras.push_back(
        {.line = WithoutChildren(line), .transform = copy, .parentBone = currentBone, .colour = colour});
}

/// Returns a copy of the part of the ground that the line selects, with the same keywords as a `paint` line.
/// The copy is relative to `transform`.
Shape Builder::CopyGround(const TextLine& line, const Mat4& transform) const {
  const Shape upperSide = ground->TrianglesWhere([](auto& a, auto&, auto&) { return a.normal.y > -0.2f; });
  Shape copy;
  copy.Add(upperSide, glm::inverse(transform));
  // Paint the part in a colour that nothing else has, and then keep only what has this colour.
  constexpr int selected = -1;
  constexpr float detail = 0.25f;  // length of the triangles' sides at the border
  PaintArea(line, selected, detail, copy);
  return copy.TrianglesWhere([](const Vertex& a, const Vertex& b, const Vertex& c) {
    return a.tone == selected && b.tone == selected && c.tone == selected;
  });
}

/// Covers a part of the ground, for example with a path: copies this part in another colour, and lifts the
/// copy a little.
void Builder::BuildCover(const TextLine& line, const Mat4& transform, Piece& piece) {
  if (!ground) line.Fail("cover: there is no ground here");
  Shape cover = CopyGround(line, transform);
  SetBone(currentBone, cover);
  const int tone = ToneOf(line);
  const float lift = line.Number("lift", 0.02f);
  for (Vertex& vertex : cover.vertices) {
    vertex.at += vertex.normal * lift;
    vertex.tone = tone;
  }
  piece.shape.Add(cover, transform);
}

std::optional<Vertex> Builder::GroundBelow(Vec3 from) const {
  return ground ? ground->Raycast(from, {0, -1, 0}) : std::nullopt;
}

/// Returns the transforms of all copies that the line asks for. With `drop`, their heights count from the
/// ground below them, and scattered copies are left out where there is no free place.
std::vector<Mat4> Builder::PlaceCopies(const TextLine& line, const Mat4& transform) const {
  std::vector<Mat4> copies;
  for (const Mat4& copy : Copies(line)) {
    Mat4 placed = transform * copy;  // placed[3] is the position
    if (line.Has("drop")) {
      const float highestGround = line.Number("drop", 100);  // drop=3 ignores ground above height 3
      const auto groundPoint = GroundBelow({placed[3].x, highestGround, placed[3].z});
      if (line.Has("scatter") && !(groundPoint && IsFree(line, *groundPoint))) continue;
      if (!groundPoint) line.Fail("drop: there is no ground below this place");
      // The copy's height was relative to the parent, and is now relative to the ground.
      const float groundAboveParent = groundPoint->at.y - transform[3].y;
      placed[3].y += groundAboveParent;
    }
    copies.push_back(placed);
  }
  return copies;
}

/// Whether something may be scattered at this point of the ground: in no clearing, on no steep slope, and on
/// a colour that `on` allows.
bool Builder::IsFree(const TextLine& line, const Vertex& groundPoint) const {
  constexpr float minNormalY = 0.8f;  // height of the normal: 1 on flat ground, 0 on a wall
  bool hasRightColour = !line.Has("on");
  Engine::ForEachWord(line.Text("on"), [&](std::string_view name) {
    if (kit.FindTone(name) < 0) line.Fail("unknown colour \"" + std::string(name) + '"');
    hasRightColour = hasRightColour || kit.FindTone(name) == groundPoint.tone;
  });
  return hasRightColour && groundPoint.normal.y > minNormalY &&
         std::ranges::none_of(clearings, [&](const Clearing& clearing) {
           return glm::distance(clearing.at, Vec2(groundPoint.at.x, groundPoint.at.z)) < clearing.radius;
         });
}

/// Returns what a name such as "roof" stands for at this point of the text: "coral" if there is roof=coral.
/// `exists` tells whether the kit has a colour, shape or thing with a name.
std::string Builder::ResolveName(std::string name,
                                 const std::function<bool(std::string_view)>& exists) const {
  const auto replaceByLines = [&] {  // the innermost first
    for (std::size_t i = lineStack.size(); i-- > 0;) name = lineStack[i]->Text(name, name);
  };
  const std::string original = name;
  replaceByLines();
  if (name != original && exists(name)) return name;
  const std::string fromLines = name;
  // The lines in `lineStack` name nothing that exists, so use the default from the kit. The default may be
  // another name, as in awning=roof. Then search `lineStack` for "roof".
  for (const TextLine* thing : thingStack) name = thing->Text(name, name);
  if (name != fromLines) replaceByLines();
  return name;
}

/// Returns the palette index of the line's colour, c=, or else of the colour `otherwise`.
int Builder::ToneOf(const TextLine& line, std::string_view otherwise) const {
  const auto exists = [&](std::string_view colour) { return kit.FindTone(colour) >= 0; };
  // A setting such as roof=coral in an outer line makes "roof" stand for "coral".
  const std::string name = ResolveName(line.Text("c", otherwise), exists);
  if (name.empty()) line.Fail("missing colour: c=…");
  const int tone = kit.FindTone(name);
  if (tone < 0) line.Fail("unknown colour \"" + name + '"');
  return wornLook ? Kit::Worn(tone) : tone;  // a worn, neglected upgrade has dull colours
}

/// Returns the bone that the line names, or for a mirrored copy its counterpart on the other side. Without
/// bone=, returns the bone that moves everything around the line.
int Builder::BoneOf(const TextLine& line, bool mirrored) const {
  if (!line.Has("bone")) return currentBone;
  const std::string name = line.Text("bone");
  const auto found = bones.find(mirrored && bones.contains(name + 'R') ? name + 'R' : name);
  if (found == bones.end()) line.Fail("unknown bone \"" + name + '"');
  return found->second;
}

}  // namespace Pack::Model
