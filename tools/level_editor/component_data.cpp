#include "level_editor/component_data.h"

#include <nlohmann/json.hpp>

namespace QIV::LevelEditorNew {

namespace {
/// Finds the registered class of `data`. Makes an object of each class to compare their C++ types. Returns
/// null for an object of class BubbleComponentData.
const Engine::ClassInfo* FindClassOf(const BubbleComponentData& data) {
  const Engine::ClassInfo& base = Engine::ClassOf<BubbleComponentData>();
  for (const Engine::ClassInfo* info : Engine::AllClasses()) {
    if (info == &base || !info->make || !info->Is(base)) continue;
    const std::unique_ptr<Engine::Tracked> madeObject(info->make());
    const Engine::Tracked& sample = *madeObject;
    if (typeid(sample) == typeid(data)) return info;
  }
  return nullptr;
}

/// The class of `data` if `other` belongs to it too, else null.
const Engine::ClassInfo* FindSharedClass(const BubbleComponentData& data, const BubbleComponentData* other) {
  const Engine::ClassInfo* dataClass = FindClassOf(data);
  const Engine::ClassInfo* otherClass = other ? FindClassOf(*other) : nullptr;
  return dataClass && otherClass && otherClass->Is(*dataClass) ? dataClass : nullptr;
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
  const Engine::ClassInfo* sharedClass = FindSharedClass(data, other);
  return sharedClass && std::ranges::all_of(sharedClass->fields, [&](const Engine::Field& field) {
           return ValueOf(field, data) == ValueOf(field, *other);
         });
}

void SetSettings(BubbleComponentData& data, const BubbleComponentData* from) {
  if (const Engine::ClassInfo* sharedClass = FindSharedClass(data, from))
    for (const Engine::Field& field : sharedClass->fields)
      field.type->readJson(field.at(&data), ValueOf(field, *from));
}

}  // namespace QIV::LevelEditorNew
