// Shows a described value in the object viewer and lets it be changed.
#pragma once
#include "engine/base/tracked.h"
#include "engine/describe/class_info.h"

namespace Engine {

/// Inside a window of the viewer. True when the value has changed; a reference that was pressed stands in
/// `pressed`.
bool EditValue(std::string_view name, const ValueType& type, void* value, Ref<Tracked>& pressed);

/// All fields of a record or an object.
bool EditFields(const ClassInfo& info, void* object, Ref<Tracked>& pressed);

}  // namespace Engine
