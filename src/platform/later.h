// How an embedded service answers later.
#pragma once
#include "engine/base/answer.h"
#include "engine/system/post.h"

namespace Platform {

/// Runs the call in a later frame, when frames have lasted so many seconds, unless the service is gone.
inline void Later(Engine::Tracked* service, double seconds, std::function<void()> call) {
  Engine::PostAfter(seconds, Engine::Answer<>(service, std::move(call)));
}

}  // namespace Platform
