#include "game/debug/journey/checks/ledger.h"

#include "engine/system/clock.h"
#include "engine/system/simulation.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/debug/journey/thrift.h"
#include "game/debug/journey/wares.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/screens/end_of_content_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/pet_offer.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

Ledger::Wins Ledger::WinsToday() const {
  const Totals yesterday = totalsByDay.empty() ? Totals() : totalsByDay.back();
  return {.mainWins = now.mainWins - yesterday.mainWins, .eventWins = now.eventWins - yesterday.eventWins};
}

std::string Ledger::MissedTargets() const {
  using std::to_string;
  std::string missed;
  if (hasPaidMoney) missed += "has paid money\n";
  if (std::ssize(totalsByLevel) < levelOfFirstChest || totalsByLevel[levelOfFirstChest - 1].chests == 0)
    missed += "has not finished the first island by level " + to_string(levelOfFirstChest) + '\n';
  if (!totalsByLevel.empty() && totalsByLevel.back().island < islandAtLastLevel)
    missed += "is on island " + to_string(totalsByLevel.back().island) +
              " after the last level, expected at least island " + to_string(islandAtLastLevel) + '\n';
  if (mostWinsWithTooFewCoins >= winsUntilAffordable)
    missed += "could not afford anything after " + to_string(mostWinsWithTooFewCoins) +
              " wins in a row, up to level " + to_string(lastLevelWithTooFewCoins) + '\n';
  if (!HasEverything())
    missed += "still lacks " + to_string(missingPets) + " pets and " + to_string(closedChests) +
              " chests after " + to_string(maxDays) + " days and " + to_string(now.mainWins) +
              " won levels\n";
  return missed;
}

namespace {

/// Counts rewards and levels when the game reports them.
struct LedgerListener {
  Ledger* ledger = nullptr;
  int listeningSinceStart = 0;  // the value of Robot::StartNumber() when listening began

