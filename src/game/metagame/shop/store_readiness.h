// Makes screens with prices in money wait until the store has sent its prices.
#pragma once
#include <functional>

namespace QIV {

/// Calls `onReady` when the store is ready, or shows the store's offline notice after `timeout` seconds. A
/// new call replaces one that still waits.
void WhenStoreIsReady(float timeout, std::function<void()> onReady);

}  // namespace QIV
