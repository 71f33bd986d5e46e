#include "engine/render/sorting_layers.h"

#include "engine/assets/bundle_file.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/describe/description.h"
#include "engine/scene/content_check.h"
#include "engine/scene/layers.h"

namespace Engine {

namespace {
struct Table {
  std::vector<SortingLayers::Named> all{{0, "Default"}};
};
template <class Fits>
const SortingLayers::Named* FindIf(Fits&& fits) {
  for (auto& layer : SortingLayers::All())
    if (fits(layer)) return &layer;
  return nullptr;
}
}  // namespace

void SortingLayer::Read(std::string_view name, const ReadContext& c) {
  const auto* layer = SortingLayers::Find(name);
  if (!layer) c.Fail("unknown sorting layer \"" + std::string(name) + '"');
  id = layer->id;
}

const std::vector<SortingLayers::Named>& SortingLayers::All() { return State::Part<Table>().all; }
const SortingLayers::Named* SortingLayers::Find(std::string_view name) {
  return FindIf([name](auto& layer) { return layer.name == name; });
}
const SortingLayers::Named* SortingLayers::Find(int id) {
  return FindIf([id](auto& layer) { return layer.id == id; });
}

void SortingLayers::Set(const std::vector<std::string>& names) {
  const auto middle = std::find(names.begin(), names.end(), "Default");
  Require(middle != names.end(), "missing sorting layer Default");
  auto& all = State::Part<Table>().all;
  all.clear();
  for (auto name = names.begin(); name != names.end(); ++name)
    all.push_back({static_cast<int>(name - middle), *name});
}

static const ContentCheck check([](const BundleEntry& file, const ContentCheck::Tell&) {
  if (file.path != "layers") return false;
  ReadLayers(Tree(std::string(file.source), std::string(file.Text())));
  return true;
});

void ReadLayers(const Tree& tree) {
  // Collected first, as a layer may name others that follow it.
  std::vector<std::pair<const Tree::Line*, int>> layers;
  for (auto& line : tree.Lines()) {
    const ReadContext c{tree, line.number, nullptr};
    int number = -1;
    for (auto& [key, value] : line.pairs) {
      if (line.head.empty() && key == "sorting") {
        std::vector<std::string> names;
        ReadValue(names, value, c);
        if (std::find(names.begin(), names.end(), "Default") == names.end())
          c.Fail("missing sorting layer Default");
        SortingLayers::Set(names);
      } else if (!line.head.empty() && key == "number") {
        ReadValue(number, value, c);
      } else if (line.head.empty() || key != "meets") {
        c.Fail("unknown keyword \"" + std::string(key) + '"');
      }
    }
    if (line.head.empty()) continue;
    if (number < 0 || number >= Layers::count) c.Fail("expected a number from 0 to 31, as in number=8");
    Layers::SetName(number, line.head);
    layers.emplace_back(&line, number);
  }
  for (auto [line, number] : layers)
    for (int other = 0; other < Layers::count; ++other) Layers::SetMeets(number, other, true);
  for (auto [line, number] : layers)
    for (auto& [key, value] : line->pairs) {
      if (key != "meets") continue;
      LayerMask with;
      with.Read(value, {tree, line->number, nullptr});
      for (int other = 0; other < Layers::count; ++other)
        if (!with.Has(other)) Layers::SetMeets(number, other, false);
    }
}

}  // namespace Engine
