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

TextLine MakeGroup(std::vector<TextLine> lines) {
  TextLine group;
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
/// the upgrade's model, except for drifting parts. With focus=x,y,z,radius, the line sets another box.
Bounds FocusBox(const TextLine& line, const Piece& model) {
  if (const std::vector<float> focus = line.Numbers("focus"); !focus.empty()) {
    if (focus.size() != 4) line.Fail("expected focus=x,y,z,radius");
    const Vec3 middle(focus[0], focus[1], focus[2]);
    return {middle - focus[3], middle + focus[3]};
  }
  const auto drifts = [&](int bone) {  // bone 0 stands still, bone 1 moves movingParts[0], and so on
    return bone > 0 && model.movingParts[std::size_t(bone - 1)].line.Has("drift");
  };
  Bounds box;
  for (const Model::Vertex& vertex : model.shape.vertices)
    if (!drifts(vertex.bones[0])) box.Add(vertex.at);
  return box.Empty() ? Bounds{{-1, 0, -1}, {1, 2, 1}} : box;
}

/// Returns the box that players touch to recolour an upgrade. It is at least 1.2 units wide.
std::string TouchBoxText(const Bounds& box) {
  return "  Add +Volume centre=" + ToText(Model::ToEngine(box.Centre())) +
         " sides=" + ToText(glm::max(box.Size() * 0.85f, 1.2f)) + '\n';
}

/// Returns the object for the cloud of dust that appears while an upgrade is built. Large upgrades get a
/// larger cloud.
std::string DustText(const Bounds& box) {
  const Vec3 size = box.Size(), middle = Model::ToEngine(box.Centre());
  return "  Dust pos=" + ToText({middle.x, std::max(box.least.y, 0.f), middle.z}) +
         " scale=" + ToText(std::clamp(std::max(size.x, size.z) / 3, 0.6f, 1.7f)) + '\n';
}

/// Converts an angle about the y axis. The game's z axis points the other way, which reverses such turns.
float ToEngineAngle(float degrees) { return -degrees; }

/// Returns the angle from which the camera looks at what the line places: view=, or else its front.
float ViewAngle(const TextLine& line) { return line.Number("view", line.Number("turn", 0)); }

/// Returns the icon's component, " +ModelIcon …". An icon with several upgrades shows all of them, unless
/// focus= sets what it shows.
std::string IconText(const TextLine& icon, const Bounds& upgradeBox, const Piece& model) {
  const std::string text = " +ModelIcon turn=" + ToText(ToEngineAngle(icon.Number("turn", 0)));
  if (icon.Has("with") && !icon.Has("focus")) return text;
  const Bounds box = icon.Has("focus") ? FocusBox(icon, model) : upgradeBox;
  return text + " centre=" + ToText(Model::ToEngine(box.Centre())) + " sides=" + ToText(box.Size());
}

/// The icon of an upgrade can also show other majors, as in `icon with=[major4 major7/old]`. Returns the path
/// from the icon to the model of such a major. `shownMajor` is "major4" for its built look, or "major7/old"
/// for its neglected look.
std::string PathFromIcon(const Island& island, const TextLine& icon, std::string_view shownMajor) {
  const bool isNeglected = shownMajor.ends_with("/old");
  const std::string id(isNeglected ? shownMajor.substr(0, shownMajor.find('/')) : shownMajor);
  if (!id.starts_with("major") || std::ranges::count(island.upgrades, id, &Upgrade::id) == 0)
    icon.Fail("unknown major \"" + id + '"');
  // The icon is at Visuals/Majors/major1/Add/Look, so the path first goes up to Visuals.
  const std::string major = "../../../../Majors/" + id;
  return isNeglected ? major + "/Remove/Look" : major + "/Add/Look";  // Add/Look is the built look
}

/// Returns the line that adds other majors to an upgrade's icon. It belongs below the upgrade's line in the
/// island's scene file. Empty if the icon only shows its own upgrade. For example, with=[major4 major7/old]
/// adds major 4, and major 7 in its neglected look:
///   Add/Look +ModelIcon with=[../../../../Majors/major4/Add/Look ../../../../Majors/major7/Remove/Look]
std::string LineForSharedIcon(const Island& island, const TextLine& icon) {
  std::string paths;
  Engine::ForEachWord(icon.Text("with"),
                      [&](std::string_view major) { paths += ' ' + PathFromIcon(island, icon, major); });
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
  std::string JobKey(std::string_view part, std::vector<TextLine> lines) const {
    lines.push_back(island.ground);
    return Digest({"island", island.name, island.firstLine.file, part,
                   kit.JobKey(MakeStyledGroup(std::move(lines))), templates.JobKey()});
  }
  TextLine Clearings() const;
  TextLine ModelLines(const Upgrade& upgrade) const;
  TextLine ChestPartLine(const std::string& thing) const;
  std::vector<TextLine> FixtureLines() const;

  void MakeGround(Product& product);
  void MakeFarScenery(Product& product);
  void MakeLife(const std::string& name, const TextLine& life, Product& product);
  void MakeUpgrade(const Upgrade& upgrade, Product& product);
  void MakeFixtures(Product& product);
  void MakeScene(Product& product) const;

 private:
  void AddPaints();
  TextLine MakeStyledGroup(std::vector<TextLine> lines) const;
  const Piece& GroundPiece();
  Builder BuilderOnGround();
  Mat4 PlacementOnGround(const TextLine& line);
  std::string PathOf(const std::string& part) const { return island.name + '/' + part; }
  void AddTemplate(const std::string& path, const std::string& text, Product& product) const;
  void AddModelTemplate(const Piece& piece, const std::string& name, const std::string& base,
                        bool shrinksNearCamera, Product& product) const;
  TextLine StyledModel(const Upgrade& upgrade) const;
  Piece BuildLook(const Upgrade& upgrade, const Mat4& placement, Builder::Look look);
  void CheckBuiltLook(const Upgrade& upgrade, const Shape& shape) const;
  Shape GroundAround(const Bounds& box);
  void BakePieceShading(Piece& piece);
  std::string CameraText(std::string_view templateName, const TextLine& line,
                         const std::string& moreFields = {}) const;
  std::string PetPlacesText(const std::vector<TextLine>& lines, const Mat4& toParent,
                            const std::string& indent);
  std::string TargetText(const Upgrade& upgrade, const Bounds& box) const;
  std::string UpgradeLine(const Upgrade& upgrade, const Mat4& placement) const;
  std::string MakeChestPart(const std::string& part, const std::string& objectPath, Product& product);
  void MakeChest(Product& product);
  std::string ThreatPlacesText();
  std::string SkyText() const;
  std::string LifeText() const;
  std::string ServiceText() const;

  Model::Kit kit;
  const Templates templates;
  std::mutex groundMutex;
  std::optional<Piece> groundPiece;
};

/// Adds the colours of the island to the kit. The first colour in its line `paints` becomes these four:
///   paint0 body=#e25674 gloss=.5
///   paintline0 body=#8c2146 line=0              # darker, for lines on a surface with the colour paint0
///   tint0 body=#e25674 gloss=.5 tinted=surface  # players can change this colour,
///   tintline0 body=#8c2146 line=0 tinted=line   # and the lines then get a darker variant of theirs
void IslandMaker::AddPaints() {
  TextLine colours{"colours", {}, {}, island.firstLine.file, island.firstLine.number};
  for (std::size_t i = 0; i < island.paints.size(); ++i) {
    const std::string number = std::to_string(i), paint = island.paints[i];
    const std::string darkPaint = ToHex(island.firstLine.Colour(paint) * Vec3(0.62f, 0.38f, 0.6f));
    const auto add = [&](const std::string& name, std::vector<TextLine::Pair> pairs) {
      colours.children.push_back({name, std::move(pairs), {}, colours.file, colours.number});
    };
    add("paint" + number, {{"body", paint}, {"gloss", ".5"}});
    add("paintline" + number, {{"body", darkPaint}, {"line", "0"}});
    add("tint" + number, {{"body", paint}, {"gloss", ".5"}, {"tinted", "surface"}});
    add("tintline" + number, {{"body", darkPaint}, {"line", "0"}, {"tinted", "line"}});
  }
  kit.Add(MakeGroup({colours}));
}

/// Returns the lines as a group with the settings of the island's `style` line, such as roof=coral.
TextLine IslandMaker::MakeStyledGroup(std::vector<TextLine> lines) const {
  TextLine group = MakeGroup(std::move(lines));
  group.pairs = island.style.pairs;
  group.file = island.firstLine.file;
  group.number = island.style.number;
  return group;
}

/// Returns the bare ground. The first caller builds it, and the others wait.
const Piece& IslandMaker::GroundPiece() {
  const std::lock_guard lock(groundMutex);
  if (!groundPiece) {
    Piece piece;
    Builder(kit).Build(MakeStyledGroup(island.ground.children), Mat4(1), piece);
    if (piece.shape.indices.empty()) island.ground.Fail("the ground has no shapes");
    groundPiece = std::move(piece);
  }
  return *groundPiece;
}

Builder IslandMaker::BuilderOnGround() {
  Builder builder(kit);
  builder.ground = &GroundPiece().shape;
  return builder;
}

/// Returns the transform that the line sets. If `at` has no height, uses the height of the ground.
Mat4 IslandMaker::PlacementOnGround(const TextLine& line) {
  Mat4 placement = Model::Placement(line);
  if (line.Numbers("at").size() == 3) return placement;
  // Look down from the height that drop= sets, or else from above everything.
  const auto groundPoint =
      GroundPiece().shape.Raycast({placement[3].x, line.Number("drop", 100), placement[3].z}, {0, -1, 0});
  if (!groundPoint) line.Fail("there is no ground at " + line.Text("at"));
  placement[3].y = groundPoint->at.y;
  return placement;
}

/// Adds a text that the game reads like a .tree file. Errors in it will name the island's file.
void IslandMaker::AddTemplate(const std::string& path, const std::string& text, Product& product) const {
  const auto bytes = std::as_bytes(std::span(text));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()},
              island.firstLine.file + " (" + path + ").tree");
}

