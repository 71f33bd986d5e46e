#include "pack/pets/pets.h"

#include <cmath>
#include <memory>

#include "engine/describe/tree.h"
#include "pack/model/bake.h"
#include "pack/model/builder.h"
#include "pack/model/copies.h"
#include "pack/model/pack_mesh.h"
#include "pack/pets/pet_figure.h"
#include "pack/pets/pet_look.h"

namespace Pack {

namespace {

using Model::TextLine, Model::Shape, Model::Vec3;

constexpr std::string_view tablePath = "Configurations/PetConfiguration";
const std::string modelFolder = "pets/models/";
constexpr float motionMargin = 1.2f;   // units by which a jump can move a pet out of its mesh's box
constexpr float minVisibleSky = 0.6f;  // keeps baked shadows weak, as they stay in place when a limb moves
constexpr float usualHeight = 2;       // screens scale taller pets down to this height

/// How finely a pet's model is built.
struct Fineness {
  std::size_t maxTriangles;
  float triangleSizeFactor;  // multiplies `cell` and `detail`, which set the size of triangles
  float error;               // roughly how far simplifying may move a surface
  float usualPaintDetail;    // for `paint` lines without `detail`
  float sideFactor;          // multiplies the `sides` of round shapes
  int maxCurvePoints;
  float liftFactor;   // multiplies the distance between the skin and the marks on it
  bool isFullDetail;  // includes parts that are marked `fine` in the model's text
};
constexpr Fineness fineModel{.maxTriangles = 8000,
                             .triangleSizeFactor = 1,
                             .error = 0.0022f,
                             .usualPaintDetail = 0.05f,
                             .sideFactor = 1,
                             .maxCurvePoints = 3,
                             .liftFactor = 1,
                             .isFullDetail = true};
constexpr Fineness coarseModel{.maxTriangles = 2500,
                               .triangleSizeFactor = 1.5f,
                               .error = 0.009f,
                               .usualPaintDetail = 0.08f,
                               .sideFactor = 0.6f,
                               .maxCurvePoints = 2,
                               .liftFactor = 1.8f,
                               .isFullDetail = false};

/// Sets a keyword of the line, in place of the value that the line may have.
void SetNumber(TextLine& line, const std::string& key, float value) {
  line.pairs.insert(line.pairs.begin(), {key, std::to_string(value)});  // the first value counts
}

/// Removes a plain word from the line. Returns whether the line had it.
bool RemoveWord(TextLine& line, std::string_view word) {
  return std::erase_if(line.pairs, [&](const TextLine::Pair& pair) {
           return pair.key.empty() && pair.value == word;
         }) > 0;
}

void ApplyFinenessToClay(TextLine& clay, const Fineness& fineness) {
  const float cell = clay.Number("cell", 0.2f);
  SetNumber(clay, "cell", cell * fineness.triangleSizeFactor);
  // Things with larger cells are scaled down later, and their errors with them. So allow larger errors.
  constexpr float largestUsualCell = 0.04f;
  SetNumber(clay, "error", fineness.error * std::max(1.f, cell / largestUsualCell));
}

/// Sets `detail`: near the border of a painted area, triangles with longer sides than this are divided.
void ApplyFinenessToPaint(TextLine& paint, const Fineness& fineness) {
  const bool isRound = paint.Has("r"), hasStripes = paint.Has("stripes");
  const bool hasCurvedBorder = isRound || hasStripes;  // stripes follow the curves of the surface
  if (hasCurvedBorder) {
    const float detail = paint.Number("detail", fineness.usualPaintDetail);
    SetNumber(paint, "detail", detail * fineness.triangleSizeFactor);
  } else {
    SetNumber(paint, "detail", 1e3f);  // divides none, as a straight border needs no smaller triangles
  }
}

/// Marks are flat things on the skin, such as eyes.
void ApplyFinenessToMark(TextLine& mark, const Fineness& fineness) {
  // `rings` is the number of rows of triangles between the mark's middle and its outline.
  if (!fineness.isFullDetail) SetNumber(mark, "rings", 1);
  // `lift` is the mark's distance from the skin. Coarse skin is less exact, and would cover marks that are
  // too near.
  SetNumber(mark, "lift", mark.Number("lift", 0.01f) * fineness.liftFactor);
}

/// Sets how many corners a round outline has (`sides`), and how many points a curve has for each point in the
/// model's text (`soft`).
void ApplyFinenessToCurves(TextLine& line, const Fineness& fineness) {
  const std::string& shape = line.head;
  const bool hasSides = shape == "lathe" || shape == "sphere" || shape == "dab";
  if (hasSides) SetNumber(line, "sides", std::max(6.f, line.Number("sides", 20) * fineness.sideFactor));

  // A coarse slab needs a simple rim from the start, as Simplify() can't reduce it.
  const bool isCoarseSlab = shape == "slab" && !fineness.isFullDetail;
  const float maxCurvePoints = isCoarseSlab ? 1 : float(fineness.maxCurvePoints);
  const bool hasCurves =
      shape == "lathe" || shape == "tube" || shape == "slab" || shape == "dab" || shape == "stroke";
  if (hasCurves) SetNumber(line, "soft", std::min(line.Number("soft", 3), maxCurvePoints));
}

/// Removes the small parts that are marked `fine` in the model's text, unless the model is the fine one.
void RemoveFineParts(TextLine& line, const Fineness& fineness) {
  std::erase_if(line.children,
                [&](const TextLine& child) { return !fineness.isFullDetail && child.Has("fine"); });
  RemoveWord(line, "fine");  // the builder doesn't know this word
}

/// Changes a line of a model's text, and all lines below it, so that the model gets about as many triangles
/// as `fineness` asks for.
void ApplyFineness(TextLine& line, const Fineness& fineness) {
  RemoveFineParts(line, fineness);
  if (line.head == "clay") ApplyFinenessToClay(line, fineness);
  if (line.head == "paint") ApplyFinenessToPaint(line, fineness);
  ApplyFinenessToCurves(line, fineness);
  const bool isMark = line.head == "dab" || line.head == "stroke";
  if (isMark) ApplyFinenessToMark(line, fineness);
  for (TextLine& child : line.children) ApplyFineness(child, fineness);
}

/// Returns the kit for pets: the things and colours that a pet's model can use by their names.
Model::Kit MakeKit(const Pets::Parts& parts, const Fineness& fineness) {
  // Like a .kit file, this has a child line for each thing, and one with all colours.
  TextLine kitFile = parts.Block("things");
  ApplyFineness(kitFile, fineness);
  kitFile.children.push_back(parts.Block("colours"));
  Model::Kit kit;
  kit.Add(kitFile);
  return kit;
}

/// How to build one of a pet's two meshes: the fine one, or the coarse one for a pet that is far away.
struct MeshRecipe {
  Fineness fineness;
  Model::Kit kit;  // its things are as fine as the mesh
};

/// What all pets share: the parts that they are made of, and how to build their meshes.
struct SharedPetData {
  explicit SharedPetData(const Bundle& bundle)
      : parts(bundle),
        fineRecipe{.fineness = fineModel, .kit = MakeKit(parts, fineModel)},
        coarseRecipe{.fineness = coarseModel, .kit = MakeKit(parts, coarseModel)} {}

