#include "pack/islands/scene.h"

#include <mutex>

#include "engine/describe/tree.h"
#include "pack/islands/island.h"
#include "pack/islands/look.h"
#include "pack/islands/templates.h"
#include "pack/model/bake.h"
#include "pack/model/copies.h"

namespace Pack::Islands {

namespace {

using Model::Bounds, Model::Builder, Model::Piece, Model::Shape;

constexpr float petRoom = 0.7f, chestRoom = 1.2f, threatSpotRoom = 0.6f;
constexpr float shadingReach = 2;  // ground within this distance can shade an upgrade
// The camera's distance from a new upgrade. Popups are shown 10 units from the camera, and a nearer upgrade
// would cover them.
constexpr float distancePerRadius = 5.2f, nearestCamera = 15, farthestCamera = 32;
// The camera aims below an upgrade's centre, so that dialogs and the colour picker don't cover the upgrade.
// This is the distance below the centre, as a fraction of the camera's distance.
constexpr float aimBelow = 0.11f;

Line Group(std::vector<Line> lines) {
  Line group;
  group.head = "group";
  group.lines = std::move(lines);
  return group;
}

std::string List(const std::string& prefix, int count) {
  std::string list;
  for (int i = 1; i <= count; ++i) list += (i > 1 ? " " : "") + prefix + std::to_string(i);
  return '[' + list + ']';
}

/// Returns the box that the camera and the icon show, and at which the tutorial's finger points. It encloses
/// the upgrade's model, except for drifting parts. With focus=x,y,z,radius, an upgrade sets another box.
Bounds Focus(const Line& upgrade, const Piece& look) {
  if (const std::vector<float> focus = upgrade.Numbers("focus"); !focus.empty()) {
    if (focus.size() != 4) upgrade.Fail("expected focus=x,y,z,radius");
    const Vec3 middle(focus[0], focus[1], focus[2]);
    return {middle - focus[3], middle + focus[3]};
  }
  Bounds box;
  for (const Model::Vertex& vertex : look.shape.vertices)
    if (!vertex.bones[0] || !look.moving[std::size_t(vertex.bones[0] - 1)].line.Has("drift"))
      box.Add(vertex.at);
  return box.Empty() ? Bounds{{-1, 0, -1}, {1, 2, 1}} : box;
}

/// Returns the icon's component, " +ModelIcon …". An icon with several upgrades shows all of them, unless
/// focus= sets what it shows.
std::string IconWords(const Line& icon, const Bounds& focus, const Piece& look) {
  const std::string words = " +ModelIcon turn=" + Figure(-icon.Number("turn", 0));
  if (icon.Has("with") && !icon.Has("focus")) return words;
  const Bounds box = icon.Has("focus") ? Focus(icon, look) : focus;
  return words + " centre=" + Figures(box.Centre() * Vec3(1, 1, -1)) + " sides=" + Figures(box.Size());
}

/// Returns a line for the island's scene file that adds other upgrades to the icon, or an empty text. For
/// example, with=[major4 major7/old] adds major 4, and major 7 in its neglected look.
std::string IconCompanions(const Island& island, const Line& icon) {
  std::string paths;
  Engine::ForEachWord(icon.Text("with"), [&](std::string_view word) {
    const bool old = word.ends_with("/old");
    const std::string id(old ? word.substr(0, word.find('/')) : word);
    if (!id.starts_with("major") || std::ranges::count(island.upgrades, id, &Upgrade::id) == 0)
      icon.Fail("unknown major \"" + id + '"');
    paths += " ../../../../Majors/" + id + (old ? "/Remove/Look" : "/Add/Look");
  });
  return paths.empty() ? "" : "      Add/Look +ModelIcon with=[" + paths + "]\n";
}

/// Makes the scene, meshes and templates of one island. All jobs of the island share it.
class Maker {
 public:
  Maker(const Source& source, const Bundle& bundle, const Content& content)
      : island(source, bundle), kit(content), templates(content.bundles[0]) {
    kit.AddOwn(bundle);
    AddPaints();
  }

  const Island island;

