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
  std::int32_t Version = 0;  // the one that a player accepts
  std::vector<PreBootstrapConfigTermsOfServiceVO> TermsOfService;

  /// In English when the language is missing, else in the first one there is. None when it is empty.
  const PreBootstrapConfigTermsOfServiceVO* TermsFor(std::string_view language) const;
};

class PreBootstrapConfig : public Engine::Resource {
 public:
  static void Describe(Engine::Description<PreBootstrapConfig>& d);
  std::string RemoteConfigUrl;    // of a newer copy; empty: there is none
  float PreBootstrapTimeout = 3;  // seconds that it may take
  PreBootstrapConfigVO Config;
};

}  // namespace com::kvib::lib::bootstrap