/// Adds the piece's mesh and a template that shows it, such as
/// "Ground from=islands/Look +SkinnedRenderer mesh=KettleCove/Ground".
void IslandMaker::AddModelTemplate(const Piece& piece, const std::string& name, const std::string& base,
                                   bool shrinksNearCamera, Product& product) const {
  const std::string path = PathOf(name);
  AddMesh(piece, kit, path, product);
  const MeshObject object{.lineStart = name + " from=" + base,
                          .meshPath = path,
                          .indentation = 0,
                          .shrinksNearCamera = shrinksNearCamera};
  AddTemplate(path, MeshObjectText(piece, object), product);
}

/// Returns a `room` line for each place where no scenery may be scattered.
TextLine IslandMaker::Clearings() const {
  TextLine clearings;
  const auto add = [&](const TextLine& place, float radius) {
    clearings.children.push_back(
        {"room", {{"at", place.Text("at")}, {"r", ToText(radius)}}, {}, place.file, place.number});
  };
  for (const Upgrade& upgrade : island.upgrades) {
    add(upgrade.line, upgrade.line.Number("room", 1));
    for (const TextLine& child : upgrade.line.children)
      if (child.head == "pet") add(child, petRoom);
  }
  for (const TextLine& pet : island.pets) add(pet, petRoom);
  add(island.chest, chestRoom);
  // Scenery may stand in the outer half of the patch for threats.
  add(island.threatPlaces, island.threatPlaces.Number("r", Island::threatRoom) / 2);
  for (const TextLine& place : island.threatPlaces.children) add(place, threatSpotRoom);
  return clearings;
}

