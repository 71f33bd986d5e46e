// The rules of the thrifty player (see thrift.h). The robot tries rules of the same rank in alphabetical
// order, so the names of these rules begin with "A".
#include "game/debug/journey/thrift.h"

#include "engine/system/clock.h"
#include "engine/ui/ui_events.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/debug/journey/checks/ledger.h"
#include "game/debug/journey/rule.h"
#include "game/debug/journey/wares.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/islands/i_island_threats.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/island_selection_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/order_board_ui.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/screens/promotion_ui.h"
#include "game/metagame/shop/convert_coins_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/lives_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

namespace {

int NewestIsland() { return IslandUpgradeService::Instance().GetActiveIslandUpgradeUserData()->IslandIndex; }

std::optional<Wares::Item> FirstAffordable(const std::vector<Wares::Item>& wares) {
  const int coins = Backend::UserService::Instance().Coins.Value();
  const auto found = std::ranges::find_if(wares, [coins](const auto& ware) { return ware.price <= coins; });
  return found == wares.end() ? std::nullopt : std::optional(*found);
}

/// Returns the next thing to buy on the order board. That isn't the next island before the chest of this
/// island is opened.
std::optional<Wares::Item> OrderToBuy() {
  const auto order = FirstAffordable(Wares::OrderBoardItems());
  const bool leavesChestBehind = order && order->name == Wares::nextIsland &&
                                 !IslandUpgradeService::Instance().WasTreasureChestGranted();
  return leavesChestBehind ? std::nullopt : order;
}

std::optional<Wares::Item> PetToBuy() { return FirstAffordable(Wares::PetsForSale()); }

/// Taps a pet that has coins for the player. Returns false if there is none, or if the robot overlooks it.
bool TapPetWithCoin(Robot& robot, const Metagame::IslandService& island) {
  constexpr float chanceOfNoticing = 0.8f;
  for (const auto& pet : island.Pets()) {
    const bool hasCoins = pet->Dooberable();
    if (!hasCoins || !robot.Chance(chanceOfNoticing)) continue;
    const Engine::SceneObject& touchArea = pet->Object().FindInSubtree<Engine::Volume>()->Object();
    const auto target = Engine::TapTargets::FromObject(touchArea);
    if (!target) continue;  // no finger can reach this pet now
    robot.Press(target->pixel, /*seconds=*/0.05, "taps a pet");
    return true;
  }
  return false;
}

/// Whether the pets are hungry again. The island's only pet doesn't eat while it is threatened.
bool CanFeedPets(const Metagame::IslandService& island) {
  const std::int64_t nextFeeding = Backend::UserService::Instance().dooberingData.nextGrant;
  if (Vexo::DateUtilities::GetCurrentLocalTimestamp() < nextFeeding) return false;
  const auto* threats = Metagame::IIslandThreats::Find();
  const bool isOnlyPetThreatened =
      threats && island.Pets().size() == 1 && island.Pets()[0]->PetId() == threats->ThreatenedPet();
  return !isOnlyPetThreatened;
}

/// Taps one thing that brings something for free, such as a chest. Returns false if there is none now.
bool TakeFreeThings(Robot& robot, const Metagame::IslandService& island) {
  if (IslandUpgradeService::Instance().IsTreasureChestAvailable() && robot.Tap("Visuals/Chest")) return true;
  if (TapPetWithCoin(robot, island)) return true;
  if (CanFeedPets(island) && robot.Tap("MetagameUI/Feed")) return true;
  std::chrono::milliseconds untilFreeGems;  // an output that the robot doesn't need
  return Backend::UserService::Instance().IsDailyFreeDiamondsAllowed(untilFreeGems) &&
         robot.Tap("MetagameUI/Gems");
}

/// Building comes first, since it makes the places for pets.
bool SpendCoins(Robot& robot) {
  if (Backend::UserService::Instance().CurrentIsland != NewestIsland())
    return robot.Tap("MetagameUI/Islands");
  return (OrderToBuy() && robot.Tap("MetagameUI/OrderBoard")) ||
         (PetToBuy() && robot.Tap("MetagameUI/PetShop"));
}

/// Whether the robot hasn't won as many event levels today as it wants to.
bool HasEventLevelsToPlay(Robot& robot) {
  return robot.DeviceMemory<Ledger>().WinsToday().eventWins < ThriftyMode::eventWinsADay;
}

/// Whether the collection event has a level to play or a reward to claim.
bool HasReasonToVisitEvent(Robot& robot) {
  const CollectionEventService& event = CollectionEventService::Instance();
  return event.IsAllowedToPlay() && (HasEventLevelsToPlay(robot) || event.IsAbleToCollectReward());
}

/// Whether the robot wants to tap the button that starts the next main level.
bool WantsMainLevel(Robot& robot) {
  const Ledger& ledger = robot.DeviceMemory<Ledger>();
  // When all levels are won, the button only shows a message. The robot reads it once.
  if (Backend::UserService::Instance().ReachedEndOfLevelContent()) return !ledger.hasSeenEndOfContent;
  const bool hasWonEnoughToday = ledger.WinsToday().mainWins >= ThriftyMode::mainWinsADay;
  return !hasWonEnoughToday && LivesService::Instance().Lives > 0;
}

/// Starts the next level that the robot plays today. Returns false if it has played enough, or can't play.
bool PlayTodaysLevels(Robot& robot) {
  if (DailyChallengeService::Instance().IsAbleToPlay() && robot.Tap("MetagameUI/Challenge")) return true;
  if (HasReasonToVisitEvent(robot) && robot.Tap("CollectionEvent/Button")) return true;
  return WantsMainLevel(robot) && robot.Tap("MetagameUI/Play");
}

/// Pauses the game until tomorrow evening (UTC), when the pets are hungry and the next challenge has begun.
void ComeBackTomorrow(Robot& robot) {
  using namespace std::chrono;
  const milliseconds now(Engine::Clock::TrueUtcMilliseconds());
  const milliseconds tomorrowEvening = floor<days>(now) + days(1) + hours(18);
  robot.PauseGameFor(duration<double>(tomorrowEvening - now).count());
  robot.NoteProgress();
}

/// Robot::PlayTime of the first and of the latest frame in a row in which the robot found nothing to do.
struct IdleTime {
  double first = 0, latest = 0;
};

/// Comes back tomorrow if there was nothing to do for a few seconds. Until then, a button may still slide in,
/// or an answer may arrive.
void WaitOrComeBackTomorrow(Robot& robot) {
  constexpr double patience = 3, maxSecondsBetweenFrames = 0.1;
  auto& idle = robot.DeviceMemory<IdleTime>();
  // While the robot finds nothing to do, this function runs in every frame.
  const bool wasBusy = robot.PlayTime() - idle.latest > maxSecondsBetweenFrames;
  if (wasBusy) idle.first = robot.PlayTime();
  idle.latest = robot.PlayTime();
  if (idle.latest - idle.first > patience) ComeBackTomorrow(robot);
}

/// Each day, the robot takes what is free, spends its coins, plays some levels, and comes back tomorrow.
const Rule thriftyDayRule(Rule::Rank::Errand, "A thrifty day", [](Robot& robot) {
  const auto* screen = dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen());
  if (!robot.DeviceMemory<ThriftyMode>().isOn || !screen || screen->IsCinematicModeActive()) return false;
  const Metagame::IslandService* island = ServiceLocator::GetMetagameService()->IslandService();
  if (!island || !screen->Object().Active()) return true;  // wait until the island is shown
  const bool isBusy = TakeFreeThings(robot, *island) || SpendCoins(robot) || PlayTodaysLevels(robot);
  if (!isBusy) WaitOrComeBackTomorrow(robot);
  return true;
});

