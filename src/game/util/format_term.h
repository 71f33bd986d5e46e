// A term with its placeholders filled in.
#pragma once
#include "game/util/string_builder.h"

namespace QIV {

/// Fills in {0} and {1}, for texts that are written once in a showing.
inline std::string FormatTerm(std::string_view term,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& first,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& second = 0) {
  Vexo::GCFree::Strings::StringBuilder text(static_cast<int>(term.size()));
  return std::string(text.AppendFormat(term, first, second).ToString());
}

}  // namespace QIV
