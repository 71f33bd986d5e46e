// The whole game with its account, to compare what the player sees with what the backend holds.
#pragma once
#include <nlohmann/json.hpp>

#include "engine/system/device.h"
#include "engine/system/http.h"
#include "engine/system/settings.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_helper.h"
#include "game/backend/queue/action_service.h"
#include "game/core/input/i_event_input.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/loading_screen.h"
#include "game/whole_game.h"
#include "platform/addresses.h"

class AccountGame : public WholeGame {
 public:
  using CombinedInfo = PlayFab::GetPlayerCombinedInfoResultPayload;
  using WholeGame::WholeGame;
  static constexpr int allLives = 5;

  static QIV::Backend::BackendService& Backend() { return *QIV::ServiceLocator::GetBackendService(); }
  static QIV::Backend::UserService& User() { return QIV::Backend::UserService::Instance(); }
  static QIV::ActionService& Queue() { return QIV::ActionService::Instance(); }
  /// Returns the item's price, in gems or coins.
  static int Price(std::string_view itemId) {
    return static_cast<int>(
        User().GetItemPriceAndCurrency(*QIV::CatalogService::Instance().GetItem(itemId)).price);
  }
  static int Lives() { return QIV::LivesService::Instance().Lives.Value(); }
  static QIV::Gameplay::GameplayService& Level() {
    return *Engine::World::Current().Find<QIV::Gameplay::GameplayService>(true);
  }
  static void SetOnline(bool online) {
    Engine::Device::SetNetwork(online ? Engine::Reachability::WiFi : Engine::Reachability::None);
  }

  /// Launches the game on another device with the same account, which the backend finds by the device's id.
  void LaunchWithAccountOf(std::string deviceId, const std::string& profile) {
    Launch(profile);
    Engine::Settings::SetText(QIV::Backend::UserData::SETTINGS_DEVICE_ID_KEY, deviceId);
  }

  /// While the route exists, the backend gives this answer to calls of `operation`.
  static Engine::HttpRoute Answering(const std::string& operation, int status, const std::string& body = {},
                                     int* calls = {}) {
    return Engine::HttpRoute(Platform::Addresses::Backend() + "/Client/" + operation,
                             [=](const Engine::HttpCall&, const Engine::HttpRoute::Respond& respond) {
                               if (calls) ++*calls;
                               respond(Engine::HttpReply::WithStatus(status, body));
                             });
  }
  /// Refuses these calls with an error of the backend's own.
  static Engine::HttpRoute Refusing(const std::string& operation) {
    return Answering(operation, 400, R"({"code":400,"errorCode":1000,"errorMessage":"refused"})");
  }

  /// Plays until the launcher takes a shot; presses Play on the way if it has to.
  testing::AssertionResult EnterLevel() {
    return Until([this] {
      if (CanTap("StartScreen/Play")) Tap("StartScreen/Play");
      if (CanTap("MetagameUI/Play")) Tap("MetagameUI/Play");
      if (CanTap("PreGameUI/Play")) Tap("PreGameUI/Play");
      return !Vexo::LoadingScreen::IsActive() && !QIV::ServiceLocator::GetInputService()->IsPaused() &&
             Level().Level() && Level().State() == QIV::Gameplay::GameplayService::States::Playing &&
             Level().LauncherOfLevel().AllowInput();
    });
  }
  /// In a level without a shot yet, shoots a bubble upwards.
  testing::AssertionResult ShootFirstBubble() {
    Play(1);  // a tap at once would be for the banner
    Engine::TapTargets::Tap({540, 1200});
    return Until([] { return Level().CurrentTurn() == 1; });
  }
  /// Wins the level as if by its last shot, and plays until the result shows.
  testing::AssertionResult WinLevel() {
    Level().OnLevelEnded().CallListeners(/*won=*/true);
    return Until([] { return CanTap("PostGameUI/Continue"); });
  }
  /// Opens the offer of more bubbles, as if the player had shot the last one without winning.
  static void OpenContinueOffer() { Level().CheatDesperateBuy(); }
  /// Plays until the backend has answered all actions of the game.
  testing::AssertionResult EmptyQueue() {
    return Until([] { return Queue().ActionQueueCount() == 0; }) << Queue().GetActionQueueEntriesAsString();
  }

  /// Returns what the backend holds once the queue is empty. The game doesn't hear the answer.
  CombinedInfo FetchFromBackend() {
    EXPECT_TRUE(EmptyQueue());
    std::optional<CombinedInfo> info;
    const Engine::Json all{
        {"GetUserInventory", true}, {"GetUserVirtualCurrency", true}, {"GetUserData", true}};
    QIV::Backend::BackendClient::Instance().Call(
        "GetPlayerCombinedInfo", {{"PlayFabId", User().PlayFabUserId()}, {"InfoRequestParameters", all}},
        [&](const Engine::Json& data) {
          info = QIV::ActionHelper::Read<CombinedInfo>(data["InfoResultPayload"]);
        },
        [&](const QIV::Backend::PlayFabError& error) {
          ADD_FAILURE() << error.ToString();
          info.emplace();
        });
    EXPECT_TRUE(Until([&] { return info.has_value(); }));
    return info.value_or(CombinedInfo{});
  }
  int BalanceOnBackend(std::string_view currency) {
    const CombinedInfo info = FetchFromBackend();
    const int* balance = Vexo::FindValue(info.UserVirtualCurrency, currency);
    return balance ? *balance : -1;
  }
  int GemsOnBackend() { return BalanceOnBackend("GE"); }
  int CoinsOnBackend() { return BalanceOnBackend("CO"); }
  int LivesOnBackend() { return BalanceOnBackend("EN"); }
  int XpOnBackend() { return BalanceOnBackend("XP"); }
};
