// One ad network, as the ad service sees it.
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

  /// As the title data names it.
  virtual std::string_view ClassName() const = 0;
  virtual bool IsAdAvailable(AdId adId) const = 0;
  /// Only one that is available.
  virtual void PlayAd(AdId adId) = 0;

 protected:
  /// An ad counts as watched when the player leaves the game after so many seconds of it.
  explicit AdProvider(float minAdViewSeconds) : minAdViewDuration(minAdViewSeconds) {}

  bool AdIsShowing() const { return adIsShowing; }
  AdId CurrentlyPlayingAdId() const { return currentlyPlayingAdId; }
  void BeginShowing(AdId adId);
  /// Tells OnAdFinished if it was watched, and has not been told yet.
  void EndShowing(bool watched);

 private:
  void ApplicationPause(bool paused);

  Vexo::Duration minAdViewDuration;
  bool adIsShowing = false;
  AdId currentlyPlayingAdId{};
};

}  // namespace com::kvib::lib::ads::provider