  /// Returns the key of a job that builds what `lines` describe. The key also changes with the island's
  /// ground and style.
  std::string Key(std::string_view part, std::vector<Line> lines) const {
    lines.push_back(island.ground);
    return Digest(
        {"island", island.name, island.head.file, part, kit.Key(Styled(std::move(lines))), templates.Key()});
  }
  Line Rooms() const;
  Line Things(const Upgrade& upgrade) const;
  Line ChestPart(const std::string& thing) const;

  void MakeGround(Product& product);
  void MakeUpgrade(const Upgrade& upgrade, Product& product);
  void MakeLoose(const std::string& part, const Line& lines, bool far, Product& product);
  void MakeFixtures(Product& product);
  void MakeScene(Product& product) const;

 private:
  void AddPaints();
  Line Styled(std::vector<Line> lines) const;
  const Piece& Ground();
  Builder NewBuilder();
  Mat4 Frame(const Line& line);
  std::string CameraWords(std::string_view object, const Line& line, const std::string& more = {}) const;
  std::string Places(const std::vector<Line>& lines, const Mat4& space, const std::string& indent);
  std::string ThreatPlaces();
  Piece Look(const Upgrade& upgrade, const Mat4& frame, bool built);
  std::string SkyWords() const;
  std::string Path(const std::string& part) const { return island.name + '/' + part; }
  void AddText(const std::string& path, const std::string& text, Product& product) const;

  Model::Kit kit;
  const Templates templates;
  std::mutex groundMutex;
  std::optional<Piece> ground;
};

/// Adds the colours of the island to the kit. paint0 to paint2 stay as they are, but the player may change
/// tint0 to tint2.
void Maker::AddPaints() {
  Line colours{"colours", {}, {}, island.head.file, island.head.number};
  for (std::size_t i = 0; i < island.paints.size(); ++i) {
    const std::string number = std::to_string(i), paint = island.paints[i];
    const std::string line = Hex(island.head.Colour(paint) * Vec3(0.62f, 0.38f, 0.6f));
    const auto add = [&](const std::string& name, std::vector<Line::Pair> pairs) {
      colours.lines.push_back({name, std::move(pairs), {}, colours.file, colours.number});
    };
    add("paint" + number, {{"body", paint}, {"gloss", ".5"}});
    add("paintline" + number, {{"body", line}, {"line", "0"}});
    add("tint" + number, {{"body", paint}, {"gloss", ".5"}, {"tinted", "surface"}});
    add("tintline" + number, {{"body", line}, {"line", "0"}, {"tinted", "line"}});
  }
  kit.Add(Group({colours}));
}

Line Maker::Styled(std::vector<Line> lines) const {
  Line style = Group(std::move(lines));
  style.pairs = island.style.pairs;
  style.file = island.head.file;
  style.number = island.style.number;
  return style;
}

const Piece& Maker::Ground() {
  const std::lock_guard lock(groundMutex);
  if (!ground) {
    Piece piece;
    Builder(kit).Build(Styled(island.ground.lines), Mat4(1), piece);
    if (piece.shape.indices.empty()) island.ground.Fail("the ground has no shapes");
    ground = std::move(piece);
  }
  return *ground;
}

Builder Maker::NewBuilder() {
  Builder builder(kit);
  builder.ground = &Ground().shape;
  return builder;
}

/// Returns the transform that the line sets. If `at` has no height, uses the height of the ground.
Mat4 Maker::Frame(const Line& line) {
  Mat4 frame = Model::Placement(line);
  if (line.Numbers("at").size() == 3) return frame;
  const auto spot = Ground().shape.Hit({frame[3].x, line.Number("drop", 100), frame[3].z}, {0, -1, 0});
  if (!spot) line.Fail("there is no ground at " + line.Text("at"));
  frame[3].y = spot->at.y;
  return frame;
}

void Maker::AddText(const std::string& path, const std::string& text, Product& product) const {
  const auto bytes = std::as_bytes(std::span(text));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()},
              island.head.file + " (" + path + ").tree");
}

/// Returns a `room` line for each place where no scenery may be scattered.
Line Maker::Rooms() const {
  Line rooms;
  const auto add = [&](const Line& line, float radius) {
    rooms.lines.push_back(
        {"room", {{"at", line.Text("at")}, {"r", Figure(radius)}}, {}, line.file, line.number});
  };
  for (const Upgrade& upgrade : island.upgrades) {
    add(upgrade.line, upgrade.line.Number("room", 1));
    for (const Line& below : upgrade.line.lines)
      if (below.head == "pet") add(below, petRoom);
  }
  for (const Line& pet : island.pets) add(pet, petRoom);
  add(island.chest, chestRoom);
  add(island.threats, island.threats.Number("r", Island::threatRoom) / 2);
  for (const Line& place : island.threats.lines) add(place, threatSpotRoom);
  return rooms;
}

