// An ad network that loads ads by zone, and keeps one ready for each.
#pragma once
#include "engine/assets/asset.h"
#include "game/collections/dictionary.h"
#include "game/services/ads/ad_provider.h"
#include "platform/ads/ad_networks.h"

namespace com::kvib::lib::ads::provider {

namespace config {
/// content/game/Configurations/AdColonyConfig.tree
class AdColonyConfig : public Engine::Resource {
 public:
  using AdIdToZoneIdDictionary = Vexo::GCFree::Dictionary<AdId, std::string>;
  static void Describe(Engine::Description<AdColonyConfig>& d);

  std::string iosAppId, androidAppId;
  AdIdToZoneIdDictionary iosAdIdToZoneId, androidAdIdToZoneId;
  Platform::AdOrientation adOrientation = Platform::AdOrientation::Portrait;
  int adRequestRetry = 3;  // failed requests before a zone is given up
};
}  // namespace config

/// Requests ads for one zone at a time.
class AdColonyProvider : public AdProvider, public Platform::IZoneAdNetwork::Listener {
 public:
  using Ad = Platform::IZoneAdNetwork::Ad;
  static constexpr std::string_view className = "com.kvib.lib.ads.provider.AdColonyProvider";
  AdColonyProvider(Engine::Asset<config::AdColonyConfig> config, float minAdViewSeconds);

  std::string_view ClassName() const override { return className; }
  bool IsAdAvailable(AdId adId) const override;
  void PlayAd(AdId adId) override;
  void RequestAd(const std::string& zoneId);
  /// The first placement with that zone. Throws when there is none.
  AdId GetAdId(std::string_view zoneId) const;
  /// The ad that is ready for this placement, if there is one.
  std::optional<Ad> GetAdcolonyAd(AdId adId) const;

 private:
  void OnConfigurationCompleted(const std::vector<Platform::IZoneAdNetwork::Zone>& zones) override;
  void OnRequestSucceeded(const Ad& ad) override;
  void OnRequestFailed() override;
  void OnClosed(const Ad& ad) override;
  void RequestNextZone();

  Engine::Asset<config::AdColonyConfig> config;
  bool configured = false;
  Vexo::GCFree::Dictionary<std::string, Ad> ads{5};
  Vexo::GCFree::Dictionary<std::string, int> zoneAdRequests{5};  // attempts left for each waiting zone
  std::string currentAdRequestZone;
};

}  // namespace com::kvib::lib::ads::provider
