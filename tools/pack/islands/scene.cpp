#include "pack/islands/scene.h"

#include <mutex>

#include "engine/describe/tree.h"
#include "pack/islands/island.h"
#include "pack/islands/look.h"
#include "pack/islands/templates.h"
#include "pack/model/bake.h"
#include "pack/model/copies.h"
#include "pack/model/pack_mesh.h"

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

Line MakeGroup(std::vector<Line> lines) {
  Line group;
  group.head = "group";
  group.children = std::move(lines);
  return group;
}

/// Returns a list such as "[Places/Place1 Places/Place2]".
std::string NumberedPaths(const std::string& prefix, int count) {
  std::string list;
  for (int i = 1; i <= count; ++i) list += (i > 1 ? " " : "") + prefix + std::to_string(i);
  return '[' + list + ']';
}

/// Returns the box that the camera and the icon show, and at which the tutorial's finger points. It encloses
/// the upgrade's model, except for drifting parts. With focus=x,y,z,radius, an upgrade sets another box.
Bounds FocusBox(const Line& upgrade, const Piece& look) {
  if (const std::vector<float> focus = upgrade.Numbers("focus"); !focus.empty()) {
    if (focus.size() != 4) upgrade.Fail("expected focus=x,y,z,radius");
    const Vec3 middle(focus[0], focus[1], focus[2]);
    return {middle - focus[3], middle + focus[3]};
  }
  const auto drifts = [&](int bone) {  // bone 0 stands still, bone 1 moves movingParts[0], and so on
    return bone > 0 && look.movingParts[std::size_t(bone - 1)].line.Has("drift");
  };
  Bounds box;
  for (const Model::Vertex& vertex : look.shape.vertices)
    if (!drifts(vertex.bones[0])) box.Add(vertex.at);
  return box.Empty() ? Bounds{{-1, 0, -1}, {1, 2, 1}} : box;
}

/// Returns the icon's component, " +ModelIcon …". An icon with several upgrades shows all of them, unless
/// focus= sets what it shows.
std::string IconText(const Line& icon, const Bounds& focus, const Piece& look) {
  const std::string text = " +ModelIcon turn=" + ToText(-icon.Number("turn", 0));
  if (icon.Has("with") && !icon.Has("focus")) return text;
  const Bounds box = icon.Has("focus") ? FocusBox(icon, look) : focus;
  return text + " centre=" + ToText(Model::ToEngine(box.Centre())) + " sides=" + ToText(box.Size());
}

/// Returns a line for the island's scene file that adds other upgrades to the icon, or an empty text. For
/// example, with=[major4 major7/old] adds major 4, and major 7 in its neglected look.
std::string IconCompanions(const Island& island, const Line& icon) {
  std::string paths;
  Engine::ForEachWord(icon.Text("with"), [&](std::string_view word) {
    const bool isNeglected = word.ends_with("/old");
    const std::string id(isNeglected ? word.substr(0, word.find('/')) : word);
    if (!id.starts_with("major") || std::ranges::count(island.upgrades, id, &Upgrade::id) == 0)
      icon.Fail("unknown major \"" + id + '"');
    // The path leads from Majors/major1/Add/Look to another major.
    paths += " ../../../../Majors/" + id + (isNeglected ? "/Remove/Look" : "/Add/Look");
  });
  return paths.empty() ? "" : "      Add/Look +ModelIcon with=[" + paths + "]\n";
}

/// Makes the scene, meshes and templates of one island. All jobs of the island share it.
class IslandMaker {
 public:
  IslandMaker(const Source& source, const Bundle& bundle, const Content& content)
      : island(source, bundle), kit(content), templates(content.bundles[0]) {
    kit.AddFiles(bundle);
    AddPaints();
  }

  const Island island;

  /// Returns the key of a job that builds what `lines` describe. The key also changes with the island's
  /// ground and style.
  std::string JobKey(std::string_view part, std::vector<Line> lines) const {
    lines.push_back(island.ground);
    return Digest({"island", island.name, island.head.file, part, kit.JobKey(WithStyle(std::move(lines))),
                   templates.JobKey()});
  }
  Line Clearings() const;
  Line ModelLines(const Upgrade& upgrade) const;
  Line ChestPart(const std::string& thing) const;

