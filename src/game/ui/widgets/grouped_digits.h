// Large numbers as the player's language writes them: 12,480 or 12.480.
#pragma once
#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace QIV::UI {

/// `number` must not be negative.
inline Vexo::GCFree::Strings::StringBuilder& AppendGrouped(Vexo::GCFree::Strings::StringBuilder& text,
                                                           int number) {
  if (number < 1000) return text.Append(number);
  return AppendGrouped(text, number / 1000)
      .Append(std::string_view(Loc::ScriptLocalization::Misc::ThousandsSeparator()))
      .Append(number % 1000, /*padding=*/3);
}

inline std::string Grouped(std::int64_t number) {
  Vexo::GCFree::Strings::StringBuilder text(16);
  return std::string(AppendGrouped(text, static_cast<int>(number)).ToString());
}

}  // namespace QIV::UI
