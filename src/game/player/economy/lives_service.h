// The player's lives. The backend keeps and recharges them as a currency; between its answers they come back
// here, by server time.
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
  static constexpr std::string_view FB_APP_REQUEST_TYPE = "ask_for_lives";
  /// Until the backend has told its own.
  static constexpr int maxLivesFallback = 5, rechargeRateInSecondsFallback = 1800;

  /// Before the inventory loads its cache. Only the first call counts.
  void Initialize();

  Vexo::Fresh<int> Lives;
  int MaxLives() const { return maxLives; }
  bool IsAtMaxLives() const { return Lives.Value() == maxLives; }
  bool HasUnlimitedLives() const;
  /// For one life.
  int RechargeRateInSeconds() const;
  Vexo::DateTime NextLifeGain() const { return nextLifeGain; }
  /// Negative when the life is overdue.
  double NextLifeGainInSeconds() const;

  /// These two do nothing while lives are unlimited. With `updateExistingPlayFabSetLivesAction` the backend
  /// hears of it only if an action that sets the lives waits anyway.
  void AddLives(int amount, bool updateExistingPlayFabSetLivesAction = false);
  void ConsumeLives(int amount);
  /// Gives back one that ConsumeLives took, maybe before a restart. A refill or another device's change since
  /// then prevails on the backend.
  void ReturnLife();
  struct SetOptions {
    bool skipPlayFabUpdate = false;
    bool calculateNextLifeGainThroughInventory = false;  // by the backend's own countdown
  };
  /// Kept within 0 and MaxLives.
  void SetLives(int amount) { SetLives(amount, SetOptions{}); }
  void SetLives(int amount, SetOptions options);
  /// Adds the lives that have come back; unless `calculateLocalOnly`, the inventory's count is taken instead.
  void RecalculateLives(bool calculateLocalOnly);

  /// For each frame of a screen that shows the countdown. The symbol, if any, stands for unlimited lives.
  void DrawTimer(Engine::Text& text, Engine::SceneObject* unlimitedSymbol = nullptr);
  void ScheduleFullLivesNotification();

  /// Sends a life to a friend who asked for one, once for each request.
  void OnAppRequestProcessed(const std::string& requestId, const vo::FbAppRequestVO& request);
  /// Takes as many of the lives that friends have sent as there is room for. Calls back only if there was
  /// one.
  void AcceptAndSendLivesBack(std::function<void()> onDone);
  void SendLives(std::vector<std::string> playfabIds);
  /// A place for a breakpoint or a log line while looking into lives; it does nothing.
  static void Debug(std::string_view /*headline*/, std::string_view /*message*/) {}

 private:
  void InventoryUpdated(InventoryService::Update update);
  void OnInventoryCacheToDisk();
  void ApplicationPause(bool pause);
  bool Regenerate();
  /// The count stays as old as it was.
  void CorrectLives(int amount);
  void ShortenWait();
  void SendLivesToBackend();

  bool initialized = false;
  int maxLives = maxLivesFallback;
  Vexo::DateTime nextLifeGain = Vexo::minDateTime;
  /// When the backend told the lives, or the player won or used one. A life that comes back changes nothing:
  /// the backend counts it too.
  std::int64_t countedAt = 0;
  std::vector<std::string> sendLivesAppInviteProccessdForRequests;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::LivesService;
}