  Pets::Parts parts;
  MeshRecipe fineRecipe, coarseRecipe;
};

/// Turns the normals away from `middle`, so that light falls on the shape as on a ball. This hides the bumps
/// of wool and the like.
void RoundNormals(Shape& shape, Vec3 middle) {
  constexpr float roundness = 0.65f;
  for (Model::Vertex& vertex : shape.vertices)
    vertex.normal = Model::NormalisedOr(
        glm::mix(vertex.normal, glm::normalize(vertex.at - middle), roundness), vertex.normal);
}

/// Corrects triangles that Simplify() has turned inside out, as they would look like parts of the outline.
void TurnTrianglesOutward(Shape& shape) {
  for (std::size_t i = 0; i < shape.indices.size(); i += 3) {
    const Model::Vertex &a = shape.vertices[shape.indices[i]], &b = shape.vertices[shape.indices[i + 1]],
                        &c = shape.vertices[shape.indices[i + 2]];
    const Vec3 faceNormal = glm::cross(b.at - a.at, c.at - a.at);
    const Vec3 outward = a.outlineDirection + b.outlineDirection + c.outlineDirection;
    if (glm::dot(faceNormal, outward) < 0) std::swap(shape.indices[i + 1], shape.indices[i + 2]);
  }
}

/// Removes triangles until at most `maxTriangles` are left. Eyes and other marks, which have no outline,
/// keep their form.
void FitIntoTriangleBudget(Shape& shape, const MeshRecipe& recipe, const TextLine& lineForErrors) {
  const Fineness& fineness = recipe.fineness;
  const auto isMark = [&](const Model::Vertex& v) {
    return recipe.kit.Palette()[std::size_t(v.tone)].outlineWidth == 0;
  };
  Shape marks = shape.TrianglesWhere([&](auto& a, auto&, auto&) { return isMark(a); });
  shape = shape.TrianglesWhere([&](auto& a, auto&, auto&) { return !isMark(a); });
  // Small errors are always allowed. Allow larger ones only until the budget is kept.
  Model::Simplify(marks, fineness.error / 4);
  Model::Simplify(shape, fineness.error / 4);
  const std::size_t budget = fineness.maxTriangles - std::min(marks.TriangleCount(), fineness.maxTriangles);
  Model::Simplify(shape, fineness.error * 4, budget);
  // Such large errors can turn triangles inside out. The marks have only had small ones.
  TurnTrianglesOutward(shape);
  shape.Add(marks);
  if (shape.TriangleCount() <= fineness.maxTriangles) return;
  lineForErrors.Fail("the pet has more than " + std::to_string(fineness.maxTriangles) +
                     (fineness.isFullDetail ? " triangles: remove small parts"
                                            : " triangles when it is far away: mark small parts as fine"));
}

/// Builds one part of a pet's model, such as its face, and adds it to `pet`. With `pair`, also adds a
/// mirrored copy. With litFrom=x,y,z, light falls on the part as on a ball around this point.
void AddPart(const TextLine& part, const TextLine& model, const Pets::Figure& figure, Model::Builder& builder,
             Shape& pet) {
  TextLine line = part;  // without the keywords `pair` and `litFrom`, which the builder doesn't know
  const bool isPair = RemoveWord(line, "pair");
  std::erase_if(line.pairs, [](const TextLine::Pair& pair) { return pair.key == "litFrom"; });
  // The model's own line sets the pet's colours, so build the part as the only child of this line.
  const TextLine group{model.head, model.pairs, {line}, model.file, model.number};
  Model::Piece piece;
  builder.Build(group, Model::Mat4(1), piece);
  if (part.Has("litFrom")) RoundNormals(piece.shape, part.Vector("litFrom", {}));
  pet.Add(piece.shape);
  if (isPair) pet.Add(figure.Mirrored(piece.shape));
}

/// Builds a pet's mesh, bends it to fit the figure, and bakes its shading.
Shape BuildPet(const TextLine& model, const Pets::Figure& figure, const MeshRecipe& recipe) {
  Model::Builder builder(recipe.kit);
  for (std::size_t i = 0; i < figure.Bones().size(); ++i) builder.bones[figure.Bones()[i].name] = int(i);
  TextLine refined = model;
  ApplyFineness(refined, recipe.fineness);
  Shape pet;
  for (const TextLine& part : refined.children) AddPart(part, refined, figure, builder, pet);
  figure.Bend(pet);
  FitIntoTriangleBudget(pet, recipe, /*lineForErrors=*/refined);
  Model::BakeAmbientOcclusion(pet, {.directions = 24, .pixels = 96, .smoothingRounds = 4});
  for (Model::Vertex& vertex : pet.vertices)
    vertex.visibleSky = glm::mix(minVisibleSky, 1.f, vertex.visibleSky);
  return pet;
}

/// Returns the kit's palette. The coat gets at least the gloss and glow that the pet's rarity sets.
std::vector<Model::Tone> PaletteOf(const Pets::Look& look, const Model::Kit& kit) {
  std::vector<Model::Tone> palette = kit.Palette();
  for (const char* role : {"fur", "second", "wool", "hair", "earfur", "tailfur"}) {
    Model::Tone& tone = palette[std::size_t(kit.FindTone(look.Colour(role)))];
    tone.gloss = std::max(tone.gloss, look.Number("gloss", 0));
    tone.glow = std::max(tone.glow, look.Number("glow", 0));
  }
  return palette;
}

/// Returns the pet's template: its mesh and bones, its size in menus, and its lights.
std::string TemplateText(const Pets::Look& look, const Pets::Figure& figure, const Pets::Parts& parts,
                         float height) {
  const std::string& id = look.OwnLine().head;
  std::string bones, parents;
  for (const Pets::Figure::Bone& bone : figure.Bones()) {
    bones += " Bones/" + bone.name;
    parents += ' ' + std::to_string(bone.parent);
  }
  std::string text = id + " from=pets/" + look.Setting("effects") +
                     "\n  +PetGraphicsTemplate animalType=" + look.GetTableEntry().kind +
                     " uiScalingFactor=" + std::to_string(std::min(1.f, usualHeight / height)) +
                     "\n  +SkinnedRenderer mesh=" + modelFolder + id + " coarseMesh=" + modelFolder + id +
                     "-coarse bones=[" + bones + "] parents=[" + parents + "]\n";
  if (const TextLine* light = look.Part("light")) {
    const Vec3 at = Model::ToEngine(
        figure.FromStandardPet(look.HandPlace() + light->Vector("halo", Vec3(0)), figure.BoneNamed("Held")));
    text += "  +PetLiveliness lightAt=" + std::to_string(at.x) + ',' + std::to_string(at.y) + ',' +
            std::to_string(at.z) + '\n';
  }
  const std::string shine = look.Setting("shine");
  if (!shine.empty()) {  // a colour, or a role such as "fur"
    const std::string colour =
        shine[0] == '#' ? shine : parts.Part("colours", look.Colour(shine), look.OwnLine()).Text("body");
    text += "  Halo +ParticleSystem colour=" + colour + '\n';
  }
  return text;
}

/// What MakePet needs. These are copies, as MakePet runs after PlanPets has returned.
struct PetInput {
  std::shared_ptr<const SharedPetData> sharedData;
  TextLine looksLine;  // the pet's line in looks.pets
  Pets::TableEntry tableEntry;
};

/// Returns the skeleton that all pets share, with the proportions of this pet.
Pets::Figure MakeFigure(const Pets::Look& look, const Pets::Parts& parts) {
  return {parts.Block("skeleton"), *look.Part("head"), *look.Part("body"),
          /*hatLift=*/look.Number("lift", 0)};
}

/// Returns where the pet's bones are at rest. They move the vertices of its mesh.
std::vector<Model::Mat4> BonesAtRest(const Pets::Figure& figure) {
  std::vector<Model::Mat4> bones;
  for (std::size_t i = 0; i < figure.Bones().size(); ++i) {
    const Vec3 pivotOnStandardPet = figure.Bones()[i].pivot;
    bones.push_back(Model::Translation(figure.FromStandardPet(pivotOnStandardPet, int(i))));
  }
  return bones;
}

/// Makes the pet's mesh, a coarse mesh for when the pet is far away, and the pet's template.
void MakePet(const PetInput& input, Product& product) {
  const SharedPetData& sharedData = *input.sharedData;
  const Pets::Look look(input.looksLine, input.tableEntry, sharedData.parts);
  const Pets::Figure figure = MakeFigure(look, sharedData.parts);
  const TextLine model = look.ModelLines();
  const Shape fine = BuildPet(model, figure, sharedData.fineRecipe);
  const Shape coarse = BuildPet(model, figure, sharedData.coarseRecipe);

  const std::vector<Model::Tone> palette = PaletteOf(look, sharedData.fineRecipe.kit);
  const Model::PackOptions options{.bones = BonesAtRest(figure), .margin = motionMargin};
  const std::string name = input.looksLine.head, path = modelFolder + name;
  product.Add(path, Engine::AssetKind::Mesh, Model::PackMesh(fine, palette, options));
  product.Add(path + "-coarse", Engine::AssetKind::Mesh, Model::PackMesh(coarse, palette, options));
  const std::string text = TemplateText(look, figure, sharedData.parts, /*height=*/fine.Box().greatest.y);
  const auto bytes = std::as_bytes(std::span(text));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()},
              /*source=*/input.looksLine.file + '/' + name + ".tree");
}

