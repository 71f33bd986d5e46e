/*
 * Carries a clip from its old time to a new one and calls the events in between, until the
 * caller's check says that the clip has ended.
 */
#include "engine/animate/playback.h"

namespace Engine {

float ClipPlayback::TimeInClip() const {
  const double length = static_cast<double>(clip->length);
  return static_cast<float>(loop ? std::fmod(time, length) : std::min(time, length));
}

bool ClipPlayback::Advance(double newTime, ClipBinding& binding,
                           const std::function<bool()>& isStillPlaying) {
  const bool isFirstCall = !hasBegun;
  const double oldTime = time;
  hasBegun = true;
  time = newTime;
  if (!clip || clip->events.empty()) return true;
  const double length = static_cast<double>(clip->length);
  // Starts one round early, in case the division has rounded up.
  double round = loop ? std::max(0., std::floor(oldTime / length) - 1) : 0;
  // With a loop of 2 seconds and an event at 0.5, going from 2.25 to 4.75 tries rounds 0 to 2 and
  // calls the event at 2.5 and 4.5.
  for (; round * length <= newTime; ++round) {
    for (auto& event : clip->events) {
      const double eventTime = round * length + static_cast<double>(event.time);
      const bool isPast = isFirstCall ? eventTime < oldTime : eventTime <= oldTime;
      if (isPast || eventTime > newTime) continue;
      time = eventTime;  // for code that the event calls
      binding.CallEvent(event);
      // Returns without setting `time` again, as the event may have put another clip into this
      // same object.
      if (!isStillPlaying()) return false;
    }
    if (!loop) break;
  }
  time = newTime;
  return true;
}

}  // namespace Engine
