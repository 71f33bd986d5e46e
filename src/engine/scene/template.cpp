#include "engine/scene/template.h"

#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/scene/builder.h"
#include "engine/scene/world.h"

namespace Engine {

/// Copies object trees. Creates all objects and behaviours (parts) first and then copies their fields, so
/// that references find their targets.
class Copier {
 public:
  std::unique_ptr<SceneObject> Copy(const SceneObject& original) {
    map.Clear();
    parts.clear();
    auto copy = CloneStructure(original);
    for (const auto& part : parts) {
      for (auto& f : part.info->fields) f.type->copy(f.at(part.to), f.at(part.from), map);
      if (part.info->onChanged) part.info->onChanged(part.to);
    }
    return copy;
  }

 private:
  struct Part {
    const ClassInfo* info;
    void *from, *to;
  };
  /// Copies objects and behaviours without their fields.
  std::unique_ptr<SceneObject> CloneStructure(const SceneObject& from) {
    auto copy = std::make_unique<SceneObject>(from.name);
    copy->activeSelf = from.activeSelf;
    AddPart(ClassOf<SceneObject>(), from, *copy);
    copy->behaviours.reserve(from.behaviours.size());
    for (auto& b : from.behaviours)
      if (b->Alive()) AddPart(b->Class(), *b, copy->Add(b->Class()));
    // Leaves room for one more child, so that adding it needs no allocation.
    if (!from.children.empty()) copy->children.reserve(from.children.size() + 1);
    for (auto& c : from.children) {
      if (!c->Alive()) continue;
      auto child = CloneStructure(*c);
      child->parent = copy.get();
      copy->children.push_back(std::move(child));
    }
    return copy;
  }
  void AddPart(const ClassInfo& info, const Tracked& from, Tracked& to) {
    map.Add(from, to);
    parts.push_back({&info, const_cast<Tracked*>(&from), &to});
  }
  CopyMap map;
  std::vector<Part> parts;
};

std::unique_ptr<SceneObject> Copy(const SceneObject& original) { return State::Get<Copier>().Copy(original); }

SceneObject& Instantiate(const SceneObject& original, const Placement& placement) {
  auto copy = Copy(original);
  const bool makeActive = copy->ActiveSelf() && !placement.inactive;
  copy->SetActive(false);
  // The copy is placed before any of its code runs. It gets its parent first, since a layout may measure
  // positions from the parent.
  SceneObject& object = World::Current().Place(std::move(copy), placement.parent);
  if (placement.position) object.GetTransform().SetPosition(*placement.position);
  if (placement.rotation) object.GetTransform().SetRotation(*placement.rotation);
  object.SetActive(makeActive);
  return object;
}

std::unique_ptr<Resource> ObjectTree::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.Text(path);
  if (!entry) return nullptr;
  const Tree tree(std::string(entry->source), std::string(entry->Text()));
  if (tree.Lines().size() != 1) return nullptr;               // a scene, which has several top objects
  if (tree.Lines()[0].head.starts_with('+')) return nullptr;  // another resource, such as "+Material …"
  return std::make_unique<ObjectTree>(BuildTemplate(tree));
}

}  // namespace Engine
