// The advertising id: not the device's own id, and its owner can change it.
#pragma once
#include <optional>
#include <string>

#include "platform/provided.h"

namespace Platform {

class IAdvertisingId {
 public:
  virtual ~IAdvertisingId() = default;
  /// None when the device doesn't tell.
  virtual std::optional<std::string> Get() = 0;

  /// Made at random for each profile.
  static std::unique_ptr<IAdvertisingId> Embedded();
};

}  // namespace Platform
