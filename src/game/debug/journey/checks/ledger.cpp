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

Ledger::Wins Ledger::Today() const {
  const Standing yesterday = days.empty() ? Standing() : days.back();
  return {.mainWins = now.mainWins - yesterday.mainWins, .eventWins = now.eventWins - yesterday.eventWins};
}

std::string Ledger::BrokenPromises() const {
  using std::to_string;
  std::string broken;
  if (hasPaidMoney) broken += "has paid money\n";
  if (std::ssize(levels) < levelOfFirstChest || levels[levelOfFirstChest - 1].chests == 0)
    broken += "has not finished the first island by level " + to_string(levelOfFirstChest) + '\n';
  if (!levels.empty() && levels.back().island < islandAtLastLevel)
    broken += "is on island " + to_string(levels.back().island) +
              " after the last level, expected at least island " + to_string(islandAtLastLevel) + '\n';
  if (mostWinsWithoutWares >= winsThatBuySomething)
    broken += "could not afford anything after " + to_string(mostWinsWithoutWares) +
              " wins in a row, up to level " + to_string(lastOfThoseWins) + '\n';
  if (!HasEverything())
    broken += "still lacks " + to_string(missingPets) + " pets and " + to_string(closedChests) +
              " chests after " + to_string(mostDays) + " days and " + to_string(now.mainWins) +
              " won levels\n";
  return broken;
}

namespace {

struct Bookkeeper {
  Ledger* ledger = nullptr;
  int listeningSinceStart = 0;  // the value of Robot::Starts() when listening began
  bool atRest = false;

