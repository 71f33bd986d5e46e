// Special offers from title data, and what the player has been offered or has bought.
#pragma once
#include "engine/describe/description.h"
#include "game/util/date_time.h"

namespace QIV {

enum class Promotion : std::int32_t {
  None,
  ValentinesDay,
  StarterPack,
  ExclusivePetOffer,
  CurrencyOffer,
  EventOffer,
  PowerUpOffer,
  PreGameBoostOffer,
  DiamondShopOffer,
  LivesOffer,
};
Engine::Enum<Promotion::None, Promotion::LivesOffer> Names(Promotion);

struct PromotionBundleData {
  static void Describe(Engine::Description<PromotionBundleData>& d);
  void AfterRead();

  /// A flexible promotion starts when the game first offers it, and runs for flexiblePromotionTime.
  bool IsFlexiblePromotion() const { return flexiblePromotionTime > 0; }
  /// The time from ServerNow until EndTimeUTC. Negative after EndTimeUTC.
  int RemainingTimeInSeconds() const;
  /// In seconds.
  int OverallTime() const;
  std::string ToString() const;

  int priority = 0;
  std::string itemIdInCatalogue;
  std::string itemIdToOverride;  // the regular item; its price is shown crossed out
  std::string startTimeUTC, endTimeUTC;
  Promotion promotionKind = Promotion::None;
  int availableFromLevel = 0;
  int flexiblePromotionTime = 0;  // seconds
  // What an ExclusivePetOffer sells to players who already own its pet.
  std::string fallbackItemIdInCatalogue, fallbackItemIdToOverride;
  Promotion fallbackPromotionKind = Promotion::None;
  // Both are minDateTime if startTimeUTC or endTimeUTC isn't a valid date.
  Vexo::DateTime StartTimeUTC = Vexo::minDateTime, EndTimeUTC = Vexo::minDateTime;
};

struct PromotionData {
  static void Describe(Engine::Description<PromotionData>& d);
  void AfterRead();
  std::vector<PromotionBundleData> currentRunningPromotions;  // highest priority first
};

/// A promotion that the player has bought.
struct PromotionDetail {
  static void Describe(Engine::Description<PromotionDetail>& d);
  void BeforeWrite() { serializedDateUtc = Vexo::ToIso8601(DateUtc); }
  void AfterRead() { DateUtc = Vexo::ParseDateTime(serializedDateUtc); }

  std::string ItemId{};
  Vexo::DateTime DateUtc = Vexo::minDateTime;
  std::string serializedDateUtc{};
};

/// When a flexible promotion started for the player.
struct FlexiblePromotionData {
  static void Describe(Engine::Description<FlexiblePromotionData>& d);
  Vexo::DateTime StartTime() const { return Vexo::ParseDateTime(startTime); }

  Promotion promotionKind = Promotion::None;
  std::string startTime{};
};

}  // namespace QIV
