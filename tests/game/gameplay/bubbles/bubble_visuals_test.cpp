#include "engine/render/sprite_renderer.h"
#include "game/gameplay/bubbles/visuals/bubble_impact_animator.h"
#include "game/gameplay/bubbles/visuals/bubble_trail_effect.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

TEST(BubbleVisuals, FollowAShotFromTheLauncherIntoTheRack) {
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    . . . . 3 4 . . . . .)");
  const auto& trails = *Engine::World::Current().Find<BubbleTrailEffect>();
  const auto layerOf = [](const IBubble& bubble) {
    return bubble.GetBubbleComponentInChildren<Engine::SpriteRenderer>()->SortingLayer();
  };
  const int rackLayer = layerOf(*level.Field(0, 0).CurrentBubble());
  const auto offsetOf = [&](int column, int row) {
    const auto* pictures =
        level.Field(column, row).CurrentBubble()->GetBubbleComponentInChildren<BubbleImpactAnimator>();
    return glm::length(pictures->GetTransform().LocalPosition());
  };
  int most = 0;
  float moved = 0;
  level.EachFrame = [&] {
    most = std::max(most, trails.Count());
    moved = std::max(moved, offsetOf(4, 1));
  };
  for (int shot = 0; shot < 2; ++shot) {
    SCOPED_TRACE(shot);
    most = 0, moved = 0;
    IBubble& bubble = level.Service().LauncherOfLevel().ActiveBubble()->AsBubble();
    EXPECT_GT(layerOf(bubble), rackLayer) << "over the rack";
    level.ShootAt(1 + shot % 2, 0);
    EXPECT_EQ(most, 1);
    EXPECT_EQ(trails.Count(), 0);
    EXPECT_EQ(layerOf(bubble), rackLayer);
    EXPECT_GT(moved, 0.05f);
    level.world.Play(0.7);
    EXPECT_EQ(offsetOf(4, 1), 0);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