  void MakeGround(Product& product);
  void MakeUpgrade(const Upgrade& upgrade, Product& product);
  void MakeUnshaded(const std::string& name, const Line& model, bool isDistant, Product& product);
  void MakeFixtures(Product& product);
  void MakeScene(Product& product) const;

 private:
  void AddPaints();
  Line WithStyle(std::vector<Line> lines) const;
  const Piece& GroundPiece();
  Builder BuilderOnGround();
  Mat4 PlacementOnGround(const Line& line);
  std::string TargetText(const Upgrade& upgrade, const Bounds& box) const;
  std::string CameraText(std::string_view object, const Line& line, const std::string& more = {}) const;
  std::string PetPlaces(const std::vector<Line>& lines, const Mat4& toParent, const std::string& indent);
  std::string ThreatPlaces();
  Piece BuildLook(const Upgrade& upgrade, const Mat4& placement, bool isNew);
  void BakePieceShading(Piece& piece);
  std::string SkyText() const;
  std::string PathOf(const std::string& part) const { return island.name + '/' + part; }
  void AddText(const std::string& path, const std::string& text, Product& product) const;

  Model::Kit kit;
  const Templates templates;
  std::mutex groundMutex;
  std::optional<Piece> ground;
};

/// Adds the colours of the island to the kit. paint0 to paint2 stay as they are, but the player may change
/// tint0 to tint2.
void IslandMaker::AddPaints() {
  Line colours{"colours", {}, {}, island.head.file, island.head.number};
  for (std::size_t i = 0; i < island.paints.size(); ++i) {
    const std::string number = std::to_string(i), paint = island.paints[i];
    // A darker variant, for the lines on a recoloured roof, for example.
    const std::string lineColour = ToHex(island.head.Colour(paint) * Vec3(0.62f, 0.38f, 0.6f));
    const auto add = [&](const std::string& name, std::vector<Line::Pair> pairs) {
      colours.children.push_back({name, std::move(pairs), {}, colours.file, colours.number});
    };
    add("paint" + number, {{"body", paint}, {"gloss", ".5"}});
    add("paintline" + number, {{"body", lineColour}, {"line", "0"}});
    add("tint" + number, {{"body", paint}, {"gloss", ".5"}, {"tinted", "surface"}});
    add("tintline" + number, {{"body", lineColour}, {"line", "0"}, {"tinted", "line"}});
  }
  kit.Add(MakeGroup({colours}));
}

/// Returns the lines as a group with the settings of the island's `style` line, such as roof=coral.
Line IslandMaker::WithStyle(std::vector<Line> lines) const {
  Line style = MakeGroup(std::move(lines));
  style.pairs = island.style.pairs;
  style.file = island.head.file;
  style.number = island.style.number;
  return style;
}

/// Returns the bare ground. The first caller builds it, and the others wait.
const Piece& IslandMaker::GroundPiece() {
  const std::lock_guard lock(groundMutex);
  if (!ground) {
    Piece piece;
    Builder(kit).Build(WithStyle(island.ground.children), Mat4(1), piece);
    if (piece.shape.indices.empty()) island.ground.Fail("the ground has no shapes");
    ground = std::move(piece);
  }
  return *ground;
}

Builder IslandMaker::BuilderOnGround() {
  Builder builder(kit);
  builder.ground = &GroundPiece().shape;
  return builder;
}

/// Returns the transform that the line sets. If `at` has no height, uses the height of the ground.
Mat4 IslandMaker::PlacementOnGround(const Line& line) {
  Mat4 placement = Model::Placement(line);
  if (line.Numbers("at").size() == 3) return placement;
  // Look down from the height that drop= sets, or else from above everything.
  const auto groundPoint =
      GroundPiece().shape.Raycast({placement[3].x, line.Number("drop", 100), placement[3].z}, {0, -1, 0});
  if (!groundPoint) line.Fail("there is no ground at " + line.Text("at"));
  placement[3].y = groundPoint->at.y;
  return placement;
}

void IslandMaker::AddText(const std::string& path, const std::string& text, Product& product) const {
  const auto bytes = std::as_bytes(std::span(text));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()},
              island.head.file + " (" + path + ").tree");
}

