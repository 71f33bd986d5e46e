#include "engine/animate/clip_binding.h"

#include <cstring>

#include "engine/base/log.h"

namespace Engine {

namespace {

std::string QuotedName(std::string_view text) { return '"' + std::string(text) + '"'; }

/// Returns the object at `path`. If there is none, returns null and sets `fault`. A path that leads out of a
/// template sets no fault, as the objects around the template aren't known yet.
SceneObject* FollowPath(SceneObject& from, std::string_view path, std::string& fault) {
  SceneObject* at = from.FollowPath(path);
  if (path.empty()) return at;
  const std::string_view step = path.substr(0, path.find('/'));
  if (step != ".." || at->Scene()) fault = at->Name() + " has no child " + QuotedName(step);
  return nullptr;
}

}  // namespace

void ClipBinding::Bind(Clips& clips, SceneObject& root, const Report& report) {
  this->clips = &clips;
  this->root = &root;
  targets.clear();
  targets.resize(clips.values.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    Clips::Value& value = clips.values[i];
    std::string fault;
    try {
      if (SceneObject* object = FollowPath(root, value.path, fault)) fault = Find(i, *object);
      if (fault.empty()) continue;
      fault = clips.Place(value.line) + fault;
    } catch (const ContentError& wrongKey) {
      fault = wrongKey.what();
    }
    targets[i] = {};
    if (report)
      report(fault);
    else if (!std::exchange(value.reported, true))
      Log::Error(fault);
  }
}

std::string ClipBinding::Find(std::size_t place, SceneObject& object) {
  Clips::Value& value = clips->values[place];
  static const ClassInfo& objects = ClassOf<SceneObject>();
  static const ClassInfo* rect = FindClass("Rect");
  auto has = [&object](const ClassInfo* info) {
    for (auto& b : object.Behaviours())
      if (&b->Class() == info && b->Alive()) return b.get();
    return static_cast<Behaviour*>(nullptr);
  };
  if (value.lastClass == &objects && !has(rect)) return Take(place, object, objects, *value.lastField);
  if (Behaviour* b = has(value.lastClass)) return Take(place, *b, b->Class(), *value.lastField);
  if (value.component.empty() && value.field == "active") {
    targets[place].how = How::Active;
    targets[place].owner = &object;
    return SetType(place, TypeOf<bool>());
  }
  // Searches the object's Rect first, then the object itself, and then its other behaviours.
  Behaviour* found = nullptr;
  for (auto& b : object.Behaviours()) {
    if (!b->Alive() || !(value.component.empty() || b->Class().name == value.component)) continue;
    if (value.field.starts_with('_') && TakeMaterial(place, *b)) return SetType(place, TypeOf<Vec4>());
    if (!b->Class().FindField(value.field)) continue;
    if (value.component.empty() && rect && b->Class().Is(*rect))
      return Take(place, *b, b->Class(), *b->Class().FindField(value.field));
    if (found)
      return object.Name() + " has several components with the field " + QuotedName(value.field) +
             ": choose one, as in +" + std::string(b->Class().name);
    found = b.get();
  }
  const Field* own = value.component.empty() ? objects.FindField(value.field) : nullptr;
  if (own) return Take(place, object, objects, *own);
  if (found) return Take(place, *found, found->Class(), *found->Class().FindField(value.field));
  const std::string who = value.component.empty() ? object.Name() : object.Name() + '+' + value.component;
  return who + " has no field " + QuotedName(value.field);
}

std::string ClipBinding::Take(std::size_t place, Tracked& owner, const ClassInfo& info, const Field& field) {
  Clips::Value& value = clips->values[place];
  Target& target = targets[place];
  value.lastClass = &info;
  value.lastField = &field;
  target.owner = &owner;
  target.at = field.at(&owner);
  target.onChanged = info.onChanged;
  // Writes `enabled` through SetEnabled, which calls Enabled or Disabled.
  static const ClassInfo& behaviours = ClassOf<Behaviour>();
  const bool flag = field.name == "enabled" && info.Is(behaviours);
  target.how = flag ? How::Enabled : field.type->floats ? How::Floats : How::Thing;
  return SetType(place, *field.type);
}

bool ClipBinding::TakeMaterial(std::size_t place, Behaviour& renderer) {
  auto* values = dynamic_cast<IMaterialValues*>(&renderer);
  if (!values) return false;
  Target& target = targets[place];
  target.id = values->MaterialValueId(clips->values[place].field);
  if (target.id < 0) return false;
  target.owner = &renderer;
  target.at = values;
  target.onChanged = renderer.Class().onChanged;
  target.how = How::Material;
  return true;
}

std::string ClipBinding::SetType(std::size_t place, const ValueType& type) {
  const ValueType* known = clips->values[place].type;
  if (known == &type) return {};
  if (known)
    return "this field has the type " + std::string(type.name) + " here, but " + std::string(known->name) +
           " in another object with the same clips";
  clips->SetType(place, type);
  return {};
}

void ClipBinding::Read(const Target& target, std::size_t place, float* to) const {
  const Clips::Value& value = clips->values[place];
  const int first = std::max(value.part, 0);
  if (target.how == How::Material) {
    const Vec4 all = static_cast<IMaterialValues*>(target.at)->GetMaterialValue(target.id);
    for (int i = first; i < 4; ++i) to[i - first] = all[i];
  } else {
    std::copy(static_cast<float*>(target.at) + first, static_cast<float*>(target.at) + value.type->floats,
              to);
  }
}

bool ClipBinding::Write(const Target& target, std::size_t place, const float* from, int floats) {
  const int first = std::max(clips->values[place].part, 0);
  const auto bytes = sizeof(float) * static_cast<std::size_t>(floats);
  if (target.how == How::Material) {
    auto& renderer = *static_cast<IMaterialValues*>(target.at);
    Vec4 all = renderer.GetMaterialValue(target.id);
    std::memcpy(&all[first], from, bytes);
    renderer.SetMaterialValue(target.id, all);
    return false;
  }
  float* at = static_cast<float*>(target.at) + first;
  if (std::memcmp(at, from, bytes) == 0) return false;
  std::memcpy(at, from, bytes);
  return true;
}

bool ClipBinding::WriteThing(Target& target, const ValueType& type, const void* thing) {
  if (target.shown == thing) return false;
  target.shown = thing;
  const bool on = target.how == How::Thing || *static_cast<const bool*>(thing);
  if (target.how == How::Active) {
    static_cast<SceneObject&>(*target.owner).SetActive(on);
  } else if (target.how == How::Enabled) {
    static_cast<Behaviour&>(*target.owner).SetEnabled(on);
  } else {
    static const CopyMap none;
    type.copy(target.at, thing, none);
    return true;
  }
  return false;
}

void ClipBinding::Pose(const Clip& clip, float time, float mix) {
  bool other = false;
  for (std::size_t i = 0; i < clip.tracks.size(); ++i) {
    const Clip::Track& track = clip.tracks[i];
    Target& target = targets[track.value];
    if (!target.owner) continue;
    if (track.floats == 0) {
      other |= WriteThing(target, *clips->values[track.value].type, track.ThingAt(time));
    } else {
      float numbers[4];
      track.Mix(time, numbers);
      if (mix < 1)
        for (int k = 0; k < track.floats; ++k) numbers[k] = Lerp(target.before[k], numbers[k], mix);
      other |= Write(target, track.value, numbers, track.floats);
    }
    // If several tracks in a row change the same owner, calls Changed only once, after the last of them.
    if (other && (i + 1 == clip.tracks.size() || targets[clip.tracks[i + 1].value].owner != target.owner)) {
      other = false;
      Changed(target);
    }
  }
}

void ClipBinding::Changed(const Target& target) {
  if (Tracked* owner = target.owner.Get(); owner && target.onChanged) target.onChanged(owner);
}

void ClipBinding::Remember() {
  for (std::size_t i = 0; i < targets.size(); ++i)
    if (targets[i].owner && (targets[i].how == How::Floats || targets[i].how == How::Material))
      Read(targets[i], i, targets[i].before.data());
}

void ClipBinding::Forget() {
  for (auto& target : targets) target.shown = nullptr;
}

void ClipBinding::KeepSetup() {
  setup.resize(targets.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    const Target& target = targets[i];
    if (!target.owner) continue;
    if (target.how == How::Floats || target.how == How::Material) {
      Read(target, i, setup[i].numbers.data());
      continue;
    }
    const ValueType& type = *clips->values[i].type;
    setup[i].thing = type.make();
    if (target.how == How::Active)
      *static_cast<bool*>(setup[i].thing.get()) = static_cast<SceneObject&>(*target.owner).ActiveSelf();
    else
      type.copy(setup[i].thing.get(), target.at, CopyMap());
  }
}

void ClipBinding::Restore(const Clip* moves) {
  auto restore = [this](std::size_t i) {
    Target& target = targets[i];
    if (!target.owner) return;
    const ValueType& type = *clips->values[i].type;
    const int floats = target.how == How::Material ? 4 : type.floats;
    const int parts = clips->values[i].part < 0 ? floats : 1;
    target.shown = nullptr;  // forces a write, as other code may have changed the value
    if (setup[i].thing ? WriteThing(target, type, setup[i].thing.get())
                       : Write(target, i, setup[i].numbers.data(), parts))
      Changed(target);
  };
  if (moves)
    for (auto& track : moves->tracks) restore(track.value);
  else
    for (std::size_t i = 0; i < targets.size(); ++i) restore(i);
}

void ClipBinding::Call(const Clip::Event& event, const Report& check) {
  auto wrong = [&](const std::string& fault) {
    if (check)
      check(clips->Place(event.line) + fault);
    else if (!std::exchange(event.reported, true))
      Log::Error(clips->Place(event.line) + fault);
  };
  std::string fault;
  SceneObject* object = FollowPath(*root, event.path, fault);
  if (!object) return fault.empty() ? void() : wrong(fault);
  bool heard = false;
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i) {
    Behaviour* b = object->Behaviours()[i].get();
    const Operation* operation = b->Alive() ? b->Class().FindOperation(event.operation) : nullptr;
    if (!operation) continue;
    heard = true;
    if (event.hasArgument != (operation->argument != nullptr)) {
      wrong(event.operation +
            (event.hasArgument ? " takes no value" : " needs a value, as in " + event.operation + "(…)"));
      continue;
    }
    if (operation->argument != event.type) try {
        auto value = operation->argument->make();
        const Tree tree(clips->File(), "");
        operation->argument->read(value.get(), event.argument, {tree, event.line, nullptr});
        event.type = operation->argument;
        event.value = value;
      } catch (const ContentError& e) {
        wrong(std::string(e.what()).substr(clips->Place(event.line).size()));
        continue;
      }
    if (!check) Guarded(b, [&] { operation->call(b, event.value.get()); });
  }
  if (!heard) wrong(object->Name() + " has no operation " + QuotedName(event.operation));
}

}  // namespace Engine
