// The title data "adConfig".
#pragma once
#include <vector>

#include "game/core/ids/item_type.h"
#include "game/player/records/ad_user_data.h"
#include "game/util/time_helper.h"

namespace com::kvib::lib::ads {

/// Settings for one placement: a place in the game where players can watch an ad.
struct AdConfigEntryVO {
  static void Describe(Engine::Description<AdConfigEntryVO>& d);
  AdId id{};
  int dailyLimit = 0;
  QIV::ItemType rewardItemType{};
  int rewardAmount = 0;
  int notifyAfterSeconds = 0;         // after the reward; below 1: no notification
  std::vector<std::string> priority;  // full class names of the providers, in the order to try them
};

struct AdConfigVO {
  static void Describe(Engine::Description<AdConfigVO>& d);
  bool disabled = false;
  float minAdViewDuration = 0;  // seconds; after that, an ad counts even if the player leaves the game
  vo::MomentVO dataResetTime;   // when the daily limits are reset, in the player's local time
  std::vector<AdConfigEntryVO> configEntries;
};

}  // namespace com::kvib::lib::ads

namespace QIV {
using com::kvib::lib::ads::AdConfigEntryVO;
}
