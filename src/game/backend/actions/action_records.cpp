/*
 * Lists the members of each request record that generic code can see, which is how a record gets
 * into the queue file and back out of it. The member pointers are template arguments, so removing
 * a listed member breaks the build here, while a newly added one goes unnoticed until it is
 * listed. A member that isn't listed doesn't reach the queue file, and a restored action finds its
 * default value instead. The functions read no record and share no state.
 */
#include "game/backend/actions/action_records.h"

namespace com::kvib::qiv::action::vo {

void PlayFabLinkAndroidAccountVO::Describe(Engine::Description<PlayFabLinkAndroidAccountVO>& d) {
  d.Fields<&PlayFabLinkAndroidAccountVO::deviceId>();
}

void PlayFabLinkIOSAccountVO::Describe(Engine::Description<PlayFabLinkIOSAccountVO>& d) {
  d.Fields<&PlayFabLinkIOSAccountVO::deviceId>();
}

void PlayFabAddCoinsVO::Describe(Engine::Description<PlayFabAddCoinsVO>& d) {
  d.Fields<&PlayFabAddCoinsVO::coins>();
}

void PlayFabAddXPVO::Describe(Engine::Description<PlayFabAddXPVO>& d) { d.Fields<&PlayFabAddXPVO::xp>(); }

void PlayFabAddLivesVO::Describe(Engine::Description<PlayFabAddLivesVO>& d) {
  d.Fields<&PlayFabAddLivesVO::lives>();
}

void PlayFabSetLivesVO::Describe(Engine::Description<PlayFabSetLivesVO>& d) {
  // Both members are needed after a restart. PlayFabSetLivesAction turns `countedAt` into the age
  // that it sends, and 0 stands for a fresh count, so without it an old number would pass for a
  // new one.
  d.Fields<&PlayFabSetLivesVO::lives, &PlayFabSetLivesVO::countedAt>();
}

void PlayFabConsumeCurrencyVO::Describe(Engine::Description<PlayFabConsumeCurrencyVO>& d) {
  using V = PlayFabConsumeCurrencyVO;
  d.Fields<&V::currency, &V::amount>();
}

void PlayFabConvertCoinsVO::Describe(Engine::Description<PlayFabConvertCoinsVO>& d) {
  using V = PlayFabConvertCoinsVO;
  d.Fields<&V::coins, &V::gems>();
}

void PlayFabConsumeItemVO::Describe(Engine::Description<PlayFabConsumeItemVO>& d) {
  using V = PlayFabConsumeItemVO;
  d.Fields<&V::itemInstance, &V::amount>();
}

void PlayFabPurchaseItemVO::Describe(Engine::Description<PlayFabPurchaseItemVO>& d) {
  using V = PlayFabPurchaseItemVO;
  // The three ways to name the item are all listed, because ItemId() chooses among them again when
  // a restored purchase is sent. The price matters too: its default of 0 would make that purchase
  // fail before any request.
  d.Fields<&V::itemType, &V::petId, &V::itemId, &V::currency, &V::price, &V::store, &V::buyAsBundle>();
}

void PlayFabPurchasePetVO::Describe(Engine::Description<PlayFabPurchasePetVO>& d) {
  d.Fields<&PlayFabPurchasePetVO::itemId>();
}

void PlayFabGrantItemVO::Describe(Engine::Description<PlayFabGrantItemVO>& d) {
  d.Fields<&PlayFabGrantItemVO::itemId, &PlayFabGrantItemVO::amount>();
}

void PlayFabSetCustomItemDataVO::Describe(Engine::Description<PlayFabSetCustomItemDataVO>& d) {
  using V = PlayFabSetCustomItemDataVO;
  d.Fields<&V::itemInstanceId, &V::data>();
}

void PlayFabRewardVO::Describe(Engine::Description<PlayFabRewardVO>& d) {
  using V = PlayFabRewardVO;
  d.Fields<&V::Id, &V::ItemId, &V::Source, &V::RequestDate, &V::ClaimDate>();
}

void PlayFabGrantTreasureChestVO::Describe(Engine::Description<PlayFabGrantTreasureChestVO>& d) {
  d.Fields<&PlayFabGrantTreasureChestVO::itemId>();
}

void PlayFabSaveUserDataAndIslandProgressVO::Describe(
    Engine::Description<PlayFabSaveUserDataAndIslandProgressVO>& d) {
  // The constructor's two arguments are already packed into this list as pairs. With island
  // progress it holds two pairs, without it only "UserData", so a restored action still leaves the
  // backend's island progress alone.
  d.Fields<&PlayFabSaveUserDataAndIslandProgressVO::data>();
}

void PlayFabUpdateUserDataVO::Describe(Engine::Description<PlayFabUpdateUserDataVO>& d) {
  using V = PlayFabUpdateUserDataVO;
  d.Fields<&V::data, &V::remove>();
}

void PlayFabSendLivesVO::Describe(Engine::Description<PlayFabSendLivesVO>& d) {
  d.Fields<&PlayFabSendLivesVO::playfabIds>();
}

void PlayFabRemoveMessagesVO::Describe(Engine::Description<PlayFabRemoveMessagesVO>& d) {
  d.Fields<&PlayFabRemoveMessagesVO::messageIds>();
}

void PlayFabUpdateStatisticsVO::Describe(Engine::Description<PlayFabUpdateStatisticsVO>& d) {
  d.Fields<&PlayFabUpdateStatisticsVO::stats>();
}

void PlayFabGetStoreItemsVO::Describe(Engine::Description<PlayFabGetStoreItemsVO>& d) {
  d.Fields<&PlayFabGetStoreItemsVO::store>();
}

void PlayFabFetchTuningVO::Describe(Engine::Description<PlayFabFetchTuningVO>& d) {
  d.Fields<&PlayFabFetchTuningVO::version>();
}

void TuningSystemLevelEndVO::Describe(Engine::Description<TuningSystemLevelEndVO>& d) {
  using V = TuningSystemLevelEndVO;
  d.Fields<&V::level, &V::seed, &V::status, &V::version, &V::desperateBuy>();
}

}  // namespace com::kvib::qiv::action::vo
