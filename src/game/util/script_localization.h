// A function for each term: Misc::Ok() returns the term "Misc/Ok" in the player's language. The build makes
// these functions from content/game/Localization/terms.csv. To add a text, add a row there.
#pragma once
#include "engine/text/right_to_left.h"
#include "engine/text/terms.h"

namespace Loc::ScriptLocalization {

/// For keys that are put together at run time. Empty for an unknown term.
inline const std::string& Get(std::string_view term) { return Engine::Terms::Get(term); }
/// Applies the right-to-left fix if `fixForRTL` is true, whatever the language.
inline std::string Get(std::string_view term, bool fixForRTL, int maxLineLengthForRTL = 0,
                       bool ignoreNumbers = false) {
  const std::string& text = Engine::Terms::AsWritten(term);
  return fixForRTL ? Engine::FixRightToLeft(text, {maxLineLengthForRTL, ignoreNumbers}) : text;
}

}  // namespace Loc::ScriptLocalization

#include "game/util/all_terms.h"
