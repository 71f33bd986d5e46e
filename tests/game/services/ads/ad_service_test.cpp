#include "game/services/ads/ad_service.h"

#include "game/services/ads/ad_colony_provider.h"
#include "game/services/ads/video_ads_provider.h"
#include "game/services/services_game.h"
#include "platform/ads/embedded_ads.h"

namespace com::kvib::lib::ads {
namespace {

using Platform::AdResult, Platform::EmbeddedAds;

AdService& Ads() { return *QIV::ServiceLocator::GetAdService(); }

struct AdWatcher : ServicesGame {
  /// `events` collects what the ad service announces for the ads of the out-of-lives screen.
  testing::AssertionResult BeginWithAds(bool firstNetworkHasAds) {
    if (auto begun = Begin(); !begun) return begun;
    Launch();
    if (!firstNetworkHasAds) EmbeddedAds::Instance().idsWithoutAds = {"zone_out_of_lives"};
    auto ready = Ready();
    Ads().OnAdFinished.RegisterListener(Engine::Listen<&AdWatcher::Hear>(this, "finished "));
    Ads().OnAdClosed.RegisterListener(Engine::Listen<&AdWatcher::Hear>(this, "closed "));
    Ads().OnAdFailed.RegisterListener(Engine::Listen<&AdWatcher::Failed>(this));
    Pass(6);
    return ready;
  }
  struct Viewing {
    const char* ending;     // the button that ends the ad: "finish", "skip" or "fail"
    double leaveAfter = 0;  // seconds until the player leaves the game for a while; 0: the player stays
  };
  /// Shows an ad, and returns the service's events. If the player leaves the game, "returned" stands between
  /// them.
  std::string WatchAd(const Viewing& viewing) {
    events.clear();
    User().GetAdUserDataEntry(AdId::OutOfLives).views = 0;
    EXPECT_TRUE(Ads().IsAdAvailable(AdId::OutOfLives));
    Ads().PlayAd(AdId::OutOfLives);
    if (viewing.leaveAfter > 0) {
      Pass(viewing.leaveAfter);
      Engine::App::SimulateBackground(10);
      events += "returned ";
    }
    EXPECT_TRUE(Answer(Kind::Ad, viewing.ending));
    Pass(2);
    const bool hasFinished = events.find("finished") != events.npos;
    EXPECT_EQ(User().GetAdViews(AdId::OutOfLives), hasFinished)
        << "only finished ads count for the daily limit";
    return events;
  }

