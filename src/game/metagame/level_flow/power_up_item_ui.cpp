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

void PowerUpItemUI::Initialize(QIV::Gameplay::PowerUp& shown, Supply from, float tweenSeconds) {
  powerUp = &shown;
  supply = from;
  tutorialUses.reset();
  infoIconTweenTimeInSeconds = tweenSeconds;
  image->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(shown.ItemType()));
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
  const int uses = isFree ? tutorialUses.value_or(0) : std::max(RemainingUses(), 0);
  const bool onPanel = place == Place::Panel, counted = !onPanel || showsUsesOnPanel;
  remainingUsesStringBuilder.Overwrite(uses).Draw(*remainingUses);
  remainingUsesBackground->SetActive(supply != Supply::Locked && uses > 0 && counted);
  infinitySymbol->SetActive(isFree && !tutorialUses && counted);
  plusIcon->SetActive(supply == Supply::Inventory && uses == 0 && !onPanel);
  lockImage->SetActive(supply == Supply::Locked && !onPanel);
}

void PowerUpItemUI::ShowPowerUpInfo(bool showUses) {
  place = Place::Panel;
  showsUsesOnPanel = showUses;
  UpdateRemainingUses();
  DisableButton();
  powerUpAnimator->SetTrigger("info_selected_in");
  if (!originalPosition) originalPosition = GetTransform().LocalPosition();
  move.Stop();
  move = Engine::Tween::MoveLocal(Object(), infoIconPosition->GetTransform().LocalPosition(),
                                  infoIconTweenTimeInSeconds);
}

void PowerUpItemUI::HideFromPowerUpInfo() {
  place = Place::Away;
  DisableButton();
  powerUpAnimator->SetTrigger("info_unselected_in");
}

void PowerUpItemUI::ReturnFromPowerUpInfo() {
  const Place from = std::exchange(place, Place::Bar);
  if (from == Place::Bar) return;
  UpdateRemainingUses();
  EnableButton();
  powerUpAnimator->SetTrigger(from == Place::Panel ? "info_selected_out" : "info_unselected_out");
  if (from != Place::Panel) return;
  move.Stop();
  move = Engine::Tween::MoveLocal(Object(), *originalPosition, infoIconTweenTimeInSeconds);
}

void PowerUpItemUI::Clear() {
  move.Stop();
  if (originalPosition) GetTransform().SetLocalPosition(*originalPosition);
  place = Place::Bar;
}

void PowerUpItemUI::Clicked() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  OnClick.CallListeners(this);
}

}  // namespace QIV::Gameplay::UI
