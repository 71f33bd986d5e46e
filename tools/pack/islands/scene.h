// Makes an island's scene from its text, and the meshes and templates that the scene uses.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns jobs for the ground, for each upgrade and for the rest. A job runs again only if something that it
/// uses has changed.
std::vector<Job> PlanIsland(const Source& source, const Content& content);

}  // namespace Pack
