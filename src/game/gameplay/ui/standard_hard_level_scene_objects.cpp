/*
 * Names the two object lists as fields, so that templates can fill them by name.
 */
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"

namespace QIV::Gameplay::UI {

void StandardHardLevelSceneObjects::Describe(Engine::Description<StandardHardLevelSceneObjects>& d) {
  d.Fields<&StandardHardLevelSceneObjects::standardLevel, &StandardHardLevelSceneObjects::hardLevel>();
}

}  // namespace QIV::Gameplay::UI
