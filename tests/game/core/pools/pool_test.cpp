/*
 * Checks the order in which a pool calls its items, how it grows, and how it copes with a missing
 * template or destroyed items. The scene tests share a fixture whose pool starts with one item,
 * and the items write each call into one string at file scope, which the tests compare and empty.
 * The last test covers the pool for plain objects, which needs no scene.
 */
#include "game/core/pools/pool.h"

#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "engine/scene/world.h"

namespace Vexo::PoolSystem {
namespace {

std::string calls;

struct Item : ScenePoolItem, IPoolable {
  static void Describe(Engine::Description<Item>& d) { d.Base<ScenePoolItem>(); }
  void InitializeOnAddedToPool() override { calls += "InitializeOnAddedToPool "; }
  void Created() override {
    ScenePoolItem::Created();
    calls += "Created ";
  }
  void Enabled() override { calls += "Enabled "; }
  void Disabled() override { calls += "Disabled "; }
  void Spawned() override { calls += "Spawned "; }
  // Looks at the object's state during the call, so a pool that deactivates the item first gives a
  // different text.
  void Despawned() override { calls += Object().Active() ? "Despawned " : "Despawned too late "; }
};
struct ItemPool : ScenePool<Item> {
  static void Describe(Engine::Description<ItemPool>& d) { d.Base<ScenePool>(); }
};

class ScenePoolTest : public testing::Test {
 protected:
  void SetUp() override {
    Engine::SceneObject& original = world.Make("item");
    original.SetActive(false);
    pool.Initialize(original.Add<Item>(), 1);
    // Drops what was logged while the pool was being set up, and what an earlier test left in the
    // shared string.
    calls.clear();
  }
  /// Returns which functions of the item were called since the last time.
  std::string TakeCalls() { return std::exchange(calls, {}); }
  // Must stay above `pool`, whose initializer uses it.
  Engine::World& world = Engine::World::Current();
  ItemPool& pool = world.Make("pool").Add<ItemPool>();
};

TEST_F(ScenePoolTest, AnItemIsActiveWhileItIsOutOfThePoolAndIsUsedAgain) {
  Item& a = pool.Spawn(/*position=*/{1, 2, 0});
  // Created comes only with the first spawn, as the template is inactive and so the pooled item
  // had not been active before.
  EXPECT_EQ(TakeCalls(), "Created Enabled Spawned ");
  EXPECT_EQ(a.GetTransform().Position(), Engine::Vec3(1, 2, 0));
  EXPECT_EQ(a.Object().Parent(), nullptr);
  a.Despawn();
  EXPECT_EQ(TakeCalls(), "Despawned Disabled ") << "Despawned must come before the item is deactivated";
  EXPECT_EQ(a.Object().Parent(), &pool.Object());
  a.Despawn();
  EXPECT_EQ(pool.InactiveItemCount(), 1) << "despawning an item twice must return it to the pool once";
  EXPECT_EQ(&pool.SpawnInactive(), &a);
  EXPECT_FALSE(a.Object().Active()) << "SpawnInactive must not activate the item";
  // An item counts as active when it is out of the pool, even if its object is inactive.
  EXPECT_EQ(pool.ActiveItemCount(), 1);
}

TEST_F(ScenePoolTest, DoublesItsSizeButAddsAtMost64ItemsAtOnce) {
  std::vector<int> sizes;
  for (int i = 0; i < 200; ++i) {
    pool.Spawn();
    const int size = pool.ActiveItemCount() + pool.InactiveItemCount();
    if (sizes.empty() || sizes.back() != size) sizes.push_back(size);
  }
  // Nothing is despawned in the loop, so the pool has to grow. From 64 it still doubles to 128,
  // but from there it adds 64 instead of 128. The 193rd spawn makes it 256.
  EXPECT_EQ(sizes, (std::vector{1, 2, 4, 8, 16, 32, 64, 128, 192, 256}));
  pool.DespawnAll();
  EXPECT_EQ(pool.ActiveItemCount(), 0);

  const auto spawnAndDespawnOften = [&] {
    for (int i = 0; i < 1000; ++i) pool.Spawn().Despawn();
    world.RunEarlyUpdates();
    calls.clear();
  };
  // A first round to warm up: it also lets the string of calls grow, so that its appends need no
  // new memory in the measured round.
  spawnAndDespawnOften();
  const auto before = Engine::Memory::Allocations();
  spawnAndDespawnOften();
  EXPECT_EQ(Engine::Memory::Allocations(), before) << "a pool that has grown must allocate nothing";
}

TEST_F(ScenePoolTest, AnExceptionNamesThePoolThatHasNoTemplate) {
  Engine::Log::Quiet(true);
  auto& empty = world.Make("lonely").Add<SimpleSceneObjectPool>();
  try {
    empty.Spawn();
    FAIL();
  } catch (const std::logic_error& e) {
    EXPECT_NE(std::string(e.what()).find("lonely"), std::string::npos);
  }
}

TEST_F(ScenePoolTest, ForgetsItemsThatWereDestroyedWithTheirParent) {
  for (int round = 0; round < 10; ++round) {
    Engine::SceneObject& island = world.Make("island");
    pool.Spawn(&island);
    Item& survivor = pool.Spawn();
    Engine::Destroy(&island);
    world.FreeDestroyed();
    // Stops the test if the count is wrong, because the next line needs an item at index 0.
    ASSERT_EQ(pool.ActiveItemCount(), 1);
    EXPECT_EQ(&pool.GetActiveItemByIndex(0), &survivor);
    pool.DespawnAll();
  }
  // Ten items were lost, but no more than two were ever out at once.
  EXPECT_LE(pool.InactiveItemCount(), 2) << "the pool must replace lost items, but add no more";
}

TEST(PlainPool, CallsSpawnedAndDespawnedOfItsItems) {
  // Its own `calls` hides the string at file scope, so the text belongs to one item and shows
  // whether that item was used again.
  struct Counted : PoolItem, IPoolable {
    void Spawned() override { calls += "Spawned "; }
    void Despawned() override { calls += "Despawned "; }
    std::string calls;
  };
  Pool<Counted> pool;
  pool.Initialize();
  pool.Spawn().Despawn();
  EXPECT_EQ(pool.Spawn().calls, "Spawned Despawned Spawned ") << "it must be the same item";
}

}  // namespace
}  // namespace Vexo::PoolSystem
