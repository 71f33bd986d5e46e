// Models that belong to no island. Each `model` of FILE.models becomes the template FILE/NAME.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// A job for each model, keyed by the lines and things that it uses.
std::vector<Job> PlanModels(const Source& source, const Content& content);

}  // namespace Pack
