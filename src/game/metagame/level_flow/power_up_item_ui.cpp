/*
 * Draws one power-up button and moves it between the bar and the explaining panel. Two states
 * decide its look: supply says where the uses come from, and place says where the button is.
 * UpdateRemainingUses derives the number and icons from both, so it runs after either changes in a
 * way that shows. Initialize must come first, since the counts need a power-up.
 */
#include "game/metagame/level_flow/power_up_item_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/player/economy/inventory_service.h"
#include "game/ui/sprite_configuration.h"

namespace QIV::Gameplay::UI {

ENGINE_REGISTER(PowerUpItemUI);

void PowerUpItemUI::Describe(Engine::Description<PowerUpItemUI>& d) {
  using P = PowerUpItemUI;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&P::button, &P::image, &P::remainingUses, &P::remainingUsesBackground, &P::lockImage,
              &P::infinitySymbol, &P::plusIcon, &P::infoIconPosition, &P::uiMask, &P::powerUpAnimator>()
      .Operations<&P::Clicked>();
}

// May run more than once in a level, as PowerUpUI repeats it when the rack has finished scrolling.
// It resets supply and free uses but keeps place and the remembered position.
void PowerUpItemUI::Initialize(QIV::Gameplay::PowerUp& newPowerUp, Supply newSupply,
                               float panelTweenSeconds) {
  powerUp = &newPowerUp;
  supply = newSupply;
  tutorialUses = unlimited;  // until SetTutorialUses sets a number
  infoIconTweenTimeInSeconds = panelTweenSeconds;
  image->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(newPowerUp.ItemType()));
  UpdateRemainingUses();
  EnableButton();
}

// An item that the inventory doesn't list counts as 0 uses.
int PowerUpItemUI::RemainingUses() const {
  return InventoryService::Instance().GetRemainingUses(powerUp->ItemType()).value_or(0);
}

void PowerUpItemUI::SetTutorialUses(int uses) {
  // PowerUpUI passes the same number to all buttons, so those outside a tutorial ignore it.
  if (supply != Supply::Tutorial) return;
  tutorialUses = uses;
  // From here on the inventory counts, and later calls have no effect until Initialize sets the
  // supply again.
  if (uses < 1) supply = Supply::Inventory;
  UpdateRemainingUses();
}

/// Returns how often the player can use the power-up, or `unlimited`.
int PowerUpItemUI::AvailableUses() const {
  // The lower limit keeps a negative inventory count from being taken for `unlimited`, which is
  // -1.
  return supply == Supply::Tutorial ? tutorialUses : std::max(RemainingUses(), 0);
}

void PowerUpItemUI::UpdateRemainingUses() {
  if (!powerUp) return;
  const int uses = AvailableUses();  // `unlimited` is negative
  const bool isOnPanel = place == Place::Panel;
  const bool mayShowUses = !isOnPanel || showsUsesOnPanel;
  remainingUsesStringBuilder.Overwrite(std::max(uses, 0)).Draw(*remainingUses);
  // A locked power-up may still have uses in the inventory, so the lock is checked as well as the
  // number. With 3 uses, the bar shows 3, but the panel does so only if showsUsesOnPanel is set.
  remainingUsesBackground->SetActive(supply != Supply::Locked && uses > 0 && mayShowUses);
  infinitySymbol->SetActive(uses == unlimited && mayShowUses);
  plusIcon->SetActive(supply == Supply::Inventory && uses == 0 && !isOnPanel);
  lockImage->SetActive(supply == Supply::Locked && !isOnPanel);
}

void PowerUpItemUI::ShowPowerUpInfo(bool showUses) {
  place = Place::Panel;
  showsUsesOnPanel = showUses;
  UpdateRemainingUses();
  DisableButton();
  powerUpAnimator->SetTrigger("info_selected_in");
  // Remembered only once, because at a later call the button may still be on its way back.
  if (!originalPosition) originalPosition = GetTransform().LocalPosition();
  MoveTo(infoIconPosition->GetTransform().LocalPosition());
}

void PowerUpItemUI::MoveTo(Engine::Vec3 position) {
  // Stops a move that is still running, so that two tweens don't pull the button to different
  // places.
  moveTween.Stop();
  moveTween = Engine::Tween::MoveLocal(Object(), position, infoIconTweenTimeInSeconds);
}

void PowerUpItemUI::HideFromPowerUpInfo() {
  place = Place::Hidden;
  DisableButton();
  powerUpAnimator->SetTrigger("info_unselected_in");
}

void PowerUpItemUI::ReturnFromPowerUpInfo() {
  // PowerUpUI calls this for all buttons; one that is already in the bar must not play the return
  // animation.
  if (place == Place::Bar) return;
  const bool wasOnPanel = place == Place::Panel;  // otherwise, it was hidden, as another power-up was armed
  place = Place::Bar;
  UpdateRemainingUses();
  EnableButton();
  if (wasOnPanel) {
    powerUpAnimator->SetTrigger("info_selected_out");
    // Has a value here, as only ShowPowerUpInfo sets Place::Panel, and it stores the position too.
    MoveTo(*originalPosition);
  } else {
    powerUpAnimator->SetTrigger("info_unselected_out");
  }
}

void PowerUpItemUI::Clear() {
  // Stopped before the position is set, or the tween would move the button away again.
  moveTween.Stop();
  if (originalPosition) GetTransform().SetLocalPosition(*originalPosition);
  place = Place::Bar;
}

void PowerUpItemUI::Clicked() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  // Passes on each click; the listener decides whether the power-up can be armed now.
  OnClick.CallListeners(this);
}

}  // namespace QIV::Gameplay::UI
