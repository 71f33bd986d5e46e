/*
 * Lists the fields of the currency records for the engine's descriptions. InventoryCacheVO is the
 * outermost record and contains the others.
 */
#include "game/player/records/currency_vo.h"

namespace QIV::Backend {

void VirtualCurrencyDetailEntry::Describe(Engine::Description<VirtualCurrencyDetailEntry>& d) {
  using T = VirtualCurrencyDetailEntry;
  d.Fields<&T::CurrencyCode, &T::DisplayName, &T::InitialDeposit, &T::RechargeRate, &T::RechargeMax>();
}

void VirtualCurrencyDetails::Describe(Engine::Description<VirtualCurrencyDetails>& d) {
  d.Fields<&VirtualCurrencyDetails::VirtualCurrencies>();
}

}  // namespace QIV::Backend

namespace com::kvib::qiv::vo {

void CurrencyVO::Describe(Engine::Description<CurrencyVO>& d) {
  using T = CurrencyVO;
  // NextGainTimestamp and CountedAt have to stay in this list, or the cache would lose what
  // LivesService wrote.
  d.Fields<&T::Id, &T::Amount, &T::SecondsToRecharge, &T::RechargeMax, &T::NextGainTimestamp,
           &T::CountedAt>();
}

void InventoryCacheVO::Describe(Engine::Description<InventoryCacheVO>& d) {
  using T = InventoryCacheVO;
  // Inside this class, VirtualCurrencyDetails means the field and not the type of the same name.
  d.Fields<&T::Items, &T::VirtualCurrencyDetails, &T::Currencies, &T::PetDropTables>();
}

}  // namespace com::kvib::qiv::vo
