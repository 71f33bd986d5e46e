/*
 * Reports the start and the end of a level to analytics, and the end of standard levels also to
 * the level server. LevelPlay calls in here from LevelBegan and LevelEnded, and the data comes
 * from the start or report it passes on, plus the player's current inventory and account. The end
 * is the larger report: the result goes out first, then the items used, then the message to the
 * level server, and last what the player still owns.
 */
#include "game/metagame/level_flow/level_reports.h"

#include "game/backend/actions/tuning_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/core/build_info.h"
#include "game/core/loading/asset_bundle_service.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"

namespace QIV::LevelReports {

using Gameplay::GameplayMode;
using Tracker = DataCortexTrackingService;

namespace {
constexpr const char* bundleOfLevels = "commons_leveldata";
constexpr int stagingVersionOffset = 100;  // marks reports of staging builds

// Passes a missing count on as an empty optional, whereas SendItemUsage turns it into 0.
std::optional<float> RemainingUses(ItemType item) {
  return InventoryService::Instance().GetRemainingUses(item);
}

// Sends one event for each entry in the report's two lists. The remaining stock is read when the
// event is built, not when the item was used.
void SendItemUsage(const Gameplay::LevelReport& report, std::string_view levelId) {
  const auto usage = [&](ItemType item, int used) {
    return Tracker::ItemUsage{
        .item = item,
        .gameplayMode = report.mode,
        .levelId = levelId,
        .dailyChallengeLevelIndex = report.dailyChallengeLevelIndex,
        .leftInInventory = InventoryService::Instance().GetRemainingUses(item).value_or(0),
        .used = used};
  };
  for (const auto& [item, count] : report.powerUpsUsed)
    Tracker::Instance().SendPowerUpUsage(usage(item, count));
  // Boosters are listed without a count, so each entry is reported as one use.
  for (const ItemType item : report.preGameBoostersUsed)
    Tracker::Instance().SendPreGameBoosterUsage(usage(item, 1));
}

/// Tells the level server how the level has ended.
void SendToLevelServer(const Gameplay::LevelReport& report) {
  const bool staging = BuildInfo::Environment() == BuildEnvironment::Staging;
  // The version is that of the bundle with the level data. On staging, version 7 is reported as
  // 107.
  const int version = ServiceLocator::GetAssetBundleService()->GetAssetBundleVersion(bundleOfLevels);
  ActionService::Instance().EnqueueAction(ActionFactory::CreateActionForVO(
      TuningSystemLevelEndVO{.level = report.level.LevelId(),
                             .seed = report.level.LevelSeedInfo().seed,
                             .status = report.won ? 1 : 0,
                             .version = version + (staging ? stagingVersionOffset : 0),
                             .desperateBuy = report.desperateBuys}));
}

// Sends three events of the same form: a category and three values. The values carry no names
// here, so their order within each call must stay as it is.
void SendInventory() {
  const Backend::UserService& user = Backend::UserService::Instance();
  Tracker& tracker = Tracker::Instance();
  tracker.SendPlayerInventoryEvent("currencies", user.Gems.Value(), user.Coins.Value(),
                                   LivesService::Instance().Lives.Value());
  tracker.SendPlayerInventoryEvent("boosters", RemainingUses(ItemType::AdditionalHopperBubbles),
                                   RemainingUses(ItemType::AimLineExtension),
                                   RemainingUses(ItemType::AdditionalLauncherSlot));
  tracker.SendPlayerInventoryEvent("powerups", RemainingUses(ItemType::PowerUpFireball),
                                   RemainingUses(ItemType::PowerUpClusterBomb),
                                   RemainingUses(ItemType::PowerUpRainbowBlast));
}
}  // namespace

// LevelBegan pauses the sending of analytics events before it calls this, and saves them right
// afterwards.
void SendLevelStart(const Gameplay::LevelStart& start) {
  const std::string levelId = std::to_string(start.level->LevelId());
  Vexo::Utilities::FabricHelper::LogLevelStart(levelId);
  Tracker::Instance().SendLevelStartEvent(levelId, start.mode, start.restart);
}

void SendLevelEnd(const Gameplay::LevelReport& report) {
  const std::string levelId = std::to_string(report.level.LevelId());
  Vexo::Utilities::FabricHelper::LogLevelEnd(levelId, report.score, report.won);
  // The collection event's index is read from its service in every mode, not from the report.
  // GrantWin moves that event on to its next level, so a report sent after it would carry the
  // wrong index.
  Tracker::Instance().SendLevelEndEvent(
      {.isLevelWon = report.won,
       .levelUID = levelId,
       .deltaTime = static_cast<float>(report.seconds),
       .finalScore = report.score,
       .remainingBubbles = report.remainingBubbles,
       .desperateBuyCounter = report.desperateBuys,
       .gameplayMode = report.mode,
       .dailyChallengeLevelIndex = report.dailyChallengeLevelIndex,
       .collectionEventLevelIndex = CollectionEventService::Instance().LevelIndex()});
  SendItemUsage(report, levelId);
  // Event levels are left out, because the tuning server can change the number of shots only in
  // standard levels.
  if (report.mode == GameplayMode::Standard) SendToLevelServer(report);
  SendInventory();
}

}  // namespace QIV::LevelReports