/// Turns the pages of the pet shop to the next pet to buy, and buys it.
void ShopForPets(Robot& robot, const Metagame::UI::PetListUI& list) {
  const auto pet = PetToBuy();
  if (!pet || !list.CurrentPage()) {
    robot.Tap("PetListUI/Close");
    return;
  }
  const auto& tiles = list.CurrentPage()->GetElements();
  if (std::ranges::any_of(tiles, [&](const auto& tile) { return tile->Object().Name() == pet->name; }))
    robot.Tap(pet->name + "/Buy");
  else
    robot.Tap(pet->level < list.CurrentPage()->SectionLevel() ? "PetListUI/Previous" : "PetListUI/Next");
}

void TravelToNewestIsland(Robot& robot, const Metagame::IslandSelectionUI& selection) {
  const int pagesToGo = NewestIsland() - selection.IslandOfPage();
  const char* button = pagesToGo > 0   ? "IslandSelectionUI/Next"
                       : pagesToGo < 0 ? "IslandSelectionUI/Previous"
                                       : "IslandSelectionUI/Travel";
  if (!robot.Tap(button)) robot.Tap("IslandSelectionUI/Close");
}

void BuyAtOrderBoard(Robot& robot) {
  if (const auto order = OrderToBuy())
    robot.Tap(order->name + "/Buy");
  else if (!robot.Tap("Completed/Travel"))
    robot.Tap("OrderBoardUI/Close");
}

