// The records in the backend's answers. Dates are ISO 8601 text.
#pragma once
#include <cstdint>
#include <optional>

#include "engine/describe/description.h"
#include "game/util/pair_list.h"

namespace PlayFab {

using Vexo::PairList;

/// Something that the player owns.
struct ItemInstance {
  static void Describe(Engine::Description<ItemInstance>& d);
  std::string ItemId{}, ItemClass{}, ItemInstanceId{}, PurchaseDate{};
  std::optional<int> RemainingUses{};
  PairList<std::string> CustomData{};
};

struct CatalogItemBundleInfo {
  static void Describe(Engine::Description<CatalogItemBundleInfo>& d);
  std::vector<std::string> BundledItems{};  // repeats the id of an item that is included several times
  PairList<std::uint32_t> BundledVirtualCurrencies{};
};

struct CatalogItem {
  static void Describe(Engine::Description<CatalogItem>& d);
  std::string ItemId{}, ItemClass{};
  PairList<std::uint32_t> VirtualCurrencyPrices{};
  std::optional<CatalogItemBundleInfo> Bundle{};
  std::vector<std::string> Tags{};
  std::string CustomData{};  // JSON
};

struct VirtualCurrencyRechargeTime {
  static void Describe(Engine::Description<VirtualCurrencyRechargeTime>& d);
  int RechargeMax = 0, SecondsToRecharge = 0;
};

struct GetUserInventoryResult {
  static void Describe(Engine::Description<GetUserInventoryResult>& d);
  std::vector<ItemInstance> Inventory{};
  PairList<int> VirtualCurrency{};
  PairList<VirtualCurrencyRechargeTime> VirtualCurrencyRechargeTimes{};
};

struct UserDataRecord {
  static void Describe(Engine::Description<UserDataRecord>& d);
  std::string Value{};
};

struct UserAndroidDeviceInfo {
  static void Describe(Engine::Description<UserAndroidDeviceInfo>& d);
  std::string AndroidDeviceId{};
};

struct UserFacebookInfo {
  static void Describe(Engine::Description<UserFacebookInfo>& d);
  std::string FacebookId{};
};

/// The Android device and the Facebook user that the account is linked to. Each id is empty if there is no
/// such link.
struct UserAccountInfo {
  static void Describe(Engine::Description<UserAccountInfo>& d);
  UserAndroidDeviceInfo AndroidDeviceInfo{};
  UserFacebookInfo FacebookInfo{};
};

struct GetPlayerCombinedInfoResultPayload {
  static void Describe(Engine::Description<GetPlayerCombinedInfoResultPayload>& d);
  /// Null if the key is absent, which is not the same as an empty value.
  const std::string* FindUserData(std::string_view key) const;
  const std::string* FindTitleData(std::string_view key) const { return Vexo::FindValue(TitleData, key); }

  UserAccountInfo AccountInfo{};
  std::vector<ItemInstance> UserInventory{};
  PairList<int> UserVirtualCurrency{};
  PairList<VirtualCurrencyRechargeTime> UserVirtualCurrencyRechargeTimes{};
  PairList<UserDataRecord> UserData{};
  PairList<std::string> TitleData{};
};

struct LoginResult {
  static void Describe(Engine::Description<LoginResult>& d);
  std::string PlayFabId{}, SessionTicket{};
  bool NewlyCreated = false;
  std::string LastLoginTime{};
  GetPlayerCombinedInfoResultPayload InfoResultPayload{};
};

struct PurchaseItemResult {
  static void Describe(Engine::Description<PurchaseItemResult>& d);
  std::vector<ItemInstance> Items{};
};

}  // namespace PlayFab
