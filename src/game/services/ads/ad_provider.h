// The ad service's interface to one ad network.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/core/time/duration.h"
#include "game/player/records/ad_user_data.h"

namespace com::kvib::lib::ads::provider {

class AdProvider : public Engine::Tracked {
 public:
  EventList<AdId> OnAdFinished{2};
  EventList<AdId> OnAdClosed{2};
  EventList<> OnAdFailed{2};

  /// The provider's name in the title data.
  virtual std::string_view ClassName() const = 0;
  virtual bool IsAdAvailable(AdId adId) const = 0;
  /// Call this only for an ad that is available.
  virtual void PlayAd(AdId adId) = 0;

 protected:
  /// If the player leaves the game during an ad, the ad only counts as watched after `minAdViewSeconds`.
  explicit AdProvider(float minAdViewSeconds) : minAdViewDuration(minAdViewSeconds) {}

  bool AdIsShowing() const { return adIsShowing; }
  AdId CurrentlyPlayingAdId() const { return currentlyPlayingAdId; }
  void BeginShowing(AdId adId);
  /// Calls OnAdFinished if the ad was watched, but only once for each ad.
  void EndShowing(bool watched);

 private:
  void ApplicationPause(bool paused);

  Vexo::Duration minAdViewDuration;
  bool adIsShowing = false;
  AdId currentlyPlayingAdId{};
};

}  // namespace com::kvib::lib::ads::provider
