// The request data of each action. The queue file stores it under the names of classes and fields, so
// renaming one loses the actions that wait on players' devices.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/describe/description.h"
#include "game/core/ids/item_type.h"
#include "game/util/pair_list.h"

namespace QIV::Backend {
class PlayFabConsumeCurrencyAction;
class PlayFabConsumeItemAction;
}  // namespace QIV::Backend

namespace com::kvib::qiv::action {
class PlayFabLinkAndroidAccountAction;
class PlayFabLinkIOSAccountAction;
class PlayFabLinkFacebookAccountAction;
class PlayFabAddCoinsAction;
class PlayFabAddXPAction;
class PlayFabAddLivesAction;
class PlayFabSetLivesAction;
class PlayFabConvertCoinsAction;
class PlayFabPurchaseItemAction;
class PlayFabLateContinueAction;
class PlayFabPurchasePetAction;
class PlayFabGrantItemAction;
class PlayFabSetCustomItemDataAction;
class PlayFabAddRewardAction;
class PlayFabGrantTreasureChest;
class PlayFabSaveUserDataAndIslandProgressAction;
class PlayFabUpdateUserDataAction;
class PlayFabSendLivesAction;
class PlayFabRemoveMessagesAction;
class PlayFabFetchTuningAction;
class TuningSystemLevelEndAction;
}  // namespace com::kvib::qiv::action

