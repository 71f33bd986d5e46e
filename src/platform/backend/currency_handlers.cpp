// Answers requests about coins, gems, experience and lives.
#include <limits>

#include "platform/backend/call.h"
#include "platform/backend/coin_price.h"

namespace Platform::Backend {

namespace {

/// The upper limit is more than players can earn in weeks of offline play.
constexpr Arguments::Range saneAmount{.least = 1, .most = 1'000'000};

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
  const int amount = call.arguments.Int("Amount", saneAmount);
  if (const Currency* currency = call.title.FindCurrency(code); currency && !currency->addableByClient)
    throw Refusal(ErrorCode::NotAuthorized, "Only the server can add " + currency->code);
  call.account->Add(code, amount);
  return StatusAndBalance(true, call.account->Balance(code));
}

std::string SubtractCurrency(Call& call) {
  const std::string& code = call.arguments.Text("Currency");
  const bool paid = call.account->Pay(code, call.arguments.Int("Amount", saneAmount));
  return StatusAndBalance(paid, call.account->Balance(code));
}

/// Stores the game's number of lives, unless the backend's number is newer. The game may have counted its
/// lives days ago, while it was offline.
std::string SetLives(Call& call) {
  constexpr std::int64_t longestTransit = 60'000;  // milliseconds that a request may take
  const int most = call.title.FindCurrency(lives)->rechargeMax;
  const int amount = call.arguments.Int("Amount", {.least = 0, .most = most});
  const std::int64_t age =
      call.arguments.Has("Age")
          ? call.arguments.Int("Age", {.least = 0, .most = std::numeric_limits<int>::max()})
          : 0;
  const std::int64_t countedAt = call.now - age * 1000, changedAt = call.account->ChangedAt(lives);
  if (changedAt <= countedAt + longestTransit)
    call.account->SetBalance(lives, amount, std::max(countedAt, changedAt));
  return ToText(call.account->InventoryResult());
}

/// Raises the balance of coins to "Amount", and takes the price in gems. If "Gems" contains another price,
/// throws ScriptError: the player has seen an outdated price.
std::string ConvertCoins(Call& call) {
  const int wanted = call.arguments.Int("Amount", saneAmount);
  const int price = GemsForCoins(call.title.coinPrices, wanted - call.account->Balance(coins));
  if (price < 1) throw ScriptError("NothingToConvert", "The player already has that many coins");
  if (call.arguments.Has("Gems") && call.arguments.Int("Gems", saneAmount) != price)
    throw ScriptError("WrongPrice", "The price of the missing coins has changed");
  if (!call.account->Pay(gems, price)) throw ScriptError("InsufficientFunds", "The player has too few gems");
  call.account->SetBalance(coins, wanted);
  return Json{{"Coins", wanted}, {"Gems", call.account->Balance(gems)}}.dump();
}

std::string CheatGems(Call& call) {
  call.account->Add(gems, call.arguments.Int("Amount", saneAmount));
  return ToText(call.account->InventoryResult());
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
