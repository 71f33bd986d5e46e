#include "engine/scene/template.h"

#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/scene/builder.h"
#include "engine/scene/world.h"

namespace Engine {

/// Creates all parts first and then copies their fields, so that references find their targets.
class Copier {
 public:
  std::unique_ptr<SceneObject> Copy(const SceneObject& original) {
    map.Clear();
    parts.clear();
    auto copy = Clone(original);
    for (const auto& part : parts) {
      for (auto& f : part.info->fields) f.type->copy(f.at(part.to), f.at(part.from), map);
      if (part.info->changed) part.info->changed(part.to);
    }
    return copy;
  }

 private:
  struct Part {
    const ClassInfo* info;
    void *from, *to;
  };
  std::unique_ptr<SceneObject> Clone(const SceneObject& from) {
    auto o = std::make_unique<SceneObject>(from.name);
    o->activeSelf = from.activeSelf;
    Note(ClassOf<SceneObject>(), from, *o);
    o->behaviours.reserve(from.behaviours.size());
    for (auto& b : from.behaviours)
      if (b->Alive()) Note(b->Class(), *b, o->Add(b->Class()));
    // Leaves room for one more child, so that adding it needs no allocation.
    if (!from.children.empty()) o->children.reserve(from.children.size() + 1);
    for (auto& c : from.children) {
      if (!c->Alive()) continue;
      auto child = Clone(*c);
      child->parent = o.get();
      o->children.push_back(std::move(child));
    }
    return o;
  }
  void Note(const ClassInfo& info, const Tracked& from, Tracked& to) {
    map.Add(from, to);
    parts.push_back({&info, const_cast<Tracked*>(&from), &to});
  }
  CopyMap map;
  std::vector<Part> parts;
};

std::unique_ptr<SceneObject> Copy(const SceneObject& original) {
  return State::Part<Copier>().Copy(original);
}

SceneObject& Instantiate(const SceneObject& original, const Placing& placing) {
  auto copy = Copy(original);
  const bool on = copy->ActiveSelf() && !placing.asleep;
  copy->SetActive(false);
  // The copy is placed before any of its code runs. It gets its parent first, since a layout may measure
  // positions from the parent.
  SceneObject& object = World::Current().Place(std::move(copy), placing.parent);
  if (placing.position) object.GetTransform().SetPosition(*placing.position);
  if (placing.rotation) object.GetTransform().SetRotation(*placing.rotation);
  object.SetActive(on);
  return object;
}

std::unique_ptr<Resource> ObjectTree::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.Text(path);
  if (!entry) return nullptr;
  const Tree tree(std::string(entry->source), std::string(entry->Text()));
  if (tree.Lines().size() != 1 || tree.Lines()[0].head.starts_with('+'))
    return nullptr;  // a scene, or a resource such as a material
  return std::make_unique<ObjectTree>(BuildTemplate(tree));
}

}  // namespace Engine
