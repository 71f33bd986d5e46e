// A price: an amount, and the picture of its currency.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"

class CurrencyText : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CurrencyText>& d);
  /// A price of 0 shows no number.
  void Initialize(const Engine::Asset<Engine::Sprite>& sprite, int price);

 private:
  Engine::Ref<Engine::Text> currencyAmountText;
  Engine::Ref<Engine::Image> currencyImage;
};
