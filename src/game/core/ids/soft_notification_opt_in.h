// What the player said about notifications, before the device asks.
#pragma once
#include "engine/describe/names.h"

namespace QIV {

enum class SoftNotificationOptIn { unintialized, notYetAsked, softOptIn, softOptOut };
Engine::Enum<SoftNotificationOptIn::unintialized, SoftNotificationOptIn::softOptOut> Names(
    SoftNotificationOptIn);

}  // namespace QIV