/// Returns the key for the job that makes the pet: a digest of everything that its models depend on.
std::string PetKey(const Pets::Look& look, const SharedPetData& sharedData) {
  std::string key = sharedData.fineRecipe.kit.JobKey(look.ModelLines()) +
                    sharedData.parts.Block("skeleton").ToText() + look.Part("head")->ToText() +
                    look.Part("body")->ToText();
  for (const char* word : {"lift", "gloss", "glow", "effects", "shine", "halo"})
    key += look.Setting(word) + '\n';
  return Digest({"pet", look.OwnLine().head, look.GetTableEntry().kind, key});
}

/// Returns the job that makes the pet's meshes and its template.
Job PlanPet(const Pets::Look& look, const std::shared_ptr<const SharedPetData>& sharedData) {
  const PetInput input{sharedData, look.OwnLine(), look.GetTableEntry()};
  return {.key = PetKey(look, *sharedData), .make = [input](Product& product) { MakePet(input, product); }};
}

/// Returns the job that makes the bowl with the pets' food. The bowl has no coarse mesh.
Job PlanBowl(const std::shared_ptr<const SharedPetData>& sharedData) {
  TextLine bowl = sharedData->parts.Block("bowl");
  bowl.head = "group";  // the builder would search the kit for a thing with the name "bowl"
  const auto makeBowl = [sharedData, bowl](Product& product) {
    const Model::Kit& kit = sharedData->fineRecipe.kit;
    Model::Piece piece;
    Model::Builder(kit).Build(bowl, Model::Mat4(1), piece);
    product.Add(modelFolder + "Bowl", Engine::AssetKind::Mesh, Model::PackMesh(piece.shape, kit.Palette()));
  };
  return {.key = Digest({"bowl", sharedData->fineRecipe.kit.JobKey(bowl)}), .make = makeBowl};
}