/// Makes the ground with the scenery on it.
void IslandMaker::MakeGround(Product& product) {
  Piece piece = GroundPiece();
  Builder builder = BuilderOnGround();
  for (const TextLine& clearing : Clearings().children) {
    const Vec4 at = Model::Placement(clearing)[3];
    builder.clearings.push_back({.at = {at.x, at.z}, .radius = clearing.Number("r", 1)});
  }
  builder.Build(MakeStyledGroup(island.scenery.children), Mat4(1), piece);
  // A draft gets rougher shadows, so that it is packed faster.
  Model::BakeAmbientOcclusion(piece.shape, {.directions = island.isDraft ? 8 : 48, .pixels = 400});
  AddModelTemplate(piece, "Ground", "islands/Look", /*shrinksNearCamera=*/false, product);
}

/// Makes the distant scenery around the island.
void IslandMaker::MakeFarScenery(Product& product) {
  Piece piece;
  BuilderOnGround().Build(MakeStyledGroup(island.far.children), Mat4(1), piece);
  AddModelTemplate(piece, "Far", "islands/Far", /*shrinksNearCamera=*/false, product);
}

/// Makes a group of flying things, such as birds, from a `life` block of the island's file.
void IslandMaker::MakeLife(const std::string& name, const TextLine& life, Product& product) {
  Piece piece;
  BuilderOnGround().Build(MakeStyledGroup(life.children), Mat4(1), piece);
  AddModelTemplate(piece, name, "islands/Look", /*shrinksNearCamera=*/true, product);
}

