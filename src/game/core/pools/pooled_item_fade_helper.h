#pragma once
#include "engine/render/material.h"
#include "game/core/pools/pool_item.h"

namespace Vexo::PoolSystem {

/// Fades the colour of a material in or out when a pool item is spawned. Alpha changes by 1 per second of
/// gameplay time.
class PooledItemFadeHelper : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PooledItemFadeHelper>& d);

  /// Throws std::invalid_argument if the material has no colour with the name `nameOfField`.
  Engine::Colour CurrentColor() const;
  void SetAlpha(float newAlpha);
  void StartFading();
  /// Restores the alpha that the material had when this was created.
  void ResetFading();

  void Created() override;
  void Update() override;

 private:
  bool ReachedTarget() const;

  bool fadeIn = false;
  float targetFadeValue = 0;
  std::string nameOfField;
  Engine::Asset<Engine::Material> material;
  Engine::Ref<IPoolItem> poolItem;

  float originalAlpha = -1;
  bool startFading = false;  // whether it is fading now
};

}  // namespace Vexo::PoolSystem
