// The check of content that holds the embedded backend's calendars against the screens that show their
// events.
#pragma once
#include "engine/scene/content_check.h"
#include "platform/backend/title.h"

namespace QIV {

/// `screen` is the root of a template. The challenge's overview needs a waypoint for each level of a theme,
/// the collection event's main screen one area of its bar for each reward, and both a look for each theme.
/// Any other template passes.
void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const Platform::Backend::TitleFiles& files,
                             const Engine::ContentCheck::Tell& tell);

}  // namespace QIV
