#include "game/gameplay/bubbles/visuals/bubble_vfx_controller.h"

#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

// In the launcher, the first effect starts after 0.2 seconds and the idle one after 0.4. The bubble itself
// appears after 0.5.
TEST(BubbleVFXController, PlaysABubblesEffectsFromTheLauncherToItsImpact) {
  const std::string endlessEffect =
      "Effect off +ParticlePoolItem\n  +ParticleSystem autoplay=no looping=yes rate=10\n";
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    . . . . 3 4 . . . . .)",
                    {{"gameplay/effects/ClusterBombFadeIn.tree", endlessEffect},
                     {"gameplay/effects/ClusterBombIdle.tree", endlessEffect},
                     {"gameplay/effects/ClusterBombTrail.tree", endlessEffect},
                     {"gameplay/bubbles/Wheel.tree", R"(Wheel from=gameplay/Bubble
  +Bubble
  +BubbleVFXController bubbleVisuals=Graphics timeTillBubbleAppears=0.5
    introductionParticles
      - particle=ClusterBombFadeIn timeOffset=0.2
    idleParticle particle=ClusterBombIdle timeOffset=0.4
    trailParticle particle=ClusterBombTrail
    explosionParticle particle=ClusterBombExplosionRadius1
)"}});
  BubbleData data(BubbleType::Wheel);
  const auto countPlayingEffects = [] {
    int count = 0;
    Engine::World::Current().Visit(false, [&](const Engine::SceneObject& object) {
      count += object.Name() == "Effect" && object.Active();
      return true;
    });
    return count;
  };
  for (const bool hitsRack : {true, false}) {  // or leaves the level before
    SCOPED_TRACE(hitsRack);
    auto& bubble = static_cast<Bubble&>(*level.Service().BubblePool().GetBubble(&data).bubble);
    const auto& effects = *bubble.Object().Get<BubbleVFXController>();
    const auto& graphics = *bubble.Object().Child("Graphics");
    bubble.PlacedOnLauncher();
    level.world.Play(0.1);
    EXPECT_FALSE(graphics.Active());
    EXPECT_EQ(countPlayingEffects(), 0);
    level.world.Play(0.2);
    EXPECT_TRUE(effects.ParticeOfKindIsRunning(SpecialPFX::ClusterBombFadeIn));
    EXPECT_FALSE(effects.ParticeOfKindIsRunning(SpecialPFX::ClusterBombIdle));
    level.world.Play(0.3);
    EXPECT_TRUE(graphics.Active());
    EXPECT_EQ(countPlayingEffects(), 2) << "each effect must play once";
    bubble.OnLaunched().CallListeners({0, 1}, 3);
    EXPECT_EQ(countPlayingEffects(), 1) << "only the trail must play after the launch";
    if (hitsRack) bubble.OnBubbleWasPlacedInRackAfterCollision().CallListeners();
    bubble.Despawn();
    EXPECT_EQ(countPlayingEffects(), 0);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