void Maker::MakeGround(Product& product) {
  Piece piece = Ground();
  Builder builder = NewBuilder();
  for (const Line& room : Rooms().lines) {
    const Vec4 at = Model::Placement(room)[3];
    builder.taken.push_back({{at.x, at.z}, room.Number("r", 1)});
  }
  builder.Build(Styled(island.scenery.lines), Mat4(1), piece);
  Model::BakeSky(piece.shape, {.directions = island.draft ? 8 : 48, .pixels = 400});
  AddText(Path("Ground"), AddLook(piece, kit, {"Ground from=islands/Look", Path("Ground"), 0}, product),
          product);
}

/// Makes the island's flying things or its distant scenery. They get no baked shadows.
void Maker::MakeLoose(const std::string& part, const Line& lines, bool far, Product& product) {
  Piece piece;
  NewBuilder().Build(Styled(lines.lines), Mat4(1), piece);
  const std::string object = part + (far ? " from=islands/Far" : " from=islands/Look");
  AddText(Path(part), AddLook(piece, kit, {object, Path(part), 0, /*flies=*/!far}, product), product);
}

Line Maker::Things(const Upgrade& upgrade) const {
  Line things = Group(upgrade.line.lines);
  std::erase_if(things.lines, [](const Line& line) { return line.head == "pet"; });
  const std::string paint = std::to_string(std::max(upgrade.paint, 0)),
                    kind = upgrade.paint < 0 ? "paint" : "tint";
  things.pairs = {{"tint", kind + paint}, {"tintline", kind + "line" + paint}};
  return things;
}

Piece Maker::Look(const Upgrade& upgrade, const Mat4& frame, bool built) {
  Builder builder = NewBuilder();
  builder.built = built;
  // The island's style can use the colour "tint", as in roof=tint. `things` defines this colour, so the style
  // must be inside `things`.
  Line things = Things(upgrade);
  things.lines = {Styled(std::move(things.lines))};
  Piece piece;
  builder.Build(things, frame, piece);
  if (island.draft && piece.shape.indices.empty()) return piece;
  if (piece.shape.indices.empty() || (!built && !builder.metOld))
    upgrade.line.Fail(built ? "the upgrade has no built look"
                            : "the upgrade has no neglected look: add a block \"old\"");
  const auto tinted = [&](const Model::Vertex& vertex) {
    return kit.Palette()[std::size_t(vertex.tone)].tinted != Engine::PackedTone::Tinted::No;
  };
  if (built && upgrade.paint >= 0 && std::ranges::none_of(piece.shape.vertices, tinted))
    upgrade.line.Fail("paint= needs a part in the colour tint");

  const Bounds box = piece.shape.Box();
  const Shape around = Ground().shape.Part([&](const Model::Vertex& corner, auto&, auto&) {
    return glm::distance(glm::clamp(corner.at, box.least, box.greatest), corner.at) < shadingReach;
  });
  Model::BakeSky(piece.shape, {.smoothing = 2, .least = 0.3f, .around = &around});
  Move(piece, glm::inverse(frame));
  return piece;
}

/// Returns the +CameraTarget as text. The camera looks at the side that `view` sets, or else at the front.
std::string Maker::CameraWords(std::string_view object, const Line& line, const std::string& more) const {
  return templates.Fill(object, "+CameraTarget",
                        "yAngle=" + Figure(-line.Number("view", line.Number("turn", 0))) + more);
}

std::string Maker::Places(const std::vector<Line>& lines, const Mat4& space, const std::string& indent) {
  std::string text;
  int number = 0;
  for (const Line& pet : lines)
    if (pet.head == "pet")
      text += indent + "new Place" + std::to_string(++number) + " from=islands/SpawnPoint " +
              Standing(space * Frame(pet)) + CameraWords("SpawnPoint", pet) + '\n';
  return text;
}

