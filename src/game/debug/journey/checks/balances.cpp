// Checks that the game and the backend have the same balances, items and level while the action queue is
// empty. Coins and gems must also match the robot's Earnings.
#include <nlohmann/json.hpp>

#include "engine/system/simulation.h"
#include "game/backend/backend_client.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/checks/levels_won.h"
#include "game/debug/journey/rule.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "platform/faults.h"

namespace QIV::Debug {

namespace {
using Counts = std::map<std::string, int>;  // a missing count means 0

constexpr double secondsQuietBeforeAudit = 2, secondsBetweenAudits = 8;
// A single difference is no fault, as game and backend may add a new life at different times.
constexpr int differencesForFault = 3;

struct Audit {
  int startNumber = 0, differences = 0;
  double dueAt = 0;         // Robot::PlayTime of the next comparison
  bool hasMatched = false;  // the last comparison found no difference
};

bool BackendIsQuiet() {
  const Platform::Faults& faults = Platform::Faults::Of(Platform::Service::Backend);
  return Sight::IsLoggedIn() && ActionService::Instance().ActionQueueCount() == 0 && !faults.Pending() &&
         faults.Delay() == 0;
}

int CountOf(const Counts& counts, const char* name) {
  const auto found = counts.find(name);
  return found == counts.end() ? 0 : found->second;
}

Counts WithoutZeros(Counts counts) {
  std::erase_if(counts, [](const auto& count) { return count.second == 0; });
  return counts;
}

/// Treats a missing count like a 0.
bool AreSame(const Counts& a, const Counts& b) { return WithoutZeros(a) == WithoutZeros(b); }

/// Also counts the lives that are recharged, but that the game hasn't added yet.
int LivesIncludingOverdue() {
  const auto& lives = LivesService::Instance();
  const double overdue = -lives.NextLifeGainInSeconds();
  const double rechargedLives = overdue > 0 ? std::floor(overdue / lives.RechargeRateInSeconds()) + 1 : 0;
  return static_cast<int>(std::min<double>(lives.Lives.Value() + rechargedLives, lives.MaxLives()));
}

/// Currencies have the codes that the backend uses: coins, gems, experience and lives.
Counts CountsOfGame() {
  const Backend::UserService& user = Backend::UserService::Instance();
  Counts counts{{"CO", user.Coins.Value()},
                {"GE", user.Gems.Value()},
                {"XP", user.XP.Value()},
                {"EN", LivesIncludingOverdue()},
                {"level", user.CurrentLevel}};
  // An item whose uses aren't counted has -1 remaining uses, and counts as one.
  for (const auto& item : InventoryService::Instance().Items())
    counts[item.ItemId] += item.RemainingUses < 0 ? 1 : item.RemainingUses;
  return WithoutZeros(counts);
}

/// Reads the same counts as CountsOfGame from the backend's answer.
Counts CountsOfBackend(const Engine::Json& info) {
  Counts counts;
  // Coins, gems, experience and lives.
  for (const char* code : {"CO", "GE", "XP", "EN"})
    counts[code] = info.at("UserVirtualCurrency").value(code, 0);
  for (const Engine::Json& item : info.at("UserInventory")) {  // without uses, an item counts as one
    const auto uses = item.find("RemainingUses");
    counts[item.at("ItemId")] += uses != item.end() && uses->is_number() ? uses->get<int>() : 1;
  }
  if (const Engine::Json& data = info.at("UserData"); data.contains("UserData"))
    counts["level"] =
        Engine::Json::parse(data.at("UserData").at("Value").get<std::string>()).value("currentLevel", 0);
  return WithoutZeros(counts);
}

std::string TextOf(const Counts& counts) {
  std::string text;
  for (const auto& [name, count] : counts) text += ' ' + name + '=' + std::to_string(count);
  return text;
}

/// Whether the robot has seen everything that the player has earned and spent.
bool AreEarningsComplete(const Earnings& earnings) {
  // Opened chests can't be counted before the islands are loaded.
  const bool areIslandsLoaded = !ServiceLocator::GetBackendService()->GetIslandData().empty();
  return !earnings.hasUnconfirmedOrder && areIslandsLoaded;
}

void FailForWrongBalances(Robot& robot, const Earnings::Amounts& expected) {
  robot.Fail("expected from the player's earnings:" +
             TextOf({{"CO", expected.coins}, {"GE", expected.gems}}) + ", got:" + TextOf(CountsOfGame()));
}

/// Fails the journey if the coins and gems aren't those that the player should have.
void CompareWithExpectedBalances(Robot& robot, Earnings& earnings, const Earnings::Amounts& balances) {
  const int levelsWon = Backend::UserService::Instance().CurrentLevel;
  // The game may have lost the last changes if it was killed. So this also accepts balances without them.
  const Earnings::Amounts linkReward = earnings.unpaidLinkReward;  // may have been paid by now
  const bool areBalancesRight = earnings.ResolveUncertainChanges(balances, levelsWon, linkReward);
  if (!areBalancesRight) FailForWrongBalances(robot, earnings.ExpectedBalances(levelsWon));
}

/// Fails the journey if a bundle that the player has paid for is missing.
void CheckPaidBundle(Robot& robot, const Earnings& earnings) {
  const std::string& missingBundle = earnings.awaitedBundle.itemId;  // empty if all bundles have arrived
  if (!missingBundle.empty()) robot.Fail("the player paid for " + missingBundle + ", but never received it");
}

/// Fails the journey if the player's coins and gems don't match what the robot has seen the player earn, or
/// if something that was paid for is missing.
void CompareWithEarnings(Robot& robot) {
  auto& earnings = robot.AccountMemory<Earnings>();
  if (!AreEarningsComplete(earnings)) return;
  const Backend::UserService& user = Backend::UserService::Instance();
  const Earnings::Amounts balances{user.Coins.Value(), user.Gems.Value()};
  // After the disk was full, the game may have lost some earnings. So count anew from the present balances.
  if (earnings.mustRecount) {
    earnings = {.startingAmounts = balances, .diskWasFull = true};
    return;
  }
  CompareWithExpectedBalances(robot, earnings, balances);
  CheckPaidBundle(robot, earnings);
}

/// The game's countdown to the next life starts when the backend's answer arrives. So after a late answer,
/// the backend adds this life some seconds earlier than the game.
bool MayBackendHaveOneMoreLife() {
  constexpr double latestAnswer = 20;  // seconds
  return LivesService::Instance().NextLifeGainInSeconds() < latestAnswer;
}

/// While the disk is full, the game can't save its action queue. If it ends then, the backend misses the last
/// win, until the player wins again.
bool MayBackendLackLastWin(const Earnings& earnings) {
  const bool hasWonSince = !earnings.payByLevel.empty();  // the robot has forgotten the wins before that
  return earnings.diskWasFull && !hasWonSince;
}

/// Returns the backend's counts, but replaces them by those of the game where a difference is no fault.
Counts WithoutHarmlessDifferences(Counts backendCounts, const Counts& gameCounts, const Earnings& earnings) {
  constexpr const char *lives = "EN", *level = "level";
  const int livesInGame = CountOf(gameCounts, lives), levelInGame = CountOf(gameCounts, level);
  if (MayBackendHaveOneMoreLife() && backendCounts[lives] == livesInGame + 1)
    backendCounts[lives] = livesInGame;
  if (MayBackendLackLastWin(earnings) && backendCounts[level] < levelInGame)
    backendCounts[level] = levelInGame;
  return backendCounts;
}

/// Fails the journey if the game has forgotten a win whose result the player has already seen.
void CheckLastShownWin(Robot& robot) {
  const int lastSeenWin = robot.AccountMemory<LevelsWon>().lastWinShown;
  if (Backend::UserService::Instance().CurrentLevel < lastSeenWin)
    robot.Fail("level " + std::to_string(lastSeenWin) +
               " was shown as won, but the player's record has lost it");
}

/// Fails the journey if game and backend differ several times in a row.
void CompareWithBackend(Robot& robot, const Counts& gameCounts, Counts backendCounts) {
  backendCounts = WithoutHarmlessDifferences(backendCounts, gameCounts, robot.AccountMemory<Earnings>());
  auto& audit = robot.DeviceMemory<Audit>();
  audit.hasMatched = AreSame(gameCounts, backendCounts);
  if (audit.hasMatched) {
    audit.differences = 0;
    return CompareWithEarnings(robot);
  }
  audit.dueAt = robot.PlayTime() + secondsQuietBeforeAudit;  // compare again soon
  if (++audit.differences == differencesForFault)
    robot.Fail("the game has" + TextOf(gameCounts) + ", but the backend has" + TextOf(backendCounts) +
               ", though the action queue is empty");
}

/// Called with the backend's answer. `countsAtRequest` are those of the game when it sent the request.
void CheckBalances(Robot& robot, const Counts& countsAtRequest, const Counts& backendCounts) {
  if (Engine::Simulation::Killed() || !BackendIsQuiet()) return;
  const bool hasGameChanged = CountsOfGame() != countsAtRequest;
  if (hasGameChanged) return;  // the answer is outdated
  CheckLastShownWin(robot);
  CompareWithBackend(robot, countsAtRequest, backendCounts);
}

/// Asks the backend for the player's balances from time to time, while nothing can change them.
void AuditWhenQuiet(Robot& robot) {
  if (robot.AccountId().empty()) return;
  auto& audit = robot.DeviceMemory<Audit>();
  // The wait begins anew while the backend is busy, and when the game has been restarted.
  if (audit.startNumber != robot.StartNumber() || !BackendIsQuiet())
    audit = {.startNumber = robot.StartNumber(), .dueAt = robot.PlayTime() + secondsQuietBeforeAudit};
  if (robot.PlayTime() < audit.dueAt) return;
  audit.dueAt = robot.PlayTime() + secondsBetweenAudits;
  const Engine::Json requestedData{
      {"GetUserInventory", true}, {"GetUserVirtualCurrency", true}, {"GetUserData", true}};
  Backend::BackendClient::Instance().Call(
      "GetPlayerCombinedInfo", {{"InfoRequestParameters", requestedData}},
      [&robot, gameCounts = CountsOfGame()](const Engine::Json& data) {
        CheckBalances(robot, gameCounts, CountsOfBackend(data.at("InfoResultPayload")));
      },
      [&robot](const Backend::PlayFabError& error) { robot.Note("no audit: " + error.ToString()); });
}

const Check balancesCheck("balances", AuditWhenQuiet,
                          [](Robot& robot) { return robot.DeviceMemory<Audit>().hasMatched; });
}  // namespace

}  // namespace QIV::Debug
