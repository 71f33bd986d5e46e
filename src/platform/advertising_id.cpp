#include "platform/advertising_id.h"

#include "engine/system/crypto.h"
#include "engine/system/settings.h"

namespace Platform {

namespace {
constexpr const char* idKey = "Device/AdvertisingId";

/// Returns random digits with dashes in the usual places: "01234567-89ab-cdef-0123-456789abcdef".
std::string MakeId() {
  std::string id = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(16));
  // From back to front, so that no dash moves the positions of the others.
  for (const std::size_t position : {20, 16, 12, 8}) id.insert(position, "-");
  return id;
}

class StoredId : public IAdvertisingId {
 public:
  std::optional<std::string> Get() override {
    if (!Engine::Settings::Has(idKey)) Engine::Settings::SetText(idKey, MakeId());
    return Engine::Settings::Text(idKey);
  }
};
}  // namespace

std::unique_ptr<IAdvertisingId> IAdvertisingId::Embedded() { return std::make_unique<StoredId>(); }

}  // namespace Platform