/// Returns the lines of the upgrade's model, as a group that defines the colours "tint" and "tintline". The
/// model uses "tint" for the surface that players can recolour, and "tintline" for lines on this surface.
TextLine IslandMaker::ModelLines(const Upgrade& upgrade) const {
  TextLine model = MakeGroup(upgrade.line.children);
  // The places for pets aren't part of the model.
  std::erase_if(model.children, [](const TextLine& line) { return line.head == "pet"; });
  // These colours are from AddPaints(). Players can change "tint0", but not "paint0".
  std::string surfaceColour = "paint0", lineColour = "paintline0";
  if (upgrade.IsRecolourable()) {
    const std::string number = std::to_string(upgrade.paintIndex);
    surfaceColour = "tint" + number;
    lineColour = "tintline" + number;
  }
  model.pairs = {{"tint", surfaceColour}, {"tintline", lineColour}};
  return model;
}

/// Returns the upgrade's model in the island's style. The style is an inner group of ModelLines(), so that it
/// can use the colour "tint" which the outer group defines, as in roof=tint.
TextLine IslandMaker::StyledModel(const Upgrade& upgrade) const {
  TextLine model = ModelLines(upgrade);
  model.children = {MakeStyledGroup(std::move(model.children))};
  return model;
}

/// Builds the upgrade's built look or its neglected one, with baked shading. The result is relative to
/// `placement`.
Piece IslandMaker::BuildLook(const Upgrade& upgrade, const Mat4& placement, Builder::Look look) {
  Builder builder = BuilderOnGround();
  builder.look = look;
  Piece piece;
  builder.Build(StyledModel(upgrade), placement, piece);
  const bool isEmpty = piece.shape.indices.empty();
  if (island.isDraft && isEmpty) return piece;  // an unfinished island may lack looks
  if (look == Builder::Look::Built) {
    CheckBuiltLook(upgrade, piece.shape);
  } else {
    // Only what is below an `old` line makes the neglected look differ from the built one.
    const bool hasNeglectedLook = !isEmpty && builder.hasBuiltOldBlock;
    if (!hasNeglectedLook) upgrade.line.Fail("the upgrade has no neglected look: add a block \"old\"");
  }
  BakePieceShading(piece);
  Transform(piece, glm::inverse(placement));
  return piece;
}

/// Checks that the look isn't empty. If players can recolour the upgrade, a part of it must show their
/// colour.
void IslandMaker::CheckBuiltLook(const Upgrade& upgrade, const Shape& shape) const {
  if (shape.indices.empty()) upgrade.line.Fail("the upgrade has no built look");
  const auto isTinted = [&](const Model::Vertex& vertex) {
    return kit.Palette()[std::size_t(vertex.tone)].tinted != Engine::PackedTone::Tinted::No;
  };
  if (upgrade.IsRecolourable() && std::ranges::none_of(shape.vertices, isTinted))
    upgrade.line.Fail("paint= needs a part in the colour tint");
}

/// Returns the ground that is near enough to shade what is in the box. Only tests one corner of each
/// triangle: some triangles more or less make no visible difference.
Shape IslandMaker::GroundAround(const Bounds& box) {
  return GroundPiece().shape.TrianglesWhere([&](const Model::Vertex& corner, auto&, auto&) {
    const Vec3 nearestInBox = glm::clamp(corner.at, box.least, box.greatest);
    return glm::distance(nearestInBox, corner.at) < shadingReach;
  });
}

/// Bakes the shading of a piece that stands on the island. The ground around it also hides some of the sky.
void IslandMaker::BakePieceShading(Piece& piece) {
  const Shape groundAround = GroundAround(piece.shape.Box());
  Model::BakeAmbientOcclusion(piece.shape,
                              {.smoothingRounds = 3, .darkest = 0.3f, .occluder = &groundAround});
}

