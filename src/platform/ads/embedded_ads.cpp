/*
 * Simulates two ad networks with timers and prompts. Both networks play their ads through an
 * AdPlayer, which turns the controls in EmbeddedAds or the player's choice into an AdResult. The
 * zone network loads an ad on request and reports to its listener, while the video network loads
 * the next ad by itself and answers through a callback. They share the one EmbeddedAds object and
 * read it at each use, so changes to it apply from the next request, load or ad on.
 */
#include "platform/ads/embedded_ads.h"

#include "engine/app/app.h"
#include "engine/system/device.h"
#include "platform/faults.h"
#include "platform/later.h"
#include "platform/prompt.h"
#include "platform/service_log.h"

namespace Platform {

namespace {
// Tries three ways to end an ad, in this order: the outcome set for the next ad, an immediate
// finish if adSeconds is 0 or less, and a Prompt.
class AdPlayer : public Engine::Tracked {
 public:
  /// Shows an ad. `placement` names the network and the place in the game, and is written to ads.txt.
  void Play(const std::string& placement, const std::function<void(AdResult)>& then) {
    serviceLog.Write("shows " + placement);
    EmbeddedAds& controls = EmbeddedAds::Instance();
    const auto chosenOutcome = controls.nextOutcome;
    controls.nextOutcome.reset();  // it applied to this ad only
    // Even a result that is already known goes through CallLater, because the networks promise
    // never to answer immediately. The lambda holds a copy, as the control has been reset by then.
    if (chosenOutcome) return CallLater(this, [then, chosenOutcome] { then(*chosenOutcome); });
    if (controls.adSeconds <= 0) return CallLater(this, [then] { then(AdResult::Finished); });

    Prompt prompt{.kind = Prompt::Kind::Ad, .defaultChoice = "finish", .seconds = controls.adSeconds};
    // Other builds offer no choices, which leaves the default "finish".
    if (Engine::App::DebugBuild()) {
      prompt.detail = placement;
      prompt.choices = {{"finish"}, {"skip"}, {"fail"}, {.name = "leave", .closes = false}};
    }
    // Can run several times for one ad: "leave" doesn't close the prompt, and `then` has to wait
    // for a choice that does.
    Prompts::Post(this, std::move(prompt), [then](const Prompt::Answer& answer) {
      if (answer.choice == "leave")
        return Engine::App::SimulateBackground(/*seconds=*/0);  // the ad stays open
      then(answer.choice == "skip"   ? AdResult::Skipped
           : answer.choice == "fail" ? AdResult::Failed
                                     : AdResult::Finished);
    });
  }

 private:
  ServiceLog serviceLog{"ads.txt"};
};

bool HasAdFor(const std::string& id) { return !EmbeddedAds::Instance().idsWithoutAds.contains(id); }

class EmbeddedZoneAdNetwork : public Engine::Tracked, public IZoneAdNetwork {
 public:
  void Configure(const std::string&, AdOrientation, const std::vector<std::string>& zoneIds,
                 Engine::Ref<Listener> newListener) override {
    // Replaces an earlier listener. Answers still on their way go to the new one, because the
    // lambdas read this field when they run.
    listener = newListener;
    std::vector<Zone> zones;
    for (const std::string& id : zoneIds) zones.push_back({.identifier = id});
    CallLater(this, [this, zones] {
      if (listener) listener->OnConfigurationCompleted(zones);
    });
  }

  void RequestInterstitial(const std::string& zoneId) override {
    // Takes a fault for each request, even if the zone has no ad or the network is down. The
    // outcome is settled here, before the wait, so a connection lost while loading changes
    // nothing. A fault's delay is added to the loading time: 1 + 2 seconds make 3.
    const Fault fault = Faults::Of(Service::Ads).TakeNext();
    const bool hasAd = fault.kind == Fault::Kind::None && HasAdFor(zoneId) &&
                       Engine::Device::Network() != Engine::Reachability::None;
    CallAfter(this, EmbeddedAds::Instance().loadSeconds + fault.delay, [this, zoneId, hasAd] {
      if (!listener) return;
      if (hasAd)
        listener->OnRequestSucceeded({zoneId});
      else
        listener->OnRequestFailed();
    });
  }

  void Show(const Ad& ad) override {
    // Ignores the result, so a failed or skipped ad is also reported as closed.
    player.Play("zone " + ad.zoneId, [this, ad](AdResult) {
      if (listener) listener->OnClosed(ad);
    });
  }

 private:
  Engine::Ref<Listener> listener;
  AdPlayer player;
};

// Holds at most one loaded ad, which serves any placement that isn't in idsWithoutAds. Initialize
// loads the first one, Show uses it up, and its end starts the next load.
class EmbeddedVideoAdNetwork : public Engine::Tracked, public IVideoAdNetwork {
 public:
  bool IsSupported() const override { return true; }
  void Initialize(const std::string&) override {
    initialized = true;
    LoadNextAd();
  }
  bool IsInitialized() const override { return initialized; }
  bool IsReady(const std::string& placementId) const override { return loaded && HasAdFor(placementId); }

  void Show(const std::string& placementId, Engine::Answer<AdResult> then) override {
    if (!IsReady(placementId)) return CallLater(this, [then]() mutable { then(AdResult::Failed); });
    // Cleared before the ad plays, so that a second Show during the ad answers Failed instead of
    // opening another one.
    loaded = false;
    player.Play("video " + placementId, [this, then](AdResult result) mutable {
      // Loads again after every result, including Failed; otherwise no further ad would become
      // ready.
      LoadNextAd();
      then(result);
    });
  }

 private:
  void LoadNextAd() {
    CallAfter(this, EmbeddedAds::Instance().loadSeconds, [this] { loaded = true; });
  }

  bool initialized = false, loaded = false;
  AdPlayer player;
};
}  // namespace

EmbeddedAds& EmbeddedAds::Instance() { return Engine::State::Get<EmbeddedAds>(); }

std::unique_ptr<IZoneAdNetwork> IZoneAdNetwork::Embedded() {
  return std::make_unique<EmbeddedZoneAdNetwork>();
}

std::unique_ptr<IVideoAdNetwork> IVideoAdNetwork::Embedded() {
  return std::make_unique<EmbeddedVideoAdNetwork>();
}

}  // namespace Platform