/// Returns a `room` line for each place where no scenery may be scattered.
Line IslandMaker::Clearings() const {
  Line clearings;
  const auto add = [&](const Line& place, float radius) {
    clearings.children.push_back(
        {"room", {{"at", place.Text("at")}, {"r", ToText(radius)}}, {}, place.file, place.number});
  };
  for (const Upgrade& upgrade : island.upgrades) {
    add(upgrade.line, upgrade.line.Number("room", 1));
    for (const Line& child : upgrade.line.children)
      if (child.head == "pet") add(child, petRoom);
  }
  for (const Line& pet : island.pets) add(pet, petRoom);
  add(island.chest, chestRoom);
  // Scenery may stand in the outer half of the patch for threats.
  add(island.threats, island.threats.Number("r", Island::threatRoom) / 2);
  for (const Line& place : island.threats.children) add(place, threatSpotRoom);
  return clearings;
}

/// Makes the ground with the scenery on it.
void IslandMaker::MakeGround(Product& product) {
  Piece piece = GroundPiece();
  Builder builder = BuilderOnGround();
  for (const Line& clearing : Clearings().children) {
    const Vec4 at = Model::Placement(clearing)[3];
    builder.clearings.push_back({.at = {at.x, at.z}, .radius = clearing.Number("r", 1)});
  }
  builder.Build(WithStyle(island.scenery.children), Mat4(1), piece);
  // A draft gets rougher shadows, so that it is packed faster.
  Model::BakeAmbientOcclusion(piece.shape, {.directions = island.draft ? 8 : 48, .pixels = 400});
  const std::string path = PathOf("Ground");
  AddText(
      path,
      AddMeshObject(piece, kit, {.lineStart = "Ground from=islands/Look", .meshPath = path, .indentation = 0},
                    product),
      product);
}

/// Makes the island's distant scenery, or one of its flying things. They get no baked shadows.
void IslandMaker::MakeUnshaded(const std::string& name, const Line& model, bool isDistant, Product& product) {
  Piece piece;
  BuilderOnGround().Build(WithStyle(model.children), Mat4(1), piece);
  const MeshObject object{.lineStart = name + (isDistant ? " from=islands/Far" : " from=islands/Look"),
                          .meshPath = PathOf(name),
                          .indentation = 0,
                          .shrinksNearCamera = !isDistant};
  AddText(PathOf(name), AddMeshObject(piece, kit, object, product), product);
}

/// Returns the lines of the upgrade's model, as a group that defines the colours "tint" and "tintline". If
/// players can recolour the upgrade, these are colours that they can change, see AddPaints().
Line IslandMaker::ModelLines(const Upgrade& upgrade) const {
  Line model = MakeGroup(upgrade.line.children);
  std::erase_if(model.children, [](const Line& line) { return line.head == "pet"; });
  const bool isRecolourable = upgrade.paint >= 0;  // otherwise it is -1
  const std::string number = std::to_string(std::max(upgrade.paint, 0)),
                    kind = isRecolourable ? "tint" : "paint";  // players can only change a tint
  model.pairs = {{"tint", kind + number}, {"tintline", kind + "line" + number}};
  return model;
}

/// Builds the upgrade's new look, or its neglected one, and bakes the shadows that the ground casts on it.
/// The result is relative to `placement`.
Piece IslandMaker::BuildLook(const Upgrade& upgrade, const Mat4& placement, bool isNew) {
  Builder builder = BuilderOnGround();
  builder.buildsNew = isNew;
  // `model` is a group that defines the colour "tint". Put the upgrade's lines into an inner group with the
  // island's style, so that the style can use this colour, as in roof=tint.
  Line model = ModelLines(upgrade);
  model.children = {WithStyle(std::move(model.children))};
  Piece piece;
  builder.Build(model, placement, piece);
  const bool isEmpty = piece.shape.indices.empty();
  if (island.draft && isEmpty) return piece;  // an unfinished island may lack looks
  if (isNew && isEmpty) upgrade.line.Fail("the upgrade has no built look");
  // Lines outside the blocks "old" and "new" are part of both looks. They alone don't make a neglected look.
  if (!isNew && (isEmpty || !builder.hasBuiltOld))
    upgrade.line.Fail("the upgrade has no neglected look: add a block \"old\"");
  const auto isTinted = [&](const Model::Vertex& vertex) {
    return kit.Palette()[std::size_t(vertex.tone)].tinted != Engine::PackedTone::Tinted::No;
  };
  if (isNew && upgrade.paint >= 0 && std::ranges::none_of(piece.shape.vertices, isTinted))
    upgrade.line.Fail("paint= needs a part in the colour tint");
  BakePieceShading(piece);
  Transform(piece, glm::inverse(placement));
  return piece;
}

