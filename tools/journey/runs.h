// Many journeys, each in a process of its own: they run side by side, and a crash ends only one of them.
#pragma once
#include <functional>

#include "game/debug/journey/journey.h"

namespace Journeys {

/// Makes `runs` journeys, `jobs` at a time. Their seeds are options.seed, options.seed + 1 and so on. Calls
/// `onReport` when one ends.
void Run(QIV::Debug::JourneyOptions options, int runs, int jobs,
         const std::function<void(const QIV::Debug::JourneyReport&)>& onReport);

}  // namespace Journeys
