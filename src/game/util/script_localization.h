// What the game says, by name: Misc::Ok() is the term "Misc/Ok" in the player's language. The build makes
// these functions from content/game/Localization/terms.csv, where a new row is all that a new text needs.
#pragma once
#include "engine/text/terms.h"

namespace Loc::ScriptLocalization {

/// For keys that are put together while playing. A term that the table lacks is empty.
inline const std::string& Get(std::string_view term) { return Engine::Terms::Get(term); }

}  // namespace Loc::ScriptLocalization

#include "game/util/all_terms.h"
