/*
 * Adds a mistake to the list unless its text is empty or already there.
 */
#include "engine/describe/mistakes.h"

#include <algorithm>

namespace Engine {

void Mistakes::Add(std::string text) {
  if (!text.empty() && std::find(all.begin(), all.end(), text) == all.end()) all.push_back(std::move(text));
}

}  // namespace Engine
