#include "pack/islands/models.h"

#include "pack/islands/look.h"
#include "pack/model/bake.h"

namespace Pack {

namespace {

using Model::TextLine;

bool IsModel(const TextLine& line) { return line.head == "model"; }
std::string_view FolderOf(std::string_view file) { return file.substr(0, file.rfind('/')); }

/// Returns all colours, shapes and things that the models of the source can use: those of the .kit files, and
/// those of all .models files in the source's folder.
Model::Kit ReadKit(const Source& source, const Content& content) {
  Model::Kit kit(content);
  for (const Bundle& bundle : content.bundles)
    for (const Source& other : bundle.sources) {
      if (!other.file.ends_with(".models") || FolderOf(other.file) != FolderOf(source.file)) continue;
      TextLine file = Model::ReadLines(other);
      // Like a .kit file, a .models file can define things and colours. Only its models don't belong in a
      // kit.
      std::erase_if(file.children, IsModel);
      kit.Add(file);
    }
  return kit;
}

/// If `model` has like=NAME, adds the looks and settings of the model NAME. The settings of `model` itself
/// take precedence.
TextLine WithInherited(TextLine model, const TextLine& file) {
  if (!model.Has("like")) return model;
  const auto original = std::ranges::find_if(file.children, [&](const TextLine& line) {
    return IsModel(line) && line.FirstWord() == model.Text("like");
  });
  if (original == file.children.end())
    model.Fail("unknown model \"" + model.Text("like") + "\" in this file");
  // The settings of the original go to the end, as the first setting with a name counts.
  model.pairs.insert(model.pairs.end(), original->pairs.begin(), original->pairs.end());
  model.children.insert(model.children.end(), original->children.begin(), original->children.end());
  return model;
}

/// Returns the settings of a `model` line, such as Headwear=Kerchief, without the model's name.
std::vector<TextLine::Pair> SettingsOf(const TextLine& model) {
  std::vector<TextLine::Pair> settings = model.pairs;
  std::erase_if(settings, [](const TextLine::Pair& pair) { return pair.key.empty(); });
  return settings;
}

/// Builds what the lines below a `look` line describe, with baked shading. `model` is the line above the
/// `look` line. Its settings apply to all looks of the model.
Model::Piece BuildModelLook(const TextLine& look, const TextLine& model, const Model::Kit& kit) {
  // The builder applies the settings of a group to all lines in the group.
  const TextLine group{"group", SettingsOf(model), look.children, look.file, look.number};
  Model::Piece piece;
  Model::Builder(kit).Build(group, Model::Mat4(1), piece);
  if (!piece.shape.indices.empty())
    Model::BakeAmbientOcclusion(piece.shape, {.smoothingRounds = 3, .darkest = 0.55f});
  return piece;
}

/// Makes the template of the model, and a mesh for each of its looks. For example, `model Glutton` with one
/// line `look Body/Look` makes the mesh threats/Gulls/Glutton/Body/Look, and this template:
///   Glutton from=threats/motions/Flying
///     Body/Look +SkinnedRenderer mesh=threats/Gulls/Glutton/Body/Look
void MakeModel(const TextLine& model, const std::string& path, const Model::Kit& kit, Product& product) {
  std::string templateText = model.FirstWord() + " from=" + model.Text("from") + '\n';
  for (const TextLine& look : model.children) {
    if (look.head != "look" || look.FirstWord().empty())
      look.Fail("expected \"look PATH\" with the path of an object");
    const Model::Piece piece = BuildModelLook(look, model, kit);
    const std::string meshPath = path + '/' + look.FirstWord();
    Islands::AddMesh(piece, kit, meshPath, product);
    templateText += Islands::MeshObjectText(piece, {.lineStart = look.FirstWord(), .meshPath = meshPath});
  }
  // Errors in the template will name this source. It ends with .tree, as the game reads the text as such.
  const std::string source = model.file + " (" + model.FirstWord() + ").tree";
  const auto bytes = std::as_bytes(std::span(templateText));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()}, source);
}

}  // namespace

std::vector<Job> PlanModels(const Source& source, const Content& content) {
  // The colours, shapes and things that the models can use. All jobs share them.
  const auto kit = std::make_shared<const Model::Kit>(ReadKit(source, content));
  const TextLine file = Model::ReadLines(source);
  std::vector<Job> jobs;
  for (const TextLine& line : file.children) {
    if (!IsModel(line)) continue;
    const TextLine model = WithInherited(line, file);
    if (line.FirstWord().empty() || !model.Has("from")) line.Fail("expected \"model NAME from=TEMPLATE\"");
    const std::string path = source.path + '/' + model.FirstWord();
    // JobKey() covers the lines of the model, and all that they use from the kit.
    jobs.push_back({Digest({"model", path, source.file, kit->JobKey(model)}),
                    [model, path, kit](Product& product) { MakeModel(model, path, *kit, product); }});
  }
  return jobs;
}

}  // namespace Pack
