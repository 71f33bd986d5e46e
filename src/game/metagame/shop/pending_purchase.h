// Keeps a thing from being bought twice: the spinner gives up after some seconds, the action queue never
// does.
#pragma once
#include <memory>
#include <string>
#include <string_view>

namespace QIV {

/// The callbacks of a purchase hold one, and it is pending until they are gone.
class PendingPurchase {
 public:
  /// None while one of this item is pending; the player is then told to wait.
  static std::shared_ptr<PendingPurchase> Begin(std::string_view itemId);

  explicit PendingPurchase(std::string_view itemId) : itemId(itemId) {}

 private:
  std::string itemId;
};

}  // namespace QIV
