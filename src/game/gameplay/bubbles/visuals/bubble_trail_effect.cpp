#include "game/gameplay/bubbles/visuals/bubble_trail_effect.h"

#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(BubbleTrailEffect);

void BubbleTrailEffect::Describe(Engine::Description<BubbleTrailEffect>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&BubbleTrailEffect::trailEffectPool, &BubbleTrailEffect::launcher, &BubbleTrailEffect::rack>();
}

void BubbleTrailEffect::Created() { trailEffectPool->Initialize(); }

void BubbleTrailEffect::Started() {
  launcher->OnLaunchedWithInfo().RegisterListener(Listen<&BubbleTrailEffect::BubbleLaunched>(this));
  rack->OnBubbleHitRack().RegisterListener(Listen<&BubbleTrailEffect::BubbleHitRack>(this));
}

void BubbleTrailEffect::BubbleLaunched(BubbleInformation bubble) {
  auto& trail = trailEffectPool->Spawn(bubble.Position);
  trail.ParticleSystem().SetStartColour(bubble.Color);
  spawnedTrails.push_back({bubble.BubbleTransform, &trail});
}

/// Moves each trail with its bubble. The trail isn't a child of the bubble, so it can fade after the bubble
/// is gone.
void BubbleTrailEffect::LateUpdate() {
  std::erase_if(spawnedTrails, [](const BubbleAndTrailEffect& pair) {
    const bool isFlying = pair.bubble && pair.bubble->Active() && pair.trail;
    if (isFlying)
      pair.trail->GetTransform().SetPosition(pair.bubble->GetTransform().Position());
    else
      FadeOut(pair);
    return !isFlying;
  });
}

/// Lets the bubble's trail fade out.
void BubbleTrailEffect::BubbleHitRack(BubbleInformation bubble) {
  const auto trailOfBubble = std::find_if(spawnedTrails.begin(), spawnedTrails.end(), [&](auto& pair) {
    return pair.bubble == bubble.BubbleTransform.Get();
  });
  if (trailOfBubble == spawnedTrails.end()) {
    // The bubble is unknown. Removes all trails, so that none stays behind.
    trailEffectPool->DespawnAll();
    spawnedTrails.clear();
    return;
  }
  FadeOut(*trailOfBubble);
  spawnedTrails.erase(trailOfBubble);
}

/// Lets the trail fade where it is. It returns to its pool after its last particle.
void BubbleTrailEffect::FadeOut(const BubbleAndTrailEffect& pair) {
  if (pair.trail) pair.trail->ParticleSystem().Stop();
}

}  // namespace QIV::Gameplay
