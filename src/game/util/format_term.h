// A term with its placeholders filled in.
#pragma once
#include "game/util/string_builder.h"

namespace QIV {

/// Fills in {0} and {1}. This allocates memory, so use a StringBuilder for texts that change while they are
/// shown.
inline std::string FormatTerm(std::string_view term,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& first,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& second = 0) {
  Vexo::GCFree::Strings::StringBuilder text(static_cast<int>(term.size()));
  return std::string(text.AppendFormat(term, first, second).ToString());
}

}  // namespace QIV
