#include "engine/animate/clip_binding.h"

#include <cstring>

#include "engine/base/log.h"
#include "engine/describe/text_context.h"

namespace Engine {

namespace {

std::string QuotedName(std::string_view text) { return '"' + std::string(text) + '"'; }

/// Returns the object at `path`. If there is none, returns null and sets `fault`. A path that leads out of a
/// template sets no fault, as the objects around the template aren't known yet.
SceneObject* FindByPath(SceneObject& from, std::string_view path, std::string& fault) {
  SceneObject* reached = from.FollowPath(path);  // leaves the rest in `path`
  if (path.empty()) return reached;
  const std::string_view step = path.substr(0, path.find('/'));
  if (step != ".." || reached->Scene()) fault = reached->Name() + " has no child " + QuotedName(step);
  return nullptr;
}

Behaviour* FindBehaviour(SceneObject& object, const ClassInfo* info) {
  for (auto& behaviour : object.Behaviours())
    if (&behaviour->Class() == info && behaviour->Alive()) return behaviour.get();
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
      if (SceneObject* object = FindByPath(root, value.path, fault)) fault = BindValue(i, *object);
      if (fault.empty()) continue;
      fault = clips.Location(value.line) + fault;
    } catch (const ContentError& wrongKey) {
      fault = wrongKey.what();
    }
    targets[i] = {};  // BindValue may have set some of its members before it failed
    if (report) {
      report(fault);
    } else if (!value.hasLoggedMistake) {
      value.hasLoggedMistake = true;
      Log::Error(fault);
    }
  }
}

/// Finds the field that an animated value names: in the object's Rect, then in the object itself, then in its
/// other behaviours.
std::string ClipBinding::BindValue(std::size_t valueIndex, SceneObject& object) {
  Clips::Value& value = clips->values[valueIndex];
  static const ClassInfo& objectClass = ClassOf<SceneObject>();
  static const ClassInfo* rectClass = FindClass("Rect");
  // Looks first where the field was found in the last object. But if this object has a Rect, the Rect's
  // fields come before the object's own.
  if (value.lastClass == &objectClass && !FindBehaviour(object, rectClass))
    return BindField(valueIndex, object, objectClass, *value.lastField);
  if (Behaviour* b = FindBehaviour(object, value.lastClass))
    return BindField(valueIndex, *b, b->Class(), *value.lastField);
  // "active" isn't a field: it is written through SetActive.
  if (value.component.empty() && value.field == "active") {
    targets[valueIndex].kind = Kind::ObjectActive;
    targets[valueIndex].owner = &object;
    return SetType(valueIndex, TypeOf<bool>());
  }
  Behaviour* found = nullptr;  // a second behaviour with this field is a mistake
  for (auto& b : object.Behaviours()) {
    if (!b->Alive() || !(value.component.empty() || b->Class().name == value.component)) continue;
    if (value.field.starts_with('_') && BindMaterialValue(valueIndex, *b))
      return SetType(valueIndex, TypeOf<Vec4>());
    const Field* field = b->Class().FindField(value.field);
    if (!field) continue;
    if (value.component.empty() && rectClass && b->Class().Is(*rectClass))
      return BindField(valueIndex, *b, b->Class(), *field);
    if (found)
      return object.Name() + " has several components with the field " + QuotedName(value.field) +
             ": choose one, as in +" + std::string(b->Class().name);
    found = b.get();
  }
  const Field* objectField = value.component.empty() ? objectClass.FindField(value.field) : nullptr;
  if (objectField) return BindField(valueIndex, object, objectClass, *objectField);
  if (found) return BindField(valueIndex, *found, found->Class(), *found->Class().FindField(value.field));
  const std::string owner = value.component.empty() ? object.Name() : object.Name() + '+' + value.component;
  return owner + " has no field " + QuotedName(value.field);
}

std::string ClipBinding::BindField(std::size_t valueIndex, Tracked& owner, const ClassInfo& info,
                                   const Field& field) {
  Clips::Value& value = clips->values[valueIndex];
  Target& target = targets[valueIndex];
  value.lastClass = &info;
  value.lastField = &field;
  target.owner = &owner;
  target.address = field.at(&owner);
  target.onChanged = info.onChanged;
  // Writes `enabled` through SetEnabled, which calls Enabled or Disabled.
  static const ClassInfo& behaviourClass = ClassOf<Behaviour>();
  const bool isEnabledFlag = field.name == "enabled" && info.Is(behaviourClass);
  target.kind = isEnabledFlag            ? Kind::BehaviourEnabled
                : field.type->floatCount ? Kind::Numbers
                                         : Kind::Discrete;
  return SetType(valueIndex, *field.type);
}

