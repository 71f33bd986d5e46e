// Checks that the screens of live events have enough places for all levels and rewards.
#pragma once
#include "engine/scene/content_check.h"
#include "platform/backend/title.h"

namespace QIV {

/// The overview of a challenge needs a waypoint for each level of a theme. The bar on the main screen of a
/// collection event needs one area for each reward. The game must know all themes in the calendars. Other
/// screens are ignored.
void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const Platform::Backend::TitleFiles& files,
                             const Engine::ContentCheck::Tell& tell);

}  // namespace QIV
