/*
 * Moves the alpha of one material colour towards a target after a pool item spawns, and puts the
 * old alpha back when the item despawns. Created saves that alpha and registers for both events. A
 * spawn sets startFading, and Update then takes one step per call until the target is reached.
 */
#include "game/core/pools/pooled_item_fade_helper.h"

#include "game/core/time/time.h"

namespace Vexo::PoolSystem {

ENGINE_REGISTER(PooledItemFadeHelper);

void PooledItemFadeHelper::Describe(Engine::Description<PooledItemFadeHelper>& d) {
  using Self = PooledItemFadeHelper;
  d.Base<SceneBehaviour>()
      .Fields<&Self::fadeIn, &Self::targetFadeValue, &Self::nameOfField, &Self::material, &Self::poolItem>();
}

Engine::Colour PooledItemFadeHelper::CurrentColor() const {
  const int id = Engine::Material::Id(nameOfField);
  if (!material || !material->Has(id))
    throw std::invalid_argument("the field name you provided does not exist in the material");
  return material->GetColour(id);
}

void PooledItemFadeHelper::SetAlpha(float newAlpha) {
  Engine::Colour colour = CurrentColor();
  colour.a = newAlpha;
  material->Set(Engine::Material::Id(nameOfField), colour);
}

void PooledItemFadeHelper::StartFading() { startFading = !ReachedTarget(); }

void PooledItemFadeHelper::ResetFading() {
  SetAlpha(originalAlpha);
  startFading = false;
}

void PooledItemFadeHelper::Created() {
  originalAlpha = CurrentColor().a;
  poolItem->OnSpawn().RegisterListener(Engine::Listen<&PooledItemFadeHelper::StartFading>(this));
  poolItem->OnDespawned().RegisterListener(Engine::Listen<&PooledItemFadeHelper::ResetFading>(this));
}

void PooledItemFadeHelper::Update() {
  startFading = startFading && !ReachedTarget();
  const float alphaPerSecond = fadeIn ? 1 : -1;
  if (startFading) SetAlpha(CurrentColor().a + alphaPerSecond * Time::GamePlay::DeltaTime());
}

bool PooledItemFadeHelper::ReachedTarget() const {
  // Uses >= and <= because a step can carry the alpha past the target: when fading in to 1, a step
  // of 0.02 seconds from 0.99 gives 1.01.
  return fadeIn ? CurrentColor().a >= targetFadeValue : CurrentColor().a <= targetFadeValue;
}

}  // namespace Vexo::PoolSystem
