/*
 * Builds up a ClassInfo for Description: Inherit copies what the base has, then the other two add
 * members or replace inherited ones by name.
 */
#include "engine/describe/description.h"

namespace Engine::Detail {

void Inherit(ClassInfo& info, const ClassInfo& base, bool isFirstBase) {
  if (!isFirstBase)
    throw std::logic_error("the base in Describe must be the first base class of " +
                           std::string(info.fullName));
  // These assignments discard what was added before, so Base must come first in Describe.
  info.base = &base;
  info.fields = base.fields;
  info.operations = base.operations;
  info.ownReferences = base.ownReferences;
  info.order = base.order;
  info.onChanged = base.onChanged;
  info.needs = base.needs;
}

Field& AddField(ClassInfo& info, std::string_view name, const ValueType& type, void* (*at)(void*)) {
  const Field field{name, &type, at, name};
  for (auto& existing : info.fields)
    if (existing.name == name) return existing = field;
  return info.fields.emplace_back(field);
}

void AddOperation(ClassInfo& info, const Operation& operation) {
  std::erase_if(info.operations, [&](auto& existing) { return existing.name == operation.name; });
  info.operations.push_back(operation);
}

}  // namespace Engine::Detail
