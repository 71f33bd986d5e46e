/*
 * Shows granted rewards in a popup and continues when the player claims them. The container's Show
 * functions store the rewards, the callback and the finder, and then open a skin; the controller
 * in that skin reads them back through Container() and fills its slots. Because of this, the data
 * must be stored before the skin is opened. Claim closes the popup and hands control back to the
 * caller.
 */
#include "game/metagame/shop/reward_ui_container.h"

#include "game/core/audio/audio_action_names.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/events/challenge/themed_part.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/themed_graphic.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/sprite_configuration.h"
#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace QIV {

using Vexo::GCFree::Strings::StringBuilder;
ENGINE_REGISTER(RewardUIContainer, RewardUIController);

namespace {
// Without this case, a pet with the id 12 would be shown as 12 pets.
int CountOf(const Reward& reward) {
  return reward.itemType == ItemType::Pet ? 1 : reward.amount;  // a pet's amount is its id
}

/// Items of a collection event (CI) are only shown while the event is open.
bool MayShow(const Reward& reward) {
  if (reward.itemType != ItemType::CI) return true;
  const Backend::ILiveEvents* events = Backend::UserService::Instance().LiveEvents();
  // Without live events there is no open event either, so the item stays hidden.
  return events && events->IsCollectionEventOpen();
}

/// Adds a line that says which pet has found the reward.
void AddLineOfFinder(StringBuilder& lines, RewardUIContainer::Pet finder, const Reward& reward) {
  // The break goes in front of each line but the first, so the text doesn't end with an empty
  // line.
  if (!lines.ToString().empty()) lines.Append('\n');
  lines.AppendFormat(Loc::ScriptLocalization::Pets::PowerUpFound(), CountOf(reward),
                     ItemTypeStringExtension::ToTranslation(reward.itemType),
                     Backend::Data::PetData::PetIdExtension::ToTranslation(finder));
}
}  // namespace

void RewardUIContainer::Show(std::vector<Reward> granted, Action onContinue, Pet pet) {
  uiType = RewardUIType::Default;
  rewards = std::move(granted);
  continueCallback = std::move(onContinue);
  petId = pet;
  Show(DEFAULT_REWARD_UI);
}

void RewardUIContainer::ShowInSkin(RewardUIType type, const Engine::Template<UI::DynamicUIContent>& skin,
                                   std::vector<Reward> granted, Action onContinue) {
  uiType = type;
  rewards = std::move(granted);
  continueCallback = std::move(onContinue);
  // Clears the finder of an earlier showing, which would otherwise be named in this skin's text.
  petId = Pet::None;
  Show(skin);
}

bool RewardUIContainer::ShowDailyChallenge(DailyChallengeThemeId themeId, std::vector<Reward> granted,
                                           Action onContinue) {
  const auto theme = DailyChallengesThemeConfig::GetConfigById(themeId);
  // Leaves before anything is stored or shown. On false, `onContinue` isn't called, so the caller
  // has to carry on by itself.
  if (!theme || !theme->RewardUI()) return false;
  ShowInSkin(RewardUIType::DailyChallenge, theme->RewardUI(), std::move(granted), std::move(onContinue));
  // The theme is applied to the objects below this one, so the skin has to be opened first.
  DailyChallenge::ThemedPart::ApplyThemeToAllBelow(Object(), *theme);
  return true;
}

void RewardUIContainer::ShowCollectionEvent(std::vector<Reward> granted, Action onContinue) {
  const std::string path = "DynamicUIContent/" + std::string(COLLECTION_EVENT_REWARD_UI);
  ShowInSkin(RewardUIType::CollectionEvent, Engine::Template<UI::DynamicUIContent>::Load(path),
             std::move(granted), std::move(onContinue));
}

void RewardUIContainer::Claim() {
  // A second tap while the popup is closing does nothing, so the rewards aren't claimed twice.
  if (!Open() || CurrentState() == State::Closing) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  // The callback is taken out before it is called. It can therefore show this popup again with a
  // new callback, which won't be overwritten here.
  const Action onContinue = std::exchange(continueCallback, {});
  CloseWithPopupsAbove(this);  // a tutorial's toaster may have opened during the tap
  if (onContinue) onContinue();
}

void RewardUIController::Describe(Engine::Description<RewardUIController>& d) {
  using Self = RewardUIController;
  d.Base<DynamicUIContent>()
      .Fields<&Self::text, &Self::background, &Self::rewardImages, &Self::rewardAmounts, &Self::slots,
              &Self::slotsWidth>()
      .Key<&Self::largestSlotsScale>("largestSlots")
      .Operations<&Self::Claim>();
}

/// Shows each reward in a slot. If a pet has found the rewards, the text lists them, too.
void RewardUIController::Initialize() {
  const RewardUIContainer& popup = Container();
  if (popup.UIType() == RewardUIType::CollectionEvent) ReskinForCollectionEvent();
  const bool hasFinder = popup.PetId() != RewardUIContainer::Pet::None;
  StringBuilder lines(500);
  // Rewards beyond the number of images aren't shown: of six rewards, a skin with four images
  // shows the first four. rewardAmounts is read with the same index, so it needs at least as many
  // entries as rewardImages.
  for (std::size_t i = 0; i < std::min(popup.Rewards().size(), rewardImages.size()); ++i) {
    const Reward& reward = popup.Rewards()[i];
    // A hidden reward leaves its slot unused, and later ones don't move up: if the second of three
    // is hidden, slots 0 and 2 are filled.
    if (!MayShow(reward)) continue;
    ShowInSlot(i, reward);
    if (hasFinder) AddLineOfFinder(lines, popup.PetId(), reward);
  }
  // Has to follow the loop, because the width of the row depends on which slots were switched on.
  FitSlotsIntoPopup();
  const std::string_view congratulation = Loc::ScriptLocalization::Reward::Text();
  // The congratulation appears if no pet is the finder, or if none of the rewards may be shown.
  text->Set(lines.ToString().empty() ? congratulation : lines.ToString());
  Audio::PlaySound(Audio::AudioActionNames::PlayRewardSound);
}

void RewardUIController::ShowInSlot(std::size_t slot, const Reward& reward) {
  // Switches on the image's parent, so that what else belongs to the slot appears with it.
  rewardImages[slot]->Object().Parent()->SetActive(true);
  rewardImages[slot]->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(reward.itemType));
  rewardAmounts[slot]->Set(GrantedAmountText(CountOf(reward)));
}

/// Scales the row of slots to the width of the popup. The fewer slots there are, the larger they become.
void RewardUIController::FitSlotsIntoPopup() {
  // With a slotsWidth of 600, a row 800 wide is scaled by 0.75. A row 300 wide would get 2, but
  // largestSlotsScale limits that. The check for a width above 0 prevents a division by zero.
  if (slots && slots->Width() > 0)
    slots->GetTransform().SetLocalScale(std::min(largestSlotsScale, slotsWidth / slots->Width()));
}

void RewardUIController::ReskinForCollectionEvent() {
  // If no event is running, or it has no active theme, the skin keeps its own look.
  if (!CollectionEventService::Instance().IsCollectionEventRunning()) return;
  const auto theme = Metagame::ThemedGraphic::ActiveTheme();
  if (!theme) return;
  Metagame::ThemedGraphic::ReskinAll(Object(), theme->Reward());
  background->SetType(theme->Reward().RewardBackgroundImageType);
}

// The back key claims the rewards instead of dismissing them.
bool RewardUIController::OnBackButtonPressed() {
  Claim();
  return false;
}

}  // namespace QIV
