// Has a function for each event that is reported to analytics.
#pragma once
#include <optional>
#include <string_view>

#include "game/core/ids/item_type.h"
#include "game/core/singleton.h"
#include "game/services/analytics/data_cortex_event_vo.h"

namespace QIV::Gameplay {
// Declaring the enum with its underlying type lets the structs below hold it by value without
// including its header. The type must match the one in the definition, or the code won't compile.
enum class GameplayMode : std::int32_t;
}

namespace com::kvib::qiv::service {

/// Each function passes one record to DataCortexSendEventService, with the time of the call. Some add the
/// player's island and level. Empty texts are left out of the record.
class DataCortexTrackingService : public Vexo::Singleton<DataCortexTrackingService> {
 public:
  using Event = action::vo::impl::DataCortexEventVO;
  using GameplayMode = QIV::Gameplay::GameplayMode;
  using Text = std::string_view;

  // Argument of SendGameEconomyEvent. The texts are views, so they must stay valid until the call
  // returns; a temporary string in the same call expression does. Designated initializers have to
  // name the fields in the order in which they are declared here.
  struct EconomyEvent {
    // The currency's name and the direction, which is "inflow" for what the player gets and
    // "outflow" for what is spent.
    Text spendCurrency{}, spendType{};
    int spendAmount = 0;
    // Bundle identifiers are removed from `phylum` and `className` only; the other texts are
    // reported as given.
    Text kingdom{}, phylum{}, className{}, order{}, species{};
    std::optional<float> float1{};
    // True posts the record at once through SendEventImmediate, false leaves it to the next
    // batches.
    bool sendImmediate = false;
  };
  // Argument of SendLevelEndEvent, which reports the time, score, bubbles and buy counter as
  // `float1` to `float4` in this order.
  struct LevelEnd {
    bool isLevelWon = false;
    Text levelUID{};
    float deltaTime = 0;  // seconds that the level took
    int finalScore = 0, remainingBubbles = 0, desperateBuyCounter = 0;
    GameplayMode gameplayMode{};
    int dailyChallengeLevelIndex = 0, collectionEventLevelIndex = 0;  // only for levels of these events
  };
  // Argument for power-ups and boosters alike. As in the other structs, the level's id is a view
  // that has to last only for the call.
  struct ItemUsage {
    QIV::ItemType item{};
    GameplayMode gameplayMode{};
    Text levelId{};
    int dailyChallengeLevelIndex = 0;  // only used in daily challenges
    int leftInInventory = 0;
    // Reported for power-ups only, since SendPreGameBoosterUsage puts 1 in its place.
    int used = 1;
  };

  /// For events without a function of their own: SendEvent({.kingdom = "page_view", .phylum = "shop"}).
  void SendEvent(Event event) { SendEventBatched(std::move(event)); }

  // ---- sessions
  void SendAppLaunchedEvent();
  void SendSessionStartEvent();
  void SendColdStartDauEvent();
  void SendDauTracking();
  void SendBackgroundSessionEvent(Text phylum, std::optional<float> deltaTime = {});
  void SendSessionStartBackgroundEvent();
  void SendSessionEndEvent();
  void SendOrganicInstallEvent();
  void SendExperimentTracking(Text exprName, Text exprVariant);

  // ---- economy
  void SendGameEconomyEvent(const EconomyEvent& economy);
  void SendDooberGrantEconomyEvent(Text spendCurrency, int spendAmount);
  void SendFacebookAppInviteEvent(int numLivesGranted);
  void SendTransactionRestoredEvent(Text className);
  // Has no defaults: pass {} for a number that shouldn't be reported.
  void SendPlayerInventoryEvent(Text phylum, std::optional<float> float1, std::optional<float> float2,
                                std::optional<float> float3);
  void SendItemConsumptionEvent(Text itemId, int remainingItems);

  // ---- levels
  void SendLevelStartEvent(Text levelUID, GameplayMode gameplayMode, bool isRestart);
  // Fill in the index that belongs to the mode; the other one is ignored, and so are both in
  // ordinary modes.
  void SendLevelEndEvent(const LevelEnd& end);
  void SendPowerUpUsage(const ItemUsage& usage);
  void SendPreGameBoosterUsage(const ItemUsage& usage);
  void SendLevelFailEvent(Text order, Text family = {});
  void SendPreGameScreenDiamondShopTracking(Text levelId, std::optional<int> dailyChallengeLevelIndex = {});

  // ---- screens
  void SendPageViewEvent(Text pageName, Text metaData1 = {}, Text metaData2 = {});
  void SendButtonClickEvent(Text pageName, Text buttonName, Text metaData1 = {});
  void SendFTUEEvent(Text kingdom, Text phylum, Text className = {}, Text order = {});
  void SendFacebookAccountLinkStatusEvent(bool linkPermissionGranted);
  void SendNotificationStatusEvent(Text className);
  void SendOutOfLivesEvent(Text className, Text order = {});
  void SendAskForLivesEvent(Text className, Text order = {});
  void SendMetaGameUpgradeEvent(int islandIndex, Text className);
  void SendWhatsNew(Text order = {});
  void SendSpecialOfferEvent(Text action, Text detail, Text package);

  // ---- live events
  void SendDailyChallengeSignPostTracking(Text order);
  // Pass the index only if there is a level to report, as 0 counts as a real index.
  void SendDailyChallengePopupTracking(Text phylum, Text order, Text levelId = {},
                                       std::optional<int> dailyChallengeLevelIndex = {});
  void SendDailyChallengeDesperateBuyEconomyTracking(Text levelId, int dailyChallengeLevelIndex, int price);
  // `kingdom` comes last, although it is the broadest class, because most calls can then rely on
  // its default.
  void SendCollectionEventEvent(Text className, Text order, Text family = {}, Text kingdom = "page_view");

 private:
  // Both private functions add the context themselves, so callers pass records without time,
  // player or session.
  void SendEventBatched(Event event);
  void SendEventImmediate(Event event);
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::DataCortexTrackingService;
}
