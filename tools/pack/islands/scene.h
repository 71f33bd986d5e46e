// From an island's text to its bundle: the scene NAME, and below NAME/ the meshes and templates of its parts.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Jobs for the ground, each upgrade and the rest, each keyed by the lines and kit things that it uses.
std::vector<Job> PlanIsland(const Source& source, const Content& content);

}  // namespace Pack
