#include "game/metagame/screens/order_board_item.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/island_upgrade.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/rendering/model_icon.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

ENGINE_REGISTER(SpawnpointIndicatorView);

void SpawnpointIndicatorView::Describe(Engine::Description<SpawnpointIndicatorView>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&SpawnpointIndicatorView::icons>()
      .Operations<&SpawnpointIndicatorView::TryOpenInfoPopup>();
}

void SpawnpointIndicatorView::ShowIcons(int count) {
  visibleIcons = std::min(count, static_cast<int>(icons.size()));
  for (std::size_t i = 0; i < icons.size(); ++i) icons[i]->SetActive(static_cast<int>(i) < count);
}

void SpawnpointIndicatorView::TryOpenInfoPopup() {
  namespace Terms = Loc::ScriptLocalization::OrderBoard;
  if (visibleIcons > 0)
    QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::ConfirmUI>().Show(Terms::PawPopUpTitle(),
                                                                               Terms::PawPopUp());
}

namespace QIV {

using FTUE::TutorialSteps;

ENGINE_REGISTER(OrderBoardItem, OrderBoardItemPool);

namespace {

constexpr std::string_view firstUpgrade = "major1", secondUpgrade = "major2";

/// Returns the upgrade's own sprite, or else an icon of its model.
Engine::Asset<Engine::Sprite> PictureOfUpgrade(const OrderBoardItem::Upgrade& upgrade, bool isMajor) {
  if (upgrade.Sprite) return upgrade.Sprite;
  const Metagame::IslandService* island = ServiceLocator::GetMetagameService()->IslandService();
  const Metagame::IslandUpgrade* islandUpgrade = island ? island->FindUpgrade(upgrade.Id, isMajor) : nullptr;
  auto* icon =
      islandUpgrade ? islandUpgrade->Object().FindInSubtree<UI::ModelIcon>(/*inactiveToo=*/true) : nullptr;
  return icon ? icon->Sprite() : Engine::Asset<Engine::Sprite>();
}

/// Whether the tutorial is waiting for the player to buy this upgrade. It has a lesson about the first major
/// upgrade, and a later one about the second.
bool IsWantedByTutorial(std::string_view upgradeId) {
  using FTUE::FTUEStep;
  constexpr FTUEStep buyFirstUpgrade = FTUEStep::FinishedLevel2IslandUpgradeOrderBoard;
  constexpr FTUEStep openBoardForSecondUpgrade = FTUEStep::CustomizationXPButton;
  constexpr FTUEStep buySecondUpgrade = FTUEStep::CustomizationFinishedIslandUpgradeOrderBoard;
  if (upgradeId == firstUpgrade) return !TutorialSteps::IsComplete(buyFirstUpgrade);
  if (upgradeId == secondUpgrade)
    return TutorialSteps::IsComplete(openBoardForSecondUpgrade) &&
           !TutorialSteps::IsComplete(buySecondUpgrade);
  return false;
}

}  // namespace

void OrderBoardItem::Describe(Engine::Description<OrderBoardItem>& d) {
  using I = OrderBoardItem;
  d.Base<ScenePoolItem>()
      .Fields<&I::preview, &I::background, &I::star, &I::purchaseButton, &I::price, &I::itemText, &I::mask,
              &I::purchaseButtonArrowHolder, &I::spawnPointIndicator, &I::majorUpgradeBackground,
              &I::minorUpgradeBackground, &I::islandUnlockBackground, &I::upgradeNotAvailableBackground,
              &I::availableButtonBackground, &I::minorButtonBackground, &I::notAvailableButtonBackground>()
      .Operations<&I::Purchase>();
}

void OrderBoardItem::Initialize(const Upgrade& upgrade, bool isMajor, std::function<void()> bought,
                                Vexo::UIContainer& parentContainer) {
  Object().SetName(upgrade.Id);
  upgradeId = upgrade.Id;
  isMinor = !isMajor;
  onBought = std::move(bought);
  preview->SetSprite(PictureOfUpgrade(upgrade, isMajor));
  preview->SetEnabled(preview->HasSprite());
  price->Set(QIV::UI::Grouped(Cost()));
  background->SetSprite(isMajor ? majorUpgradeBackground : minorUpgradeBackground);
  if (isMajor) PrepareForTutorial(/*orderBoard=*/parentContainer);

  const int islandId = ServiceLocator::GetBackendService()->GetCurrentIslandData()->Id();
  const std::string term = "OrderBoard/Description_" + std::to_string(islandId) + "_" + upgrade.Id;
  const std::string& description = Loc::ScriptLocalization::Get(term);
  itemText->Set(description);
  itemText->Object().SetActive(!description.empty());
  EnOrDisablePurchaseButton(true);
  spawnPointIndicator->ShowIcons(upgrade.UnlockSpawnPoints);
}

void OrderBoardItem::Initialize(const NextIsland& unlock, std::function<void()> bought) {
  Object().SetName("NextIsland");
  nextIslandCost = unlock.Coins;
  onBought = std::move(bought);
  preview->SetSprite(unlock.Sprite);
  preview->SetEnabled(preview->HasSprite());
  price->Set(QIV::UI::Grouped(Cost()));
  const bool isAvailable = IslandUpgradeService::Instance().IsIslandFullyUpgraded();
  background->SetSprite(isAvailable ? islandUnlockBackground : upgradeNotAvailableBackground);
  itemText->Set(Loc::ScriptLocalization::OrderBoard::DescriptionIslandUnlock());
  itemText->Object().SetActive(true);
  EnOrDisablePurchaseButton(isAvailable);
  spawnPointIndicator->ShowIcons(0);  // only upgrades show how many places for pets they add
}

void OrderBoardItem::EnOrDisablePurchaseButton(bool enable) {
  purchaseButton->SetInteractable(enable);
  const auto& enabledBackground = isMinor ? minorButtonBackground : availableButtonBackground;
  purchaseButton->Get<Engine::Image>()->SetSprite(enable ? enabledBackground : notAvailableButtonBackground);
  const Engine::ControlColours& colours = purchaseButton->Colours();
  // The button fades by itself when it is disabled. The price and the star must fade with it.
  const float alpha = (enable ? colours.normal : colours.disabled).a;
  price->SetTint({1, 1, 1, alpha});
  star->SetTint(background->GetColour().WithAlpha(alpha));
}

int OrderBoardItem::Cost() const {
  return upgradeId.empty() ? nextIslandCost
                           : IslandUpgradeService::Instance().GetIslandUpgradeCost(upgradeId);
}

void OrderBoardItem::Purchase() {
  PurchaseFlow::CheckCurrencyPurchase(ItemType::Coins, static_cast<std::uint32_t>(Cost()), onBought);
}

// ---- In the tutorial, the player buys the first two major upgrades

/// Lets the tutorial point out this upgrade while it waits for the player to buy it.
void OrderBoardItem::PrepareForTutorial(Vexo::UIContainer& orderBoard) {
  // The holder only marks a place on the button. The tutorial shows its arrow there when it needs one.
  const bool mayGetArrow = upgradeId == firstUpgrade || upgradeId == secondUpgrade;
  purchaseButtonArrowHolder->SetActive(mayGetArrow);
  if (IsWantedByTutorial(upgradeId)) KeepBrightBelowPopups(orderBoard);
}

/// The tutorial speaks in a popup, which darkens the rest of the order board.
void OrderBoardItem::KeepBrightBelowPopups(Vexo::UIContainer& orderBoard) {
  orderBoard.OnPopupOpenedOnTop.RegisterListener(Engine::Listen<&OrderBoardItem::PopupOpenedOnTop>(this));
  tutorialBoard = &orderBoard;  // for Despawned, which removes the listener
}

void OrderBoardItem::PopupOpenedOnTop(Vexo::UIContainer*, Vexo::UIContainer* popup) {
  if (!TutorialSteps::IsComplete(FTUE::FTUEStep::WaitingForMetaGameAfterLevel5))
    popup->AddUIMaskToOverlay(mask.Get());
}

// ---- The pool

void OrderBoardItem::Despawned() {
  upgradeId.clear();
  isMinor = false;
  onBought = {};
  purchaseButtonArrowHolder->SetActive(false);
  if (tutorialBoard)
    tutorialBoard->OnPopupOpenedOnTop.DeregisterListener(
        Engine::Listen<&OrderBoardItem::PopupOpenedOnTop>(this));
  tutorialBoard = nullptr;
}

}  // namespace QIV
