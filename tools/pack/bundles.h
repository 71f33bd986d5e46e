// Puts the files of a bundle together.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// The whole bundle as one piece of work. What its files are turned into first comes from `parts`.
Job PlanBundle(const Bundle& bundle, const Content& content, Store& parts, Mistakes& mistakes);

}  // namespace Pack