void Maker::MakeUpgrade(const Upgrade& upgrade, Product& product) {
  const Mat4 frame = Frame(upgrade.line);
  const Piece built = Look(upgrade, frame, true), neglected = Look(upgrade, frame, false);
  const Bounds box = Focus(upgrade.line, built);
  const Vec3 size = box.Size(), middle = box.Centre() * Vec3(1, 1, -1);
  const float distance = std::clamp(glm::length(size) / 2 * distancePerRadius, nearestCamera, farthestCamera);
  const float turn = upgrade.line.Number("turn", 0);
  const std::string path = Path(upgrade.id);

  std::string text = upgrade.id + " from=" + templates.OfUpgrade(upgrade) + ' ' + Standing(frame);
  text +=
      templates.Fill("Upgrade", "+IslandUpgrade",
                     "islandUpgradeId=" + upgrade.id + " spawnPoints=" + List("Places/Place", upgrade.pets)) +
      '\n';
  if (upgrade.paint >= 0)
    text +=
        "  Add +Volume centre=" + Figures(middle) + " sides=" + Figures(glm::max(size * 0.85f, 1.2f)) + '\n';
  text += AddLook(built, kit, {"Add/Look" + IconWords(upgrade.icon, box, built), path + "/new"}, product);
  text += AddLook(neglected, kit, {"Remove/Look", path + "/old"}, product);
  text += "  Target pos=" + Figures(middle) + " turn=0," + Figure(turn - upgrade.line.Number("view", turn)) +
          ",0" +
          CameraWords("Upgrade", upgrade.line,
                      " distanceOverride=" + Figure(distance) +
                          " focusPointOffset=" + Figures({0, -distance * aimBelow, 0})) +
          '\n';
  text += "  Dust pos=" + Figures({middle.x, std::max(box.least.y, 0.f), middle.z}) +
          " scale=" + Figure(std::clamp(std::max(size.x, size.z) / 3, 0.6f, 1.7f)) + '\n';
  text += "  Places\n" + Places(upgrade.line.lines, glm::inverse(frame), "    ");
  AddText(path, text, product);
}

/// Returns a line for one part of the chest, with the colours and things that the island's `chest` line sets.
Line Maker::ChestPart(const std::string& thing) const {
  Line part{thing, island.chest.pairs, {}, island.chest.file, island.chest.number};
  std::erase_if(part.pairs,
                [](auto& pair) { return pair.key == "at" || pair.key == "turn" || pair.key == "drop"; });
  return part;
}

void Maker::MakeFixtures(Product& product) {
  std::string chest =
      "Chest from=islands/Chest " + Standing(Frame(island.chest)) + CameraWords("Chest", island.chest) + '\n';
  for (const std::string part : {"Body", "Lid"}) {
    Piece piece;
    Builder(kit).Build(Styled({ChestPart("Chest" + part)}), Mat4(1), piece);
    Model::BakeSky(piece.shape);
    chest += AddLook(piece, kit, {part == "Body" ? "Body" : "Body/Lid", Path("Chest/" + part)}, product);
  }
  AddText(Path("Chest"), chest, product);
  AddText(Path("Places"), "Places\n" + Places(island.pets, Mat4(1), "  "), product);
  AddText(Path("Threats"), "Threats from=islands/Threats\n  Places\n" + ThreatPlaces(), product);
}

std::string Maker::ThreatPlaces() {
  std::string text = "    new Patch " + Standing(Frame(island.threats)) + '\n';
  int spots = 0;
  for (const Line& place : island.threats.lines)
    text += "    new " + (place.head == "berth" ? "Berth" : "Spot" + std::to_string(++spots)) + ' ' +
            Standing(Frame(place)) + '\n';
  return text;
}

std::string Maker::SkyWords() const {
  const Line& sky = island.sky;
  const auto between = [](Vec3 top, Vec3 horizon) {
    return (top + horizon) / 2.f + Vec3(0.03f, 0.07f, 0.21f) * (horizon.r + 0.07f);
  };
  const Vec3 top = sky.Colour(sky.Text("top")), horizon = sky.Colour(sky.Text("horizon"));
  const Vec3 middle = sky.Has("middle") ? sky.Colour(sky.Text("middle")) : between(top, horizon);
  std::string words = " evening=[" + Hex(top) + ' ' + Hex(middle) + ' ' + Hex(horizon) + ']';
  std::vector<Vec3> dawn;
  Engine::ForEachWord(sky.Text("dawn"), [&](std::string_view word) { dawn.push_back(sky.Colour(word)); });
  if (dawn.empty()) return words;
  if (dawn.size() != 2) sky.Fail("expected two colours: dawn=[top horizon]");
  return words + " dawn=[" + Hex(dawn[0]) + ' ' + Hex(between(dawn[0], dawn[1])) + ' ' + Hex(dawn[1]) + ']';
}

