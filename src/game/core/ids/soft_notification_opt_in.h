// The player's answer when the game, not yet the device, asks whether it may send notifications.
#pragma once
#include "engine/describe/names.h"

namespace QIV {

enum class SoftNotificationOptIn { unintialized, notYetAsked, softOptIn, softOptOut };
Engine::Enum<SoftNotificationOptIn::unintialized, SoftNotificationOptIn::softOptOut> Names(
    SoftNotificationOptIn);

}  // namespace QIV
