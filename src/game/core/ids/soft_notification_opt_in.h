// Whether the player wants notifications. The game asks this itself, before the device does.
#pragma once
#include "engine/describe/names.h"

namespace QIV {

enum class SoftNotificationOptIn { unintialized, notYetAsked, softOptIn, softOptOut };
Engine::Enum<SoftNotificationOptIn::unintialized, SoftNotificationOptIn::softOptOut> Names(
    SoftNotificationOptIn);

}  // namespace QIV
