// Builds a bundle from its source files.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

struct Stores {
  Store parts;  // single pictures, fonts, sounds
  Store large;  // finished bundles and their texture pages; old ones are deleted
};

Job PlanBundle(const Bundle& bundle, const Content& content, Stores& stores, Mistakes& mistakes);

}  // namespace Pack
