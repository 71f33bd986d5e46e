// Lets embedded services answer in a later frame.
#pragma once
#include "engine/base/answer.h"
#include "engine/system/post.h"

namespace Platform {

/// Runs the call in a later frame, after `seconds` of frame time, unless the service is gone.
inline void Later(Engine::Tracked* service, double seconds, std::function<void()> call) {
  Engine::PostAfter(seconds, Engine::Answer<>(service, std::move(call)));
}

}  // namespace Platform
