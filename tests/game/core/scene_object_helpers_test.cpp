/*
 * Checks small helpers for scene objects: keeping an offset to a parent, mirroring the active
 * state, grouping new objects by type, and fading a pooled item's material. Each test builds its
 * own world and sets the helpers up in it.
 */
#include "game/core/scene_object_helpers.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/render/material.h"
#include "game/core/pools/dynamic_objects.h"
#include "game/core/pools/pooled_item_fade_helper.h"
#include "game/core/time/time.h"

namespace Vexo {
namespace {

TEST(SceneObjectHelpers, KeepAnOffsetToTheParentAndMirrorTheActiveState) {
  Engine::TestWorld world;
  auto& parent =
      world.Place("Parent\n  Kept +KeepRelativePositionToParent +MirrorActiveState target=../Other\n  Other");
  Engine::SceneObject& kept = *parent.Child("Kept");
  kept.GetTransform().SetPosition({1, 0, 0});
  // This frame must come before the parent moves, so that the offset of 1,0,0 is taken from the
  // starting positions.
  world.Step();
  parent.GetTransform().SetLocalAngles({0, 0, 90});  // must not turn the offset
  parent.GetTransform().SetPosition({5, 5, 0});
  world.Step();
  // Had the offset turned with the parent, it would be 0,1,0 and the object would be at 5,6,0.
  EXPECT_NEAR(glm::distance(kept.GetTransform().Position(), Engine::Vec3(6, 5, 0)), 0, 1e-4);

  kept.SetActive(false);
  EXPECT_FALSE(parent.Child("Other")->ActiveSelf());
}

TEST(DynamicObjects, PutsObjectsOfOneTypeUnderOneParent) {
  Engine::TestWorld world;
  auto& made = DynamicObjects::Instance().CreateEmptyWithComponent<MirrorActiveState>("a");
  EXPECT_EQ(made.Object().Parent()->Name(), "Vexo.MirrorActiveStates");
  EXPECT_EQ(DynamicObjects::Instance().CreateEmpty<MirrorActiveState>("b").Parent(), made.Object().Parent());
}

TEST(PooledItemFadeHelper, FadesAMaterialWhileItsItemIsOutOfThePool) {
  Engine::TestWorld world({{"Glow.tree", "+Material shader=tinted _TintColor=#ffffff"}});
  TimeManager::Instance();
  auto& object = world.Place(
      "Spark +ScenePoolItem +PooledItemFadeHelper poolItem=. material=Glow nameOfField=_TintColor "
      "targetFadeValue=0.5");
  const auto& fade = *object.Get<PoolSystem::PooledItemFadeHelper>();
  auto& item = *object.Get<PoolSystem::ScenePoolItem>();
  // No pool is involved here, so the test calls the item's listeners itself.
  item.OnSpawn().CallListeners();
  // Ten frames, though the fade needs only three, so this also shows that the alpha stays where it
  // stopped and isn't set back to 0.5.
  world.Play(/*seconds=*/2, /*frameLength=*/0.2);
  // Alpha falls by 1 in a second, so by 0.2 in each frame: 1, 0.8, 0.6, 0.4. There it has passed its target.
  EXPECT_NEAR(fade.CurrentColor().a, 0.4, 1e-4);

  item.OnDespawned().CallListeners();
  EXPECT_EQ(fade.CurrentColor().a, 1) << "back in its pool, the item must get its old alpha again";
}

}  // namespace
}  // namespace Vexo
