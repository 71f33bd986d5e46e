/*
 * Describes the fields of the terms-of-service records to the engine and picks the text to show
 * for a language.
 */
#include "game/app/pre_bootstrap_config.h"

namespace com::kvib::lib::bootstrap {

ENGINE_REGISTER(PreBootstrapConfig);

void PreBootstrapConfigTermsOfServiceVO::Describe(
    Engine::Description<PreBootstrapConfigTermsOfServiceVO>& d) {
  using V = PreBootstrapConfigTermsOfServiceVO;
  d.Fields<&V::Language, &V::Link, &V::Headline, &V::Text, &V::ButtonText, &V::OkButtonText>();
}
std::string PreBootstrapConfigTermsOfServiceVO::ToString() const {
  return "Language " + Language + ", TermsOfServiceLink " + Link + ", TermsOfServiceHeadline " + Headline +
         ", TermsOfServiceText " + Text + ", TermsOfServiceButtonText " + ButtonText +
         ", TermsOfServiceOkButtonText " + OkButtonText;
}
void PreBootstrapConfigVO::Describe(Engine::Description<PreBootstrapConfigVO>& d) {
  d.Fields<&PreBootstrapConfigVO::Version, &PreBootstrapConfigVO::TermsOfService>();
}
void PreBootstrapConfig::Describe(Engine::Description<PreBootstrapConfig>& d) {
  d.Base<Resource>()
      .Fields<&PreBootstrapConfig::RemoteConfigUrl, &PreBootstrapConfig::PreBootstrapTimeout,
              &PreBootstrapConfig::Config>();
}

// The outer loop goes over languages, not texts, so a text in the wanted language wins even if
// English stands earlier in the list. For French and the list German, English, the first pass
// finds nothing and the second returns English. The pointer leads into TermsOfService, so it
// dangles once that list is replaced.
const PreBootstrapConfigTermsOfServiceVO* PreBootstrapConfigVO::TermsFor(std::string_view language) const {
  for (const std::string_view wanted : {language, std::string_view("English")})
    for (const auto& terms : TermsOfService)
      if (terms.Language == wanted) return &terms;
  return TermsOfService.empty() ? nullptr : &TermsOfService[0];
}

}  // namespace com::kvib::lib::bootstrap
