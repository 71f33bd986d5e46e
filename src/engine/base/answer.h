// A callback that runs at most once, and only if the object that waits for it still exists.
#pragma once
#include <functional>
#include <utility>

#include "engine/base/tracked.h"

namespace Engine {

/// Create an Answer as {this, [this](bool yes) { … }}. Captures of up to 16 bytes need no allocation.
template <class... A>
class Answer {
 public:
  Answer() = default;
  template <class F>
  Answer(Tracked* asker, F callback) : asker(asker), callback(std::move(callback)) {}

  explicit operator bool() const { return callback && asker; }
  /// The object that waits for the answer, or null if it was destroyed.
  Tracked* Asker() const { return asker.Get(); }
  void operator()(A... a) {
    const auto call = std::exchange(callback, nullptr);  // so that it runs only once
    if (call && asker) call(std::forward<A>(a)...);
  }

 private:
  Ref<Tracked> asker;
  std::function<void(A...)> callback;
};

}  // namespace Engine
