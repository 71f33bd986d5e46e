// Listeners for an action's result.
#pragma once
#include <algorithm>
#include <functional>
#include <vector>

#include "engine/base/listener.h"

namespace QIV::Backend {

/// Like an EventList, newest first, but it takes lambdas too: what follows a call mostly needs more than one
/// bound value. What a listener throws is logged and ends that listener alone.
template <class... A>
class ActionListeners {
 public:
  using Callback = std::function<void(A...)>;

  /// An empty one is left out.
  void RegisterListener(Callback callback) {
    if (callback) entries.push_back({std::move(callback), {}});
  }
  /// Nothing happens when an equal one is there. It is not called when its Tracked target is gone.
  void RegisterListener(const Engine::Listener<A...>& listener) {
    if (std::ranges::count(entries, listener, &Entry::listener) == 0) entries.push_back({listener, listener});
  }
  void DeregisterListener(const Engine::Listener<A...>& listener) {
    std::erase_if(entries, [&](const Entry& entry) { return entry.listener == listener; });
  }
  int ListenerCount() const { return static_cast<int>(entries.size()); }
  void Clear() { entries.clear(); }

  void CallListeners(A... arguments) const {
    const std::vector<Entry> called(entries.rbegin(), entries.rend());  // a listener may change the list
    for (const Entry& entry : called) Engine::Guarded(nullptr, [&] { entry.callback(arguments...); });
  }

 private:
  struct Entry {
    Callback callback;
    Engine::Listener<A...> listener;  // to find it again; empty for a lambda
  };
  std::vector<Entry> entries;
};

}  // namespace QIV::Backend
