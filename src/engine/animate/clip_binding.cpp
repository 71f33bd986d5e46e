#include "engine/animate/clip_binding.h"

#include <cstring>

#include "engine/base/log.h"
#include "engine/describe/text_context.h"

namespace Engine {

namespace {

std::string QuotedName(std::string_view text) { return '"' + std::string(text) + '"'; }

Behaviour* FindBehaviour(SceneObject& object, const ClassInfo* info) {
  for (auto& behaviour : object.Behaviours())
    if (&behaviour->Class() == info && behaviour->Alive()) return behaviour.get();
  return nullptr;
}

/// Whether the behaviour is of the class that content names, as in "Panel+Image". Without a name, as in
/// "Panel", any behaviour is.
bool HasClassName(const Behaviour& behaviour, std::string_view component) {
  return behaviour.Alive() && (component.empty() || behaviour.Class().name == component);
}

/// Returns the class Rect, which is found by its name as this folder can't include engine/ui.
const ClassInfo* RectClass() {
  static const ClassInfo* rectClass = FindClass("Rect");
  return rectClass;
}

bool IsRect(const Behaviour& behaviour) { return RectClass() && behaviour.Class().Is(*RectClass()); }

/// Whether the value stands for a field of the object itself. `behaviour` has a field of the same name, or is
/// null. The behaviour's field comes first only if it is a Rect.
bool ObjectFieldComesFirst(const Clips::Value& value, const Behaviour* behaviour) {
  const bool namesBehaviour = !value.component.empty();  // as in "Panel+Image"
  if (namesBehaviour) return false;
  if (behaviour && IsRect(*behaviour)) return false;
  return ClassOf<SceneObject>().FindField(value.field) != nullptr;
}

/// Returns the object or the behaviour that has value.lastField. Returns null if it has none, or if another
/// field of the same name may come first.
Tracked* FindOwnerOfLastField(const Clips::Value& value, SceneObject& object) {
  const bool isFieldOfObject = value.lastClass == &ClassOf<SceneObject>();
  if (!isFieldOfObject) return FindBehaviour(object, value.lastClass);
  const bool hasRect = FindBehaviour(object, RectClass()) != nullptr;  // its field would come first
  return hasRect ? nullptr : &object;
}

/// Passes a mistake in content to `report`. If that is null, logs the first mistake of each value or event.
void ReportMistake(const ContentError& mistake, const ClipBinding::Report& report, bool& hasLoggedMistake) {
  if (report) return report(mistake.what());
  if (hasLoggedMistake) return;
  hasLoggedMistake = true;
  Log::Error(mistake.what());
}

/// Copies a value. Its references to objects keep their targets.
void CopyValue(const ValueType& type, void* to, const void* from) {
  static const CopyMap noNewTargets;
  type.copy(to, from, noNewTargets);
}

}  // namespace

void ClipBinding::Fail(int line, const std::string& mistake) const {
  throw ContentError(clips->Location(line) + mistake);
}

void ClipBinding::Bind(Clips& clips, SceneObject& root, const Report& report) {
  this->clips = &clips;
  this->root = &root;
  targets.clear();
  targets.resize(clips.values.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    Clips::Value& value = clips.values[i];
    try {
      if (SceneObject* object = FindObject(value.path, value.line)) BindValue(i, *object);
    } catch (const ContentError& mistake) {
      targets[i] = {};  // BindValue may have set some of its members before it failed
      ReportMistake(mistake, report, value.hasLoggedMistake);
    }
  }
}

/// Returns the object at the path from `root`. Returns null if the path leads out of a template, as the
/// objects around the template aren't known yet.
SceneObject* ClipBinding::FindObject(std::string_view path, int line) const {
  SceneObject* reached = root->FollowPath(path);  // leaves the rest in `path`
  if (path.empty()) return reached;
  const std::string_view missing = path.substr(0, path.find('/'));
  const bool leadsOutOfTemplate = missing == ".." && !reached->Scene();
  if (leadsOutOfTemplate) return nullptr;
  Fail(line, reached->Name() + " has no child " + QuotedName(missing));
}

/// Finds the field that an animated value names: in the object's Rect, then in the object itself, then in its
/// other behaviours.
void ClipBinding::BindValue(std::size_t valueIndex, SceneObject& object) {
  if (BindToLastField(valueIndex, object)) return;  // saves the search below
  if (BindActiveOrMaterialValue(valueIndex, object)) return;
  const Clips::Value& value = clips->values[valueIndex];
  Behaviour* behaviour = FindBehaviourWithField(object, value);
  if (ObjectFieldComesFirst(value, behaviour)) {
    const ClassInfo& objectClass = ClassOf<SceneObject>();
    return BindField(valueIndex, object, objectClass, *objectClass.FindField(value.field));
  }
  if (behaviour)
    return BindField(valueIndex, *behaviour, behaviour->Class(), *behaviour->Class().FindField(value.field));
  const std::string owner = value.component.empty() ? object.Name() : object.Name() + '+' + value.component;
  Fail(value.line, owner + " has no field " + QuotedName(value.field));
}

/// Returns null if no behaviour has the field. If several have it, a Rect comes first. Without one, content
/// must name the class, unless the object itself has the field.
Behaviour* ClipBinding::FindBehaviourWithField(SceneObject& object, const Clips::Value& value) const {
  Behaviour* found = nullptr;
  for (auto& b : object.Behaviours()) {
    if (!HasClassName(*b, value.component) || !b->Class().FindField(value.field)) continue;
    if (value.component.empty() && IsRect(*b)) return b.get();
    if (found && !ObjectFieldComesFirst(value, found))
      Fail(value.line, object.Name() + " has several components with the field " + QuotedName(value.field) +
                           ": choose one, as in +" + std::string(b->Class().name));
    found = b.get();
  }
  return found;
}

/// Binds a value that isn't a field: "active", or a value of the renderer's material, such as _FadeLine.
/// Returns false for all others.
bool ClipBinding::BindActiveOrMaterialValue(std::size_t valueIndex, SceneObject& object) {
  const Clips::Value& value = clips->values[valueIndex];
  if (value.component.empty() && value.field == "active") {
    targets[valueIndex].kind = Kind::ObjectActive;
    targets[valueIndex].owner = &object;
    SetType(valueIndex, TypeOf<bool>());
    return true;
  }
  if (!value.field.starts_with('_')) return false;
  for (auto& b : object.Behaviours())
    if (HasClassName(*b, value.component) && BindMaterialValue(valueIndex, *b)) return true;
  return false;
}

/// To save time, tries the field to which the value was bound in an earlier object. Returns false if the
/// field must be searched for.
bool ClipBinding::BindToLastField(std::size_t valueIndex, SceneObject& object) {
  const Clips::Value& value = clips->values[valueIndex];
  if (!value.lastField) return false;  // no field was found before
  Tracked* owner = FindOwnerOfLastField(value, object);
  if (!owner) return false;
  BindField(valueIndex, *owner, *value.lastClass, *value.lastField);
  return true;
}

void ClipBinding::BindField(std::size_t valueIndex, Tracked& owner, const ClassInfo& info,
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
  SetType(valueIndex, *field.type);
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
  SetType(valueIndex, TypeOf<Vec4>());
  return true;
}

/// The type is known only when a value is bound for the first time. Later objects must have the same type.
void ClipBinding::SetType(std::size_t valueIndex, const ValueType& type) {
  const Clips::Value& value = clips->values[valueIndex];
  if (!value.type) return clips->SetType(valueIndex, type);
  if (value.type != &type)
    Fail(value.line, "this field has the type " + std::string(type.name) + " here, but " +
                         std::string(value.type->name) + " in another object with the same clips");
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

/// Returns whether a field was changed, so that the caller must call CallOnChanged.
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

/// Writes a value that can't be blended, such as a sprite, unless it was written last time, too. Returns
/// whether a field was changed, so that the caller must call CallOnChanged.
bool ClipBinding::WriteDiscrete(Target& target, const ValueType& type, const void* value) {
  // The value of each key stays at its address, so the same address means the same value.
  const bool wasWrittenLastTime = target.lastWritten == value;
  if (wasWrittenLastTime) return false;
  target.lastWritten = value;
  if (target.kind == Kind::ObjectActive) {
    static_cast<SceneObject&>(*target.owner).SetActive(*static_cast<const bool*>(value));
    return false;
  }
  if (target.kind == Kind::BehaviourEnabled) {
    static_cast<Behaviour&>(*target.owner).SetEnabled(*static_cast<const bool*>(value));
    return false;
  }
  CopyValue(type, target.address, value);
  return true;
}

void ClipBinding::ApplyPose(const Clip& clip, float time, float blend) {
  bool hasChanged = false;
  for (std::size_t i = 0; i < clip.tracks.size(); ++i) {
    const Target& target = targets[clip.tracks[i].valueIndex];
    if (!target.owner) continue;
    hasChanged |= WriteTrack(clip.tracks[i], time, blend);
    // If several tracks in a row change the same owner, calls its onChanged only after the last of them.
    const bool isLastOfOwner =
        i + 1 == clip.tracks.size() || targets[clip.tracks[i + 1].valueIndex].owner != target.owner;
    if (hasChanged && isLastOfOwner) {
      hasChanged = false;
      CallOnChanged(target);
    }
  }
}

/// Writes a track's value at `time`. A `blend` below 1 mixes it with the value from StoreBlendStart().
/// Returns whether a field was changed, so that the caller must call CallOnChanged.
bool ClipBinding::WriteTrack(const Clip::Track& track, float time, float blend) {
  Target& target = targets[track.valueIndex];
  const bool canBeBlended = track.numbersPerKey > 0;  // unlike a sprite or text
  if (!canBeBlended)
    return WriteDiscrete(target, *clips->values[track.valueIndex].type, track.DiscreteValueAt(time));
  float numbers[4];
  track.Interpolate(time, numbers);
  if (blend < 1)
    for (int k = 0; k < track.numbersPerKey; ++k) numbers[k] = Lerp(target.blendStart[k], numbers[k], blend);
  return WriteNumbers(target, track.valueIndex, numbers, track.numbersPerKey);
}

void ClipBinding::CallOnChanged(const Target& target) {
  if (Tracked* owner = target.owner.Get(); owner && target.onChanged) target.onChanged(owner);
}

void ClipBinding::StoreBlendStart() {
  for (std::size_t i = 0; i < targets.size(); ++i)
    if (targets[i].owner && targets[i].HasNumbers()) ReadNumbers(targets[i], i, targets[i].blendStart.data());
}

void ClipBinding::WriteAllInNextPose() {
  for (auto& target : targets) target.lastWritten = nullptr;
}

void ClipBinding::StoreSetupPose() {
  setupPose.resize(targets.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    const Target& target = targets[i];
    if (!target.owner) continue;
    if (target.HasNumbers())
      ReadNumbers(target, i, setupPose[i].numbers.data());
    else
      setupPose[i].discrete = CopyDiscrete(target, *clips->values[i].type);
  }
}

/// Returns a copy of a present value that can't be blended, such as a sprite, text or flag.
std::shared_ptr<void> ClipBinding::CopyDiscrete(const Target& target, const ValueType& type) {
  if (target.kind == Kind::ObjectActive)  // not a field, so it has no address
    return std::make_shared<bool>(static_cast<SceneObject&>(*target.owner).ActiveSelf());
  std::shared_ptr<void> copy = type.make();
  CopyValue(type, copy.get(), target.address);
  return copy;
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
      // WriteNumbers compares with the present value, but WriteDiscrete only with what it wrote last. Other
      // code may have changed the value since then, so this forces a write.
      target.lastWritten = nullptr;
      hasChanged = WriteDiscrete(target, *value.type, setupPose[i].discrete.get());
    }
    if (hasChanged) CallOnChanged(target);
  }
}

