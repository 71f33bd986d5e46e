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

void PowerUpItemUI::Initialize(QIV::Gameplay::PowerUp& newPowerUp, Supply newSupply,
                               float panelTweenSeconds) {
  powerUp = &newPowerUp;
  supply = newSupply;
  tutorialUses.reset();  // unlimited, unless SetTutorialUses sets a number
  infoIconTweenTimeInSeconds = panelTweenSeconds;
  image->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(newPowerUp.ItemType()));
  UpdateRemainingUses();
  EnableButton();
}

int PowerUpItemUI::RemainingUses() const {
  return InventoryService::Instance().GetRemainingUses(powerUp->ItemType()).value_or(0);
}

void PowerUpItemUI::SetTutorialUses(int uses) {
  if (supply != Supply::Tutorial) return;
  tutorialUses = uses;
  if (uses < 1) supply = Supply::Inventory;
  UpdateRemainingUses();
}

void PowerUpItemUI::UpdateRemainingUses() {
  if (!powerUp) return;
  const bool isFree = supply == Supply::Tutorial;
  const bool isUnlimited = isFree && !tutorialUses;
  const int uses = isFree ? tutorialUses.value_or(0) : std::max(RemainingUses(), 0);
  const bool isOnPanel = place == Place::Panel;
  const bool mayShowUses = !isOnPanel || showsUsesOnPanel;
  remainingUsesStringBuilder.Overwrite(uses).Draw(*remainingUses);
  remainingUsesBackground->SetActive(supply != Supply::Locked && uses > 0 && mayShowUses);
  infinitySymbol->SetActive(isUnlimited && mayShowUses);
  plusIcon->SetActive(supply == Supply::Inventory && uses == 0 && !isOnPanel);
  lockImage->SetActive(supply == Supply::Locked && !isOnPanel);
}

void PowerUpItemUI::ShowPowerUpInfo(bool showUses) {
  place = Place::Panel;
  showsUsesOnPanel = showUses;
  UpdateRemainingUses();
  DisableButton();
  powerUpAnimator->SetTrigger("info_selected_in");
  if (!originalPosition) originalPosition = GetTransform().LocalPosition();
  moveTween.Stop();
  moveTween = Engine::Tween::MoveLocal(Object(), infoIconPosition->GetTransform().LocalPosition(),
                                       infoIconTweenTimeInSeconds);
}

void PowerUpItemUI::HideFromPowerUpInfo() {
  place = Place::Hidden;
  DisableButton();
  powerUpAnimator->SetTrigger("info_unselected_in");
}

void PowerUpItemUI::ReturnFromPowerUpInfo() {
  const Place previousPlace = std::exchange(place, Place::Bar);
  if (previousPlace == Place::Bar) return;
  UpdateRemainingUses();
  EnableButton();
  powerUpAnimator->SetTrigger(previousPlace == Place::Panel ? "info_selected_out" : "info_unselected_out");
  if (previousPlace != Place::Panel) return;  // only the armed power-up's button has moved
  moveTween.Stop();
  moveTween = Engine::Tween::MoveLocal(Object(), *originalPosition, infoIconTweenTimeInSeconds);
}

void PowerUpItemUI::Clear() {
  moveTween.Stop();
  if (originalPosition) GetTransform().SetLocalPosition(*originalPosition);
  place = Place::Bar;
}

void PowerUpItemUI::Clicked() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  OnClick.CallListeners(this);
}

}  // namespace QIV::Gameplay::UI