namespace com::kvib::qiv::action::vo {

// ---- account

struct PlayFabLinkAndroidAccountVO {
  using Action = PlayFabLinkAndroidAccountAction;
  static void Describe(Engine::Description<PlayFabLinkAndroidAccountVO>& d);
  std::string deviceId;
};

struct PlayFabLinkIOSAccountVO {
  using Action = PlayFabLinkIOSAccountAction;
  static void Describe(Engine::Description<PlayFabLinkIOSAccountVO>& d);
  std::string deviceId;
};

/// Describe leaves out the token, so that the queue file never holds it. A restored action uses the token in
/// the player's record.
struct PlayFabLinkFacebookAccountVO {
  using Action = PlayFabLinkFacebookAccountAction;
  static void Describe(Engine::Description<PlayFabLinkFacebookAccountVO>&) {}
  std::string accessToken;
};

// ---- currencies

struct PlayFabAddCoinsVO {
  using Action = PlayFabAddCoinsAction;
  static void Describe(Engine::Description<PlayFabAddCoinsVO>& d);
  int coins = 0;
};

struct PlayFabAddXPVO {
  using Action = PlayFabAddXPAction;
  static void Describe(Engine::Description<PlayFabAddXPVO>& d);
  int xp = 0;
};

struct PlayFabAddLivesVO {
  using Action = PlayFabAddLivesAction;
  static void Describe(Engine::Description<PlayFabAddLivesVO>& d);
  int lives = 0;
};

struct PlayFabSetLivesVO {
  using Action = PlayFabSetLivesAction;
  static void Describe(Engine::Description<PlayFabSetLivesVO>& d);
  int lives = 0;
  std::int64_t countedAt = 0;  // a timestamp of DateUtilities; 0: just now
};

struct PlayFabConsumeCurrencyVO {
  using Action = QIV::Backend::PlayFabConsumeCurrencyAction;
  static void Describe(Engine::Description<PlayFabConsumeCurrencyVO>& d);
  std::string currency;
  int amount = 0;
};

struct PlayFabConvertCoinsVO {
  using Action = PlayFabConvertCoinsAction;
  static void Describe(Engine::Description<PlayFabConvertCoinsVO>& d);
  int coins = 0;  // the balance that the player needs
  int gems = 0;   // the price of the missing coins
};

// ---- items

struct PlayFabConsumeItemVO {
  using Action = QIV::Backend::PlayFabConsumeItemAction;
  static void Describe(Engine::Description<PlayFabConsumeItemVO>& d);
  std::string itemInstance;
  int amount = 1;
};

/// Buys itemId if it is set, else itemType, else petId.
struct PlayFabPurchaseItemVO {
  using Action = PlayFabPurchaseItemAction;
  static void Describe(Engine::Description<PlayFabPurchaseItemVO>& d);
  QIV::ItemType itemType = QIV::ItemType::Undefined;
  QIV::Backend::Data::PetData::PetId petId{};
  std::string itemId{};
  QIV::ItemType currency = QIV::ItemType::Undefined;
  int price = 0;
  std::string store{};
  bool buyAsBundle = false;  // if true, buys the bundle of itemType
};

/// Has no fields, as the action's id already identifies the order.
struct PlayFabLateContinueVO {
  using Action = PlayFabLateContinueAction;
  static void Describe(Engine::Description<PlayFabLateContinueVO>&) {}
};

struct PlayFabPurchasePetVO {
  using Action = PlayFabPurchasePetAction;
  static void Describe(Engine::Description<PlayFabPurchasePetVO>& d);
  std::string itemId;
};

struct PlayFabGrantItemVO {
  using Action = PlayFabGrantItemAction;
  static void Describe(Engine::Description<PlayFabGrantItemVO>& d);
  std::string itemId;
  int amount = 1;
};

struct PlayFabSetCustomItemDataVO {
  using Action = PlayFabSetCustomItemDataAction;
  static void Describe(Engine::Description<PlayFabSetCustomItemDataVO>& d);
  std::string itemInstanceId;
  Vexo::PairList<std::string> data;
};

// ---- rewards

struct PlayFabRewardVO {
  using Action = PlayFabAddRewardAction;
  static void Describe(Engine::Description<PlayFabRewardVO>& d);
  std::string Id;
  std::string ItemId;
  int Source = 0;
  std::string RequestDate;
  std::optional<std::string> ClaimDate{};
};

struct PlayFabGrantTreasureChestVO {
  using Action = PlayFabGrantTreasureChest;
  static void Describe(Engine::Description<PlayFabGrantTreasureChestVO>& d);
  std::string itemId;
};

// ---- player data

struct PlayFabSaveUserDataAndIslandProgressVO {
  using Action = PlayFabSaveUserDataAndIslandProgressAction;
  static void Describe(Engine::Description<PlayFabSaveUserDataAndIslandProgressVO>& d);
  PlayFabSaveUserDataAndIslandProgressVO() = default;
  /// An empty `islandProgress` leaves the backend's copy as it is.
  PlayFabSaveUserDataAndIslandProgressVO(std::string islandProgress, std::string userData) {
    if (!islandProgress.empty()) data.push_back({"IslandUpgrades", std::move(islandProgress)});
    data.push_back({"UserData", std::move(userData)});
  }
  Vexo::PairList<std::string> data;
};

struct PlayFabUpdateUserDataVO {
  using Action = PlayFabUpdateUserDataAction;
  static void Describe(Engine::Description<PlayFabUpdateUserDataVO>& d);
  Vexo::PairList<std::string> data{};
  std::vector<std::string> remove{};
};

struct PlayFabSendLivesVO {
  using Action = PlayFabSendLivesAction;
  static void Describe(Engine::Description<PlayFabSendLivesVO>& d);
  std::vector<std::string> playfabIds;
};

struct PlayFabRemoveMessagesVO {
  using Action = PlayFabRemoveMessagesAction;
  static void Describe(Engine::Description<PlayFabRemoveMessagesVO>& d);
  std::vector<std::string> messageIds;
};

/// Unused: no action sends this record.
struct PlayFabUpdateStatisticsVO {
  static void Describe(Engine::Description<PlayFabUpdateStatisticsVO>& d);
  Vexo::PairList<int> stats;
};

/// Unused: no action sends this record.
struct PlayFabGetStoreItemsVO {
  static void Describe(Engine::Description<PlayFabGetStoreItemsVO>& d);
  std::string store;
};

// ---- tuning

struct PlayFabFetchTuningVO {
  using Action = PlayFabFetchTuningAction;
  static void Describe(Engine::Description<PlayFabFetchTuningVO>& d);
  std::string version{};
};

struct TuningSystemLevelEndVO {
  using Action = TuningSystemLevelEndAction;
  static void Describe(Engine::Description<TuningSystemLevelEndVO>& d);
  int level = 0;
  int seed = 0;
  int status = 0;        // 1 won, 0 lost
  int version = 0;       // of the level data
  int desperateBuy = 0;  // how many times the player bought more shots
};

}  // namespace com::kvib::qiv::action::vo
