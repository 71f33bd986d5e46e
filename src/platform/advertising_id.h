// The advertising id. It isn't the device's own id, and the player can change it.
#pragma once
#include <optional>
#include <string>

#include "platform/provided.h"

namespace Platform {

class IAdvertisingId {
 public:
  virtual ~IAdvertisingId() = default;
  /// Empty when the device provides none.
  virtual std::optional<std::string> Get() = 0;

  /// Provides a random id for each profile.
  static std::unique_ptr<IAdvertisingId> Embedded();
};

}  // namespace Platform
