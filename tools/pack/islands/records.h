// Collects what the game must know about the islands before it opens their bundles.
#pragma once
#include "pack/content.h"

namespace Pack {

/// Adds to the bundle "game": the record and terms of each island, a list of all islands, and the islands'
/// part of the title data.
void AddIslandRecords(Content& content, Mistakes& mistakes);

}  // namespace Pack