/// Returns the +CameraTarget as text. It says from which side the camera looks.
std::string IslandMaker::CameraText(std::string_view templateName, const TextLine& line,
                                    const std::string& moreFields) const {
  return templates.BehaviourText(templateName, "+CameraTarget",
                                 "yAngle=" + ToText(ToEngineAngle(ViewAngle(line))) + moreFields);
}

/// Returns lines of a template that make an object for each `pet` line. `toParent` converts from the island's
/// space to that of their parent.
std::string IslandMaker::PetPlacesText(const std::vector<TextLine>& lines, const Mat4& toParent,
                                       const std::string& indent) {
  std::string text;
  int number = 0;
  for (const TextLine& pet : lines)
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
  // The object faces the camera. Its parent is the upgrade, so its angle is relative to the upgrade's.
  const float upgradeAngle = upgrade.line.Number("turn", 0);
  const float angleOnUpgrade = ToEngineAngle(ViewAngle(upgrade.line) - upgradeAngle);
  // The camera aims below the centre, so that dialogs don't cover the upgrade.
  const std::string cameraFields =
      " distanceOverride=" + ToText(distance) + " focusPointOffset=" + ToText({0, -distance * aimBelow, 0});
  return "  Target pos=" + ToText(Model::ToEngine(box.Centre())) + " turn=0," + ToText(angleOnUpgrade) +
         ",0" + CameraText("Upgrade", upgrade.line, cameraFields) + '\n';
}

/// Returns the first line of the upgrade's template.
std::string IslandMaker::UpgradeLine(const Upgrade& upgrade, const Mat4& placement) const {
  const std::string fields =
      "islandUpgradeId=" + upgrade.id + " spawnPoints=" + NumberedPaths("Places/Place", upgrade.pets);
  return upgrade.id + " from=" + templates.TemplateOf(upgrade) + ' ' + PoseText(placement) +
         templates.BehaviourText("Upgrade", "+IslandUpgrade", fields) + '\n';
}

/// Makes both looks of the upgrade, and the template that shows them:
///   major3 from=islands/Upgrade pos=… +IslandUpgrade islandUpgradeId=major3 …
///     Add +Volume centre=… sides=…                               # touched to change the upgrade's colour
///     Add/Look +ModelIcon … +SkinnedRenderer mesh=KettleCove/major3/new …  # the built look and its icon
///     Remove/Look +SkinnedRenderer mesh=KettleCove/major3/old …  # the neglected look
///     Target pos=… +CameraTarget …                               # where the camera looks
///     Dust pos=… scale=…                                         # a cloud that appears during building
///     Places
///       new Place1 from=islands/SpawnPoint pos=…                 # for a pet
void IslandMaker::MakeUpgrade(const Upgrade& upgrade, Product& product) {
  const Mat4 placement = PlacementOnGround(upgrade.line);
  const Piece built = BuildLook(upgrade, placement, Builder::Look::Built),
              neglected = BuildLook(upgrade, placement, Builder::Look::Neglected);
  const std::string path = PathOf(upgrade.id), builtMesh = path + "/new", neglectedMesh = path + "/old";
  AddMesh(built, kit, builtMesh, product);
  AddMesh(neglected, kit, neglectedMesh, product);

  const Bounds box = FocusBox(upgrade.line, built);  // what the camera and the icon show of the upgrade
  const std::string icon = IconText(upgrade.icon, box, built);
  std::string text = UpgradeLine(upgrade, placement);
  if (upgrade.IsRecolourable()) text += TouchBoxText(box);
  text += MeshObjectText(built, {.lineStart = "Add/Look" + icon, .meshPath = builtMesh});
  text += MeshObjectText(neglected, {.lineStart = "Remove/Look", .meshPath = neglectedMesh});
  text += TargetText(upgrade, box);
  text += DustText(box);
  // The file gives the places of pets on the island. In the template, they are relative to the upgrade.
  text += "  Places\n" + PetPlacesText(upgrade.line.children, /*toParent=*/glm::inverse(placement), "    ");
  AddTemplate(path, text, product);
}

/// Returns a line for one part of the chest, with the colours and things that the island's `chest` line sets.
TextLine IslandMaker::ChestPartLine(const std::string& thing) const {
  TextLine part{thing, island.chest.pairs, {}, island.chest.file, island.chest.number};
  std::erase_if(part.pairs,
                [](auto& pair) { return pair.key == "at" || pair.key == "turn" || pair.key == "drop"; });
  return part;
}