  void CountPetReward(Reward reward) {
    if (reward.itemType == ItemType::Coins) ledger->now.fromPets += reward.amount;
  }
  void CountChallengeReward() {
    const auto& theme = DailyChallengeService::Instance().PlayedDailyChallenge();
    ledger->now.fromChallenges += Earnings::ContentsOf(theme->RewardItemId).coins;
  }
  void CountLevel(bool won) {
    using Gameplay::GameplayMode;
    const GameplayMode mode = Sight::Level()->GameplayMode();
    if (!won) ++ledger->now.losses;
    if (won && mode == GameplayMode::DailyChallenge) ++ledger->now.challengeWins;
    if (won && mode == GameplayMode::CollectionEvent) ++ledger->now.eventWins;
  }
};

/// Adds the listeners after each start of the game, as a restart removes them.
void ListenAfterStart(Robot& robot) {
  using Engine::Listen;
  auto& listener = robot.DeviceMemory<LedgerListener>();
  if (listener.listeningSinceStart == robot.StartNumber()) return;
  listener.listeningSinceStart = robot.StartNumber();
  listener.ledger = &robot.DeviceMemory<Ledger>();
  Backend::DooberingService::Instance().OnGranted.RegisterListener(
      Listen<&LedgerListener::CountPetReward>(&listener));
  DailyChallengeService::Instance().OnDailyChallengeFinished.RegisterListener(
      Listen<&LedgerListener::CountChallengeReward>(&listener));
  ServiceLocator::GetGameService()->Gameplay()->OnLevelEnded().RegisterListener(
      Listen<&LedgerListener::CountLevel>(&listener));
}

/// Counts what the player has spent on islands, and the chests that this has opened.
void UpdateIslands(Ledger& ledger) {
  auto& upgrades = IslandUpgradeService::Instance();
  Ledger::Totals& now = ledger.now;
  now.spentOnUpgrades = now.spentOnIslands = now.fromChests = now.upgrades = now.chests = 0;
  const auto islands = ServiceLocator::GetBackendService()->GetIslandData();
  for (const auto& island : islands) {
    const auto* progress = upgrades.GetIslandUpgradeUserData(island->Index());
    if (!progress) break;  // the player hasn't reached this island
    now.island = island->Index() + 1;
    for (const bool isMajor : {true, false})  // large and small upgrades
      for (const std::string& id : progress->Built(isMajor)) {
        ++now.upgrades;
        now.spentOnUpgrades += upgrades.GetIslandUpgradeCost(island->Id(), id);
      }
    if (upgrades.IsIslandUnlocked(island->Index() + 1))
      now.spentOnIslands += island->IslandUpgrade().NextIslandUnlock.Coins;
    if (upgrades.WasTreasureChestGranted(island.Get())) {
      ++now.chests;
      now.fromChests += Earnings::ContentsOf(island->IslandUpgrade().TreasureChestBundleId).coins;
    }
  }
  ledger.closedChests = static_cast<int>(islands.size()) - now.chests;
}

/// Counts the player's pets, what they have cost, and the pets that the player still lacks.
void UpdatePets(Ledger& ledger) {
  Ledger::Totals& now = ledger.now;
  now.pets = now.spentOnPets = 0;
  for (const auto& item : InventoryService::Instance().Items()) {
    if (!item.IsPet()) continue;
    const auto offer = UI::PetOffer::For(ItemTypeStringExtension::ToPetId(item.ItemId));
    ++now.pets;
    const bool costsCoins = !offer.IsMythic();
    if (costsCoins) now.spentOnPets += static_cast<int>(offer.cost.price);
  }
  ledger.missingPets = Wares::CountMissingPets();
}

/// Updates the player's balances, and where the coins came from.
void UpdateCoins(Ledger& ledger, const Earnings& earnings) {
  Ledger::Totals& now = ledger.now;
  now.coins = Backend::UserService::Instance().Coins.Value();
  now.gems = Backend::UserService::Instance().Gems.Value();
  now.fromLevels = 0;
  for (const auto& [level, pay] : earnings.payByLevel) now.fromLevels += pay.coins;
  // The game doesn't report these coins, so they are what the other sources don't explain.
  now.fromEventsAndGifts = now.coins + now.spentOnUpgrades + now.spentOnIslands + now.spentOnPets -
                           now.fromLevels - now.fromPets - now.fromChallenges - now.fromChests;
}

bool CanAffordSomething(int coins) {
  const auto isAffordable = [coins](const Wares::Item& ware) { return ware.price <= coins; };
  return std::ranges::any_of(Wares::OrderBoardItems(), isAffordable) ||
         std::ranges::any_of(Wares::PetsForSale(), isAffordable);
}

struct LastScreen {
  bool wasIsland = false;  // in the previous frame
};

/// When the player returns to the island, or the coins change there, updates what was earned and spent.
void UpdateTotalsOnIsland(Robot& robot, Ledger& ledger) {
  const bool isOnIsland = dynamic_cast<const Metagame::UI::MetagameUI*>(Sight::TopScreen());
  bool& wasOnIsland = robot.DeviceMemory<LastScreen>().wasIsland;
  const bool hasJustArrived = isOnIsland && !wasOnIsland;
  wasOnIsland = isOnIsland;
  const bool haveCoinsChanged =
      isOnIsland && ledger.now.coins != Backend::UserService::Instance().Coins.Value();
  if (!hasJustArrived && !haveCoinsChanged) return;
  UpdateIslands(ledger);
  UpdatePets(ledger);
  UpdateCoins(ledger, robot.AccountMemory<Earnings>());
  if (CanAffordSomething(ledger.now.coins)) ledger.winsWithTooFewCoins = 0;
}

void UpdateMainWins(Ledger& ledger) {
  const int mainWins = Backend::UserService::Instance().CurrentLevel;
  // UpdateTotalsOnIsland sets this back to 0 if the player can buy something.
  if (mainWins > ledger.now.mainWins) ++ledger.winsWithTooFewCoins;
  ledger.now.mainWins = mainWins;
}

/// Records the longest series of wins after which the player still couldn't buy anything.
void RecordWinsWithTooFewCoins(Ledger& ledger) {
  if (ledger.winsWithTooFewCoins <= ledger.mostWinsWithTooFewCoins) return;
  ledger.mostWinsWithTooFewCoins = ledger.winsWithTooFewCoins;
  ledger.lastLevelWithTooFewCoins = ledger.now.mainWins;
}

/// Adds the current totals for each main level won since the last call, which is one at most in normal
/// play.
void RecordWonLevels(Ledger& ledger) {
  const bool hasNewWins = ledger.now.mainWins > std::ssize(ledger.totalsByLevel);
  if (!hasNewWins) return;
  ledger.totalsByLevel.resize(static_cast<std::size_t>(ledger.now.mainWins), ledger.now);
  RecordWinsWithTooFewCoins(ledger);
}

/// The journey's first day is 1. Days begin at midnight UTC.
int DayOfJourney() {
  using namespace std::chrono;
  const auto dayOf = [](std::int64_t utcMilliseconds) { return floor<days>(milliseconds(utcMilliseconds)); };
  const days past = dayOf(Engine::Clock::TrueUtcMilliseconds()) - dayOf(Engine::Simulation::defaultDate);
  return 1 + static_cast<int>(past.count());
}

void RecordFinishedDays(Ledger& ledger) {
  while (ledger.now.day < DayOfJourney()) {
    ledger.totalsByDay.push_back(ledger.now);
    ++ledger.now.day;
  }
}

/// Whether the player is paying real money now. While such a purchase is running, no other is allowed.
bool IsPayingMoney() { return !Backend::InAppPurchaseService::Instance().IsAllowedToMakePurchase(); }

bool IsEndOfContentShown() {
  const Vexo::UIContainer* screen = Sight::TopScreen();
  return screen && typeid(*screen) == typeid(Metagame::UI::EndOfContentUI);
}

bool IsPlayingLevel() {
  const Gameplay::GameplayService* level = Sight::Level();
  return level && level->State() == Gameplay::GameplayService::States::Playing;
}

/// Runs in every frame. Records what a player who never pays money earns and spends (see thrift.h).
void UpdateLedger(Robot& robot) {
  const bool neverPaysMoney = robot.DeviceMemory<ThriftyMode>().isOn;
  if (!neverPaysMoney || !Sight::GameIsLoaded()) return;
  ListenAfterStart(robot);
  Ledger& ledger = robot.DeviceMemory<Ledger>();
  ledger.hasPaidMoney |= IsPayingMoney();
  ledger.hasSeenEndOfContent |= IsEndOfContentShown();
  UpdateMainWins(ledger);
  UpdateTotalsOnIsland(robot, ledger);
  // The player spends the coins of a level before the next one begins. So the totals after a level are only
  // complete then, or when there is no next level.
  if (IsPlayingLevel() || ledger.hasSeenEndOfContent) RecordWonLevels(ledger);
  RecordFinishedDays(ledger);
}

const Check ledgerCheck("ledger", UpdateLedger);

/// Reached when the player has everything, or when the time is up.
const Goal endGoal("end", /*takesNumber=*/false, [](Robot& robot, int) {
  const Ledger& ledger = robot.DeviceMemory<Ledger>();
  return ledger.HasEverything() || ledger.now.day > Ledger::maxDays;
});

}  // namespace

}  // namespace QIV::Debug
