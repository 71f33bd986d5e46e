// The version of the terms of service, and their texts in each language.
#pragma once
#include "engine/assets/asset.h"

namespace com::kvib::lib::bootstrap {

struct PreBootstrapConfigTermsOfServiceVO {
  static void Describe(Engine::Description<PreBootstrapConfigTermsOfServiceVO>& d);
  std::string Language;  // by its English name
  std::string Link;      // to the whole text
  std::string Headline, Text, ButtonText, OkButtonText;

  std::string ToString() const;
};

struct PreBootstrapConfigVO {
  static void Describe(Engine::Description<PreBootstrapConfigVO>& d);
  std::int32_t Version = 0;  // stored when a player accepts the terms
  std::vector<PreBootstrapConfigTermsOfServiceVO> TermsOfService;

  /// Falls back to English, then to the first language in the list. Null if the list is empty.
  const PreBootstrapConfigTermsOfServiceVO* TermsFor(std::string_view language) const;
};

class PreBootstrapConfig : public Engine::Resource {
 public:
  static void Describe(Engine::Description<PreBootstrapConfig>& d);
  std::string RemoteConfigUrl;    // address of newer terms of service; may be empty
  float PreBootstrapTimeout = 3;  // seconds to wait for an answer from this address
  PreBootstrapConfigVO Config;
};

}  // namespace com::kvib::lib::bootstrap
