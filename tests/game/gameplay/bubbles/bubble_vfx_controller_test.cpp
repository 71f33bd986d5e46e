#include "game/gameplay/bubbles/visuals/bubble_vfx_controller.h"

#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

TEST(BubbleVFXController, LightsABubbleFromTheLauncherToItsImpact) {
  const std::string endless =
      "Effect off +ParticlePoolItem\n  +ParticleSystem autoplay=no looping=yes rate=10\n";
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    . . . . 3 4 . . . . .)",
                    {{"gameplay/effects/ClusterBombFadeIn.tree", endless},
                     {"gameplay/effects/ClusterBombIdle.tree", endless},
                     {"gameplay/effects/ClusterBombTrail.tree", endless},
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
  const auto playing = [] {
    std::string names;
    Engine::World::Current().Visit(false, [&](const Engine::SceneObject& object) {
      if (object.Name() == "Effect" && object.Active()) names += '*';
      return true;
    });
    return names;
  };
  for (int use = 0; use < 2; ++use) {
    SCOPED_TRACE(use);
    auto& bubble = static_cast<Bubble&>(*level.Service().BubblePool().GetBubble(&data).bubble);
    const auto& lights = *bubble.Object().Get<BubbleVFXController>();
    const auto& pictures = *bubble.Object().Child("Graphics");
    bubble.PlacedOnLauncher();
    level.world.Play(0.1);
    EXPECT_FALSE(pictures.Active());
    EXPECT_EQ(playing(), "");
    level.world.Play(0.2);
    EXPECT_TRUE(lights.ParticeOfKindIsRunning(SpecialPFX::ClusterBombFadeIn));
    EXPECT_FALSE(lights.ParticeOfKindIsRunning(SpecialPFX::ClusterBombIdle));
    level.world.Play(0.3);
    EXPECT_TRUE(pictures.Active());
    EXPECT_EQ(playing(), "**") << "each effect must play once";
    bubble.OnLaunched().CallListeners({0, 1}, 3);
    EXPECT_EQ(playing(), "*") << "only the trail must play after the launch";
    if (use == 0) bubble.OnBubbleWasPlacedInRackAfterCollision().CallListeners();
    bubble.Despawn();
    EXPECT_EQ(playing(), "");
  }
}

}  // namespace
}  // namespace QIV::Gameplay
