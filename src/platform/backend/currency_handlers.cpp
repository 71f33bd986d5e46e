// Answers requests about coins, gems, experience and lives.
#include <limits>

#include "platform/backend/call.h"
#include "platform/backend/coin_price.h"

namespace Platform::Backend {

namespace {

/// The upper limit is more than players can earn in weeks of offline play.
constexpr Arguments::Range amountRange{.min = 1, .max = 1'000'000};

std::string StatusAndBalance(bool status, int balance) {
  return Json{{"Status", status}, {"Balance", balance}}.dump();
}

std::string GetVirtualCurrencyDetails(Call& call) {
  Json details = Json::array();
  for (const Currency& currency : call.title.currencies)
    details.push_back({{"CurrencyCode", currency.code},
                       {"DisplayName", currency.displayName},
                       {"InitialDeposit", currency.initialDeposit},
                       {"RechargeRate", currency.rechargeRate},
                       {"RechargeMax", currency.rechargeMax}});
  return Json{{"VirtualCurrencies", std::move(details)}}.dump();
}

/// Trusts the game: the backend can't check what the player has earned in levels and from pets.
std::string AddCurrency(Call& call) {
  const std::string& code = call.arguments.Text("Currency");
  const int amount = call.arguments.Int("Amount", amountRange);
  if (const Currency* currency = call.title.FindCurrency(code); currency && !currency->addableByClient)
    throw Refusal(ErrorCode::NotAuthorized, "Only the server can add " + currency->code);
  call.account->AddToBalance(code, amount);
  return StatusAndBalance(/*status=*/true, call.account->Balance(code));
}

std::string SubtractCurrency(Call& call) {
  const std::string& code = call.arguments.Text("Currency");
  const bool paid = call.account->TryToPay(code, call.arguments.Int("Amount", amountRange));
  return StatusAndBalance(paid, call.account->Balance(code));
}

/// Stores the game's number of lives, unless the backend's number is newer. The game may have counted its
/// lives days ago, while it was offline.
std::string SetLives(Call& call) {
  constexpr std::int64_t maxTransit = 60'000;  // milliseconds that a request may take
  const int maxLives = call.title.FindCurrency(lives)->rechargeMax;
  const int countedLives = call.arguments.Int("Amount", {.min = 0, .max = maxLives});
  const std::int64_t secondsSinceCount =
      call.arguments.Has("Age")
          ? call.arguments.Int("Age", {.min = 0, .max = std::numeric_limits<int>::max()})
          : 0;
  const std::int64_t countedAt = call.now - secondsSinceCount * 1000;
  const std::int64_t changedAt = call.account->BalanceChangedAt(lives);
  // Both times include how long a request was on its way, so a small difference doesn't count.
  const bool isBackendNewer = changedAt > countedAt + maxTransit;
  // The stored time of the last change must never go back.
  if (!isBackendNewer) call.account->SetBalance(lives, countedLives, std::max(countedAt, changedAt));
  return ToText(call.account->InventoryJson());
}

/// Raises the balance of coins to "Amount", and takes the price in gems. If "Gems" contains another price,
/// throws ScriptError: the player has seen an outdated price.
std::string ConvertCoins(Call& call) {
  const int wantedCoins = call.arguments.Int("Amount", amountRange);
  const int price = GemsForCoins(call.title.coinPrices, wantedCoins - call.account->Balance(coins));
  if (price < 1) throw ScriptError("NothingToConvert", "The player already has that many coins");
  if (call.arguments.Has("Gems") && call.arguments.Int("Gems", amountRange) != price)
    throw ScriptError("WrongPrice", "The price of the missing coins has changed");
  if (!call.account->TryToPay(gems, price))
    throw ScriptError("InsufficientFunds", "The player has too few gems");
  call.account->SetBalance(coins, wantedCoins);
  return Json{{"Coins", wantedCoins}, {"Gems", call.account->Balance(gems)}}.dump();
}

std::string CheatGems(Call& call) {
  call.account->AddToBalance(gems, call.arguments.Int("Amount", amountRange));
  return ToText(call.account->InventoryJson());
}

}  // namespace

std::span<const Handler> CurrencyHandlers() {
  static constexpr Handler all[] = {
      {Handler::Function, "getVirtualCurrencyDetails", Access::Reads, &GetVirtualCurrencyDetails},
      {Handler::Function, "addCurrencyV2", Access::Changes, &AddCurrency},
      {Handler::Function, "subtractCurrency", Access::Changes, &SubtractCurrency},
      {Handler::Function, "setLives", Access::Changes, &SetLives},
      {Handler::Function, "convertCoins", Access::Changes, &ConvertCoins},
      {Handler::Function, "cheatGems", Access::Cheats, &CheatGems},
  };
  return all;
}

}  // namespace Platform::Backend