/// Bakes the shading of a piece that stands on the island. The ground around it also hides some of the sky.
void IslandMaker::BakePieceShading(Piece& piece) {
  const Bounds box = piece.shape.Box();
  const Shape groundAround =
      GroundPiece().shape.TrianglesWhere([&](const Model::Vertex& corner, auto&, auto&) {
        const Vec3 nearestInBox = glm::clamp(corner.at, box.least, box.greatest);
        return glm::distance(nearestInBox, corner.at) < shadingReach;
      });
  Model::BakeAmbientOcclusion(piece.shape, {.smoothing = 2, .darkest = 0.3f, .occluder = &groundAround});
}

/// Returns the +CameraTarget as text. The camera looks at the side that `view` sets, or else at the front.
std::string IslandMaker::CameraText(std::string_view object, const Line& line,
                                    const std::string& more) const {
  return templates.BehaviourText(object, "+CameraTarget",
                                 "yAngle=" + ToText(-line.Number("view", line.Number("turn", 0))) + more);
}

/// Returns an object for each `pet` line. `toParent` converts from the island's space to that of their
/// parent.
std::string IslandMaker::PetPlaces(const std::vector<Line>& lines, const Mat4& toParent,
                                   const std::string& indent) {
  std::string text;
  int number = 0;
  for (const Line& pet : lines)
    if (pet.head == "pet")
      text += indent + "new Place" + std::to_string(++number) + " from=islands/SpawnPoint " +
              PoseText(toParent * PlacementOnGround(pet)) + CameraText("SpawnPoint", pet) + '\n';
  return text;
}

/// Returns the object at which the camera looks while the upgrade is built: the middle of `box`. The camera
/// is farther away from large upgrades.
std::string IslandMaker::TargetText(const Upgrade& upgrade, const Bounds& box) const {
  const float radius = glm::length(box.Size()) / 2;
  const float distance = std::clamp(radius * distancePerRadius, nearestCamera, farthestCamera);
  // `view` is the side of the island from which the camera looks. The target's own angle is relative to the
  // upgrade, which is turned itself.
  const float turn = upgrade.line.Number("turn", 0), view = upgrade.line.Number("view", turn);
  // The camera aims below the centre, so that dialogs don't cover the upgrade.
  const std::string cameraFields =
      " distanceOverride=" + ToText(distance) + " focusPointOffset=" + ToText({0, -distance * aimBelow, 0});
  return "  Target pos=" + ToText(Model::ToEngine(box.Centre())) + " turn=0," + ToText(turn - view) + ",0" +
         CameraText("Upgrade", upgrade.line, cameraFields) + '\n';
}

