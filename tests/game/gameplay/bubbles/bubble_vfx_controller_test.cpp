/*
 * Takes a pooled bubble by hand through its life, from the launcher to its end, and checks at each
 * stage which effects play and whether its picture shows. Replaced templates give the Wheel bubble
 * a controller with known times. One pass ends with a hit on the rack, the other without.
 */
#include "game/gameplay/bubbles/visuals/bubble_vfx_controller.h"

#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

// In the launcher, the bubble itself appears after half a second. Its effects start before that, at the times
// in `timeOffset`.
TEST(BubbleVFXController, PlaysABubblesEffectsFromTheLauncherToItsImpact) {
  using enum SpecialPFX;
  // The effect neither starts nor ends by itself, so whatever is counted was started on purpose,
  // and goes only when it is stopped.
  const std::string endlessEffect =
      "Effect off +ParticlePoolItem\n  +ParticleSystem autoplay=no looping=yes rate=10\n";
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . .
    1 . . . . . . . . . .)",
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
  // Lists a kind as often as it plays, in the fixed order below, so an effect that was started
  // twice fails the comparison.
  const auto playingEffects = [&level] {
    std::vector<SpecialPFX> playing;
    for (const SpecialPFX kind :
         {ClusterBombFadeIn, ClusterBombIdle, ClusterBombTrail, ClusterBombExplosionRadius1})
      playing.insert(playing.end(), static_cast<std::size_t>(level.CountEffects(kind)), kind);
    return playing;
  };
  using Effects = std::vector<SpecialPFX>;
  BubbleData data(BubbleType::Wheel);
  for (const bool hitsRack : {true, false}) {  // or leaves the level before
    SCOPED_TRACE(hitsRack);
    auto& bubble = static_cast<Bubble&>(*level.Service().BubblePool().GetBubble(&data).bubble);
    const Engine::SceneObject& graphics = *bubble.Object().Child("Graphics");
    bubble.PlacedOnLauncher();
    // The checks come 0.1, 0.3 and 0.6 seconds after placement: before the first effect at 0.2,
    // between it and the idle effect at 0.4, and after the picture appears at 0.5.
    level.world.Play(0.1);
    EXPECT_FALSE(graphics.Active());
    EXPECT_EQ(playingEffects(), Effects{});
    level.world.Play(0.2);
    EXPECT_EQ(playingEffects(), Effects{ClusterBombFadeIn});
    level.world.Play(0.3);
    EXPECT_TRUE(graphics.Active());
    EXPECT_EQ(playingEffects(), (Effects{ClusterBombFadeIn, ClusterBombIdle}));

    bubble.OnLaunched().CallListeners(/*direction=*/{0, 1}, /*power=*/3);
    EXPECT_EQ(playingEffects(), Effects{ClusterBombTrail});
    // Without this call the bubble ends in flight: its trail must stop all the same, but nothing
    // may explode.
    if (hitsRack) bubble.OnBubbleWasPlacedInRackAfterCollision().CallListeners();
    bubble.Despawn();
    EXPECT_EQ(playingEffects(), hitsRack ? Effects{ClusterBombExplosionRadius1} : Effects{});
    level.world.Play(5);  // the explosion ends by itself
  }
}

}  // namespace
}  // namespace QIV::Gameplay
