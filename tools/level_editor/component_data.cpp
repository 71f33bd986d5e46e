#include "level_editor/component_data.h"

#include <nlohmann/json.hpp>

namespace QIV::LevelEditorNew {

namespace {
/// Null for the base class.
const Engine::ClassInfo* KindOf(const BubbleComponentData& data) {
  const Engine::ClassInfo& base = Engine::ClassOf<BubbleComponentData>();
  for (const Engine::ClassInfo* info : Engine::AllClasses()) {
    if (info == &base || !info->make || !info->Is(base)) continue;
    const std::unique_ptr<Engine::Tracked> made(info->make());
    const Engine::Tracked& sample = *made;
    if (typeid(sample) == typeid(data)) return info;
  }
  return nullptr;
}

/// The class of `data` if `other` belongs to it too, else null.
const Engine::ClassInfo* SharedKind(const BubbleComponentData& data, const BubbleComponentData* other) {
  const Engine::ClassInfo* kind = KindOf(data);
  const Engine::ClassInfo* otherKind = other ? KindOf(*other) : nullptr;
  return kind && otherKind && otherKind->Is(*kind) ? kind : nullptr;
}

Engine::Json ValueOf(const Engine::Field& field, const BubbleComponentData& data) {
  Engine::Json value;
  field.Write(const_cast<BubbleComponentData*>(&data), value);
  return value;
}
}  // namespace

int CompareTo(const BubbleComponentData& a, const BubbleComponentData& b) {
  return (a.Number() < b.Number()) - (a.Number() > b.Number());
}

bool CheckEquality(const BubbleComponentData& data, const BubbleComponentData* other) {
  if (&data == other) return true;
  const Engine::ClassInfo* kind = SharedKind(data, other);
  return kind && std::ranges::all_of(kind->fields, [&](const Engine::Field& field) {
           return ValueOf(field, data) == ValueOf(field, *other);
         });
}

void SetSettings(BubbleComponentData& data, const BubbleComponentData* from) {
  if (const Engine::ClassInfo* kind = SharedKind(data, from))
    for (const Engine::Field& field : kind->fields) field.type->take(field.at(&data), ValueOf(field, *from));
}

}  // namespace QIV::LevelEditorNew
