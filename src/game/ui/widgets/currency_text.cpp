/*
 * Fills the image and the text anew at each call.
 */
#include "game/ui/widgets/currency_text.h"

#include "game/ui/widgets/grouped_digits.h"

ENGINE_REGISTER(CurrencyText);

void CurrencyText::Describe(Engine::Description<CurrencyText>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&CurrencyText::currencyAmountText, &CurrencyText::currencyImage>();
}

void CurrencyText::Initialize(const Engine::Asset<Engine::Sprite>& sprite, int price) {
  currencyImage->SetSprite(sprite);
  // Negative prices also give an empty text, as Grouped can't take them.
  currencyAmountText->Set(price >= 1 ? QIV::UI::Grouped(price) : "");
}
