#include "pack/model/builder.h"

#include <cmath>

#include "engine/describe/tree.h"
#include "pack/model/copies.h"

namespace Pack::Model {

namespace {

constexpr std::size_t deepestNesting = 40;
constexpr std::string_view droppingWords = "drop on";

bool IsOneOf(std::string_view word, std::string_view list) {
  bool found = false;
  Engine::ForEachWord(list, [&](std::string_view one) { found = found || one == word; });
  return found;
}

bool IsSurface(const Line& line) { return IsOneOf(line.head, "lathe tube slab box sphere clay"); }

/// Whether the line has a $name to fill in. For surfaces, also searches the child lines.
bool AsksForValue(const Line& line) {
  return std::ranges::any_of(line.pairs,
                             [](const Line::Pair& pair) { return pair.value.starts_with('$'); }) ||
         (IsSurface(line) && std::ranges::any_of(line.lines, AsksForValue));
}

Line Alone(const Line& line) { return {line.head, line.pairs, {}, line.file, line.number}; }

}  // namespace

void Builder::Build(const Line& line, const Mat4& place, Piece& piece) {
  if (AsksForValue(line)) return Build(Filled(line), place, piece);
  if (callers.size() > deepestNesting) line.Fail(line.head + " contains itself");
  callers.push_back(&line);
  const int outerBone = bone;
  if (line.Has("bone")) bone = BoneOf(line);

  if (line.head == "old" || line.head == "new") {
    line.Allow({line.head == "old" ? "worn at turn tilt lean size top missing shake" : ""});
    metOld = metOld || (!built && line.head == "old");
    if (built == (line.head == "new")) BuildAll(line, place, piece);
  } else if (line.head == "alive") {
    if (!wear) BuildAll(line, place, piece);
  } else if (line.head == "group") {
    for (const Mat4& copy : Places(line, place)) BuildAll(line, copy, piece);
  } else if (IsSurface(line)) {
    BuildSurface(line, place, piece);
  } else if (line.head == "cover") {
    BuildCover(line, place, piece);
  } else if (line.head == "clear") {
    line.Allow({placingWords, "r"});
    for (const Mat4& copy : Places(line, place))
      taken.push_back({{copy[3].x, copy[3].z}, line.Number("r", 1)});
  } else if (line.head == "move") {
    BuildMoving(line, place, piece);
  } else if (IsOneOf(line.head, "light shadow object")) {
    BuildExtra(line, place, piece);
  } else {
    BuildThing(line, place, piece);
  }
  bone = outerBone;
  callers.pop_back();
}

void Builder::BuildAll(const Line& owner, const Mat4& place, Piece& piece) {
  for (const Line& line : owner.lines) {
    if (!built && line.head == "old" && line.Has("worn")) BuildWorn(line, owner, place, piece);
    Build(line, place, piece);
  }
}

/// Builds the neglected look that the line `old worn` asks for. It consists of the `new` blocks beside this
/// line, but in dull colours, without lights and movement, and with parts missing.
void Builder::BuildWorn(const Line& old, const Line& owner, const Mat4& place, Piece& piece) {
  built = true;
  wear = Wear{.top = (place * Vec4(0, old.Number("top", 1e6f), 0, 1)).y,
              .missing = old.Number("missing", 0.25f),
              .shake = old.Number("shake", 4)};
  for (const Line& line : owner.lines)
    if (line.head == "new") Build(line, place * Placement(old), piece);
  wear.reset();
  built = false;
}

void Builder::BuildSurface(const Line& line, const Mat4& place, Piece& piece) {
  Shape shape = Generate(line);
  const Bounds box = shape.Box();
  const std::vector<Mat4> copies = Places(line, place);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    if (line.Has("bone") && line.Has("mirror") && line.head != "clay" && i == copies.size() / 2)
      for (Vertex& vertex : shape.vertices) vertex.bones[0] = vertex.bones[1] = BoneOf(line, true);
    if (!wear) {
      piece.shape.Add(shape, copies[i]);
      continue;
    }
    const auto chance = [&] { return std::fmod(float(++wear->count) * 0.618034f, 1.f); };
    const float askew = (2 * chance() - 1) * wear->shake / std::max(glm::length(box.Size()) / 2, 1.f);
    Shape worn;
    worn.Add(shape, copies[i] * Moved(box.Centre()) * Turned(askew, {0.4f, 0, 1}) * Moved(-box.Centre()));
    const bool lost = copies.size() > 2 && chance() < wear->missing;
    if (!lost && worn.Box().least.y < wear->top) piece.shape.Add(worn);
  }
}

Line Builder::Filled(const Line& line) const {
  Line filled = line;
  for (Line::Pair& pair : filled.pairs) {
    if (!pair.value.starts_with('$')) continue;
    const std::string name = pair.value.substr(1);
    for (const auto* lines : {&definitions, &callers})  // later lines override earlier ones
      for (const Line* giver : *lines) pair.value = giver->Text(name, pair.value);
    if (pair.value.starts_with('$'))
      (callers.empty() ? line : *callers.back()).Fail("missing " + name + "=…");
  }
  if (IsSurface(line))
    for (Line& below : filled.lines) below = Filled(below);
  return filled;
}

/// Builds a thing from the kit, and then what the child lines of `line` describe, at positions relative to
/// the thing.
void Builder::BuildThing(const Line& line, const Mat4& place, Piece& piece) {
  const std::string name =
      Role(line.head, [&](std::string_view n) { return n == "none" || kit.FindThing(n) != nullptr; });
  if (name == "none") return;
  const Line* thing = kit.FindThing(name);
  if (!thing) line.Fail("unknown thing \"" + name + '"');
  definitions.push_back(thing);
  const std::vector<Mat4> copies = Places(line, place);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    if (line.Has("bone") && line.Has("mirror") && i == copies.size() / 2) bone = BoneOf(line, true);
    BuildAll(*thing, copies[i], piece);
    BuildAll(line, copies[i], piece);
  }
  definitions.pop_back();
}

