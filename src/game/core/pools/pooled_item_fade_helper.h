#pragma once
#include "engine/render/material.h"
#include "game/core/pools/pool_item.h"

namespace Vexo::PoolSystem {

/// Fades one colour of a material while a pooled item is out: by 1 in a second of the gameplay clock.
class PooledItemFadeHelper : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PooledItemFadeHelper>& d);

  /// Throws std::invalid_argument when the material has no colour of that name.
  Engine::Colour CurrentColor() const;
  void SetAlpha(float newAlpha);
  void StartFading();
  /// Back to the alpha that it found at first.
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
  bool startFading = false;
};

}  // namespace Vexo::PoolSystem
