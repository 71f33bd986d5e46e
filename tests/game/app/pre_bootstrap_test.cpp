#include "game/app/pre_bootstrap.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "platform/service_settings.h"

namespace com::kvib::lib::bootstrap {
namespace {

using Engine::Settings;
constexpr auto acceptedVersionKey = PreBootstrap::PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION;
constexpr auto cachedTermsKey = PreBootstrap::PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG;

std::string TermsAsJson(int version, const std::string& headline) {
  return R"({"Version":)" + std::to_string(version) +
         R"(,"TermsOfService":[{"Language":"English","Headline":")" + headline + R"("}]})";
}

/// The first scene with a built-in config of version 3.
class FirstScene {
 public:
  explicit FirstScene(const std::string& address,
                      const std::string& terms = "- Language=English Headline=built-in")
      : world({{"Config.tree", "+PreBootstrapConfig PreBootstrapTimeout=0.5 RemoteConfigUrl=\"" + address +
                                   "\"\n  Config\n    Version=3\n    TermsOfService\n      " + terms + "\n"},
               {"Main.tree", "Game\n"}}) {
    Engine::Log::Quiet(true);
  }
  /// Opens the scene. Returns the headline of the terms if they appear, "game" if the game starts without
  /// them, or an empty text if nothing happens.
  std::string WhatAppears(double seconds = 3) {
    auto& root = world.Place(
        "Scene\n"
        "  Terms off at=fill +Canvas +TermsOfServicePopup headline=Headline text=Other\n"
        "    termsOfServiceButtonText=Other okButtonText=Other\n"
        "    Headline +Text\n"
        "    Other +Text\n"
        "  Gate +PreBootstrap localConfig=Config termsOfServicePopup=../Terms");
    preBootstrap = root.Find("Gate")->Get<PreBootstrap>();
    Engine::SceneObject& popup = *root.Find("Terms");
    for (double time = 0; time < seconds; time += 0.01) {
      world.Step(0.01);
      if (GameHasStarted()) return "game";
      if (popup.Active()) return popup.Child("Headline")->Get<Engine::Text>()->Value();
    }
    return "";
  }
  static bool GameHasStarted() { return Engine::World::Current().FindByName("Game"); }
  Engine::TestWorld world;
  Engine::Ref<PreBootstrap> preBootstrap;
};

/// The game has built-in terms of version 3, and asks a server for newer ones.
TEST(PreBootstrap, ShowsTheTermsFromTheServerUnlessTheyAreOlderBrokenOrTooSlow) {
  const struct {
    const char* name;
    std::string answer;    // the server's. Empty: it doesn't answer
    std::string headline;  // of the terms that the player sees
    bool kept;             // whether the server's terms are saved for later runs
  } cases[] = {{"newer", TermsAsJson(4, "remote"), "remote", true},
               {"the same version with another text", TermsAsJson(3, "remote"), "remote", true},
               {"older", TermsAsJson(2, "remote"), "built-in", false},
               {"broken", "{\"Version\":", "built-in", false},
               {"a version without terms", R"({"Version":9})", "built-in", false},
               {"too slow", "", "built-in", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const bool bySetting = &c == cases;  // in the first case, a setting replaces the address from content
    FirstScene scene(bySetting ? "http://nowhere" : "http://terms");
    if (bySetting) Platform::ServiceSettings::Set("pre_boot_config_address", "http://terms");
    const Engine::HttpRoute server("http://terms", [&](auto&, auto respond) {
      if (!c.answer.empty()) respond(Engine::HttpReply::WithStatus(200, c.answer));
    });
    EXPECT_EQ(scene.WhatAppears(), c.headline);
    EXPECT_EQ(Settings::Has(cachedTermsKey), c.kept);
  }
}

// The player must accept the terms of service before the game starts. Their headline is "built-in" here,
// unless a server sends newer ones.
TEST(PreBootstrap, ShowsTheBuiltInTermsAtOnceWithoutANetwork) {
  FirstScene scene("http://127.0.0.1:1/never");  // asking this address would take time
  Engine::Device::SetNetwork(Engine::Reachability::None);
  EXPECT_EQ(scene.WhatAppears(/*seconds=*/0.01), "built-in");
}

/// The built-in terms have version 3. Terms that a server sent in an earlier run are cached.
TEST(PreBootstrap, ShowsTheTermsOnlyIfTheirVersionWasNotAcceptedYet) {
  const struct {
    const char* name;
    int accepted;        // the version that the player has accepted
    std::string cached;  // empty: none
    std::string shown;   // the headline of the terms, or "game" if the game starts without them
  } cases[] = {
      {"accepted", 3, "", "game"},
      {"an older version accepted", 2, "", "built-in"},
      {"newer terms from an earlier run", 3, TermsAsJson(4, "kept"), "kept"},
      {"terms from an earlier run, as old as the built-in ones", 2, TermsAsJson(3, "kept"), "built-in"},
      {"damaged terms from an earlier run", 3, "no JSON", "game"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FirstScene scene(/*address=*/"");
    Settings::SetInt(acceptedVersionKey, c.accepted);
    if (!c.cached.empty()) Settings::SetText(cachedTermsKey, c.cached);
    EXPECT_EQ(scene.WhatAppears(), c.shown);
    EXPECT_NE(Settings::Text(cachedTermsKey), "no JSON") << "damaged terms must be deleted";
    if (c.shown == "game") continue;
    scene.preBootstrap->AcceptTermsOfService();
    scene.world.Step();
    EXPECT_TRUE(FirstScene::GameHasStarted());
    EXPECT_EQ(Settings::Int(acceptedVersionKey), c.shown == "kept" ? 4 : 3);
  }
}

TEST(PreBootstrap, TermsAreInThePlayersLanguageOrElseInEnglishOrAnyOther) {
  PreBootstrapConfigVO config;
  config.TermsOfService.resize(2);
  config.TermsOfService[0].Language = "German";
  config.TermsOfService[1].Language = "English";
  EXPECT_EQ(config.TermsFor("German")->Language, "German");
  EXPECT_EQ(config.TermsFor("French")->Language, "English");
  config.TermsOfService.pop_back();
  EXPECT_EQ(config.TermsFor("French")->Language, "German");
}

}  // namespace
}  // namespace com::kvib::lib::bootstrap
