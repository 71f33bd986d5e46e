// The embedded ad networks. Instead of a real ad, they show our own pictures in a Prompt.
#pragma once
#include <optional>
#include <set>
#include <string>

#include "platform/ads/ad_networks.h"

namespace Platform {

/// Controls both embedded ad networks. In debug builds, each ad has buttons that finish it, skip it, let it
/// fail, or pause the game. The Faults of Service::Ads only affect IZoneAdNetwork::RequestInterstitial.
struct EmbeddedAds {
  static EmbeddedAds& Instance();

  double adSeconds = 5;
  double loadSeconds = 1;
  /// If set, the next ad ends with this result, and no Prompt opens.
  std::optional<AdResult> nextOutcome;
  /// Ids of zones and placements for which there is no ad.
  std::set<std::string> idsWithoutAds;
};

}  // namespace Platform