/// Binds a value of the renderer's material. Returns false if the material has no such value.
bool ClipBinding::BindMaterialValue(std::size_t valueIndex, Behaviour& renderer) {
  auto* materialValues = dynamic_cast<IMaterialValues*>(&renderer);
  if (!materialValues) return false;
  Target& target = targets[valueIndex];
  target.materialValueId = materialValues->MaterialValueId(clips->values[valueIndex].field);
  if (target.materialValueId < 0) return false;
  target.owner = &renderer;
  target.address = materialValues;
  target.onChanged = renderer.Class().onChanged;
  target.kind = Kind::MaterialValue;
  return true;
}

/// The type is known only when a value is bound for the first time. Later objects must have the same type: if
/// not, returns an error message.
std::string ClipBinding::SetType(std::size_t valueIndex, const ValueType& type) {
  const ValueType* knownType = clips->values[valueIndex].type;
  if (knownType == &type) return {};
  if (knownType)
    return "this field has the type " + std::string(type.name) + " here, but " +
           std::string(knownType->name) + " in another object with the same clips";
  clips->SetType(valueIndex, type);
  return {};
}

/// Reads the present numbers of an animated value: all of a field, or a single one such as colour.a.
void ClipBinding::ReadNumbers(const Target& target, std::size_t valueIndex, float* numbers) const {
  const Clips::Value& value = clips->values[valueIndex];
  if (target.kind == Kind::MaterialValue) {
    const Vec4 all = static_cast<IMaterialValues*>(target.address)->GetMaterialValue(target.materialValueId);
    std::copy_n(&all[value.FirstNumber()], value.NumberCount(), numbers);
  } else {
    const float* field = static_cast<float*>(target.address);
    std::copy_n(field + value.FirstNumber(), value.NumberCount(), numbers);
  }
}

bool ClipBinding::WriteNumbers(const Target& target, std::size_t valueIndex, const float* numbers,
                               int count) {
  const int first = clips->values[valueIndex].FirstNumber();
  const auto bytes = sizeof(float) * static_cast<std::size_t>(count);
  if (target.kind == Kind::MaterialValue) {
    auto& renderer = *static_cast<IMaterialValues*>(target.address);
    Vec4 all = renderer.GetMaterialValue(target.materialValueId);
    std::memcpy(&all[first], numbers, bytes);
    renderer.SetMaterialValue(target.materialValueId, all);
    return false;
  }
  float* field = static_cast<float*>(target.address) + first;
  if (std::memcmp(field, numbers, bytes) == 0) return false;
  std::memcpy(field, numbers, bytes);
  return true;
}

/// Writes a value that can't be blended, unless it was written last time, too. Returns whether the caller
/// must call CallOnChanged.
bool ClipBinding::WriteDiscrete(Target& target, const ValueType& type, const void* value) {
  if (target.lastWritten == value) return false;  // a key's value is always at the same address
  target.lastWritten = value;
  if (target.kind == Kind::ObjectActive) {
    static_cast<SceneObject&>(*target.owner).SetActive(*static_cast<const bool*>(value));
    return false;
  }
  if (target.kind == Kind::BehaviourEnabled) {
    static_cast<Behaviour&>(*target.owner).SetEnabled(*static_cast<const bool*>(value));
    return false;
  }
  static const CopyMap noReferences;  // references in the value keep their targets
  type.copy(target.address, value, noReferences);
  return true;
}

void ClipBinding::ApplyPose(const Clip& clip, float time, float blend) {
  bool hasChanged = false;
  for (std::size_t i = 0; i < clip.tracks.size(); ++i) {
    const Clip::Track& track = clip.tracks[i];
    Target& target = targets[track.valueIndex];
    if (!target.owner) continue;
    if (track.numbersPerKey == 0) {  // can't be blended, such as a sprite or text
      hasChanged |= WriteDiscrete(target, *clips->values[track.valueIndex].type, track.DiscreteValueAt(time));
    } else {
      float numbers[4];
      track.Interpolate(time, numbers);
      if (blend < 1)
        for (int k = 0; k < track.numbersPerKey; ++k)
          numbers[k] = Lerp(target.blendStart[k], numbers[k], blend);
      hasChanged |= WriteNumbers(target, track.valueIndex, numbers, track.numbersPerKey);
    }
    // If several tracks in a row change the same owner, calls its onChanged only once, after the last of
    // them.
    const bool isLastOfOwner =
        i + 1 == clip.tracks.size() || targets[clip.tracks[i + 1].valueIndex].owner != target.owner;
    if (hasChanged && isLastOfOwner) {
      hasChanged = false;
      CallOnChanged(target);
    }
  }
}

