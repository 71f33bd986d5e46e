// When collection events run and which rewards they give: one event each week, with the themes in turn.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Platform {
class ContentLine;
}

namespace Platform::Backend {

struct Title;

/// The currency that counts a player's items in the running event.
constexpr std::string_view collectedItemsCurrency = "CI";

struct CollectionReward {
  std::string itemId;
  int cost = 0;  // items that the group must collect
};

struct CollectionEvent {
  std::string id, theme;
  std::int64_t start = 0, end = 0;        // UTC milliseconds
  std::vector<CollectionReward> rewards;  // the last one contains the event's pet
  std::string petId;
};

struct CollectionCalendar {
  static constexpr const char* file = "backend/collection_events.tree";
  static constexpr const char* titleDataKey = "collectionEvent_clientVersion1007006";
  /// Reads the lines of backend/collection_events.tree. Checks them with the title's catalog, which must be
  /// complete. Throws Engine::ContentError at the first mistake.
  static CollectionCalendar Read(std::span<const ContentLine> lines, const Title& title);

  /// Times are UTC milliseconds.
  CollectionEvent EventThatStartsAt(std::int64_t start) const;
  std::optional<CollectionEvent> EventRunningAt(std::int64_t now) const;
  /// Returns the title data about past events, the latest one and the next one. Changes only when an event
  /// starts.
  std::string TitleDataAt(std::int64_t now) const;

  struct Theme {
    std::string name, petId;
    std::string since;  // a date such as "2027-06-03", if earlier events must not have this theme
  };
  struct Notification {
    static constexpr int atEventStart = -1;
    std::string term;
    int secondsBeforeEnd = atEventStart;
  };

  bool activated = false;
  int firstDay = 0, days = 0;  // weeks begin on Thursday, which is day 0
  int startHour = 0;           // on the first day; the event ends at midnight
  int availableFromLevel = 0, itemsPerLevel = 0, maxFriendInvites = 0;
  std::vector<int> levels;
  std::vector<CollectionReward> rewards;  // all except the last one, which is the pet of the event's theme
  int petCost = 0;                        // items that the group must collect for the pet
  std::string petFallbackItemId;          // replaces the pet for players who already own that pet
  std::vector<Theme> themes;
  std::vector<Notification> notifications;

 private:
  std::int64_t LatestEventStart(std::int64_t now) const;
};

}  // namespace Platform::Backend
