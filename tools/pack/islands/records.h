// What the game knows of the islands while their bundles are closed.
#pragma once
#include "pack/content.h"

namespace Pack {

/// Adds to the bundle "game", below islands/: each island's record, the list All, and rarities.json and
/// talking_heads.json for the title data; and each one's terms as Localization/islands/NAME.csv.
void AddIslandRecords(Content& content, Mistakes& mistakes);

}  // namespace Pack
