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

// Shared by all the Actors of the program, so it holds the order of callbacks across objects,
// which is what the tests compare. It outlives a single test and has to be emptied between uses.
std::string actorLog;
/// Makes no temporary strings, as some tests count allocations.
void LogActor(const SceneObject& actor, std::string_view what) {
  // The separator goes in front of each entry but the first, so an expected text never ends in a
  // comma.
  if (!actorLog.empty()) actorLog += ", ";
  actorLog += actor.Name();
  actorLog += what;
}

// Writes its callbacks to actorLog. The partner shows whether references are already filled in
// when Created() runs, while prop and props make one content file depend on others.
struct Actor : Behaviour {
  static void Describe(Description<Actor>& d) {
    d.Base<Behaviour>().Fields<&Actor::partner, &Actor::prop, &Actor::props>();
  }
  void Created() override {
    // The partner is tested before its object is asked for, so an Actor without one, such as
    // Hamlet, logs just " created".
    LogActor(Object(), partner && partner->Object().Active() ? " created beside partner" : " created");
  }
  void Enabled() override { LogActor(Object(), " enabled"); }
  void Destroyed() override { LogActor(Object(), " destroyed"); }
  Ref<Actor> partner;
  Template<SceneObject> prop;
  std::vector<Template<SceneObject>> props;
};
/// Sleeps while it loads.
struct Slow : Behaviour {
  // The text after ms= goes to Sleep() and isn't stored in a field. The time is therefore spent
  // while the template is read, not when objects are made from it.
  static void Describe(Description<Slow>& d) { d.Base<Behaviour>().ContentReader<&Slow::Sleep>("ms"); }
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
    actorLog.clear();
    // Romeo and Juliet refer to each other, so one of them needs a partner that comes later in the
    // file. Cordelia is nowhere in Wrong.tree, which makes that scene fail to load.
    Assets::AddText({{"RomeoAndJuliet.tree", "Romeo +Actor partner=/Juliet\nJuliet +Actor partner=/Romeo\n"},
                     {"OnlyHamlet.tree", "Hamlet +Actor\n"},
                     {"Wrong.tree", "Lear +Actor partner=/Cordelia\n"}});
  }
  // One turn of the game loop. Scenes change first, so the updates of the same frame already run
  // on the new objects, and destroyed objects are freed last.
  void Frame() {
    StepScenes();
    world.RunEarlyUpdates();
    world.RunUpdates();
    world.RunLateUpdates();
    world.FreeDestroyed();
  }
  /// Returns what has happened to the actors since the last call of TakeLog().
  std::string TakeLog() { return std::exchange(actorLog, {}); }
  World& world = World::Current();
};

TEST_F(Scenes, ReplaceTheCurrentOneAtTheStartOfAFrame) {
  LoadScene("RomeoAndJuliet");
  // LoadScene() creates nothing by itself: the objects appear in the next StepScenes().
  EXPECT_EQ(TakeLog(), "");
  Frame();
  EXPECT_EQ(TakeLog(),
            "Romeo created beside partner, Juliet created beside partner, Romeo enabled, Juliet enabled")
      << "Created() must find the scene's other objects in place";
  EXPECT_EQ(world.ActiveScene().Name(), "RomeoAndJuliet");
  // From here on Juliet no longer goes away with her scene, which is why the next log has "Romeo
  // destroyed" but no entry for her.
  world.KeepForever(*world.FindByName("Juliet"));
  LoadScene("OnlyHamlet");
  Frame();
  EXPECT_EQ(TakeLog(), "Romeo destroyed, Hamlet created, Hamlet enabled")
      << "the old scene must be destroyed before the new one starts";
  EXPECT_TRUE(world.FindByName("Juliet")) << "KeepForever must keep an object over the change of scenes";
  EXPECT_EQ(world.Scenes().size(), 2u) << "OnlyHamlet, and the scene of the objects that are kept forever";

  Log::Quiet(true);
  // Keeps a string of its own for each logged line, so that the lines can be compared after the
  // frame is over.
  struct LogReader : Tracked {
    void Read(const LogLine& line) { lines.push_back(line.text); }
    std::vector<std::string> lines;
  } reader;
  Log::OnLine().Add(Listen<&LogReader::Read>(&reader));
  LoadScene("Wrong");  // refers to a missing object
  LoadScene("None");   // doesn't exist
  Frame();
  EXPECT_EQ(reader.lines, (std::vector<std::string>{"Wrong.tree:1: the scene has no top object \"Cordelia\"",
                                                    "there is no scene \"None\""}));
  EXPECT_TRUE(world.FindByName("Hamlet")) << "a scene with mistakes must not replace the current one";
}