void VisitCollectionEvent(Robot& robot) {
  constexpr float chanceOfInviting = 0.3f;
  if (!Engine::UIEvents::Enabled() || robot.Tap("MainUI/Claim")) return;
  const bool isAlone = CollectionEventService::Instance().GetParticipants().size() < 2;
  if (isAlone && robot.Chance(chanceOfInviting) && robot.Tap("MainUI/Invite")) return;
  robot.Tap(HasEventLevelsToPlay(robot) ? "MainUI/Play" : "MainUI/Close");
}

void ContinueChallengeWithGems(Robot& robot,
                               const DailyChallenge::DailyChallengesDesperateBuyUIContainer& offer) {
  const auto cost = PurchaseFlow::GetItemPriceAndCurrency(offer.CatalogItem);
  robot.Tap(Backend::UserService::Instance().HasEnoughCurrency(cost.currency, cost.price) ? "Buy" : "Close");
}

/// Buys only what the robot has set out to buy, and closes the other screens.
const Rule thriftyPopupRule(Rule::Rank::Popup, "A thrifty choice", [](Robot& robot) {
  using namespace DailyChallenge;
  const Vexo::UIContainer* top = Sight::TopScreen();
  if (!robot.DeviceMemory<ThriftyMode>().isOn || !top) return false;
  if (dynamic_cast<const OrderBoardUI*>(top))
    BuyAtOrderBoard(robot);
  else if (const auto* list = dynamic_cast<const Metagame::UI::PetListUI*>(top))
    ShopForPets(robot, *list);
  else if (const auto* selection = dynamic_cast<const Metagame::IslandSelectionUI*>(top))
    TravelToNewestIsland(robot, *selection);
  else if (dynamic_cast<const Metagame::CollectionEventMainUI*>(top))
    VisitCollectionEvent(robot);
  else if (dynamic_cast<const DailyChallengeFeatureUIContainer*>(top))
    robot.Tap("Overview/Continue");
  else if (const auto* offer = dynamic_cast<const DailyChallengesDesperateBuyUIContainer*>(top))
    ContinueChallengeWithGems(robot, *offer);
  else if (dynamic_cast<const DailyChallengeDontLeaveUIContainer*>(top))
    robot.Tap("Leave");  // this dialog opens after the robot has declined an offer that it can't pay for
  else if (dynamic_cast<const Metagame::UI::DiamondShopUI*>(top))
    robot.Tap("Gems0/Buy") || robot.Tap("DiamondShopUI/Close");  // Gems0 are free
  else if (dynamic_cast<const PromotionUI*>(top) || dynamic_cast<const SettingsUI*>(top))
    robot.PressBackKey();
  else if (dynamic_cast<const ConvertCoinsUI*>(top) && !robot.DeviceMemory<ThriftyMode>().makesStrayTaps)
    robot.Fail("the game offers coins for gems, though the robot only buys what it can afford");
  else
    return false;
  return true;
});

}  // namespace

}  // namespace QIV::Debug
