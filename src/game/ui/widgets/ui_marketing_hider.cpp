/*
 * Hides an image and a text by making their colours transparent once a shared level reaches the
 * object's own threshold. The level lives in the engine's state, so setting it once reaches each
 * subscribed instance, and Enabled() applies it again.
 */
#include "game/ui/widgets/ui_marketing_hider.h"

#include "engine/base/state.h"

namespace Vexo::UI {

ENGINE_REGISTER(UIMarketingHider);

void UIMarketingHider::Describe(Engine::Description<UIMarketingHider>& d) {
  d.Base<SceneBehaviour>()
      .FieldsFromSameObject<&UIMarketingHider::imageToHide, &UIMarketingHider::textToHide>()
      .Fields<&UIMarketingHider::levelAtWhichToHide>();
}

Fresh<UIMarketingHider::HidingLevel>& UIMarketingHider::CurrentHidingLevel() {
  struct Level {
    Fresh<HidingLevel> now{HidingLevel::NoHiding};
  };
  return Engine::State::Get<Level>().now;
}

void UIMarketingHider::ToggleUIForMarketing() {
  // Relies on HideClutter being the last level: from there, `next` is 3 and wraps round to
  // NoHiding.
  const int next = static_cast<int>(CurrentHidingLevel().Value()) + 1;
  HideUIForMarketing(next > static_cast<int>(HidingLevel::HideClutter) ? HidingLevel::NoHiding
                                                                       : static_cast<HidingLevel>(next));
}

void UIMarketingHider::Created() {
  // SwitchHiding() restores these colours, so they must be saved before it first runs.
  if (imageToHide) imageColor = imageToHide->GetColour();
  if (textToHide) textColor = textToHide->GetColour(), textEdge = textToHide->Edge();
  CurrentHidingLevel().Subscribe(this, Engine::Listen<&UIMarketingHider::SwitchHiding>(this));
}

// Hides or shows the image and the text, by their colours.
void UIMarketingHider::SwitchHiding(HidingLevel level) {
  // NoHiding is the lowest level, so the comparison below would be true at each level and hide the
  // parts permanently.
  if (levelAtWhichToHide == HidingLevel::NoHiding) return;
  constexpr Engine::Colour invisible{0, 0, 0, 0};
  const bool hide = level >= levelAtWhichToHide;
  if (imageToHide) imageToHide->SetColour(hide ? invisible : imageColor);
  if (!textToHide) return;
  textToHide->SetColour(hide ? invisible : textColor);
  // The edge has a colour of its own and would stay visible as an outline.
  textToHide->SetEdge(hide ? invisible : textEdge);
}

}  // namespace Vexo::UI
