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
  testing::AssertionResult BeginWithAds(bool firstNetworkHasAds) {
    if (auto begun = Begin(); !begun) return begun;
    Launch();
    if (!firstNetworkHasAds) EmbeddedAds::Instance().withoutAds = {"zone_out_of_lives"};
    auto ready = Ready();
    Ads().OnAdFinished.RegisterListener(Engine::Listen<&AdWatcher::Hear>(this, "finished "));
    Ads().OnAdClosed.RegisterListener(Engine::Listen<&AdWatcher::Hear>(this, "closed "));
    Ads().OnAdFailed.RegisterListener(Engine::Listen<&AdWatcher::Failed>(this));
    Pass(6);
    return ready;
  }
  void Hear(const char* what, AdId id) { heard += id == AdId::OutOfLives ? what : "another placement "; }
  void Failed() { heard += "failed "; }
  std::string heard;
};

// A skipped ad counts as watched, and so does one that the player leaves after at least 4 seconds. The two ad
// networks differ: only the second one tells that an ad was skipped, and the game reports that as a failure,
// too.
TEST(Ads, TellHowTheyEndedAndCountOnlyWhatWasWatched) {
  const struct {
    bool firstNetwork;
    double leftAfter;  // seconds until the player leaves the game for a while; 0: the player stays
    const char *choice, *expectedEvents;
    int countedViews;
  } cases[] = {{true, 0, "finish", "finished closed ", 1},
               {true, 0, "skip", "finished closed ", 1},  // this network doesn't report skipped ads
               {true, 4.5, "finish", "finished left closed ", 1},
               {false, 0, "finish", "finished closed ", 1},
               {false, 0, "skip", "finished failed ", 1},
               {false, 0, "fail", "failed ", 0},
               {false, 1, "fail", "left failed ", 0},
               {false, 4.5, "fail", "finished left failed ", 1}};
  for (const bool firstNetwork : {true, false}) {
    AdWatcher game;
    ASSERT_TRUE(game.BeginWithAds(firstNetwork));
    int shown = 0;
    for (const auto& c : cases) {
      if (c.firstNetwork != firstNetwork) continue;
      SCOPED_TRACE(std::string(c.choice) + " after " + std::to_string(c.leftAfter));
      game.heard.clear();
      game.User().GetAdUserDataEntry(AdId::OutOfLives).views = 0;
      ASSERT_TRUE(Ads().IsAdAvailable(AdId::OutOfLives));
      Ads().PlayAd(AdId::OutOfLives);
      if (c.leftAfter > 0) {
        game.Pass(c.leftAfter);
        Engine::App::SimulateBackground(10);
        game.heard += "left ";
      }
      ASSERT_TRUE(game.Answer(AdWatcher::Kind::Ad, c.choice));
      game.Pass(2);
      EXPECT_EQ(game.heard, c.expectedEvents);
      EXPECT_EQ(game.User().GetAdViews(AdId::OutOfLives), c.countedViews);
      EXPECT_EQ(game.CountInFile("ads.txt", firstNetwork ? "shows zone" : "shows video"), ++shown);
    }
  }
}

TEST(Ads, StopAtTheDailyLimitAndWhileOffline) {
  AdWatcher game;
  ASSERT_TRUE(game.BeginWithAds(true));
  const int limit = Ads().GetAdConfigEntry(AdId::OutOfLives)->dailyLimit;
  for (int view = 0; view < limit; ++view) {
    EXPECT_EQ(Ads().GetAdCooldown(AdId::OutOfLives), -1);
    EmbeddedAds::Instance().nextOutcome = AdResult::Finished;
    Ads().PlayAd(AdId::OutOfLives);
    game.Pass(2);
  }
  EXPECT_EQ(game.CountInFile("attribution.txt", "ad_out_of_lives"), limit);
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

  game.SetOnline(false);
  game.heard.clear();
  Ads().OnAdFailed.RegisterListener(Engine::Listen<&AdWatcher::Failed>(&game));
  EXPECT_FALSE(Ads().IsAdAvailable(AdId::OutOfLives));
  Ads().PlayAd(AdId::OutOfLives);
  EXPECT_EQ(game.heard, "failed ");
}

/// Writes down what it is asked for; the test answers.
struct NotingZoneNetwork : Platform::IZoneAdNetwork {
  void Configure(const std::string&, Platform::AdOrientation, const std::vector<std::string>& zoneIds,
                 Engine::Ref<Listener> to) override {
    listener = to;
    for (const std::string& zone : zoneIds) asked += "zone:" + zone + ' ';
  }
  void RequestInterstitial(const std::string& zoneId) override { asked += zoneId + ' '; }
  void Show(const Ad&) override {}
  Engine::Ref<Listener> listener;
  std::string asked;
};

TEST(AdProviders, RequestOneZoneAtATimeAndGiveAZoneUpAfterThreeFailures) {
  Engine::TestWorld world;
  auto made = std::make_unique<NotingZoneNetwork>();
  NotingZoneNetwork& network = *made;
  Platform::Provided<Platform::IZoneAdNetwork>::Use(std::move(made));
  const auto config = Engine::MakeAsset<provider::config::AdColonyConfig>();
  config->androidAdIdToZoneId = {{AdId::OutOfLives, "b"}, {AdId::LevelFailed, "a"}};
  provider::AdColonyProvider provider(config, /*minAdViewSeconds=*/30);
  // A zone without a name goes by its index. One here is switched off, and two are past the end of the map.
  network.listener->OnConfigurationCompleted({{""}, {"off", false}, {""}, {"a"}});
  for (int failure = 0; failure < 4; ++failure) network.listener->OnRequestFailed();
  network.listener->OnRequestSucceeded({"a"});
  network.listener->OnRequestFailed();
  // The network gets the two zones first. Zone "b" is then requested three times in vain, and "a" twice.
  EXPECT_EQ(network.asked, "zone:b zone:a b b b a a ");
  EXPECT_TRUE(provider.IsAdAvailable(AdId::LevelFailed));
  EXPECT_FALSE(provider.IsAdAvailable(AdId::OutOfLives));
}

TEST(AdProviders, NameThePlacementThatWasPlayedAndHaveNoAdForAnUnlistedOne) {
  Engine::TestWorld world;
  AdWatcher watcher;
  // Two placements of the game share one zone of the first network. The second network has one placement.
  const auto zones = Engine::MakeAsset<provider::config::AdColonyConfig>();
  zones->androidAdIdToZoneId = {{AdId::LevelFailed, "shared"}, {AdId::OutOfLives, "shared"}};
  const auto videos = Engine::MakeAsset<provider::config::VideoAdsConfig>();
  videos->adIdToPlacementId = {{AdId::OutOfLives, "video"}};
  provider::AdColonyProvider first(zones, /*minAdViewSeconds=*/30);
  provider::VideoAdsProvider second(videos, /*minAdViewSeconds=*/30);
  world.Play(2);
  EXPECT_TRUE(second.IsAdAvailable(AdId::OutOfLives));
  EXPECT_FALSE(second.IsAdAvailable(AdId::LevelFailed));

  first.OnAdClosed.RegisterListener(Engine::Listen<&AdWatcher::Hear>(&watcher, "closed "));
  EmbeddedAds::Instance().nextOutcome = AdResult::Finished;
  first.PlayAd(AdId::OutOfLives);
  world.Play(0.1);
  EXPECT_EQ(watcher.heard, "closed ");
  EXPECT_FALSE(first.IsAdAvailable(AdId::OutOfLives));  // until the next has loaded
}

}  // namespace
}  // namespace com::kvib::lib::ads
