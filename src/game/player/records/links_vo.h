#pragma once
#include <string>

#include "engine/describe/description.h"

namespace QIV {

/// Addresses of web pages for the player.
struct LinksVO {
  static void Describe(Engine::Description<LinksVO>& d) {
    d.Fields<&LinksVO::TermsOfService, &LinksVO::PrivacyPolicy>();
  }
  std::string TermsOfService, PrivacyPolicy;
};

}  // namespace QIV
