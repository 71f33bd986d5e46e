// Screens with prices in money wait behind the spinner until the store has told them.
#pragma once
#include <functional>

namespace QIV {

/// Calls `onReady` at once or within so many seconds; else shows the store's offline notice. A newer wait
/// takes the place of an older one.
void WhenStoreIsReady(float timeout, std::function<void()> onReady);

}  // namespace QIV
