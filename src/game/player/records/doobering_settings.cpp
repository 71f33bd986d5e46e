/*
 * Lists the fields of the pet rewards for the engine's descriptions. DooberingSettings holds a
 * list of each of the two detail types. Only tap rewards have a chance and a daily limit, since a
 * feeding grants one reward from its list.
 */
#include "game/player/records/doobering_settings.h"

namespace QIV::Backend {

void DooberingFeedDetails::Describe(Engine::Description<DooberingFeedDetails>& d) {
  using T = DooberingFeedDetails;
  d.Fields<&T::item, &T::minQuantity, &T::maxQuantity>();
}

void DooberingTapDetails::Describe(Engine::Description<DooberingTapDetails>& d) {
  using T = DooberingTapDetails;
  d.Fields<&T::item, &T::chance, &T::minQuantity, &T::maxQuantity, &T::dailyLimit>();
}

void DooberingSettings::Describe(Engine::Description<DooberingSettings>& d) {
  using T = DooberingSettings;
  d.Fields<&T::feedingChances, &T::tapChances, &T::feedingTimeout, &T::minDooberablePets,
           &T::maxDooberablePets, &T::tappingDelay, &T::feedingMoment>();
}

}  // namespace QIV::Backend
