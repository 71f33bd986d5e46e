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

ENGINE_REGISTER(RewardUIContainer, RewardUIController);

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
  petId = Pet::None;
  Show(skin);
}

bool RewardUIContainer::ShowDailyChallenge(DailyChallengeThemeId themeId, std::vector<Reward> granted,
                                           Action onContinue) {
  const auto theme = DailyChallengesThemeConfig::GetConfigById(themeId);
  if (!theme || !theme->RewardUI()) return false;
  ShowInSkin(RewardUIType::DailyChallenge, theme->RewardUI(), std::move(granted), std::move(onContinue));
  DailyChallenge::ThemedPart::ApplyThemeToAllBelow(Object(), *theme);
  return true;
}

void RewardUIContainer::ShowCollectionEvent(std::vector<Reward> granted, Action onContinue) {
  const std::string path = "DynamicUIContent/" + std::string(COLLECTION_EVENT_REWARD_UI);
  ShowInSkin(RewardUIType::CollectionEvent, Engine::Template<UI::DynamicUIContent>::Load(path),
             std::move(granted), std::move(onContinue));
}

void RewardUIContainer::Claim() {
  if (!Open() || CurrentState() == State::Closing) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  const Action onContinue = std::exchange(continueCallback, {});
  CloseWithPopupsAbove(this);  // a tutorial's toaster may have opened during the tap
  if (onContinue) onContinue();
}

void RewardUIController::Describe(Engine::Description<RewardUIController>& d) {
  using Self = RewardUIController;
  d.Base<DynamicUIContent>()
      .Fields<&Self::text, &Self::background, &Self::rewardImages, &Self::rewardAmounts, &Self::slots,
              &Self::slotsWidth, &Self::largestSlotsScale>()
      .Operations<&Self::Claim>();
}

/// Shows each reward in a slot. If a pet has found the rewards, the text lists them, too.
void RewardUIController::Initialize() {
  namespace Terms = Loc::ScriptLocalization;
  using Vexo::GCFree::Strings::StringBuilder;
  const RewardUIContainer& popup = Container();
  if (popup.UIType() == RewardUIType::CollectionEvent) ReskinForCollectionEvent();
  const Backend::ILiveEvents* events = Backend::UserService::Instance().LiveEvents();
  StringBuilder lines(500);
  for (std::size_t i = 0; i < std::min(popup.Rewards().size(), rewardImages.size()); ++i) {
    const Reward& reward = popup.Rewards()[i];
    // Items of a collection event (CI) are only shown while the event is open.
    if (reward.itemType == ItemType::CI && !(events && events->IsCollectionEventOpen())) continue;
    const int count = reward.itemType == ItemType::Pet ? 1 : reward.amount;  // a pet's amount is its id
    rewardImages[i]->Object().Parent()->SetActive(true);
    rewardImages[i]->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(reward.itemType));
    rewardAmounts[i]->Set(GrantedAmountText(count));
    if (popup.PetId() == RewardUIContainer::Pet::None) continue;
    if (!lines.ToString().empty()) lines.Append('\n');
    lines.AppendFormat(Terms::Pets::PowerUpFound(), count,
                       ItemTypeStringExtension::ToTranslation(reward.itemType),
                       Backend::Data::PetData::PetIdExtension::ToTranslation(popup.PetId()));
  }
  // Scales the row of slots to the width of the popup.
  if (slots && slots->Width() > 0)
    slots->GetTransform().SetLocalScale(std::min(largestSlotsScale, slotsWidth / slots->Width()));
  text->Set(lines.ToString().empty() ? std::string_view(Terms::Reward::Text()) : lines.ToString());
  Audio::PlaySound(Audio::AudioActionNames::PlayRewardSound);
}

void RewardUIController::ReskinForCollectionEvent() {
  if (!CollectionEventService::Instance().IsCollectionEventRunning()) return;
  const auto theme = Metagame::ThemedGraphic::ActiveTheme();
  if (!theme) return;
  Metagame::ThemedGraphic::ReskinAll(Object(), theme->Reward());
  background->SetType(theme->Reward().RewardBackgroundImageType);
}

bool RewardUIController::OnBackButtonPressed() {
  Claim();
  return false;
}

}  // namespace QIV