  void Hear(const char* event, AdId id) { events += id == AdId::OutOfLives ? event : "another placement "; }
  void Failed() { events += "failed "; }
  std::string events;
};

// "finished" means that the ad counts as watched, and "returned" that the player comes back after leaving the
// game during the ad. This network doesn't tell the game whether the player has skipped an ad.
TEST(Ads, OfTheFirstNetworkCountAsWatchedWhenTheyCloseOrAreLeftAfter4Seconds) {
  AdWatcher game;
  ASSERT_TRUE(game.BeginWithAds(/*firstNetworkHasAds=*/true));
  EXPECT_EQ(game.WatchAd({.ending = "finish"}), "finished closed ");
  EXPECT_EQ(game.WatchAd({.ending = "skip"}), "finished closed ");
  EXPECT_EQ(game.WatchAd({.ending = "finish", .leaveAfter = 4.5}), "finished returned closed ")
      << "after 4 seconds, an ad must count as watched as soon as the player leaves the game";
  // The embedded networks write each ad into ads.txt. Only the first one calls its places "zone".
  EXPECT_EQ(game.CountInFile("ads.txt", "shows zone"), 3) << "all ads must come from the first network";
}

// "finished" means that the ad counts as watched, and "returned" that the player comes back after leaving the
// game during the ad. The second network is used when the first one has no ad.
TEST(Ads, OfTheSecondNetworkCountAsWatchedWhenTheyEndOrAreSkippedOrLeftAfter4Seconds) {
  AdWatcher game;
  ASSERT_TRUE(game.BeginWithAds(/*firstNetworkHasAds=*/false));
  EXPECT_EQ(game.WatchAd({.ending = "finish"}), "finished closed ");
  EXPECT_EQ(game.WatchAd({.ending = "skip"}), "finished failed ")
      << "some screens only reward an ad that was not skipped, so it must be reported as failed, too";
  EXPECT_EQ(game.WatchAd({.ending = "fail"}), "failed ");
  EXPECT_EQ(game.WatchAd({.ending = "fail", .leaveAfter = 1}), "returned failed ");
  EXPECT_EQ(game.WatchAd({.ending = "fail", .leaveAfter = 4.5}), "finished returned failed ");
  // The embedded networks write each ad into ads.txt. Only the second one calls its places "video".
  EXPECT_EQ(game.CountInFile("ads.txt", "shows video"), 5) << "all ads must come from the second network";
}

TEST(Ads, StopAtTheDailyLimitAndWhileOffline) {
  AdWatcher game;
  ASSERT_TRUE(game.BeginWithAds(/*firstNetworkHasAds=*/true));
  const int limit = Ads().GetAdConfigEntry(AdId::OutOfLives)->dailyLimit;
  for (int view = 0; view < limit; ++view) {
    EXPECT_EQ(Ads().GetAdCooldown(AdId::OutOfLives), -1) << "the player must not have to wait yet";
    EmbeddedAds::Instance().nextOutcome = AdResult::Finished;
    Ads().PlayAd(AdId::OutOfLives);
    game.Pass(2);
  }
  EXPECT_EQ(game.CountInFile("attribution.txt", "ad_out_of_lives"), limit)
      << "each watched ad must be reported to advertisers";
  ASSERT_TRUE(game.Restart());
  game.Pass(3);
  EXPECT_FALSE(Ads().IsAdAvailable(AdId::OutOfLives));
  EXPECT_TRUE(Ads().IsAdAvailable(AdId::LevelFailed));

  // The cooldown is the time until the daily reset.
  const int cooldown = Ads().GetAdCooldown(AdId::OutOfLives);
  ASSERT_GT(cooldown, 60);
  Engine::App::SimulateBackground(cooldown - 30);
  game.Play(1);
  EXPECT_FALSE(Ads().IsAdAvailable(AdId::OutOfLives));
  Engine::App::SimulateBackground(40);
  game.Play(1);
  EXPECT_TRUE(Ads().IsAdAvailable(AdId::OutOfLives));

  // Without a connection, there are no ads.
  game.SetOnline(false);
  game.events.clear();
  Ads().OnAdFailed.RegisterListener(Engine::Listen<&AdWatcher::Failed>(&game));
  EXPECT_FALSE(Ads().IsAdAvailable(AdId::OutOfLives));
  Ads().PlayAd(AdId::OutOfLives);
  EXPECT_EQ(game.events, "failed ");
}

/// Remembers what it is asked for. The test answers through `listener`.
struct ZoneNetworkForTests : Platform::IZoneAdNetwork {
  void Configure(const std::string&, Platform::AdOrientation, const std::vector<std::string>& zoneIds,
                 Engine::Ref<Listener> answersTo) override {
    listener = answersTo;
    configuredZones = zoneIds;
  }
  void RequestInterstitial(const std::string& zoneId) override { requestedZones.push_back(zoneId); }
  void Show(const Ad&) override {}
  Engine::Ref<Listener> listener;
  std::vector<std::string> configuredZones, requestedZones;
};

/// The game has two zones of this network, "lives" and "level".
class ZoneAds : public testing::Test {
 protected:
  using Zones = std::vector<std::string>;
  static Engine::Asset<provider::config::AdColonyConfig> TwoZones() {
    const auto config = Engine::MakeAsset<provider::config::AdColonyConfig>();
    config->androidAdIdToZoneId = {{AdId::OutOfLives, "lives"}, {AdId::LevelFailed, "level"}};
    return config;
  }
  static ZoneNetworkForTests& UseNetworkForTests() {
    auto made = std::make_unique<ZoneNetworkForTests>();
    ZoneNetworkForTests& network = *made;
    Platform::Provided<Platform::IZoneAdNetwork>::Use(std::move(made));
    return network;
  }

