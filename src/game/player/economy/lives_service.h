// The player's lives. The backend stores them as a currency and recharges them. This service recharges them
// in the same way, so that new lives appear immediately.
#pragma once
#include <functional>

#include "game/player/economy/inventory_service.h"
#include "game/player/records/social_records.h"
#include "game/util/fresh.h"

namespace Engine {
class SceneObject;
class Text;
}  // namespace Engine

namespace com::kvib::qiv::service {

class LivesService : public Vexo::Singleton<LivesService> {
 public:
  static constexpr std::string_view CurrencyCode = "EN";
  /// The type of a friend's Facebook request for a life.
  static constexpr std::string_view FB_APP_REQUEST_TYPE = "ask_for_lives";
  /// Used until the backend has sent its own values.
  static constexpr int maxLivesFallback = 5, rechargeRateInSecondsFallback = 1800;

  /// Call it before the inventory loads its cache. Only the first call counts.
  void Initialize();

  Vexo::Fresh<int> Lives;
  int MaxLives() const { return maxLives; }
  bool IsAtMaxLives() const { return Lives.Value() == maxLives; }
  bool HasUnlimitedLives() const;
  /// Seconds to recharge one life.
  int RechargeRateInSeconds() const;
  Vexo::DateTime NextLifeGain() const { return nextLifeGain; }
  /// Negative when the life is overdue.
  double NextLifeGainInSeconds() const;

  /// AddLives and ConsumeLives do nothing while lives are unlimited. By default, AddLives sends the new
  /// number to the backend. With `updateExistingPlayFabSetLivesAction`, it only does so if a
  /// PlayFabSetLivesAction is already queued.
  void AddLives(int amount, bool updateExistingPlayFabSetLivesAction = false);
  void ConsumeLives(int amount);
  /// Gives back a life that ConsumeLives took, even after a restart of the game. The backend ignores the
  /// returned life if the lives were refilled since, or changed by another device.
  void ReturnLife();
  struct SetOptions {
    bool skipPlayFabUpdate = false;
    bool calculateNextLifeGainThroughInventory = false;  // uses the backend's countdown
  };
  /// `amount` is clamped to between 0 and MaxLives.
  void SetLives(int amount) { SetLives(amount, SetOptions{}); }
  void SetLives(int amount, SetOptions options);
  /// Sets `Lives` to the number in the inventory. With `calculateLocalOnly`, or if the inventory's number is
  /// out of date, adds the lives that have recharged instead, and sends the new number to the backend.
  void RecalculateLives(bool calculateLocalOnly);

  /// Shows the time until the next life, and adds the lives that have recharged. Call it in every frame of a
  /// screen that shows this countdown. `unlimitedSymbol` is shown while lives are unlimited.
  void DrawTimer(Engine::Text& text, Engine::SceneObject* unlimitedSymbol = nullptr);
  void ScheduleFullLivesNotification();

  /// Called for each Facebook request from a friend. Sends a life to a friend who asked for one, once for
  /// each request.
  void OnAppRequestProcessed(const std::string& requestId, const vo::FbAppRequestVO& request);
  /// Accepts the lives that friends have sent, as far as there is room, and sends one back for each. Calls
  /// `onDone` only if it accepted any.
  void AcceptAndSendLivesBack(std::function<void()> onDone);
  void SendLives(std::vector<std::string> playfabIds);
  /// Does nothing. To debug the lives, set a breakpoint or add a log line here.
  static void Debug(std::string_view /*headline*/, std::string_view /*message*/) {}

 private:
  void InventoryUpdated(InventoryService::Update update);
  void RestoreLives(const vo::CurrencyVO& cached);
  void OnInventoryCacheToDisk();
  void ApplicationPause(bool pause);
  bool CopyLivesFromInventory();
  bool AddRechargedLives();
  void SetNextLifeGain(int newLives, bool useBackendsCountdown);
  void SetLivesKeepingChangeTime(int amount);
  void LimitWaitForNextLife();
  void SendLivesToBackend();

  bool initialized = false;
  int maxLives = maxLivesFallback;
  Vexo::DateTime nextLifeGain = Vexo::minDateTime;
  /// The time when the player last gained or used a life, or when the backend last sent the number of lives.
  /// Recharged lives don't change this time, as the backend recharges them, too.
  std::int64_t lastChangeAt = 0;
  /// The ids of the friends' requests that were answered with a life since the start of the game.
  std::vector<std::string> sendLivesAppInviteProccessdForRequests;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::LivesService;
}
