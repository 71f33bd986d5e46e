// The device's dialog for sharing texts and pictures with other people.
#pragma once
#include <string>

#include "platform/provided.h"

namespace Platform {

class ISharing {
 public:
  struct Item {
    std::string subject{}, text{};
    std::string picturePath{};  // a JPEG, even if named ".png"
  };
  virtual ~ISharing() = default;
  /// The game doesn't learn whether the player has shared the item.
  virtual void Share(const Item& item) = 0;

  /// Shows the picture and the text, and offers to save the picture: in the player's pictures folder, or else
  /// in the data folder's "Shared".
  static std::unique_ptr<ISharing> Embedded();
};

}  // namespace Platform
