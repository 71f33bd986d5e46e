// What a renderer offers to clips beside its described fields.
#pragma once
#include <string_view>

#include "engine/base/math.h"

namespace Engine {

/// The values of its material, changed for this renderer alone.
class IMaterialValues {
 public:
  virtual ~IMaterialValues() = default;
  /// -1 when its material has no such value.
  virtual int MaterialValue(std::string_view name) const = 0;
  virtual Vec4 GetMaterialValue(int id) const = 0;
  virtual void SetMaterialValue(int id, Vec4 value) = 0;
};

}  // namespace Engine
