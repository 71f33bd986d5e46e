#include "game/services/ads/ad_colony_provider.h"

namespace com::kvib::lib::ads::provider {

using ZoneNetwork = Platform::Provided<Platform::IZoneAdNetwork>;

ENGINE_REGISTER(config::AdColonyConfig);

void config::AdColonyConfig::Describe(Engine::Description<AdColonyConfig>& d) {
  using C = AdColonyConfig;
  d.Base<Resource>()
      .Fields<&C::iosAppId, &C::iosAdIdToZoneId, &C::androidAppId, &C::androidAdIdToZoneId, &C::adOrientation,
              &C::adRequestRetry>();
}

AdColonyProvider::AdColonyProvider(Engine::Asset<config::AdColonyConfig> asset, float minAdViewSeconds)
    : AdProvider(minAdViewSeconds), config(std::move(asset)) {
  const auto& zoneIdsByAd = config->androidAdIdToZoneId;
  std::vector<std::string> zoneIds;
  for (int i = 0; i < zoneIdsByAd.Count(); ++i) zoneIds.push_back(zoneIdsByAd.GetValueAtIndex(i));
  ZoneNetwork::Get().Configure(config->androidAppId, config->adOrientation, zoneIds, this);
}

bool AdColonyProvider::IsAdAvailable(AdId adId) const {
  return !AdIsShowing() && configured && GetAdcolonyAd(adId);
}

void AdColonyProvider::PlayAd(AdId adId) {
  ZoneNetwork::Get().Show(GetAdcolonyAd(adId).value());
  BeginShowing(adId);
}

AdId AdColonyProvider::GetAdId(std::string_view zoneId) const {
  for (const auto& [adId, zoneIdOfAd] : config->androidAdIdToZoneId)
    if (zoneIdOfAd == zoneId) return adId;
  throw std::out_of_range("Couldn't resolve zoneId '" + std::string(zoneId) + "' to AdId");
}

std::optional<AdColonyProvider::Ad> AdColonyProvider::GetAdcolonyAd(AdId adId) const {
  const auto& zoneIdsByAd = config->androidAdIdToZoneId;
  if (!zoneIdsByAd.ContainsKey(adId) || !ads.ContainsKey(zoneIdsByAd[adId])) return {};
  return ads[zoneIdsByAd[adId]];
}

/// Adds the zone to the list of waiting requests.
void AdColonyProvider::RequestAd(const std::string& zoneId) {
  zoneAdRequests.TryAdd(zoneId, config->adRequestRetry);
  if (currentAdRequestZone.empty()) RequestNextZone();
}

/// `zoneAdRequests` has the number of attempts that are left for each waiting zone. Removes zones without
/// any, and requests an ad for the next zone.
void AdColonyProvider::RequestNextZone() {
  currentAdRequestZone.clear();
  while (zoneAdRequests.Count() > 0 && zoneAdRequests.GetValueAtIndex(0) <= 0)
    zoneAdRequests.RemoveAtIndex(0);
  if (zoneAdRequests.Count() == 0) return;
  currentAdRequestZone = zoneAdRequests.GetKeyAtIndex(0);
  --*zoneAdRequests.Find(currentAdRequestZone);
  ZoneNetwork::Get().RequestInterstitial(currentAdRequestZone);
}

/// Requests an ad for each zone. If the network doesn't name a zone, takes the one at this position in the
/// game's own configuration.
void AdColonyProvider::OnConfigurationCompleted(const std::vector<Platform::IZoneAdNetwork::Zone>& zones) {
  configured = true;
  const auto& zoneIdsByAd = config->androidAdIdToZoneId;
  int position = 0;
  for (const auto& zone : zones) {
    if (!zone.identifier.empty()) {
      if (zone.enabled) RequestAd(zone.identifier);
    } else if (position < zoneIdsByAd.Count()) {
      RequestAd(zoneIdsByAd.GetValueAtIndex(position));
    }
    ++position;
  }
}

void AdColonyProvider::OnRequestSucceeded(const Ad& ad) {
  zoneAdRequests.Remove(ad.zoneId);
  ads.Remove(ad.zoneId);
  ads.Add(ad.zoneId, ad);
  RequestNextZone();
}

void AdColonyProvider::OnRequestFailed() {
  if (!currentAdRequestZone.empty()) RequestNextZone();
}

/// Removes the used ad before it calls listeners, as these may immediately ask for another ad.
void AdColonyProvider::OnClosed(const Ad& ad) {
  const AdId closedAd = CurrentlyPlayingAdId();
  if (ads.Remove(ad.zoneId)) RequestAd(ad.zoneId);
  EndShowing(/*watched=*/true);
  OnAdClosed.CallListeners(closedAd);
}

}  // namespace com::kvib::lib::ads::provider
