/*
 * Registers the concrete classes, one for each kind of control.
 */
#include "game/ui/widgets/ui_on_enabled_event.h"

namespace Vexo {
ENGINE_REGISTER(UIOnEnabledDropdown, UIOnEnabledToggle);
}
