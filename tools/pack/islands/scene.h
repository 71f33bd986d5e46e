// From an island's text to its bundle: the scene NAME, and below NAME/ the meshes and templates of its parts.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns jobs for the ground, for each upgrade and for the rest. A job runs again only if something that it
/// uses has changed.
std::vector<Job> PlanIsland(const Source& source, const Content& content);

}  // namespace Pack
