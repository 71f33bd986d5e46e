#include "game/services/ads/ad_provider.h"

#include "game/core/app.h"

namespace com::kvib::lib::ads::provider {

void AdProvider::BeginShowing(AdId adId) {
  adIsShowing = true;
  currentlyPlayingAdId = adId;
  minAdViewDuration.Start();
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&AdProvider::ApplicationPause>(this));
}

/// May be called twice for one ad: when the player leaves the game, and when the ad is closed.
void AdProvider::EndShowing(bool watched) {
  Vexo::App::OnApplicationPauseEvent().DeregisterListener(
      Engine::Listen<&AdProvider::ApplicationPause>(this));
  const bool wasShowing = std::exchange(adIsShowing, false);
  if (wasShowing && watched) OnAdFinished.CallListeners(currentlyPlayingAdId);
}

/// If the player leaves the game after the minimal time, the ad counts as watched.
void AdProvider::ApplicationPause(bool paused) {
  if (paused && minAdViewDuration.Ended()) EndShowing(/*watched=*/true);
}

}  // namespace com::kvib::lib::ads::provider
