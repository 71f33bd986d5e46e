/*
 * Carries out cheats in two ways. Gems and items go through CallCheatFunction to a backend
 * function, and ApplyInventory then replaces the local inventory with the one in the answer.
 * Unlimited lives don't take this path: they are changed directly in the user's data, with the
 * server's time as their start.
 */
#include "game/debug/cheats/cheat_service.h"

#include <nlohmann/json.hpp>

#include "engine/app/app.h"
#include "game/backend/backend_client.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace com::kvib::qiv::service {

namespace {
using QIV::Backend::UserService;
constexpr int livesToAdd = 5;

struct BossLevelsCheat {
  bool on = false;
};

/// Takes over the items, coins and gems that the backend has returned after a cheat.
void ApplyInventory(const QIV::Backend::ExecuteCloudScriptResult& result) {
  // An answer may arrive and still report an error or lack a result. The local inventory then
  // stays as it was.
  if (!result.Error.empty() || !result.HasFunctionResult())
    return Engine::Log::Warning("a cheat was refused: " + result.Error);
  PlayFab::GetUserInventoryResult inventory;
  Engine::FromJsonText(inventory, result.Text());
  InventoryService::Instance().UpdateInventory(inventory);
  // Must follow UpdateInventory, because the currencies are taken from the inventory.
  UserService::Instance().SetCurrenciesToInventoryValues();
}

/// Calls a function of the backend that returns the new inventory.
void CallCheatFunction(std::string_view function, const Engine::Json& parameter,
                       std::function<void()> onDone) {
  // Neither this exit nor the offline one below calls `onDone`.
  if (!Engine::App::DebugBuild()) return Engine::Log::Warning("cheats need a debug build");
  if (!QIV::ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn())
    return QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::OfflineNoticeUI>().ShowOfflineNotice();
  // The spinner stays until all copies of its token are destroyed, so `finish` holds one.
  const auto finish = [onDone = std::move(onDone), spinner = Vexo::LoadingScreen::HoldSpinner()] {
    // AddGems passes no callback, and calling an empty std::function would throw.
    if (onDone) onDone();
  };
  // Both callbacks hold a copy of `finish`, so the spinner's token lives until the request has
  // dropped them both.
  QIV::Backend::BackendClient::Instance().ExecuteCloudScript(
      function, parameter,
      [finish](const QIV::Backend::ExecuteCloudScriptResult& result) {
        // Bad JSON must not stop the callback here: `finish` has to run after a failed update too,
        // or `onDone` would be lost.
        Engine::CatchAndLog(nullptr, [&] { ApplyInventory(result); });
        finish();
      },
      [finish](const QIV::Backend::PlayFabError&) { finish(); });
}
}  // namespace

bool CheatService::IsBossLevelsCheatOn() {
  return isCheatsEnabled && Engine::State::Get<BossLevelsCheat>().on;
}
void CheatService::SetIsBossLevelsCheatOn(bool on) { Engine::State::Get<BossLevelsCheat>().on = on; }

void CheatService::AddGems(int gems) { CallCheatFunction("cheatGems", {{"Amount", gems}}, {}); }

void CheatService::AddItem(const std::string& itemId, std::function<void()> onDone) {
  // The backend gets the catalog's name along with the item's id.
  const std::string& catalog = QIV::ServiceLocator::GetBackendService()->Settings().catalogName;
  CallCheatFunction("cheatItem", {{"ItemId", itemId}, {"Catalog", catalog}}, std::move(onDone));
}

/// Fills up the lives first, as AddLives does nothing while lives are unlimited.
void CheatService::AddUnlmitedLives(float hours) {
  LivesService::Instance().AddLives(livesToAdd);
  // Converts hours to whole seconds, rounded to the nearest: 0.5 gives 1800, and 1 gives 3600.
  UserService::Instance().SetCheatUnlimitedLivesTime(QIV::ServerNow(), int(std::lround(hours * 3600)));
}

void CheatService::ResetUnlmitedLives() {
  // The target must be changed before the save, so that the saved data contain the reset.
  UserService::Instance().TargetUnlimitedLivesDateTime = Vexo::minDateTime;
  UserService::Instance().SaveUserData();
}

bool CheatService::HasUnlmitedLives() { return UserService::Instance().HasUnlimitedLivesAvailable(); }

}  // namespace com::kvib::qiv::service
