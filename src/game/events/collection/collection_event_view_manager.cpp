#include "game/events/collection/collection_event_view_manager.h"

#include "engine/system/settings.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_theme_config.h"
#include "game/gameplay/rack/collectibles.h"
#include "game/gameplay/rack/rack.h"

namespace com::kvib::qiv::manager {

using Engine::Listen;
using QIV::Gameplay::IBubble;
using service::CollectionEventService;

namespace {
/// Stores the rewards to show, in case the player closes the game before the island can show them.
constexpr const char* rewardsToShowKey = "CollectionEvent/RewardsToShow";
}  // namespace

CollectionEventViewManager::CollectionEventViewManager() {
  // If the text can't be read, no rewards are shown. The player has them anyway.
  Engine::CatchAndLog(this, [this] {
    Engine::FromJsonText(rewardsToShow, Engine::Settings::Text(rewardsToShowKey, /*defaultValue=*/"[]"));
  });
  CollectionEventService::Instance().OnFinishedCollectionEventAndGrantedRewards.RegisterListener(
      Listen<&CollectionEventViewManager::OnFinishedCollectionEventAndGrantedRewards>(this));
}

void CollectionEventViewManager::Init(QIV::Gameplay::Rack& newRack,
                                      QIV::Gameplay::IGameplayService& newGameplayService) {
  if (std::exchange(initialised, true)) return;
  rack = &newRack;
  gameplayService = &newGameplayService;
  rack->OnInitialized().RegisterListener(
      Listen<&CollectionEventViewManager::CreateBubblesForCollectionEvent>(this));
}

bool CollectionEventViewManager::IsEventLevel() const {
  return gameplayService && gameplayService->GameplayMode() == QIV::Gameplay::GameplayMode::CollectionEvent;
}

/// Gives the collectible bubbles the look of the event. If the event has no theme, the previous event's look
/// stays.
void CollectionEventViewManager::ReSkin() {
  Engine::Asset<data::CollectionEventThemeConfig> theme;
  if (CollectionEventService::Instance().TryGetActiveEventThemeConfig(theme))
    currentBubbleSkin = theme->Gameplay().HazardBubbleSkin;
  if (!currentBubbleSkin)  // uses the standard look
    currentBubbleSkin =
        Engine::Template<QIV::Gameplay::CollectibleBubbleSkin>::Load("gameplay/CollectibleLantern");
}

/// Called when the bubbles of a level are in place. In a level of the event, replaces some of them with
/// collectible bubbles.
void CollectionEventViewManager::CreateBubblesForCollectionEvent() {
  collectibleBubblesInLevel.clear();
  const CollectionEventService& eventService = CollectionEventService::Instance();
  if (!IsEventLevel() || !eventService.IsAllowedToPlay()) return;
  ReSkin();  // sets currentBubbleSkin
  collectibleBubblesInLevel = PlaceCollectibles(*rack, eventService.ItemsPerLevel(), &*currentBubbleSkin);
  for (IBubble* bubble : collectibleBubblesInLevel)
    bubble->OnDespawnedWithReference().RegisterListener(
        Listen<&CollectionEventViewManager::DeregisterBubble>(this));
}

void CollectionEventViewManager::DeregisterBubble(IBubble* bubble) {
  bubble->OnDespawnedWithReference().DeregisterListener(
      Listen<&CollectionEventViewManager::DeregisterBubble>(this));
  std::erase(collectibleBubblesInLevel, bubble);
}

void CollectionEventViewManager::OnLevelEnded(bool won) {
  CollectionEventService& eventService = CollectionEventService::Instance();
  if (won && IsEventLevel()) eventService.SubmitItems(eventService.ItemsPerLevel());
}

void CollectionEventViewManager::OnFinishedCollectionEventAndGrantedRewards(
    const std::vector<QIV::Reward>& rewards) {
  rewardsToShow.insert(rewardsToShow.end(), rewards.begin(), rewards.end());
  Engine::Settings::SetText(rewardsToShowKey, Engine::ToJsonText(rewardsToShow));
}

std::vector<QIV::Reward> CollectionEventViewManager::TakeRewardsToShow() {
  Engine::Settings::Delete(rewardsToShowKey);
  return std::exchange(rewardsToShow, {});
}

}  // namespace com::kvib::qiv::manager