/// Reads the table of all pets. Adds a mistake for each pet that has no look.
std::map<std::string, Pets::TableEntry> ReadPetTable(const Bundle& bundle, const TextLine& looks,
                                                     Mistakes& mistakes) {
  const auto source = std::ranges::find(bundle.sources, tablePath, &Source::path);
  if (source == bundle.sources.end()) looks.Fail("missing table of pets: " + std::string(tablePath));
  std::map<std::string, Pets::TableEntry> entriesByPet;
  const auto add = [&](const TextLine& pet, const std::string& island) {
    const Pets::TableEntry tableEntry{pet.Text("kind"), pet.Text("rarity"), island, pet};
    const bool isNew = entriesByPet.try_emplace(pet.head, tableEntry).second;
    if (!isNew) mistakes.Add(pet.Location() + ": duplicate pet " + pet.head);
    if (!looks.FindChild(pet.head) && pet.Text("hasModel") != "no")
      mistakes.Add(pet.Location() + ": " + pet.head + " has no line in " + looks.file);
  };
  for (const TextLine& asset : Model::ReadLines(*source).children)
    for (const TextLine& table : asset.children)
      if (table.head == "table")
        for (const TextLine& pet : table.children) add(pet, table.Text("island"));
  return entriesByPet;
}

/// Returns the kind, rarity and island of the pet that this line of looks.pets describes. Throws if the pet
/// is in no table, or if an earlier line describes it, too.
const Pets::TableEntry& FindTableEntry(const TextLine& petLine, const TextLine& looksFile,
                                       const std::map<std::string, Pets::TableEntry>& entriesByPet) {
  const std::string& petName = petLine.head;
  const auto found = entriesByPet.find(petName);
  if (found == entriesByPet.end()) petLine.Fail(petName + " is not in " + std::string(tablePath));
  const TextLine* firstLineOfPet = looksFile.FindChild(petName);
  if (&petLine != firstLineOfPet) petLine.Fail("duplicate pet " + petName);
  return found->second;
}