  void PetGave(Reward reward) {
    if (reward.itemType == ItemType::Coins) ledger->now.fromPets += reward.amount;
  }
  void ThemeFinished() {
    const auto& theme = DailyChallengeService::Instance().PlayedDailyChallenge();
    ledger->now.fromChallenges += Earnings::ContentsOf(theme->RewardItemId).coins;
  }
  void LevelEnded(bool won) {
    using Gameplay::GameplayMode;
    const GameplayMode mode = Sight::Level()->GameplayMode();
    if (!won) ++ledger->now.losses;
    if (won && mode == GameplayMode::DailyChallenge) ++ledger->now.challengeWins;
    if (won && mode == GameplayMode::CollectionEvent) ++ledger->now.eventWins;
  }
};

void BookIslands(Ledger& ledger) {
  auto& upgrades = IslandUpgradeService::Instance();
  Ledger::Standing& now = ledger.now;
  now.forUpgrades = now.forIslands = now.fromChests = now.upgrades = now.chests = 0;
  const auto islands = ServiceLocator::GetBackendService()->GetIslandData();
  for (const auto& island : islands) {
    const auto* progress = upgrades.GetIslandUpgradeUserData(island->Index());
    if (!progress) break;
    now.island = island->Index() + 1;
    for (const bool isMajor : {true, false})
      for (const std::string& id : progress->Built(isMajor))
        ++now.upgrades, now.forUpgrades += upgrades.GetIslandUpgradeCost(island->Id(), id);
    if (upgrades.IsIslandUnlocked(island->Index() + 1))
      now.forIslands += island->IslandUpgrade().NextIslandUnlock.Coins;
    if (upgrades.WasTreasureChestGranted(island.Get()))
      ++now.chests,
          now.fromChests += Earnings::ContentsOf(island->IslandUpgrade().TreasureChestBundleId).coins;
  }
  ledger.closedChests = static_cast<int>(islands.size()) - now.chests;
}

void BookPets(Ledger& ledger) {
  Ledger::Standing& now = ledger.now;
  now.pets = now.forPets = 0;
  for (const auto& item : InventoryService::Instance().Items()) {
    if (!item.IsPet()) continue;
    const auto offer = UI::PetOffer::For(ItemTypeStringExtension::ToPetId(item.ItemId));
    ++now.pets;
    if (!offer.IsMythic()) now.forPets += static_cast<int>(offer.cost.price);
  }
  ledger.missingPets = Wares::CountMissingPets();
}

void BookCoins(Ledger& ledger, const Earnings& earnings) {
  Ledger::Standing& now = ledger.now;
  now.coins = Backend::UserService::Instance().Coins.Value();
  now.gems = Backend::UserService::Instance().Gems.Value();
  now.fromLevels = 0;
  for (const auto& [level, pay] : earnings.levels) now.fromLevels += pay.coins;
  now.fromEventsAndGifts = now.coins + now.forUpgrades + now.forIslands + now.forPets - now.fromLevels -
                           now.fromPets - now.fromChallenges - now.fromChests;
}

bool CanAffordSomething(int coins) {
  const auto isAffordable = [coins](const Wares::Ware& ware) { return ware.price <= coins; };
  return std::ranges::any_of(Wares::Orders(), isAffordable) ||
         std::ranges::any_of(Wares::Pets(), isAffordable);
}

/// Called when the player returns to the island, and when the coins change there.
void BookVisit(Ledger& ledger, const Earnings& earnings) {
  BookIslands(ledger);
  BookPets(ledger);
  BookCoins(ledger, earnings);
  if (CanAffordSomething(ledger.now.coins)) ledger.winsWithoutWares = 0;
}

void CloseLevel(Ledger& ledger) {
  if (std::ssize(ledger.levels) >= ledger.now.mainWins) return;
  ledger.levels.resize(static_cast<std::size_t>(ledger.now.mainWins), ledger.now);
  if (ledger.winsWithoutWares <= ledger.mostWinsWithoutWares) return;
  ledger.mostWinsWithoutWares = ledger.winsWithoutWares;
  ledger.lastOfThoseWins = ledger.now.mainWins;
}

int DayOfJourney() {
  using namespace std::chrono;
  const auto dayOf = [](std::int64_t utc) { return floor<days>(milliseconds(utc)); };
  return 1 +
         static_cast<int>(
             (dayOf(Engine::Clock::TrueUtcMilliseconds()) - dayOf(Engine::Simulation::defaultDate)).count());
}

const Check ledgerCheck("ledger", [](Robot& robot) {
  if (!robot.Memory<Thrift>().on || !Sight::GameIsLoaded()) return;
  const Backend::UserService& user = Backend::UserService::Instance();
  Ledger& ledger = robot.Memory<Ledger>();
  auto& keeper = robot.Memory<Bookkeeper>();
  keeper.ledger = &ledger;
  if (std::exchange(keeper.listeningSinceStart, robot.Starts()) != robot.Starts()) {
    using Engine::Listen;
    Backend::DooberingService::Instance().OnGranted.RegisterListener(Listen<&Bookkeeper::PetGave>(&keeper));
    DailyChallengeService::Instance().OnDailyChallengeFinished.RegisterListener(
        Listen<&Bookkeeper::ThemeFinished>(&keeper));
    ServiceLocator::GetGameService()->Gameplay()->OnLevelEnded().RegisterListener(
        Listen<&Bookkeeper::LevelEnded>(&keeper));
  }

  const Vexo::UIContainer* screen = Sight::OpenTopScreen();
  ledger.hasPaidMoney |= !Backend::InAppPurchaseService::Instance().IsAllowedToMakePurchase();
  ledger.hasSeenEndOfContent |= screen && typeid(*screen) == typeid(Metagame::UI::EndOfContentUI);
  if (user.CurrentLevel > ledger.now.mainWins) ++ledger.winsWithoutWares;
  ledger.now.mainWins = user.CurrentLevel;
  const bool atRest = dynamic_cast<const Metagame::UI::MetagameUI*>(screen);
  if (atRest && (!keeper.atRest || ledger.now.coins != user.Coins.Value()))
    BookVisit(ledger, robot.OfAccount<Earnings>());
  keeper.atRest = atRest;

  const Gameplay::GameplayService* level = Sight::Level();
  if (ledger.hasSeenEndOfContent || (level && level->State() == Gameplay::GameplayService::States::Playing))
    CloseLevel(ledger);
  for (; ledger.now.day < DayOfJourney(); ++ledger.now.day) ledger.days.push_back(ledger.now);
});

/// Reached when the player has everything, or when the time is up.
const Goal endGoal("end", /*takesNumber=*/false, [](Robot& robot, int) {
  const Ledger& ledger = robot.Memory<Ledger>();
  return ledger.HasEverything() || ledger.now.day > Ledger::mostDays;
});

}  // namespace

}  // namespace QIV::Debug