/// Makes both looks of the upgrade, and the template that shows them. The template's first line sets the
/// upgrade itself. The indented lines set its parts: Add is the built look, Remove the neglected one, Target
/// is where the camera looks, Dust where a cloud appears during building, and Places has the places for pets.
void IslandMaker::MakeUpgrade(const Upgrade& upgrade, Product& product) {
  const Mat4 placement = PlacementOnGround(upgrade.line);
  const Piece built = BuildLook(upgrade, placement, /*isNew=*/true),
              neglected = BuildLook(upgrade, placement, /*isNew=*/false);
  const Bounds box = FocusBox(upgrade.line, built);  // what the camera and the icon show of the upgrade
  const Vec3 size = box.Size(), middle = Model::ToEngine(box.Centre());
  const std::string path = PathOf(upgrade.id);

  std::string text = upgrade.id + " from=" + templates.TemplateOf(upgrade) + ' ' + PoseText(placement);
  text += templates.BehaviourText("Upgrade", "+IslandUpgrade",
                                  "islandUpgradeId=" + upgrade.id +
                                      " spawnPoints=" + NumberedPaths("Places/Place", upgrade.pets)) +
          '\n';
  if (upgrade.paint >= 0)  // players touch this box to recolour the upgrade; small upgrades get a larger one
    text +=
        "  Add +Volume centre=" + ToText(middle) + " sides=" + ToText(glm::max(size * 0.85f, 1.2f)) + '\n';
  text += AddMeshObject(
      built, kit, {.lineStart = "Add/Look" + IconText(upgrade.icon, box, built), .meshPath = path + "/new"},
      product);
  text += AddMeshObject(neglected, kit, {.lineStart = "Remove/Look", .meshPath = path + "/old"}, product);
  text += TargetText(upgrade, box);
  text += "  Dust pos=" + ToText({middle.x, std::max(box.least.y, 0.f), middle.z}) +
          " scale=" + ToText(std::clamp(std::max(size.x, size.z) / 3, 0.6f, 1.7f)) + '\n';
  text += "  Places\n" + PetPlaces(upgrade.line.children, glm::inverse(placement), "    ");
  AddText(path, text, product);
}

/// Returns a line for one part of the chest, with the colours and things that the island's `chest` line sets.
Line IslandMaker::ChestPart(const std::string& thing) const {
  Line part{thing, island.chest.pairs, {}, island.chest.file, island.chest.number};
  std::erase_if(part.pairs,
                [](auto& pair) { return pair.key == "at" || pair.key == "turn" || pair.key == "drop"; });
  return part;
}

/// Makes what each island has: the chest, and the places of pets and threats.
void IslandMaker::MakeFixtures(Product& product) {
  std::string chest = "Chest from=islands/Chest " + PoseText(PlacementOnGround(island.chest)) +
                      CameraText("Chest", island.chest) + '\n';
  for (const std::string part : {"Body", "Lid"}) {
    Piece piece;
    Builder(kit).Build(WithStyle({ChestPart("Chest" + part)}), Mat4(1), piece);
    Model::BakeAmbientOcclusion(piece.shape);
    // The lid is a child of the body.
    chest += AddMeshObject(
        piece, kit, {.lineStart = part == "Body" ? "Body" : "Body/Lid", .meshPath = PathOf("Chest/" + part)},
        product);
  }
  AddText(PathOf("Chest"), chest, product);
  AddText(PathOf("Places"), "Places\n" + PetPlaces(island.pets, Mat4(1), "  "), product);
  AddText(PathOf("Threats"), "Threats from=islands/Threats\n  Places\n" + ThreatPlaces(), product);
}

/// Returns an object for each place where threats appear: the free patch of the island (Patch),
/// the place of a ship or kraken (Berth), and those of single threats (Spot1 and so on).
std::string IslandMaker::ThreatPlaces() {
  std::string text = "    new Patch " + PoseText(PlacementOnGround(island.threats)) + '\n';
  int spots = 0;
  for (const Line& place : island.threats.children) {
    const std::string name = place.head == "berth" ? "Berth" : "Spot" + std::to_string(++spots);
    text += "    new " + name + ' ' + PoseText(PlacementOnGround(place)) + '\n';
  }
  return text;
}

/// Returns the colours of the sky in the evening and at dawn, each time from the top to the horizon.
std::string IslandMaker::SkyText() const {
  const Line& sky = island.sky;
  // Returns the colour halfway up: the mean of both, but bluer, above all over a red horizon.
  const auto middleOf = [](Vec3 top, Vec3 horizon) {
    return (top + horizon) / 2.f + Vec3(0.03f, 0.07f, 0.21f) * (horizon.r + 0.07f);
  };
  const Vec3 top = sky.Colour(sky.Text("top")), horizon = sky.Colour(sky.Text("horizon"));
  const Vec3 middle = sky.Has("middle") ? sky.Colour(sky.Text("middle")) : middleOf(top, horizon);
  std::string text = " evening=[" + ToHex(top) + ' ' + ToHex(middle) + ' ' + ToHex(horizon) + ']';
  std::vector<Vec3> dawn;
  Engine::ForEachWord(sky.Text("dawn"), [&](std::string_view word) { dawn.push_back(sky.Colour(word)); });
  if (dawn.empty()) return text;
  if (dawn.size() != 2) sky.Fail("expected two colours: dawn=[top horizon]");
  return text + " dawn=[" + ToHex(dawn[0]) + ' ' + ToHex(middleOf(dawn[0], dawn[1])) + ' ' + ToHex(dawn[1]) +
         ']';
}