TEST_F(Scenes, LoadedInTheBackgroundWaitForAddWhenLoaded) {
  SceneLoad load = LoadSceneInBackground("RomeoAndJuliet", SceneMode::Add);
  EXPECT_EQ(load.Progress(), 0);
  // Two frames are given although the file is tiny: without AddWhenLoaded(), further frames must
  // not add the scene.
  Frame(), Frame();
  EXPECT_EQ(load.Progress(), 0.9f) << "a loaded scene that hasn't been added stays at 0.9";
  EXPECT_EQ(TakeLog(), "");
  load.AddWhenLoaded();
  Frame();
  EXPECT_TRUE(load.Done());
  EXPECT_EQ(load.Progress(), 1);
  EXPECT_EQ(TakeLog(),
            "Romeo created beside partner, Juliet created beside partner, Romeo enabled, Juliet enabled");
  EXPECT_EQ(world.ActiveScene().Name(), "Main") << "an added scene must not become active by itself";

  // Both requests are made before the next frame, when a loaded scene and a wanted one share the
  // name. The unloading applies to the scene that was there at the time of the call.
  UnloadScene("RomeoAndJuliet");
  load = LoadSceneInBackground("RomeoAndJuliet", SceneMode::Add);
  load.AddWhenLoaded();
  // The limit of 100 turns a load that never finishes into a failed test instead of an endless
  // one.
  for (int i = 0; i < 100 && !load.Done(); ++i) Frame();  // a busy machine needs more than one
  EXPECT_EQ(TakeLog(),
            "Romeo destroyed, Juliet destroyed, Romeo created beside partner, Juliet created beside partner, "
            "Romeo enabled, Juliet enabled")
      << "UnloadScene must unload the old scene of that name, not the new one";
  // Carried out only in the next Frame(), so its two "destroyed" entries turn up in the last log
  // of this test.
  UnloadScene("RomeoAndJuliet");

  // a scene that is unloaded before it has been added
  SceneLoad never = LoadSceneInBackground("OnlyHamlet", SceneMode::Add);
  // Cancels the load that is still under way, so its handle ends as failed and not as done.
  UnloadScene("OnlyHamlet");
  Frame(), Frame();
  EXPECT_TRUE(never.Failed());
  EXPECT_EQ(TakeLog(), "Romeo destroyed, Juliet destroyed")
      << "only RomeoAndJuliet, unloaded before, may log anything: Hamlet was never created";
}

