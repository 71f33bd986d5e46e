// Checks that the screens of live events have enough places for all levels and rewards.
#pragma once
#include "engine/scene/content_check.h"
#include "platform/backend/title.h"

namespace QIV {

/// Checks the overview of daily challenges and the main screen of collection events, and ignores all other
/// screens. The overview needs a waypoint for each level of a theme. The main screen's bar needs one area for
/// each reward. Also reports unknown themes in the calendars.
void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const Platform::Backend::TitleFiles& files,
                             const Engine::ContentCheck::Report& report);

}  // namespace QIV
