#include "game/services/ads/ad_provider.h"

#include "game/core/app.h"

namespace com::kvib::lib::ads::provider {

void AdProvider::BeginShowing(AdId adId) {
  adIsShowing = true;
  currentlyPlayingAdId = adId;
  minAdViewDuration.Start();
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&AdProvider::ApplicationPause>(this));
}

void AdProvider::EndShowing(bool watched) {
  Vexo::App::OnApplicationPauseEvent().DeregisterListener(
      Engine::Listen<&AdProvider::ApplicationPause>(this));
  if (std::exchange(adIsShowing, false) && watched) OnAdFinished.CallListeners(currentlyPlayingAdId);
}

void AdProvider::ApplicationPause(bool paused) {
  if (paused && minAdViewDuration.Ended()) EndShowing(true);
}

}  // namespace com::kvib::lib::ads::provider