void Maker::MakeScene(Product& product) const {
  const auto child = [&](const std::string& name) {
    return "    new " + name + " from=" + Path(name) + '\n';
  };
  std::string majors, minors, life, lifeFrom, paints;
  int majorCount = 0;
  for (const Upgrade& upgrade : island.upgrades) {
    (upgrade.major ? majors : minors) += child(upgrade.id) + IconCompanions(island, upgrade.icon);
    majorCount += upgrade.major;
  }
  for (std::size_t i = 0; i < island.life.size(); ++i) {
    life += child("Life" + std::to_string(i + 1));
    lifeFrom += ' ' + std::to_string(int(island.life[i].Number("from", 0)));
  }
  for (const std::string& paint : island.paints) paints += ' ' + paint;

  std::string text =
      island.name + " from=islands/Island +IslandLife lifeFrom=[" + lifeFrom + ']' + SkyWords();
  text += templates.Fill(
      "Island", "+IslandService",
      "alwaysAvailablePetSpawnPoints=" + List("Visuals/Places/Place", int(island.pets.size())) +
          " majorUpgrades=" + List("Visuals/Majors/major", majorCount) +
          " minorUpgrades=" + List("Visuals/Minors/minor", int(island.upgrades.size()) - majorCount) +
          " colorsForItemCustomisation=[" + paints + ']');
  text += "\n  Visuals\n    Sky +Sky seed=" + std::to_string(island.id) + '\n';
  for (const char* part : {"Ground", "Far", "Places", "Chest", "Threats"}) text += child(part);
  AddText(island.name,
          text + "  Visuals/Majors\n" + majors + "  Visuals/Minors\n" + minors + "  Visuals/Life\n" + life,
          product);
}

}  // namespace

}  // namespace Pack::Islands

namespace Pack {

std::vector<Job> PlanIsland(const Source& source, const Content& content) {
  const auto home = std::ranges::find_if(content.bundles, [&](const Bundle& bundle) {
    return std::ranges::count(bundle.sources, source.file, &Source::file) > 0;
  });
  const auto maker = std::make_shared<Islands::Maker>(source, *home, content);
  const Islands::Island& island = maker->island;
  const std::string state = island.draft ? " draft" : "";

  std::vector<Job> jobs;  // the longest first
  jobs.push_back({maker->Key("ground" + state, {island.scenery, maker->Rooms()}),
                  [maker](Product& product) { maker->MakeGround(product); }});
  for (const Islands::Upgrade& upgrade : island.upgrades)
    jobs.push_back({maker->Key(upgrade.id + state, {upgrade.line, upgrade.icon, maker->Things(upgrade)}),
                    [maker, &upgrade](Product& product) { maker->MakeUpgrade(upgrade, product); }});
  const auto addLoose = [&](const std::string& part, const Model::Line& lines, bool far) {
    jobs.push_back({maker->Key(part, lines.lines), [maker, part, &lines, far](Product& product) {
                      maker->MakeLoose(part, lines, far, product);
                    }});
  };
  addLoose("Far", island.far, true);
  for (std::size_t i = 0; i < island.life.size(); ++i)
    addLoose("Life" + std::to_string(i + 1), island.life[i], false);

  std::vector<Model::Line> fixtures = island.pets;
  fixtures.insert(fixtures.end(), {island.chest, island.threats, maker->ChestPart("ChestBody"),
                                   maker->ChestPart("ChestLid")});
  jobs.push_back(
      {maker->Key("fixtures", fixtures), [maker](Product& product) { maker->MakeFixtures(product); }});
  jobs.push_back(
      {maker->Key("scene" + source.digest, {}), [maker](Product& product) { maker->MakeScene(product); }});
  return jobs;
}

}  // namespace Pack
