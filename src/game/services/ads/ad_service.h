// Rewarded ads. A screen asks IsAdAvailable, listens to OnAdFinished, OnAdClosed and OnAdFailed, calls
// PlayAd, and grants the reward itself.
#pragma once
#include <functional>
#include <memory>

#include "game/core/listeners/event_list.h"
#include "game/services/ads/ad_config_vo.h"

namespace com::kvib::lib::ads {

namespace provider {
class AdProvider;
}

/// ServiceLocator::GetAdService returns the game's only instance.
class AdService : public Engine::Tracked {
 public:
  AdService();
  ~AdService() override;

  /// Called when an ad counts as watched. For a skipped ad, OnAdFailed is called, too.
  EventList<AdId> OnAdFinished{2};
  EventList<AdId> OnAdClosed{2};
  /// Called when no ad could be played, or the ad did not run to its end.
  EventList<> OnAdFailed{2};

  /// Reads the title data and creates the providers. If ads are disabled or the configuration can't be read,
  /// the service stays uninitialized, and this may be called again. Throws if it is already initialized.
  void Initialize();
  bool Initialized() const { return initialized; }
  /// Null until Initialize has read the configuration.
  const AdConfigVO* Config() const { return config ? &*config : nullptr; }
  const AdConfigEntryVO* GetAdConfigEntry(AdId adId) const;
  const AdConfigEntryVO* GetAdConfigEntry(const std::function<bool(const AdConfigEntryVO&)>& accepts) const;

  /// Whether the daily limit is not reached yet.
  bool IsAllowedToWatchAd(AdId adId) const;
  /// Seconds until the player may watch this ad again; -1 if that is allowed now.
  int GetAdCooldown(AdId adId) const;
  /// Whether an ad is allowed, the device is online, and a provider has an ad ready.
  bool IsAdAvailable(AdId adId) const;
  /// Does not test the daily limit.
  void PlayAd(AdId adId);
  /// Tells the backend that the reward was granted. Called by the screen that has granted it.
  void AdRewarded(AdId adId);

  /// Whether the settings of this placement name the provider, even if it has no ad ready.
  bool IsAdProviderAvailable(AdId adId, std::string_view providerClass) const;
  provider::AdProvider* GetAdProvider(std::string_view providerClass) const;
  void RegisterAdProvider(std::unique_ptr<provider::AdProvider> provider);

 private:
  void RegisterAdProviders();
  provider::AdProvider* FindReadyProvider(AdId adId) const;
  void AdFinished(AdId adId);
  void AdClosed(AdId adId);
  void AdFailed();

  bool initialized = false;
  std::optional<AdConfigVO> config;
  std::vector<std::unique_ptr<provider::AdProvider>> adProviders;
};

}  // namespace com::kvib::lib::ads

namespace QIV {
using com::kvib::lib::ads::AdService;
}
