// Builds a bundle from its source files.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

struct Stores {
  Store parts;    // single pictures, fonts, sounds
  Store bundles;  // finished bundles and their texture pages; old ones are deleted
};

/// Returns the job that makes the bundle. Adds a mistake for each faulty source.
Job PlanBundle(const Bundle& bundle, const Content& content, Stores& stores, Mistakes& mistakes);

}  // namespace Pack
