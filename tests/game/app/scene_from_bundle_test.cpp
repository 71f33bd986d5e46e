// As with islands, a scene from its own bundle is added to the running game, and removed again.
#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/base/memory.h"
#include "engine/input/input_script.h"
#include "engine/scene/scenes.h"
#include "engine/system/crypto.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "game/app/pre_bootstrap.h"
#include "game/core/i_game_service.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/time.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/loading_screen_progress.h"

namespace QIV {
namespace {

using Engine::Listen;

/// Listens to all kinds of events, and never deregisters.
struct Guest : Vexo::SceneBehaviour {
  static void Describe(Engine::Description<Guest>& d) { d.Base<Vexo::SceneBehaviour>(); }
  // Leaves behind everything that unloading has to clear up: four listeners, a routine and a
  // delayed call. The routine waits 1000 seconds, so it is still pending when the scene goes.
  void Started() override {
    auto& game = *ServiceLocator::GetGameService();
    game.Input()->OnTapInputReleased().RegisterListener(Listen<&Guest::Tapped>(this));
    game.Input()->OnBackButtonPressed().RegisterListener(Listen<&Guest::Hear>(this));
    game.OnMetagameStarted().RegisterListener(Listen<&Guest::Hear>(this));
    Vexo::Time::Animation::OnTimeScaleChanged().RegisterListener(Listen<&Guest::Scaled>(this));
    StartRoutine(Wait());
    CallLater(Listen<&Guest::Hear>(this), 1000);
  }
  Engine::Routine Wait() { co_await Engine::Seconds(1000); }
  void Tapped(const Vexo::Input::IInputInformation&) { ++taps; }
  void Scaled(float) {}
  void Hear() {}
  // Static, because each visit creates a new Guest and the count must outlive them all. SetUp
  // resets it.
  static inline int taps = 0;
};
ENGINE_REGISTER(Guest);

// Mixes a behaviour, sprites, a collider, particles and a user interface built from the game's own
// content, so that unloading is tried on each of these kinds.
constexpr std::string_view island = R"(Island +Guest
  Ground scale=2,2 +SpriteRenderer sprite=backgrounds/bay
  Stone pos=0,3 +Collider size=2,2
  Sparks +ParticleSystem sprite=effects/spark duration=1
Screen at=fill +Canvas
  Panel from=ui/Panel size=400,300
    new Button from=ui/MainButton
)";

// SetUp brings the real game to a running state and writes the island into a bundle file. The test
// then repeats LoadTapAndUnload and compares the results of Count.
class SceneFromBundle : public testing::Test {
 protected:
  void SetUp() override {
    Guest::taps = 0;
    // A high accepted version keeps the terms of service from holding up the start.
    Engine::Settings::SetInt(PreBootstrap::PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION, 1000);
    Engine::OpenContent();
    Engine::LoadScene("PreBoot");
    world.Play(0.1);
    // The limit on steps makes a start that never finishes fail or go on, instead of hanging the
    // test.
    for (int i = 0; i < 5000 && Vexo::LoadingScreenProgress::IsActive(); ++i) {
      Backend::UserService::Instance().CurrentLevel = 5;  // or the first level would start by itself
      world.Step();
    }
    world.Play(1);
    Engine::Device::SetNetwork(Engine::Reachability::None);
    ASSERT_TRUE(ServiceLocator::GetGameService());

    Engine::BundleWriter writer;
    // The scene is later loaded and unloaded by this same name, "Island".
    writer.Add("Island", "Island.tree", Engine::AssetKind::Text, std::as_bytes(std::span(island)));
    ASSERT_TRUE(writer.Write(path));
  }
  // A failed ASSERT_TRUE leaves only this function, not the test that calls it. A visit cut short
  // before its tap also shows in the number of taps.
  void LoadTapAndUnload() {
    const std::string hash = Engine::Crypto::Hex(Engine::Crypto::Sha256(*Engine::Files::Read(path)));
    // Open gets the first 32 of the 64 hex digits of the file's SHA-256, which stand for 16 of its
    // 32 bytes. The hash is taken from the file on disk, so it fits what was written.
    const auto opening = Engine::Bundle::Open(path, hash.substr(0, 32));
    for (int i = 0; i < 2000 && !opening.Done(); ++i) world.Step();
    ASSERT_TRUE(opening.Get()) << opening.Error();
    auto load = Engine::LoadSceneInBackground("Island", Engine::SceneMode::Add);
    load.AddWhenLoaded();
    // Stops on failure too, so that a broken load is reported without running all 2000 steps.
    for (int i = 0; i < 2000 && !load.Done() && !load.Failed(); ++i) world.Step();
    ASSERT_TRUE(load.Done());
    Engine::InputScript::Start("tap", "20 tap 540,960");
    // The tap must arrive while the scene still exists, or Guest can't count it.
    world.Play(1);
    // The order matters: the scene's objects go before the bundle that they came from, and
    // FreeUnused comes last, when they no longer use any assets.
    Engine::UnloadScene("Island");
    opening.Get()->Close();
    world.Play(0.1);
    Engine::Assets::FreeUnused();
  }
  struct WhatExists {
    std::size_t objects = 0, scenes = 0, bundles = 0, heap = 0;
    int listeners = 0;
  };
  WhatExists Count() {
    WhatExists now;
    Engine::World::Current().Visit(true, [&](const Engine::SceneObject&) { return ++now.objects, true; });
    now.scenes = Engine::World::Current().Scenes().size();
    now.bundles = Engine::Assets::Bundles().size();
    auto& game = *ServiceLocator::GetGameService();
    // Adds up the same four events that Guest registers with, so a listener left on one of them
    // raises the sum.
    now.listeners = game.Input()->OnTapInputReleased().ListenerCount() +
                    game.Input()->OnBackButtonPressed().ListenerCount() +
                    game.OnMetagameStarted().ListenerCount() +
                    Vexo::Time::Animation::OnTimeScaleChanged().ListenerCount();
    now.heap = Engine::Memory::HeapInUse();
    return now;
  }
  Engine::TestWorld world;
  // Members are built in the order of their declaration, so the world already exists when the data
  // folder is asked for.
  const std::string path = Engine::Files::DataFolder() + "/island";
};

TEST_F(SceneFromBundle, LeavesNothingInMemoryWhenItIsUnloaded) {
  // Each visit loads an island's scene, taps on it, and unloads it. The scene's behaviour Guest counts the
  // taps, and never removes its listeners.
  const WhatExists before = Count();
  for (int i = 0; i < 2; ++i) LoadTapAndUnload();  // until the game's lists have grown to their size
  // The heap is measured from here, after two visits, while the other numbers are compared with
  // those from before the first.
  const std::size_t heap = Count().heap;
  for (int i = 0; i < 10; ++i) LoadTapAndUnload();
  const WhatExists after = Count();
  EXPECT_EQ(Guest::taps, 2 + 10) << "the scene must get one tap in each visit";
  EXPECT_EQ(after.objects, before.objects);
  EXPECT_EQ(after.scenes, before.scenes);
  EXPECT_EQ(after.bundles, before.bundles);
  EXPECT_EQ(after.listeners, before.listeners);
  // Ten visits lie between the two measurements, so a leak of 100 bytes in each visit would
  // already reach the limit and fail.
  EXPECT_LT(after.heap, heap + 1000 /*bytes*/) << "the visits must not leave memory behind";
}

}  // namespace
}  // namespace QIV
