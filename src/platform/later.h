// Lets embedded services answer in a later frame.
#pragma once
#include "engine/base/answer.h"
#include "engine/system/post.h"

namespace Platform {

/// Runs the call after `seconds` of frame time, in a later frame, unless the service is gone.
inline void CallAfter(Engine::Tracked* service, double seconds, std::function<void()> call) {
  Engine::PostAfter(seconds, Engine::Answer<>(service, std::move(call)));
}
/// Runs the call in a later frame, unless the service is gone.
inline void CallLater(Engine::Tracked* service, std::function<void()> call) {
  CallAfter(service, 0, std::move(call));
}

}  // namespace Platform
