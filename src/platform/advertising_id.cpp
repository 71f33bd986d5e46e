#include "platform/advertising_id.h"

#include "engine/system/crypto.h"
#include "engine/system/settings.h"

namespace Platform {

namespace {
constexpr const char* key = "Device/AdvertisingId";

class StoredId : public IAdvertisingId {
 public:
  std::optional<std::string> Get() override {
    if (!Engine::Settings::Has(key)) {
      std::string id = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(16));
      for (const std::size_t dash : {20, 16, 12, 8}) id.insert(dash, "-");
      Engine::Settings::SetText(key, id);
    }
    return Engine::Settings::Text(key);
  }
};
}  // namespace

std::unique_ptr<IAdvertisingId> IAdvertisingId::Embedded() { return std::make_unique<StoredId>(); }

}  // namespace Platform
