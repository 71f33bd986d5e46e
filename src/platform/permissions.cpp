/*
 * Decides about permissions from the settings alone: each counts as granted unless a denial is
 * stored under its name.
 */
#include "platform/permissions.h"

#include "engine/system/post.h"
#include "engine/system/settings.h"

namespace Platform {

namespace {
std::string DeniedKey(std::string_view permission) { return "Permissions/Denied/" + std::string(permission); }

class StoredPermissions : public IPermissions {
 public:
  bool IsGranted(std::string_view permission) const override {
    return Engine::Settings::Int(DeniedKey(permission)) == 0;
  }
  void Request(std::string_view permission, Engine::Answer<bool> then) override {
    // Reads the state now, so a call of DenyPermission before the later frame doesn't change this
    // answer.
    Engine::Post([then, isGranted = IsGranted(permission)]() mutable { then(isGranted); });
  }
};
}  // namespace

std::unique_ptr<IPermissions> IPermissions::Embedded() { return std::make_unique<StoredPermissions>(); }

void DenyPermission(std::string_view permission, bool denied) {
  // False is stored as 0, which grants the permission again.
  Engine::Settings::SetInt(DeniedKey(permission), denied);
}

}  // namespace Platform
