// Permissions that the player must grant, such as the one to show notifications.
#pragma once
#include <string_view>

#include "engine/base/answer.h"
#include "platform/provided.h"

namespace Platform {

class IPermissions {
 public:
  static constexpr std::string_view writeStorage = "android.permission.WRITE_EXTERNAL_STORAGE";
  static constexpr std::string_view postNotifications = "android.permission.POST_NOTIFICATIONS";

  virtual ~IPermissions() = default;
  virtual bool IsGranted(std::string_view permission) const = 0;
  /// `then` gets whether the permission is granted, in a later frame.
  virtual void Request(std::string_view permission, Engine::Answer<bool> then) = 0;

  /// Grants all permissions, except those that DenyPermission denies.
  static std::unique_ptr<IPermissions> Embedded();
};

/// Makes the embedded IPermissions deny a permission, even after a restart.
void DenyPermission(std::string_view permission, bool denied = true);

}  // namespace Platform
