#pragma once
#include <string>

#include "engine/describe/description.h"

namespace QIV {

/// A language that the player may choose. Players see displayName. internalName is a column in terms.csv.
struct LanguageVO {
  static void Describe(Engine::Description<LanguageVO>& d) {
    d.Fields<&LanguageVO::displayName, &LanguageVO::internalName, &LanguageVO::languageCode>();
  }
  std::string displayName, internalName, languageCode;
};

}  // namespace QIV
