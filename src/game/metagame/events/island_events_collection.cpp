// The functions of IslandEvents for the collection event.
#include "engine/scene/frame.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_theme_config.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/events/island_events.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

namespace {
/// Rewards wait this long, so that the welcome chain and the tutorials can open their popups first.
constexpr float secondsAtRestBeforeRewards = 0.5f;

// Ends after the island has rested for long enough without a break. With frames of 0.2 seconds,
// the sum goes 0.2, 0.4, 0.6, and the third frame ends the wait. One frame without rest puts it
// back to 0.
Engine::Routine AwaitIslandAtRest() {
  for (float secondsAtRest = 0; secondsAtRest < secondsAtRestBeforeRewards;) {
    // Yields in each pass, before the time is added. Without this, the loop would block the game
    // while the island is busy, and would count the same frame repeatedly.
    co_await Engine::NextFrame();
    const MetagameService* metagame = ServiceLocator::GetMetagameService();
    secondsAtRest = metagame && metagame->IsAtRest() ? secondsAtRest + Engine::Frame::Delta() : 0;
  }
}
}  // namespace

// Meant to run once, from Initialize: each call starts another endless reward routine.
void IslandEvents::WatchCollectionEvent() {
  CollectionEventService::Instance().OnLevelNotReached.RegisterListener(
      Engine::Listen<&IslandEvents::OnCollectionEventLevelNotReached>(this));
  ServiceLocator::GetRoutineService()->StartRoutine(ShowRewardsOfFinishedGroups());
}

bool IslandEvents::IsAllowedToPlayCollectionEvent() const {
  return CollectionEventService::Instance().IsAllowedToPlay();
}

int IslandEvents::GetAmountOfTotalCollectedEventItems() const {
  return CollectionEventService::Instance().GetAmountOfTotalCollectedEventItems();
}

bool IslandEvents::IsPetWaiting(PetId pet) const {
  return std::ranges::any_of(
      CollectionEventViewManager::Instance().RewardsToShow(), [pet](const Reward& reward) {
        // For a pet, `amount` holds the pet's id instead of a quantity, so the item type must be
        // checked first. Otherwise, a reward of 3 coins could pass for the pet with id 3.
        return reward.itemType == ItemType::Pet && reward.amount == static_cast<int>(pet);
      });
}

// Reading the warning doesn't clear it; that takes ClearLevelNotReachedWarning. A player who has
// reached the level in the meantime gets no warning, even while the flag is still set.
std::optional<IIslandEvents::LevelNotReached> IslandEvents::LevelNotReachedWarning() const {
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool isWarningDue = CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup;
  const bool hasReachedLevel =
      event.IsMatchingLevelRequirement(Backend::UserService::Instance().CurrentLevel);
  if (!isWarningDue || !event.IsCollectionEventAvailable() || hasReachedLevel) return {};
  return LevelNotReached{.localizationPrefix = event.LocalizationPrefix(),
                         .availableFromLevel = event.AvailableFromLevel()};
}

void IslandEvents::ClearLevelNotReachedWarning() {
  CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = false;
}

// Without a MetagameService, the notice is dropped here. The flag that LevelNotReachedWarning
// reads is not touched.
void IslandEvents::OnCollectionEventLevelNotReached() {
  if (MetagameService* metagame = ServiceLocator::GetMetagameService())
    metagame->OnCollectionEventLevelNotReached();
}

std::optional<IIslandEvents::EventItems> IslandEvents::ItemsWonInLastLevel() const {
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool wasEventLevel =
      ServiceLocator::GetGameService()->Gameplay()->GameplayMode() == Gameplay::GameplayMode::CollectionEvent;
  // The current level has already moved on after a win. At CurrentLevel 30, the level won was 29,
  // so 29 must meet the requirement. A win that only just unlocks the event thus brings no items.
  const int lastWonLevel = Backend::UserService::Instance().CurrentLevel - 1;
  if (!wasEventLevel || !event.IsAllowedToPlay() || !event.IsMatchingLevelRequirement(lastWonLevel))
    return {};
  Engine::Asset<CollectionEventThemeConfig> theme;
  // The icon comes from the theme, so without an active theme there is nothing to report, even
  // after a won event level.
  if (!event.TryGetActiveEventThemeConfig(theme)) return {};
  return EventItems{.localizationPrefix = event.LocalizationPrefix(),
                    .icon = theme->General().MetagameButtonIcon,
                    .amount = event.ItemsPerLevel()};
}

/// Waits for the rewards of past collection events, and shows them when no popup is open on the island.
Engine::Routine IslandEvents::ShowRewardsOfFinishedGroups() {
  CollectionEventViewManager& manager = CollectionEventViewManager::Instance();
  for (;;) {
    co_await Engine::Until([&manager] { return !manager.RewardsToShow().empty(); });
    // The rest is awaited after rewards have arrived, and they are taken only afterwards. Rewards
    // that are added during the wait are thus shown in the same round.
    co_await Engine::Ended(ServiceLocator::GetRoutineService()->StartRoutine(AwaitIslandAtRest()));
    std::vector<Reward> items;
    // The rewards must leave the manager here, as the loop starts again as soon as its list isn't
    // empty. Each pet gets a presentation of its own, while the others are gathered for one popup:
    // a pet and two other rewards give one presentation and one popup with two items.
    for (const Reward& reward : manager.TakeRewardsToShow())
      if (reward.itemType == ItemType::Pet)
        UI::PetStatsUI::Present(static_cast<UI::PetStatsUI::PetId>(reward.amount));  // for pets, it is the id
      else
        items.push_back(reward);
    // A round with nothing but pets leaves this list empty, and then no reward popup opens.
    if (!items.empty())
      ServiceLocator::GetUIService()->GetUIContainer<RewardUIContainer>().ShowCollectionEvent(
          items, /*onContinue=*/{});
  }
}

}  // namespace QIV::Metagame