void ClipBinding::CallOnChanged(const Target& target) {
  if (Tracked* owner = target.owner.Get(); owner && target.onChanged) target.onChanged(owner);
}

void ClipBinding::RememberForBlend() {
  for (std::size_t i = 0; i < targets.size(); ++i)
    if (targets[i].owner && targets[i].HasNumbers()) ReadNumbers(targets[i], i, targets[i].blendStart.data());
}

void ClipBinding::ForgetWritten() {
  for (auto& target : targets) target.lastWritten = nullptr;
}

void ClipBinding::KeepSetupPose() {
  setupPose.resize(targets.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    const Target& target = targets[i];
    if (!target.owner) continue;
    if (target.HasNumbers()) {
      ReadNumbers(target, i, setupPose[i].numbers.data());
      continue;
    }
    // A value that can't be blended, such as a sprite or text.
    const ValueType& type = *clips->values[i].type;
    setupPose[i].discrete = type.make();
    if (target.kind == Kind::ObjectActive)  // isn't a field that could be copied
      *static_cast<bool*>(setupPose[i].discrete.get()) =
          static_cast<SceneObject&>(*target.owner).ActiveSelf();
    else
      type.copy(setupPose[i].discrete.get(), target.address, CopyMap());
  }
}

void ClipBinding::RestoreSetupPose() {
  for (std::size_t i = 0; i < targets.size(); ++i) {
    Target& target = targets[i];
    if (!target.owner) continue;
    const Clips::Value& value = clips->values[i];
    bool hasChanged = false;
    if (target.HasNumbers()) {
      hasChanged = WriteNumbers(target, i, setupPose[i].numbers.data(), value.NumberCount());
    } else {
      target.lastWritten = nullptr;  // forces a write, as other code may have changed the value
      hasChanged = WriteDiscrete(target, *value.type, setupPose[i].discrete.get());
    }
    if (hasChanged) CallOnChanged(target);
  }
}

void ClipBinding::CallEvent(const Clip::Event& event, const Report& report) {
  auto reportFault = [&](const std::string& fault) {
    if (report) {
      report(clips->Location(event.line) + fault);
    } else if (!event.hasLoggedMistake) {
      event.hasLoggedMistake = true;
      Log::Error(clips->Location(event.line) + fault);
    }
  };
  std::string pathFault;
  SceneObject* object = FindByPath(*root, event.path, pathFault);
  if (!object) {
    // Without a fault, the path leads out of a template, to objects that aren't known yet.
    if (!pathFault.empty()) reportFault(pathFault);
    return;
  }
  bool hasOperation = false;
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i) {  // the call may add behaviours
    Behaviour* behaviour = object->Behaviours()[i].get();
    const Operation* operation =
        behaviour->Alive() ? behaviour->Class().FindOperation(event.operation) : nullptr;
    if (!operation) continue;
    hasOperation = true;
    const std::string argumentFault = ParseArgument(event, *operation);
    if (!argumentFault.empty()) {
      reportFault(argumentFault);
      continue;
    }
    const void* argument = event.cachedArgument.value.get();  // null if the operation takes none
    if (!report) CatchAndLog(behaviour, [&] { operation->call(behaviour, argument); });
  }
  if (!hasOperation) reportFault(object->Name() + " has no operation " + QuotedName(event.operation));
}

/// Converts the text of the event's argument to the type that the operation takes, and caches the result in
/// the event. Returns an error message if the text doesn't fit the operation.
std::string ClipBinding::ParseArgument(const Clip::Event& event, const Operation& operation) const {
  const ValueType* type = operation.argument;
  if (event.hasArgument && !type) return event.operation + " takes no value";
  if (!event.hasArgument && type) return event.operation + " needs a value, as in " + event.operation + "(…)";
  if (event.cachedArgument.type == type) return {};  // already converted, or there is no argument
  try {
    const auto value = type->make();
    type->read(value.get(), event.argument, TextContext(clips->File(), event.line));
    event.cachedArgument = {type, value};
    return {};
  } catch (const ContentError& e) {
    return std::string(e.what()).substr(clips->Location(event.line).size());  // without the location
  }
}

}  // namespace Engine
