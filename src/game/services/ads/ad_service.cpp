/*
 * Plays ads through whichever configured provider has one ready, and passes the outcome on to the
 * backend and the screens. Initialize parses the ad configuration and creates the providers that
 * its priority lists name; until it succeeds, no ad is available. PlayAd walks a placement's list
 * in order and starts the first ready provider. That provider later raises its own events, and the
 * private handlers turn each into a backend event followed by a call of the service's listeners.
 * UserService decides on limits and cooldowns, given the daily limit from the configuration entry.
 */
#include "game/services/ads/ad_service.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/system/device.h"
#include "game/backend/backend_client.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/services/ads/ad_colony_provider.h"
#include "game/services/ads/video_ads_provider.h"
#include "platform/crash_reports.h"

namespace com::kvib::lib::ads {

using QIV::Backend::UserService;

namespace {
// GetAdCooldown also returns this for a placement without a configuration entry, while
// IsAllowedToWatchAd is false for it.
constexpr int noCooldown = -1;

/// Sends an event to the backend, but not through the action queue. It does no harm if such an event is lost.
void WritePlayerEvent(const char* name, std::optional<AdId> adId = {}) {
  auto& client = QIV::Backend::BackendClient::Instance();
  if (!client.IsClientLoggedIn()) return;
  Engine::Json request{{"EventName", name}};
  if (adId) request["Body"] = {{"adId", static_cast<int>(*adId)}};
  client.Call(
      "WritePlayerEvent", request, [](const Engine::Json&) {}, [](const QIV::Backend::PlayFabError&) {});
}

/// Null when content has no settings for this provider.
template <class Provider, class Config>
std::unique_ptr<provider::AdProvider> MakeProvider(float minAdViewSeconds) {
  // The settings are found by the name of the config type, so renaming the type also means
  // renaming its content file.
  auto config = Engine::Load<Config>("Configurations/" + std::string(Engine::TypeName<Config>()));
  return config ? std::make_unique<Provider>(std::move(config), minAdViewSeconds) : nullptr;
}

/// Null if the name is unknown, or if content has no settings for this provider.
std::unique_ptr<provider::AdProvider> MakeProviderByName(std::string_view name, float minAdViewSeconds) {
  using provider::AdColonyProvider, provider::VideoAdsProvider;
  if (name == AdColonyProvider::className)
    return MakeProvider<AdColonyProvider, provider::config::AdColonyConfig>(minAdViewSeconds);
  if (name == VideoAdsProvider::className)
    return MakeProvider<VideoAdsProvider, provider::config::VideoAdsConfig>(minAdViewSeconds);
  return nullptr;
}
}  // namespace

// Both are defined here because the header only declares AdProvider, and destroying the
// unique_ptrs in `adProviders` needs the complete type.
AdService::AdService() = default;
AdService::~AdService() = default;

void AdService::Initialize() {
  Engine::Require(!initialized, "The AdService is already initialized!");
  const std::string json = QIV::ServiceLocator::GetBackendService()->GetAdConfigJson();
  try {
    if (!json.empty()) {
      // Parsing into a temporary keeps a half-read configuration out of `config` if FromJsonText
      // throws.
      AdConfigVO newConfig;
      Engine::FromJsonText(newConfig, json);
      config = std::move(newConfig);
    }
  } catch (const std::exception& error) {
    Platform::ReportCrash("AdService config deserialization failed", error.what(), Engine::StackOfThrow());
  }
  // A disabled configuration stays readable through Config(), but without `initialized` no
  // provider is found for an ad.
  if (!config || config->disabled) return;
  initialized = true;
  RegisterAdProviders();
}

/// Creates each provider that the configuration names, and logs the first unknown name.
void AdService::RegisterAdProviders() {
  bool hasLoggedUnknown = false;
  for (const AdConfigEntryVO& entry : config->configEntries)
    for (const std::string& name : entry.priority) {
      // Placements share a provider. With the lists {A, B} and {B}, the second B finds the
      // provider made for the first, so its listeners are registered once.
      if (GetAdProvider(name)) continue;
      if (auto adProvider = MakeProviderByName(name, config->minAdViewDuration)) {
        RegisterAdProvider(std::move(adProvider));
      } else if (!hasLoggedUnknown) {
        hasLoggedUnknown = true;
        Engine::Log::Error("Couldn't find the AdProvider " + name);
      }
    }
}

// Takes ownership, so the providers live until the service is destroyed. Their listeners are bound
// to this service object, which forwards the three events to its own lists.
void AdService::RegisterAdProvider(std::unique_ptr<provider::AdProvider> provider) {
  provider->OnAdFailed.RegisterListener(Engine::Listen<&AdService::AdFailed>(this));
  provider->OnAdFinished.RegisterListener(Engine::Listen<&AdService::AdFinished>(this));
  provider->OnAdClosed.RegisterListener(Engine::Listen<&AdService::AdClosed>(this));
  adProviders.push_back(std::move(provider));
}

const AdConfigEntryVO* AdService::GetAdConfigEntry(AdId adId) const {
  return GetAdConfigEntry([adId](const AdConfigEntryVO& entry) { return entry.id == adId; });
}

// The pointer refers into `config` and becomes invalid when a repeated Initialize replaces it. If
// several entries match, the first one wins.
const AdConfigEntryVO* AdService::GetAdConfigEntry(
    const std::function<bool(const AdConfigEntryVO&)>& accepts) const {
  if (!config) return nullptr;
  const auto found = std::ranges::find_if(config->configEntries, accepts);
  return found == config->configEntries.end() ? nullptr : &*found;
}

bool AdService::IsAllowedToWatchAd(AdId adId) const {
  const AdConfigEntryVO* entry = GetAdConfigEntry(adId);
  return entry && UserService::Instance().IsAllowedToWatchAd(adId, entry->dailyLimit);
}

int AdService::GetAdCooldown(AdId adId) const {
  const AdConfigEntryVO* entry = GetAdConfigEntry(adId);
  return entry ? UserService::Instance().GetAdCooldown(adId, entry->dailyLimit) : noCooldown;
}

bool AdService::IsAdAvailable(AdId adId) const {
  return initialized && IsAllowedToWatchAd(adId) && FindReadyProvider(adId);
}

void AdService::PlayAd(AdId adId) {
  // Searches again, as the ad seen by an earlier IsAdAvailable may be gone or the network lost.
  provider::AdProvider* adProvider = FindReadyProvider(adId);
  if (!adProvider) return AdFailed();
  // Sent before the provider starts, so a provider that fails at once still reports the start
  // before the failure.
  WritePlayerEvent("player_ad_started", adId);
  adProvider->PlayAd(adId);
}

bool AdService::IsAdProviderAvailable(AdId adId, std::string_view providerClass) const {
  const AdConfigEntryVO* entry = GetAdConfigEntry(adId);
  return entry && std::ranges::count(entry->priority, providerClass) > 0;
}

provider::AdProvider* AdService::GetAdProvider(std::string_view providerClass) const {
  for (const auto& adProvider : adProviders)
    if (adProvider->ClassName() == providerClass) return adProvider.get();
  return nullptr;
}

/// Returns the first provider in the placement's order that has an ad ready.
provider::AdProvider* AdService::FindReadyProvider(AdId adId) const {
  const AdConfigEntryVO* entry = GetAdConfigEntry(adId);
  if (!initialized || !entry || Engine::Device::Network() == Engine::Reachability::None) return nullptr;
  // A name without a provider is skipped. With the order {A, B}, B is returned while A has no ad
  // ready.
  for (const std::string& name : entry->priority)
    if (auto* adProvider = GetAdProvider(name); adProvider && adProvider->IsAdAvailable(adId))
      return adProvider;
  return nullptr;
}

void AdService::AdFinished(AdId adId) {
  WritePlayerEvent("player_ad_ended", adId);
  OnAdFinished.CallListeners(adId);
}

void AdService::AdClosed(AdId adId) {
  WritePlayerEvent("player_ad_closed", adId);
  OnAdClosed.CallListeners(adId);
}

// A skipped video reaches the service as finished and then as failed, so the backend can get
// player_ad_ended and player_ad_failed for the same ad.
void AdService::AdFailed() {
  WritePlayerEvent("player_ad_failed");
  OnAdFailed.CallListeners();
}

void AdService::AdRewarded(AdId adId) { WritePlayerEvent("player_ad_rewarded", adId); }

}  // namespace com::kvib::lib::ads
