#pragma once
#include <string>

#include "engine/describe/description.h"

namespace QIV {

/// Where the player reads more.
struct LinksVO {
  static void Describe(Engine::Description<LinksVO>& d) {
    d.Fields<&LinksVO::TermsOfService, &LinksVO::PrivacyPolicy>();
  }
  std::string TermsOfService, PrivacyPolicy;
};

}  // namespace QIV
