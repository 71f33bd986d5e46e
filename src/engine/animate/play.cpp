/*
 * Moves a clip's clock forward and calls the events that it passes. Advance lets `time` grow
 * without wrapping, and TimeInClip, which needs a clip, folds it into the present round or holds
 * it at the end.
 */
#include "engine/animate/play.h"

namespace Engine {

float ClipPlay::TimeInClip() const {
  const double length = static_cast<double>(clip->length);
  return static_cast<float>(loop ? std::fmod(time, length) : std::min(time, length));
}

bool ClipPlay::Advance(double to, ClipBinding& binding, const Tracked& player,
                       const std::uint32_t& revision) {
  const bool first = !std::exchange(begun, true);
  const double from = std::exchange(time, to);
  if (!clip || clip->events.empty()) return true;
  const std::uint32_t mine = revision;
  const double length = static_cast<double>(clip->length);
  // Starts one round early, in case the division has rounded up.
  double round = loop ? std::max(0., std::floor(from / length) - 1) : 0;
  for (; round * length <= to; ++round) {
    for (auto& event : clip->events) {
      const double when = round * length + static_cast<double>(event.time);
      if (when > to || (first ? when < from : when <= from)) continue;
      time = when;
      binding.Call(event);
      // Asks Alive first, so that `revision` isn't read once the player is gone. Returning here
      // keeps `time` as the event left it.
      if (!player.Alive() || revision != mine) return false;
    }
    if (!loop) break;
  }
  time = to;
  return true;
}

}  // namespace Engine
