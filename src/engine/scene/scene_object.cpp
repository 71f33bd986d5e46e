#include "engine/scene/scene_object.h"

#include "engine/scene/world.h"

namespace Engine {

void SceneObject::Describe(Description<SceneObject>& d) {
  d.Fields<&SceneObject::tag, &SceneObject::layer>()
      .Part<&Transform::OwnPosition>("pos")
      .Part<&Transform::OwnAngles>("turn")
      .Part<&Transform::OwnScale>("scale")
      .CustomKey<&SceneObject::ReadScale>("scale")
      .Changed<&SceneObject::PlaceChanged>();
}

// "2", or "2,1,1"
void SceneObject::ReadScale(std::string_view text, const ReadContext& c) {
  if (text.find(',') != text.npos) return ReadValue(transform.scale, text, c);
  float all = 1;
  ReadValue(all, text, c);
  transform.scale = Vec3(all);
}

void SceneObject::PlaceChanged() { transform.SetLocalAngles(transform.angles); }

SceneObject::~SceneObject() {
  Retire();
  // Destructors may use Refs to these behaviours, so all these Refs become null first.
  for (auto& b : behaviours) b->Retire();
}

void SceneObject::SetLayerWithAllBelow(int value) {
  SetLayer(value);
  for (auto& c : children) c->SetLayerWithAllBelow(value);
}

void SceneObject::SetActive(bool value) {
  if (activeSelf == value) return;
  activeSelf = value;
  if (transform.Layout()) ILayout::Change();
  RefreshActive();
}

void SceneObject::RefreshActive() {
  const bool above = !doomed && (parent ? parent->active : scene != nullptr);
  if ((above && activeSelf) == active) return;
  World& world = World::Current();
  const std::size_t from = world.changed.size();
  CollectChanges(above);
  world.TellChanged(from);
}

void SceneObject::CollectChanges(bool parentActive) {
  const bool now = parentActive && activeSelf;
  if (now == active) return;
  active = now;
  auto& changed = World::Current().changed;
  for (auto& b : behaviours) {
    changed.push_back(b.get());
    if (!now) b->SwitchedOff();
  }
  for (auto& c : children) c->CollectChanges(now);
}

Scene* SceneObject::Scene() const {
  const SceneObject* o = this;
  while (o->parent) o = o->parent;
  return o->scene;
}

std::vector<std::unique_ptr<SceneObject>>& SceneObject::Siblings() {
  Require(parent || scene, "the root of a template has no siblings");
  return parent ? parent->children : scene->roots;
}

void SceneObject::SetParent(SceneObject* to, bool keepWorld) {
  if (to == parent) return;
  Require(!to || (to != this && !to->IsBelow(*this)),
          "an object can't be a child of itself or of its descendants");
  const Mat4 pose = keepWorld ? transform.ToWorld() : Mat4(1);
  const Quat rotation = transform.Rotation();
  const Vec3 size = transform.Scale();
  Engine::Scene* const home = Scene();
  auto& from = Siblings();
  const auto mine = std::find_if(from.begin(), from.end(), [this](auto& o) { return o.get() == this; });
  auto self = std::move(*mine);
  from.erase(mine);
  parent = to;
  scene = to ? nullptr : home;
  Siblings().push_back(std::move(self));
  World::Current().ordered = false;
  transform.MarkReparented();
  if (keepWorld) {
    transform.SetPosition(Vec3(pose[3]));
    transform.SetRotation(rotation);
    const Vec3 above = to ? to->transform.Scale() : Vec3(1);
    for (int i = 0; i < 3; ++i)
      if (above[i] != 0) transform.scale[i] = size[i] / above[i];
    transform.MarkMoved();
  }
  RefreshActive();
}

std::size_t SceneObject::Index() const {
  auto& all = const_cast<SceneObject*>(this)->Siblings();
  return static_cast<std::size_t>(
      std::find_if(all.begin(), all.end(), [this](auto& o) { return o.get() == this; }) - all.begin());
}

void SceneObject::SetIndex(std::size_t index) {
  auto& all = Siblings();
  const auto from = all.begin() + static_cast<std::ptrdiff_t>(Index());
  const auto to = all.begin() + static_cast<std::ptrdiff_t>(std::min(index, all.size() - 1));
  if (from < to)
    std::rotate(from, from + 1, to + 1);
  else
    std::rotate(to, from, from + 1);
  World::Current().ordered = false;
  if (transform.Layout()) ILayout::Change();
}

void SceneObject::SetLast() { SetIndex(Siblings().size()); }

SceneObject& SceneObject::Root() {
  SceneObject* o = this;
  while (o->parent) o = o->parent;
  return *o;
}

bool SceneObject::IsBelow(const SceneObject& other) const {
  for (const SceneObject* o = parent; o; o = o->parent)
    if (o == &other) return true;
  return false;
}

std::uint32_t SceneObject::HierarchyIndex() const {
  World::Current().Order();
  return place;
}

Behaviour& SceneObject::Add(const ClassInfo& info) {
  Require(info.make != nullptr, "this class can't be added to an object");
  if (info.needs && std::none_of(behaviours.begin(), behaviours.end(),
                                 [&info](auto& own) { return own->Alive() && own->Class().Is(*info.needs); }))
    Add(*info.needs);
  auto owned = std::unique_ptr<Behaviour>(static_cast<Behaviour*>(info.make()));
  Behaviour& b = *owned;
  b.info = &info;
  b.object = this;
  behaviours.push_back(std::move(owned));
  b.Attached();
  if (active) {
    b.created = true;
    Guarded(&b, [&] { b.Created(); });
    if (b.Alive()) b.Refresh();
  }
  return b;
}

SceneObject* SceneObject::Child(std::string_view wanted) const {
  for (auto& c : children)
    if (c->Alive() && c->name == wanted) return c.get();
  return nullptr;
}

SceneObject* SceneObject::FollowPath(std::string_view& path) {
  SceneObject* o = this;
  if (path.starts_with('/')) {
    o = &Root();
    path.remove_prefix(1);
  }
  while (!path.empty()) {
    const auto end = std::min(path.find('/'), path.size());
    const auto step = path.substr(0, end);
    SceneObject* next = step == "." ? o : step == ".." ? o->parent : o->Child(step);
    if (!next) break;
    o = next;
    path.remove_prefix(std::min(end + 1, path.size()));
  }
  return o;
}

SceneObject* SceneObject::Find(std::string_view path) {
  SceneObject* found = FollowPath(path);
  return path.empty() ? found : nullptr;
}

}  // namespace Engine
