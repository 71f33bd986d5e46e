// Lets clips animate the material values of a renderer.
#pragma once
#include <string_view>

#include "engine/base/math.h"

namespace Engine {

/// The values of a renderer's material. Changes affect this renderer alone.
class IMaterialValues {
 public:
  virtual ~IMaterialValues() = default;
  /// Returns the id of the value, or -1 if the material has no such value.
  virtual int MaterialValueId(std::string_view name) const = 0;
  virtual Vec4 GetMaterialValue(int id) const = 0;
  virtual void SetMaterialValue(int id, Vec4 value) = 0;
};

}  // namespace Engine
