#include "game/core/pools/pool.h"

#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "engine/scene/world.h"

namespace Vexo::PoolSystem {
namespace {

std::string out;

struct Item : ScenePoolItem, IPoolable {
  static void Describe(Engine::Description<Item>& d) { d.Base<ScenePoolItem>(); }
  void InitializeOnAddedToPool() override { out += "made "; }
  void Created() override {
    ScenePoolItem::Created();
    out += "created ";
  }
  void Enabled() override { out += "on "; }
  void Disabled() override { out += "off "; }
  void Spawned() override { out += "spawned "; }
  void Despawned() override { out += Object().Active() ? "despawned " : "too late "; }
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
    out.clear();
  }
  std::string Said() { return std::exchange(out, {}); }
  Engine::World& world = Engine::World::Current();
  ItemPool& pool = world.Make("pool").Add<ItemPool>();
};

TEST_F(ScenePoolTest, ItemsComeAndGoInTheirOrder) {
  Item& a = pool.Spawn({1, 2, 0});
  EXPECT_EQ(Said(), "created on spawned ");
  EXPECT_EQ(a.GetTransform().Position(), Engine::Vec3(1, 2, 0));
  EXPECT_EQ(a.Object().Parent(), nullptr);
  a.Despawn();
  EXPECT_EQ(Said(), "despawned off ") << "listeners must be called before the item is deactivated";
  EXPECT_EQ(a.Object().Parent(), &pool.Object());
  a.Despawn();
  EXPECT_EQ(pool.InactiveItemCount(), 1) << "despawning an item twice must return it to the pool once";
  EXPECT_EQ(&pool.SpawnAsleep(), &a);
  EXPECT_FALSE(a.Object().Active());
  EXPECT_EQ(pool.ActiveItemCount(), 1);
}

TEST_F(ScenePoolTest, GrowsByItsSizeAndAtMostBy64) {
  std::vector<int> sizes;
  for (int i = 0; i < 200; ++i) {
    pool.Spawn();
    const int size = pool.ActiveItemCount() + pool.InactiveItemCount();
    if (sizes.empty() || sizes.back() != size) sizes.push_back(size);
  }
  EXPECT_EQ(sizes, (std::vector{1, 2, 4, 8, 16, 32, 64, 128, 192, 256}));
  pool.DespawnAll();
  EXPECT_EQ(pool.ActiveItemCount(), 0);
  auto use = [&] {
    for (int i = 0; i < 1000; ++i) pool.Spawn().Despawn();
    world.RunEarlyUpdates();
    out.clear();
  };
  use();
  const auto before = Engine::Memory::Allocations();
  use();
  EXPECT_EQ(Engine::Memory::Allocations(), before);
}

TEST_F(ScenePoolTest, WithoutTemplateItSaysWhichPoolItWas) {
  Engine::Log::Quiet(true);
  auto& empty = world.Make("lonely").Add<SimpleSceneObjectPool>();
  try {
    empty.Spawn();
    FAIL();
  } catch (const std::logic_error& e) {
    EXPECT_NE(std::string(e.what()).find("lonely"), std::string::npos);
  }
}

TEST_F(ScenePoolTest, ForgetsItemsThatAreDestroyedWithTheirParent) {
  for (int round = 0; round < 10; ++round) {
    Engine::SceneObject& island = world.Make("island");
    pool.Spawn(&island);
    Item& survivor = pool.Spawn();
    Engine::Destroy(&island);
    world.FreeDestroyed();
    ASSERT_EQ(pool.ActiveItemCount(), 1);
    EXPECT_EQ(&pool.GetActiveItemByIndex(0), &survivor);
    pool.DespawnAll();
  }
  EXPECT_LE(pool.InactiveItemCount(), 2) << "the pool must replace lost items, but add no more";
}

TEST(PlainPool, TellsAPoolableItemOfItsComingAndGoing) {
  struct Counted : PoolItem, IPoolable {
    void Spawned() override { calls += 's'; }
    void Despawned() override { calls += 'd'; }
    std::string calls;
  };
  Pool<Counted> pool;
  pool.Initialize();
  pool.Spawn().Despawn();
  EXPECT_EQ(pool.Spawn().calls, "sds");
}

}  // namespace
}  // namespace Vexo::PoolSystem
