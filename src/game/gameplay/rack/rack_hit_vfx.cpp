/*
 * One effect object serves every hit: each hit event moves, tints and restarts it, so a new hit
 * cuts short a flash that is still playing.
 */
#include "game/gameplay/rack/rack_hit_vfx.h"

#include "game/gameplay/contracts/i_rack.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(RackHitVFX);

void RackHitVFX::Describe(Engine::Description<RackHitVFX>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&RackHitVFX::rack, &RackHitVFX::rackHit, &RackHitVFX::rackHitAnimationRoot>()
      .Operations<&RackHitVFX::RackHitAnimationOver>();
}

void RackHitVFX::Started() {
  rack->OnBubbleHitRack().RegisterListener(Engine::Listen<&RackHitVFX::ShowHit>(this));
}

void RackHitVFX::ShowHit(BubbleInformation shot) {
  rackHitAnimationRoot->SetActive(false);  // so that the animation restarts below
  // Place and colour change while the object is inactive, so the flash never starts with those of
  // the previous hit.
  rackHitAnimationRoot->GetTransform().SetPosition(shot.Position);
  rackHit->SetStartColour(shot.Color);
  rackHitAnimationRoot->SetActive(true);
}

}  // namespace QIV::Gameplay
