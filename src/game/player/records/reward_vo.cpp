/*
 * Reads and writes reward records, keeping each date both as a time and as optional text. Code
 * works with DateRequested and DateClaimed; the texts are only their stored form.
 */
#include "game/player/records/reward_vo.h"

namespace com::kvib::qiv::vo {

void RewardVO::Describe(Engine::Description<RewardVO>& d) {
  using T = RewardVO;
  d.Fields<&T::Id, &T::ItemId, &T::Source, &T::RequestDate, &T::ClaimDate>();
}

// Overwrites both texts, so a change made only to RequestDate or ClaimDate is lost.
void RewardVO::BeforeWrite() {
  const auto toText = [](Vexo::DateTime date) {  // no text for a missing date
    return date == Vexo::minDateTime ? std::nullopt : std::optional(Vexo::ToIso8601(date));
  };
  RequestDate = toText(DateRequested);
  ClaimDate = toText(DateClaimed);
}

void RewardVO::AfterRead() {
  // A missing text is parsed as an empty one, which gives minDateTime, the value that BeforeWrite
  // turns back into nullopt.
  DateRequested = Vexo::ParseDateTime(RequestDate.value_or(""));
  DateClaimed = Vexo::ParseDateTime(ClaimDate.value_or(""));
}

std::string RewardVO::ToString() const {
  return "Id: " + Id + ", ItemId: " + ItemId +
         ", Source: " + std::string(Engine::NamesOf<data::RewardSource>::Name(Source)) +
         ", RequestDate: " + Vexo::ToIso8601(DateRequested) + ", ClaimdDate: " + Vexo::ToIso8601(DateClaimed);
}

void RewardsVO::Describe(Engine::Description<RewardsVO>& d) { d.Fields<&RewardsVO::rewards>(); }

std::string RewardsVO::ToString() const {
  std::string text;
  // Each reward is followed by ", ", the last one too.
  for (const RewardVO& reward : rewards) text += reward.ToString() + ", ";
  return text;
}

}  // namespace com::kvib::qiv::vo
