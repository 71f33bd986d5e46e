/*
 * Looks things up in a loaded Title and builds the title data for a given moment. DataAt starts
 * from a copy of the fixed texts and adds those that depend on the time; for the offers, OfferJson
 * turns day numbers into dates through DateText. FindItem relies on indexInCatalog holding each
 * item's position in the catalog, so both must change together. PetsOutOfReach combines the
 * prices, collection events and offers, and therefore needs a completely read Title.
 */
#include "platform/backend/title.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "platform/backend/arguments.h"

namespace Platform::Backend {

namespace {
/// Includes the dates of the offer's current period, or else of its next one.
Json OfferJson(const Offer& offer, std::int64_t now) {
  // Both stay empty if the offer runs for some hours after the player first sees it.
  std::string startTime, endTime;
  if (offer.IsRepeated()) {
    const std::int64_t today = now / millisecondsPerDay;
    // The remainder is the number of days since the latest start. With today=20000, firstDay=3 and
    // cycleDays=7 it is 5, so the period began on day 19995. If it lasts 2 days it is over, and
    // the next one begins on day 20002.
    std::int64_t startDay = today - (today - offer.firstDay) % offer.cycleDays;
    const bool isOver = startDay + offer.days <= today;
    if (isOver) startDay += offer.cycleDays;
    startTime = DateText(startDay * millisecondsPerDay);
    endTime = DateText((startDay + offer.days) * millisecondsPerDay - 1000);  // the last second
  }
  return {{"priority", offer.priority},
          {"itemIdInCatalogue", offer.item},
          {"itemIdToOverride", offer.replacedItem},
          {"startTimeUTC", startTime},
          {"endTimeUTC", endTime},
          {"promotionKind", offer.kind},
          {"availableFromLevel", offer.availableFromLevel},
          {"flexiblePromotionTime", offer.hours * 3600},
          {"fallbackItemIdInCatalogue", offer.fallbackItem},
          {"fallbackItemIdToOverride", offer.replacedByFallback},
          {"fallbackPromotionKind", offer.fallbackKind}};
}
}  // namespace

// Splits the time into whole days, for the calendar date, and the seconds of the day; milliseconds
// are dropped. 90'061'500 becomes "1970-01-02T01:01:01Z". Expects times from 1970 on, as the
// division rounds toward zero.
std::string DateText(std::int64_t utcMilliseconds) {
  const std::chrono::year_month_day date{
      std::chrono::sys_days(std::chrono::days(utcMilliseconds / millisecondsPerDay))};
  const int secondOfDay = static_cast<int>(utcMilliseconds % millisecondsPerDay / 1000);
  char text[48];
  std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", int(date.year()), unsigned(date.month()),
                unsigned(date.day()), secondOfDay / 3600, secondOfDay / 60 % 60, secondOfDay % 60);
  return text;
}

// Chest and Reward share the class of Bundle through the default case. A new kind ends up there
// too unless it gets its own case.
std::string_view ItemClassOf(CatalogItem::Kind kind) {
  switch (kind) {
    case CatalogItem::Kind::Pet: return "PurchasablePet";
    case CatalogItem::Kind::Product: return "InAppPurchase";
    case CatalogItem::Kind::Stack: return "Consumable";
    case CatalogItem::Kind::Marker: return "Marker";
    default: return "Bundle";
  }
}

const Currency* Title::FindCurrency(std::string_view code) const {
  for (const Currency& currency : currencies)
    if (currency.code == code) return &currency;
  return nullptr;
}

// The pointer is valid only until the catalog grows or is moved from.
const CatalogItem* Title::FindItem(std::string_view id) const {
  const auto found = indexInCatalog.find(id);
  return found == indexInCatalog.end() ? nullptr : &catalog[found->second];
}

std::vector<std::string> Title::PetsOutOfReach() const {
  const auto isInCollectionEvent = [this](const std::string& pet) {
    return std::ranges::count(collectionEvents.themes, pet, &CollectionCalendar::Theme::petId) > 0;
  };
  const auto isInRepeatedOffer = [this](const std::string& pet) {
    return std::ranges::any_of(offers, [&](const Offer& offer) {
      // Players can miss an offer that doesn't come back, so it doesn't count.
      if (!offer.IsRepeated()) return false;
      const CatalogItem* product = FindItem(offer.item);
      // Searches only the product's direct contents, not bundles inside it.
      return std::ranges::count(product->items, pet, &Amount::id) > 0;
    });
  };
  std::vector<std::string> pets;
  // The pet shop doesn't sell pets without a PetPrice.
  for (const CatalogItem& item : catalog)
    if (item.kind == CatalogItem::Kind::Pet && !PetPrice(item.id) && !isInCollectionEvent(item.id) &&
        !isInRepeatedOffer(item.id))
      pets.push_back(item.id);
  return pets;
}

std::optional<int> Title::PetPrice(std::string_view id) const {
  const auto found = petPrices.find(id);
  return found == petPrices.end() ? std::nullopt : std::optional(found->second);
}

std::vector<std::pair<std::string, std::string>> Title::DataAt(std::int64_t utcMilliseconds) const {
  auto data = fixedData;
  // These texts depend on the time:
  data.emplace_back(CollectionCalendar::titleDataKey, collectionEvents.TitleDataAt(utcMilliseconds));
  Json promotions = Json::array();
  for (const Offer& offer : offers) promotions.push_back(OfferJson(offer, utcMilliseconds));
  // The game looks for exactly this key, whatever its own version is.
  data.emplace_back("specialOffers_clientVersion1006002",
                    Json{{"currentRunningPromotions", std::move(promotions)}}.dump());
  // Without challenges the key is absent, whereas the offers' key is present even with an empty
  // list.
  if (challenges) data.emplace_back(ChallengeCalendar::titleDataKey, challenges->JsonAt(utcMilliseconds));
  return data;
}

}  // namespace Platform::Backend
