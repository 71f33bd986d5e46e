// Plays videos of an ad network that loads them without requests from the game.
#pragma once
#include "engine/assets/asset.h"
#include "game/collections/dictionary.h"
#include "game/services/ads/ad_provider.h"
#include "platform/ads/ad_networks.h"

namespace com::kvib::lib::ads::provider {

namespace config {
/// content/game/Configurations/VideoAdsConfig.tree
class VideoAdsConfig : public Engine::Resource {
 public:
  using AdIdToPlacementIdDictionary = Vexo::GCFree::Dictionary<AdId, std::string>;
  static void Describe(Engine::Description<VideoAdsConfig>& d);

  // Maps the game's ad ids to the placements of the ad network. An id missing here makes
  // IsAdAvailable return false, which is why it must be asked before PlayAd, where the lookup is
  // not checked.
  AdIdToPlacementIdDictionary adIdToPlacementId;
  std::string iosGameId, androidGameId;
};
}  // namespace config

class VideoAdsProvider : public AdProvider {
 public:
  // Compared with the names in the priority lists of the ad configuration, so both must change
  // together.
  static constexpr std::string_view className = "com.kvib.lib.ads.provider.VideoAdsProvider";
  VideoAdsProvider(Engine::Asset<config::VideoAdsConfig> config, float minAdViewSeconds);

  std::string_view ClassName() const override { return className; }
  bool IsAdAvailable(AdId adId) const override;
  void PlayAd(AdId adId) override;

 private:
  void ShowResultCallback(Platform::AdResult result);

  Engine::Asset<config::VideoAdsConfig> config;
};

}  // namespace com::kvib::lib::ads::provider
