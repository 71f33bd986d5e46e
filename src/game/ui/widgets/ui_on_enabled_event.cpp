#include "game/ui/widgets/ui_on_enabled_event.h"

namespace Vexo {
static const Engine::Registered<UIOnEnabledDropdown, UIOnEnabledToggle> registered;
}