/// Makes the mesh of the chest's "Body" or "Lid". Returns the template's line for the object that shows it.
std::string IslandMaker::MakeChestPart(const std::string& part, const std::string& objectPath,
                                       Product& product) {
  Piece piece;
  Builder(kit).Build(MakeStyledGroup({ChestPartLine("Chest" + part)}), Mat4(1), piece);
  Model::BakeAmbientOcclusion(piece.shape);
  const std::string meshPath = PathOf("Chest/" + part);
  AddMesh(piece, kit, meshPath, product);
  return MeshObjectText(piece, {.lineStart = objectPath, .meshPath = meshPath});
}

/// Makes the treasure chest. Its template sets the place of the chest, and the side from which the camera
/// looks when it flies there. It also gives the chest a body and a lid:
///   Chest from=islands/Chest pos=… +CameraTarget yAngle=…
///     Body +SkinnedRenderer mesh=KettleCove/Chest/Body
///     Body/Lid +SkinnedRenderer mesh=KettleCove/Chest/Lid
void IslandMaker::MakeChest(Product& product) {
  std::string text = "Chest from=islands/Chest " + PoseText(PlacementOnGround(island.chest)) +
                     CameraText("Chest", island.chest) + '\n';
  text += MakeChestPart("Body", /*objectPath=*/"Body", product);
  text += MakeChestPart("Lid", /*objectPath=*/"Body/Lid", product);
  AddTemplate(PathOf("Chest"), text, product);
}

/// Returns all lines that MakeFixtures() uses.
std::vector<TextLine> IslandMaker::FixtureLines() const {
  std::vector<TextLine> lines = island.pets;
  lines.insert(lines.end(),
               {island.chest, island.threatPlaces, ChestPartLine("ChestBody"), ChestPartLine("ChestLid")});
  return lines;
}

/// Makes what each island has: the chest, and the places of pets and threats.
void IslandMaker::MakeFixtures(Product& product) {
  MakeChest(product);
  AddTemplate(PathOf("Places"), "Places\n" + PetPlacesText(island.pets, /*toParent=*/Mat4(1), "  "), product);
  // The template islands/Threats has an object "Places", to which this adds the places of the island.
  AddTemplate(PathOf("Threats"), "Threats from=islands/Threats\n  Places\n" + ThreatPlacesText(), product);
}

/// Returns lines of a template, such as "new Spot1 pos=… turn=…". Each makes an object where threats appear:
/// the free patch of the island (Patch), the place of a ship or kraken (Berth), and those of single threats
/// (Spot1 and so on).
std::string IslandMaker::ThreatPlacesText() {
  std::string text = "    new Patch " + PoseText(PlacementOnGround(island.threatPlaces)) + '\n';
  int spots = 0;
  for (const TextLine& place : island.threatPlaces.children) {
    const std::string name = place.head == "berth" ? "Berth" : "Spot" + std::to_string(++spots);
    text += "    new " + name + ' ' + PoseText(PlacementOnGround(place)) + '\n';
  }
  return text;
}

