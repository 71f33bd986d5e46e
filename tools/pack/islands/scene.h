// Makes an island's scene, with its meshes and templates, from the island's text file.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns separate jobs for the parts of an island, such as the ground and each upgrade. A job runs again
/// only if something that it uses has changed.
std::vector<Job> PlanIsland(const Source& source, const Content& content);

}  // namespace Pack
