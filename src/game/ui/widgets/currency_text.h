// A price: how much of what.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"

class CurrencyText : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CurrencyText>& d);
  /// Nothing is written for what costs nothing.
  void Initialize(const Engine::Asset<Engine::Sprite>& sprite, int price);

 private:
  Engine::Ref<Engine::Text> currencyAmountText;
  Engine::Ref<Engine::Image> currencyImage;
};