void Builder::BuildMoving(const Line& line, const Mat4& place, Piece& piece) {
  line.Allow({placingWords, droppingWords, "spin sway bob drift swell every phase curve grow from"});
  if (wear) {
    if (!line.Has("drift") && !line.Has("grow"))
      for (const Mat4& copy : Places(line, place))
        if (copy[3].y < wear->top) BuildAll(line, copy, piece);
    return;
  }
  const int carrier = bone;
  const std::vector<Mat4> copies = Places(line, place);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    piece.moving.push_back(
        {.line = Alone(line), .place = copies[i], .bone = carrier, .phase = float(i) / float(copies.size())});
    bone = int(piece.moving.size());
    if (piece.moving.size() >= Engine::PackedMesh::mostBones)
      line.Fail("a model can have at most " + std::to_string(Engine::PackedMesh::mostBones - 1) +
                " moving groups");
    BuildAll(line, copies[i], piece);
  }
}

void Builder::BuildExtra(const Line& line, const Mat4& place, Piece& piece) {
  line.Allow({placingWords, droppingWords,
              line.head == "light"    ? "c reach halo flicker"
              : line.head == "shadow" ? "r"
                                      : "from"});
  if (wear && line.head != "shadow") return;
  const Vec3 colour =
      line.head == "light" ? kit.Palette()[std::size_t(ToneOf(line, "lamplight"))].body : Vec3(1);
  for (const Mat4& copy : Places(line, place))
    piece.extras.push_back({.line = Alone(line), .place = copy, .bone = bone, .colour = colour});
}

/// Copies a part of the ground in another colour, and lifts the copy a little. `line` selects this part with
/// the same keywords as a `paint` line.
void Builder::BuildCover(const Line& line, const Mat4& place, Piece& piece) {
  if (!ground) line.Fail("cover: there is no ground here");
  constexpr int covered = -1;
  Shape shape;
  shape.Add(ground->Part([](auto& a, auto&, auto&) { return a.normal.y > -0.2f; }), glm::inverse(place));
  Paint(line, covered, 0.25f, shape);
  shape = shape.Part([](const Vertex& a, const Vertex& b, const Vertex& c) {
    return a.tone == covered && b.tone == covered && c.tone == covered;
  });
  const int tone = ToneOf(line);
  const float lift = line.Number("lift", 0.02f);
  for (Vertex& vertex : shape.vertices) {
    vertex.at += vertex.normal * lift;
    vertex.tone = tone;
    vertex.bones[0] = vertex.bones[1] = bone;
  }
  piece.shape.Add(shape, place);
}

std::optional<Vertex> Builder::Ground(Vec3 from) const {
  return ground ? ground->Hit(from, {0, -1, 0}) : std::nullopt;
}

std::vector<Mat4> Builder::Places(const Line& line, const Mat4& place) const {
  std::vector<Mat4> places;
  for (const Mat4& copy : Copies(line)) {
    Mat4 here = place * copy;
    if (line.Has("drop")) {
      const auto spot = Ground({here[3].x, line.Number("drop", 100), here[3].z});
      if (line.Has("scatter") && !(spot && Free(line, *spot))) continue;
      if (!spot) line.Fail("drop: there is no ground below this place");
      here[3].y += spot->at.y - place[3].y;
    }
    places.push_back(here);
  }
  return places;
}

bool Builder::Free(const Line& line, const Vertex& spot) const {
  constexpr float steepest = 0.8f;
  bool fitting = !line.Has("on");
  Engine::ForEachWord(line.Text("on"), [&](std::string_view name) {
    if (kit.FindTone(name) < 0) line.Fail("unknown colour \"" + std::string(name) + '"');
    fitting = fitting || kit.FindTone(name) == spot.tone;
  });
  return fitting && spot.normal.y > steepest && std::ranges::none_of(taken, [&](const Room& room) {
           return glm::distance(room.at, Vec2(spot.at.x, spot.at.z)) < room.radius;
         });
}

std::string Builder::Role(std::string name, const std::function<bool(std::string_view)>& exists) const {
  const auto ask = [&](const std::vector<const Line*>& lines) {
    for (std::size_t i = lines.size(); i-- > 0;) name = lines[i]->Text(name, name);
  };
  const std::string role = name;
  ask(callers);
  if (name != role && exists(name)) return name;
  const std::string given = name;
  // The lines in `callers` name nothing that exists, so use the default from the kit. The default may be
  // another name, as in awning=roof. Then search `callers` for "roof".
  for (const Line* thing : definitions) name = thing->Text(name, name);
  if (name != given) ask(callers);
  return name;
}

int Builder::ToneOf(const Line& line, std::string_view otherwise) const {
  const std::string name =
      Role(line.Text("c", otherwise), [&](std::string_view n) { return kit.FindTone(n) >= 0; });
  if (name.empty()) line.Fail("missing colour: c=…");
  const int tone = kit.FindTone(name);
  if (tone < 0) line.Fail("unknown colour \"" + name + '"');
  return wear ? Kit::Worn(tone) : tone;
}

int Builder::BoneOf(const Line& line, bool mirrored) const {
  if (!line.Has("bone")) return bone;
  const std::string name = line.Text("bone");
  const auto found = bones.find(mirrored && bones.contains(name + 'R') ? name + 'R' : name);
  if (found == bones.end()) line.Fail("unknown bone \"" + name + '"');
  return found->second;
}

}  // namespace Pack::Model
