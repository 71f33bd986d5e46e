/*
 * Keeps the list of sorting layers and reads the "layers" file, which also names the object layers
 * and says which of them collide. ReadLayers goes through the lines of the tree: a line without a
 * head sets the sorting layers through ReadSortingLayers and Set, and a line with a head describes
 * one object layer. The list lives in State, where both Find functions and SortingLayer::Read look
 * it up.
 */
#include "engine/render/sorting_layers.h"

#include "engine/assets/bundle_file.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/describe/description.h"
#include "engine/scene/content_check.h"
#include "engine/scene/layers.h"

namespace Engine {

namespace {
// Starts with "Default" as id 0, so lookups of it work even before Set is called.
struct SortingLayerTable {
  std::vector<SortingLayers::Named> all{{0, "Default"}};
};
// Returns the first match, so of two layers with the same name, the earlier one wins. The pointer
// leads into the list and is invalid after the next Set.
template <class Matches>
const SortingLayers::Named* FindIf(Matches&& matches) {
  for (auto& layer : SortingLayers::All())
    if (matches(layer)) return &layer;
  return nullptr;
}
}  // namespace

void SortingLayer::Read(std::string_view name, const ReadContext& context) {
  const auto* layer = SortingLayers::Find(name);
  // Fail must not return here, as the next line uses `layer`.
  if (!layer) context.Fail("unknown sorting layer \"" + std::string(name) + '"');
  id = layer->id;
}

const std::vector<SortingLayers::Named>& SortingLayers::All() { return State::Get<SortingLayerTable>().all; }
const SortingLayers::Named* SortingLayers::Find(std::string_view name) {
  return FindIf([name](auto& layer) { return layer.name == name; });
}
const SortingLayers::Named* SortingLayers::Find(int id) {
  return FindIf([id](auto& layer) { return layer.id == id; });
}

void SortingLayers::Set(const std::vector<std::string>& names) {
  // Ids are distances from "Default", which is therefore 0: Back, Default, Front become -1, 0, 1.
  const auto defaultName = std::find(names.begin(), names.end(), "Default");
  Require(defaultName != names.end(), "missing sorting layer Default");
  auto& all = State::Get<SortingLayerTable>().all;
  all.clear();
  // The layers before "Default" get negative ids.
  for (auto name = names.begin(); name != names.end(); ++name)
    all.push_back({static_cast<int>(name - defaultName), *name});
}

/// Checks the file "layers" when content is packed. Returns false for all other files.
static const ContentCheck layersCheck([](const BundleEntry& file, const ContentCheck::Report&) {
  // The check is a real reading, so it also replaces the current layers.
  if (file.path != "layers") return false;
  ReadLayers(Tree(std::string(file.source), std::string(file.Text())));
  return true;
});

static void ReadSortingLayers(std::string_view value, const ReadContext& context) {
  std::vector<std::string> names;
  ReadValue(names, value, context);
  // Set requires this too, but only here is the context at hand for the error.
  if (std::find(names.begin(), names.end(), "Default") == names.end())
    context.Fail("missing sorting layer Default");
  SortingLayers::Set(names);
}

void ReadLayers(const Tree& tree) {
  struct ObjectLayer {
    const Tree::Line* line;
    int number;
  };
  std::vector<ObjectLayer> objectLayers;
  for (auto& line : tree.Lines()) {
    const ReadContext context{tree, line.number, nullptr};
    const bool isObjectLayer = !line.head.empty();
    // Stays -1 if the line has no number, which then fails the range check below.
    int number = -1;
    for (auto& [key, value] : line.pairs) {
      if (!isObjectLayer && key == "sorting") {
        ReadSortingLayers(value, context);
      } else if (isObjectLayer && key == "number") {
        ReadValue(number, value, context);
      } else if (!isObjectLayer || key != "meets") {
        context.Fail("unknown keyword \"" + std::string(key) + '"');
      }
    }
    if (!isObjectLayer) continue;
    if (number < 0 || number >= Layers::count) context.Fail("expected a number from 0 to 31, as in number=8");
    Layers::SetName(number, line.head);
    objectLayers.push_back({&line, number});
  }
  // All pairs are switched on before any is switched off, so no reset follows an exclusion. A line
  // without "meets" excludes nothing.
  for (const ObjectLayer& layer : objectLayers)
    for (int other = 0; other < Layers::count; ++other)
      Layers::SetCollide(layer.number, other, /*collide=*/true);
  // "meets" is read only now, as it may name layers that follow.
  for (const ObjectLayer& layer : objectLayers)
    for (auto& [key, value] : layer.line->pairs) {
      if (key != "meets") continue;
      LayerMask collidingLayers;
      collidingLayers.Read(value, {tree, layer.line->number, nullptr});
      for (int other = 0; other < Layers::count; ++other)
        if (!collidingLayers.Has(other)) Layers::SetCollide(layer.number, other, /*collide=*/false);
    }
}

}  // namespace Engine