void ClipBinding::CallEvent(const Clip::Event& event, const Report& report) {
  try {
    if (SceneObject* object = FindObject(event.path, event.line)) CallOperations(*object, event, report);
  } catch (const ContentError& mistake) {
    ReportMistake(mistake, report, event.hasLoggedMistake);
  }
}

/// Calls the event's operation on all behaviours of the object that have it. With `report`, only checks the
/// event.
void ClipBinding::CallOperations(SceneObject& object, const Clip::Event& event, const Report& report) {
  bool hasOperation = false;
  for (std::size_t i = 0; i < object.Behaviours().size(); ++i) {  // the call may add behaviours
    Behaviour* behaviour = object.Behaviours()[i].get();
    const Operation* operation =
        behaviour->Alive() ? behaviour->Class().FindOperation(event.operation) : nullptr;
    if (!operation) continue;
    hasOperation = true;
    try {
      const void* argument = ParsedArgument(event, *operation);
      if (!report) CatchAndLog(behaviour, [&] { operation->call(behaviour, argument); });
    } catch (const ContentError& mistake) {
      ReportMistake(mistake, report, event.hasLoggedMistake);
    }
  }
  if (!hasOperation) Fail(event.line, object.Name() + " has no operation " + QuotedName(event.operation));
}

/// Returns the event's argument in the type that the operation takes, or null if it takes none. The text in
/// content is only parsed at the first call.
const void* ClipBinding::ParsedArgument(const Clip::Event& event, const Operation& operation) const {
  const ValueType* type = operation.argument;
  if (event.hasArgument && !type) Fail(event.line, event.operation + " takes no value");
  if (!event.hasArgument && type)
    Fail(event.line, event.operation + " needs a value, as in " + event.operation + "(…)");
  if (event.cachedArgument.type != type) {
    const auto value = type->make();
    type->read(value.get(), event.argument, TextContext(clips->File(), event.line));
    event.cachedArgument = {type, value};
  }
  return event.cachedArgument.value.get();
}

}  // namespace Engine
