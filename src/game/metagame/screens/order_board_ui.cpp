#include "game/metagame/screens/order_board_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/loading_screen.h"

namespace QIV {

ENGINE_REGISTER(OrderBoardUI);

void OrderBoardUI::Describe(Engine::Description<OrderBoardUI>& d) {
  using B = OrderBoardUI;
  d.Base<UIContainer>()
      .Fields<&B::itemPool, &B::content, &B::scrollView, &B::panel, &B::greatestPanelHeight,
              &B::completedOrderBoard, &B::completedOrderBoardLastIsland, &B::coinCounterText,
              &B::nextIsland>()
      .Operations<&B::TravelToLatestIsland>();
}

void OrderBoardUI::Created() {
  UIContainer::Created();
  Backend::UserService::Instance().Coins.Subscribe(this, Engine::Listen<&OrderBoardUI::DrawCoins>(this));
}

void OrderBoardUI::ShowUI() {
  FinishClosingNow();
  if (Active()) return;
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true, .gestures = true});
  ListUpgrades();
  ShowIslandState();
  ContinueTutorial();
  Show();
  FitPanel();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
}

OrderBoardItem& OrderBoardUI::AddItem() {
  // The item stays inactive until it is in its place.
  OrderBoardItem& item = itemPool->SpawnInactive(&itemPool->Object());
  item.Object().SetParent(content.Get(), /*keepWorld=*/false);
  item.GetTransform().SetLocalScale(1);
  item.GetTransform().SetLocalRotation({1, 0, 0, 0});
  item.GetTransform().SetLocalPosition(Engine::Vec3(0));
  Engine::Rect::Of(item.Object())->SetAnchoredPosition({0, 0});
  item.Object().SetActive(true);
  return item;
}

void OrderBoardUI::ListUpgrades() {
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  for (const bool isMajor : {true, false})
    for (const auto& upgrade : upgrades.GetIslandUpgradeData()->Entries(isMajor)) {
      if (!upgrades.IsUpgradeAvailable(upgrade.Id, isMajor)) continue;
      const auto build = [this, id = upgrade.Id, isMajor] {
        Close();
        IslandUpgradeService::Instance().UnlockUpgrade(id, isMajor);
      };
      AddItem().Initialize(upgrade, isMajor, build, *this);
    }
}

/// When everything on this island is built, offers the next island. If the player already has that, or this
/// is the last island, shows a board that says so.
void OrderBoardUI::ShowIslandState() {
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  const bool isComplete = upgrades.IsIslandFullyUpgraded(), isLastIsland = upgrades.IsLastIsland();
  const bool isReadyForNextIsland = isComplete && !isLastIsland;
  const bool ownsNextIsland = upgrades.IsNextIslandUnlocked();
  if (isReadyForNextIsland && !ownsNextIsland)
    AddItem().Initialize(upgrades.GetIslandUpgradeData()->NextIslandUnlock, [this] { BuyNextIsland(); });
  completedOrderBoard->SetActive(isReadyForNextIsland && ownsNextIsland);
  completedOrderBoardLastIsland->SetActive(isComplete && isLastIsland);
  ShowPictureOfLatestIsland();
}

/// The board for a completed island invites the player to travel to the latest unlocked island, and shows a
/// picture of that.
void OrderBoardUI::ShowPictureOfLatestIsland() {
  const auto* latestIsland = Backend::UserService::Instance().GetActiveIsland();
  if (latestIsland) nextIsland->SetSprite(latestIsland->Sprite());
}

void OrderBoardUI::FitPanel() {
  const float heightAroundList = panel->Height() - Engine::Rect::Of(scrollView->Object())->Height();
  const float heightForList = heightAroundList + Engine::Rect::Of(*content)->Height();
  // The board of a completed island has no list, but a picture that needs the full height.
  const bool hasList = itemPool->ActiveItemCount() > 0;
  const float height = hasList ? std::min(heightForList, greatestPanelHeight) : greatestPanelHeight;
  panel->SetSize({panel->Width(), height});
  scrollView->SetVerticalPosition(1);  // the top of the list
}

/// The tutorial waits twice for the player to open the order board: for the first upgrade, and in the lesson
/// about colours. Completes the next of these two steps.
void OrderBoardUI::ContinueTutorial() {
  using FTUE::FTUEStep;
  using FTUE::TutorialSteps;
  constexpr FTUEStep firstWait = FTUEStep::FinishedLevel2IslandUpgradeOrderBoardWait;
  constexpr FTUEStep waitOfColourLesson = FTUEStep::CustomizationWaitForOrderboard;
  const bool hasColourLessonBegun = TutorialSteps::IsComplete(FTUEStep::CustomizationXPButton);
  if (!TutorialSteps::IsComplete(firstWait))
    TutorialSteps::SetAsCompleted(firstWait);
  else if (hasColourLessonBegun && !TutorialSteps::IsComplete(waitOfColourLesson))
    TutorialSteps::SetAsCompleted(waitOfColourLesson);
}

void OrderBoardUI::BuyNextIsland() {
  Close();
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  const auto* next = upgrades.UnlockNextIsland();
  if (next && upgrades.IsIslandUnlocked(next->IslandIndex))
    ServiceLocator::GetMetagameService()->TravelTo(next->IslandIndex);
}

void OrderBoardUI::TravelToLatestIsland() {
  const auto* latest = IslandUpgradeService::Instance().GetActiveIslandUpgradeUserData();
  if (!latest) return;
  Vexo::LoadingScreen::OnShown().RegisterListener(
      Engine::Listen<&OrderBoardUI::CloseBehindLoadingScreen>(this));
  ServiceLocator::GetMetagameService()->TravelTo(latest->IslandIndex);
}

/// First closes the popups above this screen. A late answer from the backend may have opened one.
void OrderBoardUI::CloseBehindLoadingScreen() {
  ClosePopupsAbove(this);
  InstantClose();
}

void OrderBoardUI::Close() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  ServiceLocator::GetInputService()->UnPause(this);
  UIContainer::Close();
}

void OrderBoardUI::InstantClose() {
  ServiceLocator::GetInputService()->UnPause(this);
  if (Active()) UIContainer::InstantClose();
}

void OrderBoardUI::Closed() {
  itemPool->DespawnAll();
  UIContainer::Closed();
}

}  // namespace QIV
