// Formats texts for several shop screens.
#pragma once
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV {

/// "x3", "x1,500"
inline std::string GrantedAmountText(int amount) {
  return FormatTerm(Loc::ScriptLocalization::Misc::ItemGrantedAmount(),
                    std::string_view(UI::Grouped(amount)));
}

}  // namespace QIV
