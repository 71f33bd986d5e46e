// Puts the files of a bundle together.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

struct Stores {
  Store parts;  // single pictures, fonts, sounds
  Store large;  // what is put together from them; only the newest is kept
};

Job PlanBundle(const Bundle& bundle, const Content& content, Stores& stores, Mistakes& mistakes);

}  // namespace Pack
