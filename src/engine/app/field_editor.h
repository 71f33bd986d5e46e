// Shows a field in the object viewer and lets it be changed.
#pragma once
#include "engine/base/tracked.h"
#include "engine/describe/class_info.h"

namespace Engine {

/// Call this function between ImGui::Begin and End. Returns whether the value has changed. If a reference is
/// clicked, sets `clickedObject` to the object it refers to.
bool EditValue(std::string_view name, const ValueType& type, void* value, Ref<Tracked>& clickedObject);

/// Calls EditValue for each field of a record or an object. Returns whether any value has changed. If a
/// reference is clicked, sets `clickedObject` to the object it refers to.
bool EditFields(const ClassInfo& info, void* object, Ref<Tracked>& clickedObject);

}  // namespace Engine
