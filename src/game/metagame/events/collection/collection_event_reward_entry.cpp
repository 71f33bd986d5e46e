/*
 * Presents one reward and switches it between locked, claimable and claimed. Setup must come
 * first, as it stores the screen, a copy of the reward's record and the claim callback that the
 * other methods use. Whether the reward is reached isn't stored but read from the screen's bar, so
 * UpdateEntry must run again when the bar has moved. Unlock changes the entry's own copy of the
 * record, then refreshes and animates the entry.
 */
#include "game/metagame/events/collection/collection_event_reward_entry.h"

#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/ui/sprite_configuration.h"

namespace QIV::Metagame {

ENGINE_REGISTER(CollectionEventRewardEntry);

namespace {
const Engine::Vec2 anchorOfReachedPet{0, 60};
}

void CollectionEventRewardEntry::Describe(Engine::Description<CollectionEventRewardEntry>& d) {
  using E = CollectionEventRewardEntry;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&E::costText, &E::rewardNameText, &E::rewardAmountText, &E::rewardImage, &E::petFallbackImage,
              &E::claimButton, &E::itemHolder, &E::petHolder, &E::lockedImage, &E::alreadyClaimedImage,
              &E::petDisplay, &E::petAnchor, &E::claimAnimation, &E::glowEffect, &E::trailEffect>()
      .Operations<&E::ClaimButtonClicked>();
}

void CollectionEventRewardEntry::Setup(CollectionEventMainUI& mainUI, const Record& reward,
                                       std::function<void()> claim) {
  parentMainUI = &mainUI;
  rewardVO = reward;
  claimCallback = std::move(claim);
  unlockedState = reward.AlreadyClaimed;
  // Read at the first Setup only. UpdatePet moves the anchor, so a later reading in a reused entry
  // could take the raised position for the template's.
  if (!petAnchorInTemplate) petAnchorInTemplate = petAnchor->AnchoredPosition();

  const Reward& granted = reward.Reward;
  const bool isInCatalog = granted.itemType != ItemType::Undefined;
  costText->Set(std::to_string(reward.cost));
  if (IsPetReward())
    rewardNameText->Set(Backend::Data::PetData::PetIdExtension::ToTranslation(
        CollectionEventService::Instance().GetEventPetId()));
  else
    rewardNameText->Set(isInCatalog ? ItemTypeStringExtension::ToTranslation(granted.itemType) : "");
  rewardImage->SetEnabled(isInCatalog);
  if (isInCatalog) rewardImage->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(granted.itemType));
  // An item with amount 12 shows "x12", a pet with amount 12 shows "x1".
  const int count = granted.itemType == ItemType::Pet ? 1 : granted.amount;  // a pet's amount is its id
  rewardAmountText->Set(isInCatalog ? 'x' + std::to_string(count) : "");
  UpdateEntry();
}

bool CollectionEventRewardEntry::IsReached() const {
  // Uses the number on display, not the group's total: if the group has 50 items but the bar is
  // still at 30, a reward that costs 40 stays locked. Reaching the exact cost is enough.
  return parentMainUI->DisplayedPointValue() >= rewardVO.cost;
}

// If the event has no pet, a pet reward is shown in the item holder like other rewards.
bool CollectionEventRewardEntry::IsPetReward() const {
  return rewardVO.Reward.itemType == ItemType::Pet &&
         CollectionEventService::Instance().GetEventPetId() != QIV::UI::PetUIDisplay::PetId::None;
}

void CollectionEventRewardEntry::UpdateEntry() {
  // Exactly one of the claim button, the lock and the claimed mark is active, since claimable
  // excludes claimed and the lock needs neither.
  const bool claimed = rewardVO.AlreadyClaimed, claimable = IsReached() && !claimed;
  claimButton->Object().SetActive(claimable);
  claimButton->SetInteractable(claimable);
  itemHolder->SetActive(!claimed && !IsPetReward());
  lockedImage->SetActive(!claimed && !claimable);
  alreadyClaimedImage->SetActive(claimed);
  trailEffect->Set("FXActive", claimable);
  // A pet glows even before the player can claim it.
  glowEffect->Set("FXActive", claimable || (!claimed && IsPetReward()));
  UpdatePet();
}

void CollectionEventRewardEntry::UpdatePet() {
  const bool isShown = IsPetReward() && !rewardVO.AlreadyClaimed;
  petHolder->SetActive(isShown);
  if (!isShown) return petDisplay->Clear();
  // The pet stands a little higher once the player can claim it.
  petAnchor->SetAnchoredPosition(IsReached() ? anchorOfReachedPet : *petAnchorInTemplate);
  const auto pet = CollectionEventService::Instance().GetEventPetId();
  // UpdateEntry can run often, so the display is set up again only when the pet has changed.
  if (petDisplay->CurrentPetId() == pet) return;
  petDisplay->Initialize(pet, *parentMainUI,
                         {.fallbackImage = petFallbackImage.Get(), .colors = PetShadowingColors::Default()});
}

void CollectionEventRewardEntry::Unlock(bool claimed) {
  if (unlockedState) return;  // the reward is already marked as claimed
  // Unlock(false) leaves both flags false, so a later Unlock(true) still gets past the check
  // above.
  unlockedState = rewardVO.AlreadyClaimed = claimed;
  UpdateEntry();
  if (Object().Active()) claimAnimation->SetTrigger(claimed ? "Reward_claimed" : "Reward_unlocked");
}

}  // namespace QIV::Metagame
