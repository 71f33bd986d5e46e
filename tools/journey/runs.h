// Many journeys, each in a process of its own: they run side by side, and a crash ends only one of them.
#pragma once
#include <functional>

#include "game/debug/journey/journey.h"

namespace Journeys {

/// For `runs` seeds from that of the options on, `jobs` at a time. Reports come as their journeys end.
void Run(QIV::Debug::JourneyOptions options, int runs, int jobs,
         const std::function<void(const QIV::Debug::JourneyReport&)>& take);

}  // namespace Journeys
