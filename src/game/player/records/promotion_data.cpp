/*
 * Reads promotions and turns their date texts into times that can be compared. After a read, each
 * PromotionBundleData parses its dates and PromotionData puts its list in order. The two time
 * methods rely on those parsed dates, not on the texts, so they are meaningful only after
 * AfterRead.
 */
#include "game/player/records/promotion_data.h"

#include "game/core/time/time_provider_service.h"

namespace QIV {

using Vexo::WholeSeconds;

// StartTimeUTC and EndTimeUTC differ from the listed startTimeUTC and endTimeUTC only in their
// first letter. They are left out because AfterRead computes them.
void PromotionBundleData::Describe(Engine::Description<PromotionBundleData>& d) {
  using T = PromotionBundleData;
  d.Fields<&T::priority, &T::itemIdInCatalogue, &T::itemIdToOverride, &T::startTimeUTC, &T::endTimeUTC,
           &T::promotionKind, &T::availableFromLevel, &T::flexiblePromotionTime,
           &T::fallbackItemIdInCatalogue, &T::fallbackItemIdToOverride, &T::fallbackPromotionKind>();
}

/// If one of the two dates is unreadable, resets both. A promotion with fixed dates then never runs.
void PromotionBundleData::AfterRead() {
  StartTimeUTC = Vexo::ParseDateTime(startTimeUTC);
  EndTimeUTC = Vexo::ParseDateTime(endTimeUTC);
  // Resetting both avoids a half-valid range, such as one with no real start but a real end.
  // OverallTime is then 0.
  if (StartTimeUTC == Vexo::minDateTime || EndTimeUTC == Vexo::minDateTime)
    StartTimeUTC = EndTimeUTC = Vexo::minDateTime;
}

int PromotionBundleData::RemainingTimeInSeconds() const { return WholeSeconds(EndTimeUTC - ServerNow()); }

int PromotionBundleData::OverallTime() const { return WholeSeconds(EndTimeUTC - StartTimeUTC); }

std::string PromotionBundleData::ToString() const {
  const auto name = [](Promotion kind) { return std::string(Engine::NamesOf<Promotion>::Name(kind)); };
  return "priority: " + std::to_string(priority) + ", itemIdInCatalogue: " + itemIdInCatalogue +
         ", promotionKind: " + name(promotionKind) +
         ", availableFromLevel: " + std::to_string(availableFromLevel) + ", startTimeUTC: " + startTimeUTC +
         ", endTimeUTC: " + endTimeUTC + ", flexiblePromotionTime: " + std::to_string(flexiblePromotionTime) +
         ", itemIdToOverride: " + itemIdToOverride +
         ", fallbackItemIdInCatalogue: " + fallbackItemIdInCatalogue +
         ", fallbackItemIdToOverride: " + fallbackItemIdToOverride +
         ", fallbackPromotionKind: " + name(fallbackPromotionKind);
}

void PromotionData::Describe(Engine::Description<PromotionData>& d) {
  d.Fields<&PromotionData::currentRunningPromotions>();
}

void PromotionData::AfterRead() {
  // The sort is stable, so promotions of equal priority keep the order in which they were sent:
  // priorities 1, 5, 5 become 5, 5, 1 with the two fives in their old order.
  std::ranges::stable_sort(currentRunningPromotions, std::greater(), &PromotionBundleData::priority);
}

void PromotionDetail::Describe(Engine::Description<PromotionDetail>& d) {
  using T = PromotionDetail;
  // DateUtc isn't listed. BeforeWrite must refresh its text before each write, and AfterRead
  // restores it.
  d.Fields<&T::ItemId, &T::serializedDateUtc>();
}

void FlexiblePromotionData::Describe(Engine::Description<FlexiblePromotionData>& d) {
  using T = FlexiblePromotionData;
  d.Fields<&T::promotionKind, &T::startTime>();
}

}  // namespace QIV
