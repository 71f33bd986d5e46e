/*
 * Registers the settings type with the engine under its own name.
 */
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"

namespace QIV::Gameplay {
ENGINE_REGISTER(GlobalBubbleComponentSettings);
}
