#include "game/services/ads/video_ads_provider.h"

namespace com::kvib::lib::ads::provider {

using VideoNetwork = Platform::Provided<Platform::IVideoAdNetwork>;

ENGINE_REGISTER(config::VideoAdsConfig);

void config::VideoAdsConfig::Describe(Engine::Description<VideoAdsConfig>& d) {
  using C = VideoAdsConfig;
  d.Base<Resource>().Fields<&C::adIdToPlacementId, &C::iosGameId, &C::androidGameId>();
}

VideoAdsProvider::VideoAdsProvider(Engine::Asset<config::VideoAdsConfig> asset, float minAdViewSeconds)
    : AdProvider(minAdViewSeconds), config(std::move(asset)) {
  if (VideoNetwork::Get().IsSupported()) VideoNetwork::Get().Initialize(config->androidGameId);
}

bool VideoAdsProvider::IsAdAvailable(AdId adId) const {
  const auto& network = VideoNetwork::Get();
  return !AdIsShowing() && network.IsSupported() && network.IsInitialized() &&
         config->adIdToPlacementId.ContainsKey(adId) && network.IsReady(config->adIdToPlacementId[adId]);
}

void VideoAdsProvider::PlayAd(AdId adId) {
  VideoNetwork::Get().Show(config->adIdToPlacementId[adId],
                           {this, [this](Platform::AdResult result) { ShowResultCallback(result); }});
  BeginShowing(adId);
}

/// Called when the ad is over.
void VideoAdsProvider::ShowResultCallback(Platform::AdResult result) {
  const AdId closedAd = CurrentlyPlayingAdId();
  const bool ranToItsEnd = result == Platform::AdResult::Finished;
  const bool wasSkipped = result == Platform::AdResult::Skipped;
  // Calls OnAdFinished if the ad was watched. Screens that listen to it also reward a skipped ad.
  EndShowing(/*watched=*/ranToItsEnd || wasSkipped);
  // Other screens only reward a whole ad. They listen to these two lists, where a skipped ad counts as
  // failed.
  if (ranToItsEnd)
    OnAdClosed.CallListeners(closedAd);
  else
    OnAdFailed.CallListeners();
}

}  // namespace com::kvib::lib::ads::provider