TEST_F(Scenes, LoadForOnlyAFewMillisecondsOfEachFrame) {
  // Each of these 20 templates takes 3 ms to load. The scene names ten of them, and the template "Nested",
  // which a field of the scene refers to, names the others.
  std::map<std::string, std::string> files;
  std::string scene, props;
  for (int i = 0; i < 20; ++i) {
    const std::string name = "Prop" + std::to_string(i);
    files[name + ".tree"] = name + " +Slow ms=3\n";
    // Prop0 to Prop9 become objects of the scene, as in "Copy0 from=Prop0". Prop10 to Prop19 go
    // into the list of Nested and are reached only through it.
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
  // Calls StepScenes() alone, so that no updates take part. 0.9 is as far as a scene gets before
  // it may be added.
  for (; load.Progress() < 0.9f && frames < 100; ++frames) {
    StepScenes();
    EXPECT_GE(load.Progress(), progress);
    progress = load.Progress();
  }
  // A frame begins no further template after 4 ms, so it loads two of 3 ms each. That makes 20 / 2 = 10
  // frames, or some more on a busy machine.
  EXPECT_GE(frames, 8) << "loading must be spread over frames";
  // With 3 ms gone, a frame still begins a second template and ends at about 6 ms. One template
  // per frame would take 20 frames, so 25 leaves a little room for a slow machine.
  EXPECT_LE(frames, 25) << "a frame must use its time for loading";
  load.AddWhenLoaded();
  Frame();
  EXPECT_TRUE(load.Done());
  // Reads through the templates themselves, without making objects from them: Last refers to
  // Nested, whose list holds Prop10 to Prop19.
  EXPECT_EQ(world.FindByName("Last")->Get<Actor>()->prop->Get<Actor>()->props.size(), 10u);
}

TEST_F(Scenes, LeaveNoMemoryInUseWhenTheyAreUnloaded) {
  // Prop is used both as a field's template and as the source of Hut, and there are references to
  // a parent and to another top object. Unloading has to let go of all of these.
  const std::map<std::string, std::string> files{
      {"Prop", "Prop +Actor\n  Part +Actor partner=..\n"},
      {"Island", "Island +Actor prop=Prop partner=/Hut\nHut from=Prop\n"}};
  BundleWriter writer;
  for (auto& [path, text] : files)
    writer.Add(path, path + ".tree", AssetKind::Text, std::as_bytes(std::span(text.data(), text.size())));
  const std::string file = Files::DataFolder() + "/island";
  ASSERT_TRUE(writer.Write(file));
  // The first 32 hex digits stand for the first 16 bytes of the digest, taken from the file as it
  // was written.
  const std::string hash = Crypto::Hex(Crypto::Sha256(*Files::Read(file))).substr(0, 32);
  std::size_t heapAfterWarmUp = 0;
  for (int round = 1; round <= 70; ++round) {
    const BundleOpening bundle = Bundle::Open(file, hash);
    Frame();
    ASSERT_TRUE(bundle.Get());
    SceneLoad load = LoadSceneInBackground("Island", SceneMode::Add);
    load.AddWhenLoaded();
    for (int frames = 0; !load.Done() && frames < 100; ++frames) Frame();
    EXPECT_TRUE(world.FindByName("Hut"));
    // The scene is unloaded before its bundle is closed, and the frames that follow carry this
    // out. Only then must the handle of the bundle be empty.
    UnloadScene("Island");
    bundle.Get()->Close();
    Frame(), Frame();
    EXPECT_FALSE(bundle.Get());
    // Without this the log would grow with each round and be counted as memory that the scenes
    // keep.
    actorLog.clear();
    // Only round 25 goes on to measure the heap, which leaves rounds 26 to 70, 45 in all, for the
    // comparison.
    if (round != 25) continue;
    // By now, all tables have grown to their size. The list of known bundles has to be written first.
    Files::WhenSaved().wait();
    heapAfterWarmUp = Memory::HeapInUse();
  }
  // The 1024 bytes of slack make less than 23 bytes a round, so even a small block lost in each
  // round is noticed.
  EXPECT_LE(Memory::HeapInUse(), heapAfterWarmUp + 1024) << "45 more rounds must not need more memory";
}

TEST(Pools, ObjectsAreTakenOutAndPutBackWithoutAllocating) {
  World& world = World::Current();
  Assets::AddText(
      {{"Bubble.tree", "Bubble +Actor\n  Skin +Actor partner=..\n    Shine +Actor\n  Spark off +Actor\n"}});
  SceneObject& pool = world.Make("pool");
  SceneObject& rack = world.Make("rack");
  const auto bubble = Template<SceneObject>::Load("Bubble");
  std::vector<SceneObject*> items;
  for (int i = 0; i < 10; ++i) items.push_back(&bubble.Instantiate({.parent = &pool, .inactive = true}));
  std::uint64_t allocationsBefore = 0;
  constexpr int warmUp = 100;
  // With ten items, the first 100 turns use each item ten times before counting begins. The 10000
  // turns after that must work with the memory obtained by then.
  for (int i = 0; i < warmUp + 10000; ++i) {
    if (i == warmUp) allocationsBefore = Memory::Allocations();
    SceneObject& item = *items[static_cast<std::size_t>(i) % items.size()];
    item.GetTransform().SetPosition({1, 2, 3});
    item.SetParent(&rack);
    item.SetActive(true);
    // Clearing the log keeps its buffer, which has reached its full length during the warm-up, so
    // logging doesn't allocate later on.
    if (i % 10 == 0) world.RunUpdates(), world.FreeDestroyed(), actorLog.clear();
    item.SetParent(&pool);
    item.SetActive(false);
  }
  // An exact comparison: a single allocation in 10000 turns is a failure.
  EXPECT_EQ(Memory::Allocations(), allocationsBefore);
}

}  // namespace
}  // namespace Engine
