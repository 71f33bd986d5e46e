// The schedule of collection events from the title data, and the members of the player's group.
#pragma once
#include <optional>

#include "game/core/ids/reward.h"
#include "game/events/collection/collection_event_theme_id.h"
#include "game/util/date_time.h"

namespace com::kvib::qiv::vo::collectionevent {

struct CollectionEventConfigRewardVO {
  static void Describe(Engine::Description<CollectionEventConfigRewardVO>& d);
  std::string ToString() const;

  std::string itemId{};  // a bundle in the catalog, different for each reward of an event
  int cost = 0;          // unlocks when the group has collected this many items

  // Filled by CollectionEventService.
  QIV::Reward Reward{};  // the first in the bundle
  bool AlreadyClaimed = false;
};

struct CollectionEventVO {
  static void Describe(Engine::Description<CollectionEventVO>& d);
  /// Reports broken dates and an unknown theme, but accepts the event.
  void AfterRead();

  std::string id, startDateUtc, endDateUtc, themeId;
  std::vector<int> levels;  // ids, played in a loop
  /// Replaces the last reward if the player already had that reward's pet when the event started. Unused if
  /// its itemId is empty.
  CollectionEventConfigRewardVO fallbackRewardIfPetAlreadyOwned;
  std::vector<CollectionEventConfigRewardVO> rewards;  // the backend identifies them by index

  // Read from the texts startDateUtc and endDateUtc. If one of these is invalid, both dates are minDateTime.
  Vexo::DateTime StartDateUtc = Vexo::minDateTime, EndDateUtc = Vexo::minDateTime;
  QIV::Metagame::CollectionEventThemeId ThemeId = QIV::Metagame::CollectionEventThemeId::None;
  /// The original last reward, even if fallbackRewardIfPetAlreadyOwned replaces it in `rewards`. Empty in an
  /// event without rewards.
  std::optional<CollectionEventConfigRewardVO> LastReward;
};

struct CollectionEventNotificationConfigVO {
  static constexpr int off = -1;
  static void Describe(Engine::Description<CollectionEventNotificationConfigVO>& d);

  std::string localizationKey;  // a term in the theme's category
  int notifyBeforeTheEndInSeconds = 0;
  /// Unless this is `off`, the notification appears when the event starts. The number itself doesn't matter.
  int notifyBeforeTheStartInSeconds = 0;
};

struct CollectionEventConfigVO {
  static void Describe(Engine::Description<CollectionEventConfigVO>& d);

  bool activated = false;
  int maxFriendInvites = 0;
  int availableFromLevel = 0;  // counted from 1
  int itemsPerLevel = 0;
  std::vector<CollectionEventVO> collectionEvents;  // if two run at the same time, the first counts
  std::vector<CollectionEventNotificationConfigVO> notifications;
};

/// A member of the player's group, or the player.
struct CollectionEventParticipantVO {
  std::string ToString() const;

  std::string facebookId{};  // empty without a linked account
  std::string playfabId{};
  int collectedItems = -1;
};

struct CollectionEventProgressVO {
  /// 0 to 1.
  float Percentage() const;
  std::string ToString() const;

  int Min = 0, Max = 0, Total = 0;
};

}  // namespace com::kvib::qiv::vo::collectionevent

namespace QIV {
using com::kvib::qiv::vo::collectionevent::CollectionEventConfigRewardVO;
using com::kvib::qiv::vo::collectionevent::CollectionEventParticipantVO;
}  // namespace QIV
