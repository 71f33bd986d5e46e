// The finished bundles as the game finds them: the folders "android" and "ios" have all that ships in the app
// for that platform, and its list of versions; the folder "unshipped" has the others.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Replaces the folder's contents. `files` has the file of each bundle, in the order of content.bundles.
void LayOutRelease(const std::string& folder, const Content& content, const std::vector<std::string>& files,
                   Store& parts);
/// Moves what is new into `place`, each folder in one step: a running game keeps the files it has open.
void PlaceRelease(const std::string& folder, const std::string& place);

}  // namespace Pack
