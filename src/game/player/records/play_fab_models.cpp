/*
 * Lists the members of the backend's records for the engine's descriptions. The records nest: a
 * LoginResult holds the combined player info, which in turn holds the account, inventory,
 * currencies, user data and title data. Dates remain text here and are parsed by the types built
 * from these records.
 */
#include "game/player/records/play_fab_models.h"

namespace PlayFab {

// RemainingUses is optional, so an absent count can be told from 0. ItemVO turns the absent one
// into -1.
void ItemInstance::Describe(Engine::Description<ItemInstance>& d) {
  using T = ItemInstance;
  d.Fields<&T::ItemId, &T::ItemClass, &T::ItemInstanceId, &T::PurchaseDate, &T::RemainingUses,
           &T::CustomData>();
}

void CatalogItemBundleInfo::Describe(Engine::Description<CatalogItemBundleInfo>& d) {
  using T = CatalogItemBundleInfo;
  d.Fields<&T::BundledItems, &T::BundledVirtualCurrencies>();
}

// Bundle is optional as well, and ItemVO takes its mere presence to mean that the item is a
// bundle.
void CatalogItem::Describe(Engine::Description<CatalogItem>& d) {
  using T = CatalogItem;
  d.Fields<&T::ItemId, &T::ItemClass, &T::VirtualCurrencyPrices, &T::Bundle, &T::Tags, &T::CustomData>();
}

void VirtualCurrencyRechargeTime::Describe(Engine::Description<VirtualCurrencyRechargeTime>& d) {
  using T = VirtualCurrencyRechargeTime;
  d.Fields<&T::RechargeMax, &T::SecondsToRecharge>();
}

void GetUserInventoryResult::Describe(Engine::Description<GetUserInventoryResult>& d) {
  using T = GetUserInventoryResult;
  d.Fields<&T::Inventory, &T::VirtualCurrency, &T::VirtualCurrencyRechargeTimes>();
}

void UserDataRecord::Describe(Engine::Description<UserDataRecord>& d) { d.Fields<&UserDataRecord::Value>(); }

void UserAndroidDeviceInfo::Describe(Engine::Description<UserAndroidDeviceInfo>& d) {
  d.Fields<&UserAndroidDeviceInfo::AndroidDeviceId>();
}

void UserFacebookInfo::Describe(Engine::Description<UserFacebookInfo>& d) {
  d.Fields<&UserFacebookInfo::FacebookId>();
}

void UserAccountInfo::Describe(Engine::Description<UserAccountInfo>& d) {
  using T = UserAccountInfo;
  d.Fields<&T::AndroidDeviceInfo, &T::FacebookInfo>();
}

// The inventory and currencies are the same kinds of data as in GetUserInventoryResult, but under
// names that begin with User.
void GetPlayerCombinedInfoResultPayload::Describe(
    Engine::Description<GetPlayerCombinedInfoResultPayload>& d) {
  using T = GetPlayerCombinedInfoResultPayload;
  d.Fields<&T::AccountInfo, &T::UserInventory, &T::UserVirtualCurrency, &T::UserVirtualCurrencyRechargeTimes,
           &T::UserData, &T::TitleData>();
}

const std::string* GetPlayerCombinedInfoResultPayload::FindUserData(std::string_view key) const {
  // User data wraps each text in a UserDataRecord, so the record has to be tested before its Value
  // is taken. Title data maps keys straight to text, which is why FindTitleData needs no such
  // step. The pointer refers to a string owned by the record, so callers must not keep it longer
  // than this payload.
  const UserDataRecord* record = Vexo::FindValue(UserData, key);
  return record ? &record->Value : nullptr;
}

void LoginResult::Describe(Engine::Description<LoginResult>& d) {
  using T = LoginResult;
  d.Fields<&T::PlayFabId, &T::SessionTicket, &T::NewlyCreated, &T::LastLoginTime, &T::InfoResultPayload>();
}

void PurchaseItemResult::Describe(Engine::Description<PurchaseItemResult>& d) {
  d.Fields<&PurchaseItemResult::Items>();
}

}  // namespace PlayFab
