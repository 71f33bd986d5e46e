// The rewards for tapping and feeding pets, from title data.
#pragma once
#include "game/core/ids/item_type.h"
#include "game/util/time_helper.h"

namespace QIV::Backend {

struct DooberingFeedDetails {
  static void Describe(Engine::Description<DooberingFeedDetails>& d);
  ItemType item = ItemType::Undefined;
  int minQuantity = 0, maxQuantity = 0;
};

struct DooberingTapDetails {
  static void Describe(Engine::Description<DooberingTapDetails>& d);
  ItemType item = ItemType::Undefined;
  float chance = 0;  // 0 to 1
  int minQuantity = 0, maxQuantity = 0, dailyLimit = 0;
};

struct DooberingSettings {
  static void Describe(Engine::Description<DooberingSettings>& d);
  std::vector<DooberingFeedDetails> feedingChances;  // a feeding grants one of these rewards
  std::vector<DooberingTapDetails> tapChances;       // a tap can grant several of these rewards
  int feedingTimeout = 0;                            // unused, but title data may contain it
  int minDooberablePets = 0, maxDooberablePets = 0;
  float tappingDelay = 0;
  MomentVO feedingMoment;  // once a day, at this local time, pets can be fed again
};

}  // namespace QIV::Backend
