#include "engine/describe/description.h"

namespace Engine::Detail {

void Inherit(ClassInfo& info, const ClassInfo& base, bool first) {
  if (!first)
    throw std::logic_error("the base in Describe must be the first base class of " +
                           std::string(info.fullName));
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
  for (auto& f : info.fields)
    if (f.name == name) return f = field;
  return info.fields.emplace_back(field);
}

void AddOperation(ClassInfo& info, const Operation& operation) {
  std::erase_if(info.operations, [&](auto& o) { return o.name == operation.name; });
  info.operations.push_back(operation);
}

}  // namespace Engine::Detail