  Engine::TestWorld world;
  ZoneNetworkForTests& network = UseNetworkForTests();
  provider::AdColonyProvider provider{TwoZones(), /*minAdViewSeconds=*/30};
};

TEST_F(ZoneAds, AreRequestedForOneZoneAtATimeUntilTheThirdFailure) {
  network.listener->OnConfigurationCompleted({{"lives"}, {"level"}});
  for (int failure = 0; failure < 3; ++failure) network.listener->OnRequestFailed();
  EXPECT_EQ(network.requestedZones, (Zones{"lives", "lives", "lives", "level"}));

  network.requestedZones.clear();
  network.listener->OnRequestFailed();
  network.listener->OnRequestSucceeded({"level"});
  network.listener->OnRequestFailed();  // belongs to no request, so it must change nothing
  EXPECT_EQ(network.requestedZones, (Zones{"level"}));
  EXPECT_TRUE(provider.IsAdAvailable(AdId::LevelFailed));
  EXPECT_FALSE(provider.IsAdAvailable(AdId::OutOfLives));
}

// The network answers with a list of its zones. If one has no name, it is the game's own zone at this
// position.
TEST_F(ZoneAds, AreRequestedForEachEnabledZoneThatTheNetworkLists) {
  EXPECT_EQ(network.configuredZones, (Zones{"lives", "level"}));
  network.listener->OnConfigurationCompleted({{.identifier = ""},  // "lives"
                                              {.identifier = "off", .enabled = false},
                                              {.identifier = ""},  // the game has no third zone
                                              {.identifier = "level"}});
  EXPECT_EQ(network.requestedZones, (Zones{"lives"})) << "one zone must be requested at a time";
  network.listener->OnRequestSucceeded({"lives"});
  EXPECT_EQ(network.requestedZones, (Zones{"lives", "level"}));
}

TEST(AdProviders, NameThePlacementThatWasPlayedEvenIfAnotherOneSharesItsZone) {
  struct Listener : Engine::Tracked {
    void Closed(AdId id) { closedAds.push_back(id); }
    std::vector<AdId> closedAds;
  } listener;
  Engine::TestWorld world;
  const auto config = Engine::MakeAsset<provider::config::AdColonyConfig>();
  config->androidAdIdToZoneId = {{AdId::LevelFailed, "shared"}, {AdId::OutOfLives, "shared"}};
  provider::AdColonyProvider provider(config, /*minAdViewSeconds=*/30);
  provider.OnAdClosed.RegisterListener(Engine::Listen<&Listener::Closed>(&listener));
  world.Play(2);  // until the ad has loaded

  EmbeddedAds::Instance().nextOutcome = AdResult::Finished;
  provider.PlayAd(AdId::OutOfLives);
  world.Play(0.1);
  EXPECT_EQ(listener.closedAds, std::vector{AdId::OutOfLives});
  EXPECT_FALSE(provider.IsAdAvailable(AdId::OutOfLives)) << "the next ad has not loaded yet";
}

TEST(AdProviders, HaveNoAdForAPlacementThatTheirConfigurationLacks) {
  Engine::TestWorld world;
  const auto config = Engine::MakeAsset<provider::config::VideoAdsConfig>();
  config->adIdToPlacementId = {{AdId::OutOfLives, "video"}};
  provider::VideoAdsProvider provider(config, /*minAdViewSeconds=*/30);
  world.Play(2);  // until the ad has loaded
  EXPECT_TRUE(provider.IsAdAvailable(AdId::OutOfLives));
  EXPECT_FALSE(provider.IsAdAvailable(AdId::LevelFailed));
}

}  // namespace
}  // namespace com::kvib::lib::ads
