// Scenes from content: what replaces what, and when they are ready.
#include "engine/scene/scenes.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "engine/assets/bundle.h"
#include "engine/base/memory.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Engine {
namespace {

std::string heard;

struct Actor : Behaviour {
  static void Describe(Description<Actor>& d) {
    d.Base<Behaviour>().Fields<&Actor::partner, &Actor::prop, &Actor::props>();
  }
  void Created() override { heard += Object().Name() + (partner && partner->Object().Active() ? "+ " : " "); }
  void Enabled() override { heard += "on "; }
  void Destroyed() override { heard += "-" + Object().Name() + " "; }
  Ref<Actor> partner;
  Template<SceneObject> prop;
  std::vector<Template<SceneObject>> props;
};
/// Sleeps while it loads.
struct Slow : Behaviour {
  static void Describe(Description<Slow>& d) { d.Base<Behaviour>().CustomKey<&Slow::Sleep>("ms"); }
  void Sleep(std::string_view text, const ReadContext& c) {
    int milliseconds = 0;
    ReadValue(milliseconds, text, c);
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  }
};
ENGINE_REGISTER(Actor, Slow);

class Scenes : public testing::Test {
 protected:
  void SetUp() override {
    heard.clear();
    Assets::AddText({{"First.tree", "Romeo +Actor partner=/Juliet\nJuliet +Actor partner=/Romeo\n"},
                     {"Second.tree", "Hamlet +Actor\n"},
                     {"Wrong.tree", "Lear +Actor partner=/Cordelia\n"}});
  }
  void Frame() {
    StepScenes();
    world.RunEarlyUpdates();
    world.RunUpdates();
    world.RunLateUpdates();
    world.FreeDestroyed();
  }
  std::string Said() { return std::exchange(heard, {}); }
  World& world = World::Current();
};

TEST_F(Scenes, ReplaceEachOtherAtTheStartOfAFrame) {
  LoadScene("First");
  EXPECT_EQ(Said(), "");
  Frame();
  EXPECT_EQ(Said(), "Romeo+ Juliet+ on on ") << "Created() must find the scene's other objects in place";
  EXPECT_EQ(world.ActiveScene().Name(), "First");
  world.KeepForever(*world.FindByName("Juliet"));
  LoadScene("Second");
  Frame();
  EXPECT_EQ(Said(), "-Romeo Hamlet on ") << "the old scene must be destroyed before the new one starts";
  EXPECT_TRUE(world.FindByName("Juliet"));
  EXPECT_EQ(world.Scenes().size(), 2u);

  Log::Quiet(true);
  std::string logged;
  struct Reader : Tracked {
    void Read(const LogLine& line) { text += line.text; }
    std::string text;
  } reader;
  Log::OnLine().Add(Listen<&Reader::Read>(&reader));
  LoadScene("Wrong");
  LoadScene("None");
  Frame();
  EXPECT_EQ(reader.text, "Wrong.tree:1: the scene has no top object \"Cordelia\"there is no scene \"None\"");
  EXPECT_TRUE(world.FindByName("Hamlet")) << "a scene with mistakes must not replace the current one";
}

TEST_F(Scenes, WaitInTheBackgroundUntilTheyAreReleased) {
  SceneLoad load = LoadSceneInBackground("First", SceneMode::Add);
  EXPECT_EQ(load.Progress(), 0);
  Frame(), Frame();
  EXPECT_EQ(load.Progress(), 0.9f);
  EXPECT_EQ(Said(), "");
  load.AddWhenLoaded();
  Frame();
  EXPECT_TRUE(load.Done());
  EXPECT_EQ(load.Progress(), 1);
  EXPECT_EQ(Said(), "Romeo+ Juliet+ on on ");
  EXPECT_EQ(world.ActiveScene().Name(), "Main") << "an added scene must not become active by itself";

  UnloadScene("First");
  load = LoadSceneInBackground("First", SceneMode::Add);
  load.AddWhenLoaded();
  for (int i = 0; i < 100 && !load.Done(); ++i) Frame();  // a busy machine needs more than one
  EXPECT_EQ(Said(), "-Romeo -Juliet Romeo+ Juliet+ on on ")
      << "UnloadScene must unload the old scene of that name, not the new one";
  UnloadScene("First");
  SceneLoad never = LoadSceneInBackground("Second", SceneMode::Add);
  UnloadScene("Second");
  Frame(), Frame();
  EXPECT_TRUE(never.Failed());
  EXPECT_EQ(Said(), "-Romeo -Juliet ");
}

TEST_F(Scenes, TakeAFewMillisecondsOfEachFrame) {
  std::map<std::string, std::string> files;
  std::string scene, props;
  for (int i = 0; i < 20; ++i) {
    const std::string name = "Prop" + std::to_string(i);
    files[name + ".tree"] = name + " +Slow ms=3\n";
    if (i < 10)
      scene += "Copy" + std::to_string(i) + " from=" + name + "\n";
    else
      props += name + ' ';
  }
  files["Nested.tree"] = "Nested +Actor props=[" + props + "]\n";
  files["Heavy.tree"] = scene + "Last +Actor prop=Nested\n";
  Assets::AddText(files);
  SceneLoad load = LoadSceneInBackground("Heavy", SceneMode::Add);
  float progress = 0;
  int frames = 0;
  for (; load.Progress() < 0.9f && frames < 100; ++frames) {
    StepScenes();
    EXPECT_GE(load.Progress(), progress);
    progress = load.Progress();
  }
  EXPECT_GE(frames, 8);
  EXPECT_LE(frames, 25);
  load.AddWhenLoaded();
  Frame();
  EXPECT_TRUE(load.Done());
  EXPECT_EQ(world.FindByName("Last")->Get<Actor>()->prop->Get<Actor>()->props.size(), 10u);
}

TEST_F(Scenes, LeaveNothingBehind) {
  const std::map<std::string, std::string> files{
      {"Prop", "Prop +Actor\n  Part +Actor partner=..\n"},
      {"Island", "Island +Actor prop=Prop partner=/Hut\nHut from=Prop\n"}};
  BundleWriter writer;
  for (auto& [path, text] : files)
    writer.Add(path, path + ".tree", AssetKind::Text, std::as_bytes(std::span(text.data(), text.size())));
  const std::string file = Files::DataFolder() + "/island";
  ASSERT_TRUE(writer.Write(file));
  const std::string hash = Crypto::Hex(Crypto::Sha256(*Files::Read(file))).substr(0, 32);
  std::size_t level = 0;
  for (int i = 0; i < 70; ++i) {
    const BundleOpening bundle = Bundle::Open(file, hash);
    Frame();
    ASSERT_TRUE(bundle.Get());
    SceneLoad load = LoadSceneInBackground("Island", SceneMode::Add);
    load.AddWhenLoaded();
    for (int frames = 0; !load.Done() && frames < 100; ++frames) Frame();
    EXPECT_TRUE(world.FindByName("Hut"));
    UnloadScene("Island");
    bundle.Get()->Close();
    Frame(), Frame();
    EXPECT_FALSE(bundle.Get());
    heard.clear();
    if (i != 24) continue;
    Files::WhenSaved().wait();  // until the list of known bundles is written
    level = Memory::HeapInUse();
  }
  EXPECT_LE(Memory::HeapInUse(), level + 1024);
}

TEST(Pools, TakeAndGiveWithoutAllocating) {
  World& world = World::Current();
  Assets::AddText(
      {{"Bubble.tree", "Bubble +Actor\n  Skin +Actor partner=..\n    Shine +Actor\n  Spark off +Actor\n"}});
  SceneObject& pool = world.Make("pool");
  SceneObject& rack = world.Make("rack");
  const auto bubble = Template<SceneObject>::Load("Bubble");
  std::vector<SceneObject*> items;
  for (int i = 0; i < 10; ++i) items.push_back(&bubble.Instantiate({.parent = &pool, .inactive = true}));
  std::uint64_t before = 0;
  for (int i = -100; i < 10000; ++i) {
    if (i == 0) before = Memory::Allocations();
    SceneObject& item = *items[static_cast<std::size_t>(i + 100) % items.size()];
    item.GetTransform().SetPosition({1, 2, 3});
    item.SetParent(&rack);
    item.SetActive(true);
    if (i % 10 == 0) world.RunUpdates(), world.FreeDestroyed(), heard.clear();
    item.SetParent(&pool);
    item.SetActive(false);
  }
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
