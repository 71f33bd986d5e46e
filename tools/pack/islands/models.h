// Models that belong to no island. For example, the line `model Chest` in Things.models makes the template
// Things/Chest.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns a job for each model. It runs again only if something that the model uses has changed.
std::vector<Job> PlanModels(const Source& source, const Content& content);

}  // namespace Pack
