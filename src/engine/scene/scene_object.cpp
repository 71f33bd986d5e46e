#include "engine/scene/scene_object.h"

#include "engine/scene/world.h"

namespace Engine {

/// "pos", "turn" and "scale" are fields of the object's Transform.
void SceneObject::Describe(Description<SceneObject>& d) {
  d.Fields<&SceneObject::tag, &SceneObject::layer>()
      .Part<&Transform::PositionField>("pos")
      .Part<&Transform::AnglesField>("turn")
      .Part<&Transform::ScaleField>("scale")
      .ContentReader<&SceneObject::ReadScale>("scale")  // lets content write one number for all three axes
      .Changed<&SceneObject::FieldsChanged>();
}

// "2", or "2,1,1"
void SceneObject::ReadScale(std::string_view text, const ReadContext& c) {
  if (text.find(',') != text.npos) return ReadValue(transform.scale, text, c);
  float all = 1;
  ReadValue(all, text, c);
  transform.scale = Vec3(all);
}

void SceneObject::FieldsChanged() {
  transform.SetLocalAngles(transform.angles);  // computes the rotation, as only the angles are a field
}

SceneObject::~SceneObject() {
  MarkDestroyed();
  // Destructors may use Refs to these behaviours, so all these Refs become null first.
  for (auto& b : behaviours) b->MarkDestroyed();
}

void SceneObject::SetLayerInSubtree(int value) {
  SetLayer(value);
  for (auto& c : children) c->SetLayerInSubtree(value);
}

void SceneObject::SetActive(bool value) {
  if (activeSelf == value) return;
  activeSelf = value;
  if (transform.Layout()) ILayout::MarkChanged();
  UpdateActive();
}

// Updates Active() in the whole subtree, and calls the behaviours' callbacks if it has changed.
void SceneObject::UpdateActive() {
  // A root is active only in a scene: without a scene, it belongs to a template.
  const bool parentActive = !destroying && (parent ? parent->active : scene != nullptr);
  if ((parentActive && activeSelf) == active) return;
  World& world = World::Current();
  const std::size_t firstChanged = world.changedBehaviours.size();
  PropagateActive(parentActive);
  world.NotifyChanged(firstChanged);
}

// Updates Active() in the whole subtree. Where it changes, adds the behaviours to World::changedBehaviours.
void SceneObject::PropagateActive(bool parentActive) {
  const bool newActive = parentActive && activeSelf;
  if (newActive == active) return;
  active = newActive;
  auto& changed = World::Current().changedBehaviours;
  for (auto& b : behaviours) {
    changed.push_back(b.get());
    if (!newActive) b->ObjectDeactivated();
  }
  for (auto& c : children) c->PropagateActive(newActive);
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

void SceneObject::SetParent(SceneObject* newParent, bool keepWorld) {
  if (newParent == parent) return;
  Require(!newParent || (newParent != this && !newParent->IsDescendantOf(*this)),
          "an object can't be a child of itself or of its descendants");
  if (keepWorld)
    MoveKeepingWorldTransform(newParent);
  else
    MoveToParent(newParent);
  UpdateActive();
}

void SceneObject::MoveKeepingWorldTransform(SceneObject* newParent) {
  const Vec3 worldPosition = transform.Position();
  const Quat worldRotation = transform.Rotation();
  const Vec3 worldScale = transform.Scale();
  MoveToParent(newParent);
  transform.SetPosition(worldPosition);
  transform.SetRotation(worldRotation);
  const Vec3 parentScale = newParent ? newParent->transform.Scale() : Vec3(1);
  for (int i = 0; i < 3; ++i)
    if (parentScale[i] != 0) transform.scale[i] = worldScale[i] / parentScale[i];
  transform.MarkMoved();
}

// Moves the object from its siblings to the children of `newParent` or, if that is null, to the roots of its
// scene.
void SceneObject::MoveToParent(SceneObject* newParent) {
  Engine::Scene* const currentScene = Scene();
  auto& oldSiblings = Siblings();
  const auto found =
      std::find_if(oldSiblings.begin(), oldSiblings.end(), [this](auto& o) { return o.get() == this; });
  auto self = std::move(*found);
  oldSiblings.erase(found);
  parent = newParent;
  scene = newParent ? nullptr : currentScene;  // set only in roots
  Siblings().push_back(std::move(self));
  World::Current().hierarchyIndexesValid = false;
  transform.MarkReparented();
}

std::size_t SceneObject::Index() const {
  auto& siblings = const_cast<SceneObject*>(this)->Siblings();
  return static_cast<std::size_t>(
      std::find_if(siblings.begin(), siblings.end(), [this](auto& o) { return o.get() == this; }) -
      siblings.begin());
}

void SceneObject::SetIndex(std::size_t index) {
  auto& siblings = Siblings();
  const auto from = siblings.begin() + static_cast<std::ptrdiff_t>(Index());
  const auto to = siblings.begin() + static_cast<std::ptrdiff_t>(std::min(index, siblings.size() - 1));
  if (from < to)
    std::rotate(from, from + 1, to + 1);
  else
    std::rotate(to, from, from + 1);
  World::Current().hierarchyIndexesValid = false;
  if (transform.Layout()) ILayout::MarkChanged();
}

void SceneObject::BringToFront() { SetIndex(Siblings().size()); }

SceneObject& SceneObject::Root() {
  SceneObject* o = this;
  while (o->parent) o = o->parent;
  return *o;
}

bool SceneObject::IsDescendantOf(const SceneObject& other) const {
  for (const SceneObject* o = parent; o; o = o->parent)
    if (o == &other) return true;
  return false;
}

std::uint32_t SceneObject::HierarchyIndex() const {
  World::Current().UpdateHierarchyIndexes();
  return hierarchyIndex;
}

Behaviour& SceneObject::Add(const ClassInfo& info) {
  Require(info.make != nullptr, "this class can't be added to an object");
  // Adds the behaviour that this one needs, unless the object has it already.
  if (info.needs && std::none_of(behaviours.begin(), behaviours.end(), [&info](auto& existing) {
        return existing->Alive() && existing->Class().Is(*info.needs);
      }))
    Add(*info.needs);
  auto owned = std::unique_ptr<Behaviour>(static_cast<Behaviour*>(info.make()));
  Behaviour& b = *owned;
  b.info = &info;
  b.object = this;
  behaviours.push_back(std::move(owned));
  b.Attached();  // for the engine's own behaviours, even outside a scene
  if (active) {  // otherwise, Created() is called when the object becomes active
    b.created = true;
    CatchAndLog(&b, [&] { b.Created(); });
    if (b.Alive()) b.UpdateEnabled();
  }
  return b;
}

SceneObject* SceneObject::Child(std::string_view wanted) const {
  for (auto& c : children)
    if (c->Alive() && c->name == wanted) return c.get();
  return nullptr;
}

/// Returns the object to which one part of a path leads, or null.
static SceneObject* FollowStep(SceneObject& from, std::string_view step) {
  if (step == ".") return &from;
  if (step == "..") return from.Parent();
  return from.Child(step);
}

SceneObject* SceneObject::FollowPath(std::string_view& path) {
  SceneObject* o = this;
  if (path.starts_with('/')) {
    o = &Root();
    path.remove_prefix(1);
  }
  while (!path.empty()) {
    const auto end = std::min(path.find('/'), path.size());
    SceneObject* next = FollowStep(*o, path.substr(0, end));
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
