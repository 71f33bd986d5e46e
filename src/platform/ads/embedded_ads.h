// The embedded ad networks: an ad is a Prompt that shows pictures of our own for some seconds.
#pragma once
#include <optional>
#include <set>
#include <string>

#include "platform/ads/ad_networks.h"

namespace Platform {

/// Controls both networks. The Faults of Service::Ads affect only the zone network's requests. An ad ends by
/// itself; debug builds have a button for every outcome, and one that pauses and resumes the game.
struct EmbeddedAds {
  static EmbeddedAds& Instance();

  double adSeconds = 5;
  /// How long an ad takes to load. The next video begins to load when one ends.
  double loadSeconds = 1;
  /// Ends the next ad this way, without a Prompt.
  std::optional<AdResult> nextOutcome;
  /// Ids of zones and placements for which there is no ad.
  std::set<std::string> withoutAds;
};

}  // namespace Platform
