// Rewards that the backend keeps for the player until they are claimed.
#pragma once
#include <optional>

#include "game/core/ids/reward.h"
#include "game/util/date_time.h"

namespace com::kvib::qiv::data {
enum class RewardSource : std::int32_t { None, DailyChallenge };
Engine::Enum<RewardSource::None, RewardSource::DailyChallenge> Names(RewardSource);
}  // namespace com::kvib::qiv::data

namespace com::kvib::qiv::vo {

struct RewardVO {
  static void Describe(Engine::Description<RewardVO>& d);
  void BeforeWrite();
  void AfterRead();
  bool IsPending() const { return DateClaimed == Vexo::minDateTime; }
  std::string ToString() const;

  std::string Id{};
  std::string ItemId{};  // in the catalog
  data::RewardSource Source = data::RewardSource::None;
  Vexo::DateTime DateRequested = Vexo::minDateTime, DateClaimed = Vexo::minDateTime;
  std::optional<std::string> RequestDate{}, ClaimDate{};  // how JSON stores the two dates
};

struct RewardsVO {
  static void Describe(Engine::Description<RewardsVO>& d);
  std::string ToString() const;
  std::vector<RewardVO> rewards;
};

}  // namespace com::kvib::qiv::vo

namespace QIV {
using com::kvib::qiv::data::RewardSource;
using com::kvib::qiv::vo::RewardVO;
}  // namespace QIV