/// Returns the colours of the sky in the evening and at dawn, each time from the top to the horizon.
std::string IslandMaker::SkyText() const {
  const TextLine& sky = island.sky;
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

/// Returns the +IslandLife behaviour. It shows the sky, and groups of flying things such as birds. Each group
/// appears when the player has built a certain number of majors, which are the large upgrades.
std::string IslandMaker::LifeText() const {
  std::string majorsForEachGroup;
  for (const TextLine& group : island.life)
    majorsForEachGroup += ' ' + std::to_string(int(group.Number("from", 0)));
  return " +IslandLife lifeFrom=[" + majorsForEachGroup + ']' + SkyText();
}

/// Returns text for the island's scene file, " +IslandService majorUpgrades=[…] …". It tells this behaviour
/// where the upgrades and the places for pets are, and which colours upgrades can have.
std::string IslandMaker::ServiceText() const {
  std::string paints;
  for (const std::string& paint : island.paints) paints += ' ' + paint;
  const int majorCount = int(std::ranges::count(island.upgrades, true, &Upgrade::isMajor)),
            minorCount = int(island.upgrades.size()) - majorCount;
  const std::string fields =
      "alwaysAvailablePetSpawnPoints=" + NumberedPaths("Visuals/Places/Place", int(island.pets.size())) +
      " majorUpgrades=" + NumberedPaths("Visuals/Majors/major", majorCount) +
      " minorUpgrades=" + NumberedPaths("Visuals/Minors/minor", minorCount) +
      " colorsForItemCustomisation=[" + paints + ']';
  return templates.BehaviourText("Island", "+IslandService", fields);
}

/// Makes the island's scene file. It puts together the templates that the other functions make:
///   KettleCove from=islands/Island +IslandLife … +IslandService …
///     Visuals
///       Sky +Sky seed=8
///       new Ground from=KettleCove/Ground
///     Visuals/Majors
///       new major1 from=KettleCove/major1
///         Add/Look +ModelIcon with=[…]  # if the icon of major 1 also shows other upgrades
void IslandMaker::MakeScene(Product& product) const {
  const auto child = [&](const std::string& name) {
    return "    new " + name + " from=" + PathOf(name) + '\n';
  };
  std::string majors, minors, life;
  for (const Upgrade& upgrade : island.upgrades) {
    std::string& upgrades = upgrade.isMajor ? majors : minors;
    upgrades += child(upgrade.id);
    upgrades += LineForSharedIcon(island, upgrade.icon);  // below the upgrade; empty for most
  }
  for (std::size_t i = 1; i <= island.life.size(); ++i) life += child("Life" + std::to_string(i));

  std::string text = island.name + " from=islands/Island" + LifeText() + ServiceText() + '\n';
  text += "  Visuals\n    Sky +Sky seed=" + std::to_string(island.id) + '\n';
  for (const char* part : {"Ground", "Far", "Places", "Chest", "Threats"}) text += child(part);
  text += "  Visuals/Majors\n" + majors;
  text += "  Visuals/Minors\n" + minors;
  text += "  Visuals/Life\n" + life;
  AddTemplate(island.name, text, product);
}

}  // namespace

}  // namespace Pack::Islands

namespace Pack {

/// Returns the bundle that contains the source.
static const Bundle& HomeBundle(const Source& source, const Content& content) {
  return *std::ranges::find_if(content.bundles, [&](const Bundle& bundle) {
    return std::ranges::count(bundle.sources, source.file, &Source::file) > 0;
  });
}

/// The jobs refer to the island that `maker` has read, so each keeps `maker` alive.
std::vector<Job> PlanIsland(const Source& source, const Content& content) {
  const auto maker = std::make_shared<Islands::IslandMaker>(source, HomeBundle(source, content), content);
  const Islands::Island& island = maker->island;
  // A job runs again when its key changes. The ground and the upgrades must be made again when an island is
  // no longer a draft, as they then get finer shadows and stricter checks.
  const std::string draftMark = island.isDraft ? " draft" : "";

  std::vector<Job> jobs;  // the longest first
  jobs.push_back({maker->JobKey("ground" + draftMark, {island.scenery, maker->Clearings()}),
                  [maker](Product& product) { maker->MakeGround(product); }});
  for (const Islands::Upgrade& upgrade : island.upgrades)
    jobs.push_back(
        {maker->JobKey(upgrade.id + draftMark, {upgrade.line, upgrade.icon, maker->ModelLines(upgrade)}),
         [maker, &upgrade](Product& product) { maker->MakeUpgrade(upgrade, product); }});
  jobs.push_back({maker->JobKey("Far", island.far.children),
                  [maker](Product& product) { maker->MakeFarScenery(product); }});
  for (std::size_t i = 0; i < island.life.size(); ++i) {
    const std::string name = "Life" + std::to_string(i + 1);
    const Model::TextLine& life = island.life[i];
    jobs.push_back({maker->JobKey(name, life.children),
                    [maker, name, &life](Product& product) { maker->MakeLife(name, life, product); }});
  }
  jobs.push_back({maker->JobKey("fixtures", maker->FixtureLines()),
                  [maker](Product& product) { maker->MakeFixtures(product); }});
  jobs.push_back(
      {maker->JobKey("scene" + source.digest, {}), [maker](Product& product) { maker->MakeScene(product); }});
  return jobs;
}

}  // namespace Pack
