#include "game/gameplay/bubbles/components/rainbow_bubble.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

ENGINE_REGISTER(BubbleComponentRainbowBubbleData, BubbleComponentRainbowBubble);

void BubbleComponentRainbowBubble::Created() {
  BubbleComponent::Created();
  bubble->AddImpactInfoProvider(this);
  bubble->OnLaunched().RegisterListener(Engine::Listen<&BubbleComponentRainbowBubble::Launched>(this));
}

/// Destroys the bubbles that the aim has marked, and shows a beam in the direction of the shot.
void BubbleComponentRainbowBubble::Launched(Engine::Vec2 direction, float) {
  const std::vector<IntVector2>& markedByAim =
      gameplayService->Launcher()->HexfieldsForLinearImpactWhichCouldBeHighlighted();
  for (const IntVector2 position : markedByAim)
    if (rack->DestroyBubbleAtPositionIfPossible(position.x, position.y)) {
      const RackHexField* field = rack->Item(position.x, position.y);
      if (!field->CurrentBubble())  // a protected bubble takes the hit and stays
        gameplayService->BubblePool().GetSpecialPFX(victimParticle, *field);  // also shows the effect
    }
  if (auto* beam = gameplayService->BubblePool().GetSpecialPFX(beamParticle, GetTransform().Position()))
    // The beam's template points up. Turns it anticlockwise by the angle from there to `direction`.
    beam->Object().GetTransform().SetRotation(
        glm::angleAxis(std::atan2(-direction.x, direction.y), Engine::Vec3(0, 0, 1)));
  Audio::PlaySound(Audio::AudioActionNames::PlayPowerUpRainbowExplosionSound);
  bubble->Despawn();
}

}  // namespace QIV::Gameplay::BubbleComponents
