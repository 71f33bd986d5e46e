// A content check: the screens of live events must fit the embedded backend's calendars.
#pragma once
#include "engine/scene/content_check.h"
#include "platform/backend/title.h"

namespace QIV {

/// Checks two screens, recognised by the behaviour on their root, and ignores all others. The challenge's
/// overview needs a waypoint for each level of a theme, and the bar of the collection event's main screen
/// needs an area for each reward. The game must also know all themes in the calendars.
void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const Platform::Backend::TitleFiles& files,
                             const Engine::ContentCheck::Tell& tell);

}  // namespace QIV
