#include "game/app/pre_bootstrap.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "platform/service_settings.h"

namespace com::kvib::lib::bootstrap {
namespace {

using Engine::Settings;
constexpr auto accepted = PreBootstrap::PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION;
constexpr auto cached = PreBootstrap::PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG;

std::string Terms(int version, const std::string& headline) {
  return R"({"Version":)" + std::to_string(version) +
         R"(,"TermsOfService":[{"Language":"English","Headline":")" + headline + R"("}]})";
}

/// The first scene with a built-in config of version 3.
class Gate {
 public:
  explicit Gate(const std::string& address, const std::string& terms = "- Language=English Headline=built-in")
      : world({{"Config.tree", "+PreBootstrapConfig PreBootstrapTimeout=0.5 RemoteConfigUrl=\"" + address +
                                   "\"\n  Config\n    Version=3\n    TermsOfService\n      " + terms + "\n"},
               {"Main.tree", "Game\n"}}) {
    Engine::Log::Quiet(true);
  }
  /// Opens the scene, and returns the popup's text, "in" if the game starts, or nothing.
  std::string Open(double seconds = 3) {
    auto& scene = world.Place(
        "Scene\n"
        "  Terms off at=fill +Canvas +TermsOfServicePopup headline=Headline text=Other\n"
        "    termsOfServiceButtonText=Other okButtonText=Other\n"
        "    Headline +Text\n"
        "    Other +Text\n"
        "  Gate +PreBootstrap localConfig=Config termsOfServicePopup=../Terms");
    gate = scene.Find("Gate")->Get<PreBootstrap>();
    Engine::SceneObject& popup = *scene.Find("Terms");
    for (double time = 0; time < seconds; time += 0.01) {
      world.Step(0.01);
      if (Inside()) return "in";
      if (popup.Active()) return popup.Child("Headline")->Get<Engine::Text>()->Value();
    }
    return "";
  }
  static bool Inside() { return Engine::World::Current().FindByName("Game"); }
  Engine::TestWorld world;
  Engine::Ref<PreBootstrap> gate;
};

TEST(PreBootstrap, TakesTheNewestTermsThatArriveInTime) {
  const struct {
    const char* name;
    std::string answer, shown;
    bool kept;
  } cases[] = {{"newer", Terms(4, "remote"), "remote", true},
               {"the same version with another text", Terms(3, "remote"), "remote", true},
               {"older", Terms(2, "remote"), "built-in", false},
               {"broken", "{\"Version\":", "built-in", false},
               {"a version without terms", R"({"Version":9})", "built-in", false},
               {"too slow", "", "built-in", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const bool bySetting = &c == cases;
    Gate gate(bySetting ? "http://nowhere" : "http://terms");
    if (bySetting) Platform::ServiceSettings::Set("pre_boot_config_address", "http://terms");
    const Engine::HttpRoute server("http://terms", [&](auto&, auto respond) {
      if (!c.answer.empty()) respond(Engine::HttpReply::WithStatus(200, c.answer));
    });
    EXPECT_EQ(gate.Open(), c.shown);
    EXPECT_EQ(Settings::Has(cached), c.kept);
  }
}

TEST(PreBootstrap, OpensAtOnceWithoutANetwork) {
  Gate gate("http://127.0.0.1:1/never");
  Engine::Device::SetNetwork(Engine::Reachability::None);
  EXPECT_EQ(gate.Open(0.01), "built-in");
}

TEST(PreBootstrap, AsksOnceForEachVersion) {
  const struct {
    const char* name;
    int accepted;
    std::string cached, shown;
  } cases[] = {{"accepted", 3, "", "in"},
               {"an older version accepted", 2, "", "built-in"},
               {"newer terms from an earlier run", 3, Terms(4, "kept"), "kept"},
               {"terms from an earlier run, as old as the built-in ones", 2, Terms(3, "kept"), "built-in"},
               {"damaged terms from an earlier run", 3, "no JSON", "in"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Gate gate("");
    Settings::SetInt(accepted, c.accepted);
    if (!c.cached.empty()) Settings::SetText(cached, c.cached);
    EXPECT_EQ(gate.Open(), c.shown);
    EXPECT_NE(Settings::Text(cached), "no JSON");
    if (c.shown == "in") continue;
    gate.gate->AcceptTermsOfService();
    gate.world.Step();
    EXPECT_TRUE(Gate::Inside());
    EXPECT_EQ(Settings::Int(accepted), c.shown == "kept" ? 4 : 3);
  }
}

TEST(PreBootstrap, SpeaksThePlayersLanguageOrAtLeastOne) {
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