/// Makes the island's scene file. It consists of the templates that the other functions make.
void IslandMaker::MakeScene(Product& product) const {
  // Returns a line such as "new major1 from=KettleCove/major1".
  const auto child = [&](const std::string& name) {
    return "    new " + name + " from=" + PathOf(name) + '\n';
  };
  std::string majors, minors, paints;
  std::string life, lifeFrom;  // the flying things, and how many majors each needs to appear
  int majorCount = 0;
  for (const Upgrade& upgrade : island.upgrades) {
    (upgrade.isMajor ? majors : minors) += child(upgrade.id) + IconCompanions(island, upgrade.icon);
    majorCount += upgrade.isMajor;
  }
  for (std::size_t i = 0; i < island.life.size(); ++i) {
    life += child("Life" + std::to_string(i + 1));
    lifeFrom += ' ' + std::to_string(int(island.life[i].Number("from", 0)));
  }
  for (const std::string& paint : island.paints) paints += ' ' + paint;

  std::string text = island.name + " from=islands/Island +IslandLife lifeFrom=[" + lifeFrom + ']' + SkyText();
  text += templates.BehaviourText(
      "Island", "+IslandService",
      "alwaysAvailablePetSpawnPoints=" + NumberedPaths("Visuals/Places/Place", int(island.pets.size())) +
          " majorUpgrades=" + NumberedPaths("Visuals/Majors/major", majorCount) + " minorUpgrades=" +
          NumberedPaths("Visuals/Minors/minor", int(island.upgrades.size()) - majorCount) +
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

/// The jobs refer to the island that `maker` has read, so each keeps `maker` alive.
std::vector<Job> PlanIsland(const Source& source, const Content& content) {
  // The bundle that contains the source.
  const auto home = std::ranges::find_if(content.bundles, [&](const Bundle& bundle) {
    return std::ranges::count(bundle.sources, source.file, &Source::file) > 0;
  });
  const auto maker = std::make_shared<Islands::IslandMaker>(source, *home, content);
  const Islands::Island& island = maker->island;
  // In the keys, as a finished island is checked more strictly and gets finer shadows than a draft.
  const std::string state = island.draft ? " draft" : "";

  std::vector<Job> jobs;  // the longest first
  jobs.push_back({maker->JobKey("ground" + state, {island.scenery, maker->Clearings()}),
                  [maker](Product& product) { maker->MakeGround(product); }});
  for (const Islands::Upgrade& upgrade : island.upgrades)
    jobs.push_back(
        {maker->JobKey(upgrade.id + state, {upgrade.line, upgrade.icon, maker->ModelLines(upgrade)}),
         [maker, &upgrade](Product& product) { maker->MakeUpgrade(upgrade, product); }});
  // These models get no baked shadows.
  const auto addUnshaded = [&](const std::string& name, const Model::Line& model, bool isDistant) {
    jobs.push_back({maker->JobKey(name, model.children), [maker, name, &model, isDistant](Product& product) {
                      maker->MakeUnshaded(name, model, isDistant, product);
                    }});
  };
  addUnshaded("Far", island.far, /*isDistant=*/true);
  for (std::size_t i = 0; i < island.life.size(); ++i)
    addUnshaded("Life" + std::to_string(i + 1), island.life[i], /*isDistant=*/false);

  std::vector<Model::Line> fixtures = island.pets;  // all lines that MakeFixtures() uses
  fixtures.insert(fixtures.end(), {island.chest, island.threats, maker->ChestPart("ChestBody"),
                                   maker->ChestPart("ChestLid")});
  jobs.push_back(
      {maker->JobKey("fixtures", fixtures), [maker](Product& product) { maker->MakeFixtures(product); }});
  jobs.push_back(
      {maker->JobKey("scene" + source.digest, {}), [maker](Product& product) { maker->MakeScene(product); }});
  return jobs;
}

}  // namespace Pack