/// Returns the bundle that contains the source.
const Bundle& BundleOf(const Source& source, const Content& content) {
  return *std::ranges::find_if(content.bundles, [&](const Bundle& bundle) {
    return std::ranges::count(bundle.sources, source.file, &Source::file) > 0;
  });
}

}  // namespace

std::vector<Job> PlanPets(const Source& looksSource, const Content& content) {
  Mistakes mistakes;
  const TextLine looksFile = Model::ReadLines(looksSource);
  // All pets share the parts that are defined in the bundle of looksSource.
  const auto sharedData = std::make_shared<const SharedPetData>(BundleOf(looksSource, content));
  // The table of all pets is part of the game's rules, so it is in the main bundle.
  const Bundle& mainBundle = content.bundles[0];
  const auto entriesByPet = ReadPetTable(mainBundle, looksFile, mistakes);
  std::vector<Pets::Look> looks;
  std::vector<Job> jobs{PlanBowl(sharedData)};
  for (const TextLine& petLine : looksFile.children)
    mistakes.CollectFrom([&] {
      const Pets::TableEntry& tableEntry = FindTableEntry(petLine, looksFile, entriesByPet);
      looks.emplace_back(petLine, tableEntry, sharedData->parts);
      jobs.push_back(PlanPet(looks.back(), sharedData));
    });
  Pets::CheckLooksDiffer(looks, mistakes);
  mistakes.ThrowIfAny();
  return jobs;
}

}  // namespace Pack
