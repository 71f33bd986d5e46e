// The device's share sheet.
#pragma once
#include <string>

#include "platform/provided.h"

namespace Platform {

class ISharing {
 public:
  struct Item {
    std::string subject{}, text{};
    std::string picturePath{};  // a PNG file
  };
  virtual ~ISharing() = default;
  /// The game doesn't learn what the player does with it.
  virtual void Share(const Item& item) = 0;

  /// Shows picture and text, and offers to keep the picture: in the player's folder for pictures, or in the
  /// data folder's "Shared" where that can't be.
  static std::unique_ptr<ISharing> Embedded();
};

}  // namespace Platform
