// Texts that several shop screens put together.
#pragma once
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace QIV {

/// A term with its {0} and {1} filled in, for texts that are written once in a showing.
inline std::string FormatTerm(std::string_view term,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& first,
                              const Vexo::GCFree::Strings::StringBuilder::Argument& second = 0) {
  Vexo::GCFree::Strings::StringBuilder text(static_cast<int>(term.size()));
  return std::string(text.AppendFormat(term, first, second).ToString());
}

/// "x3", "x1,500"
inline std::string GrantedAmountText(int amount) {
  return FormatTerm(Loc::ScriptLocalization::Misc::ItemGrantedAmount(),
                    std::string_view(UI::Grouped(amount)));
}

}  // namespace QIV
