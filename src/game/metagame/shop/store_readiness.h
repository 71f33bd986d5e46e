// Waits for the store's prices. Screens that sell something for money need them.
#pragma once
#include <functional>

namespace QIV {

/// Calls `onReady` when the store is ready, or shows the store's offline notice after `timeout` seconds. A
/// new call replaces one that still waits.
void WhenStoreIsReady(float timeout, std::function<void()> onReady);

}  // namespace QIV
