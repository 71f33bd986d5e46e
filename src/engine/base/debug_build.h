// Whether this is a program for developers.
#pragma once

namespace Engine {

/// Then there are tools that players never see: the object viewer, cheats, lines along paths, reports of what
/// was set up wrongly. Programs say so at their start, and tests where it matters.
bool DebugBuild();
void SetDebugBuild(bool value);

}  // namespace Engine
