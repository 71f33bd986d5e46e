#include "pack/islands/models.h"

#include "pack/islands/look.h"
#include "pack/model/bake.h"

namespace Pack {

namespace {

using Model::Line;

bool IsModel(const Line& line) { return line.head == "model"; }
std::string_view FolderOf(std::string_view file) { return file.substr(0, file.rfind('/')); }

/// Returns the shared kit, plus what the .models files in the source's folder add to it.
Model::Kit KitOf(const Source& source, const Content& content) {
  Model::Kit kit(content);
  for (const Bundle& bundle : content.bundles)
    for (const Source& other : bundle.sources) {
      if (!other.file.ends_with(".models") || FolderOf(other.file) != FolderOf(source.file)) continue;
      Line file = Model::ReadLines(other);
      std::erase_if(file.lines, IsModel);
      kit.Add(file);
    }
  return kit;
}

/// If `model` has like=NAME, adds the looks and settings of the model NAME. The settings of `model` itself
/// take precedence.
Line WithOriginal(Line model, const Line& file) {
  if (!model.Has("like")) return model;
  const auto original = std::ranges::find_if(
      file.lines, [&](const Line& line) { return IsModel(line) && line.Word() == model.Text("like"); });
  if (original == file.lines.end()) model.Fail("unknown model \"" + model.Text("like") + "\" in this file");
  model.pairs.insert(model.pairs.end(), original->pairs.begin(), original->pairs.end());
  model.lines.insert(model.lines.end(), original->lines.begin(), original->lines.end());
  return model;
}

void MakeModel(const Line& model, const std::string& path, const Model::Kit& kit, Product& product) {
  std::string text = model.Word() + " from=" + model.Text("from") + '\n';
  for (const Line& look : model.lines) {
    if (look.head != "look" || look.Word().empty())
      look.Fail("expected \"look PATH\" with the path of an object");
    // The model's settings apply to everything below it. For example, Headwear=Kerchief changes the hats of
    // all its figures.
    Line group{"group", model.pairs, look.lines, look.file, look.number};
    std::erase_if(group.pairs, [](const Line::Pair& pair) { return pair.key.empty(); });
    Model::Piece piece;
    Model::Builder(kit).Build(group, Model::Mat4(1), piece);
    if (!piece.shape.indices.empty()) Model::BakeSky(piece.shape, {.smoothing = 2, .least = 0.55f});
    text += Islands::AddLook(piece, kit, {look.Word(), path + '/' + look.Word()}, product);
  }
  const auto bytes = std::as_bytes(std::span(text));
  product.Add(path, Engine::AssetKind::Text, {bytes.begin(), bytes.end()},
              model.file + " (" + model.Word() + ").tree");
}

}  // namespace

std::vector<Job> PlanModels(const Source& source, const Content& content) {
  const auto kit = std::make_shared<const Model::Kit>(KitOf(source, content));
  const Line file = Model::ReadLines(source);
  std::vector<Job> jobs;
  for (const Line& line : file.lines) {
    if (!IsModel(line)) continue;
    const Line model = WithOriginal(line, file);
    if (line.Word().empty() || !model.Has("from")) line.Fail("expected \"model NAME from=TEMPLATE\"");
    const std::string path = source.path + '/' + model.Word();
    jobs.push_back({Digest({"model", path, source.file, kit->Key(model)}),
                    [model, path, kit](Product& product) { MakeModel(model, path, *kit, product); }});
  }
  return jobs;
}

}  // namespace Pack
