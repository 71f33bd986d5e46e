// The embedded ad networks: an ad is a Prompt with some seconds of our own pictures.
#pragma once
#include <optional>
#include <set>
#include <string>

#include "platform/ads/ad_networks.h"

namespace Platform {

/// Steers both. The Faults of Service::Ads act on the zone network's requests. An ad ends by itself; debug
/// builds have a button for every outcome, and for leaving the game meanwhile.
struct EmbeddedAds {
  static EmbeddedAds& Instance();

  double adSeconds = 5;
  /// From a request, or from the end of a video, until the next ad is ready.
  double loadSeconds = 1;
  /// The next ad ends so, without a Prompt.
  std::optional<AdResult> nextOutcome;
  /// Ids of zones and placements for which there is no ad.
  std::set<std::string> withoutAds;
};

}  // namespace Platform
