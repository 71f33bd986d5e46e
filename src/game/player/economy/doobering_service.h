// Doobers: the small rewards for tapping and feeding the pets on the island.
#pragma once
#include <functional>

#include "game/core/ids/reward.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/records/play_fab_models.h"

namespace QIV::Backend {

class DooberingService : public Vexo::Singleton<DooberingService> {
 public:
  /// Shows the reward beside the pet. May be empty.
  using ShowReward = std::function<void(ItemType item, int amount)>;

  /// Tells the island to feed its pets.
  EventList<> OnFeedingDue;
  EventList<Reward> OnGranted{1};  // what a tapped or fed pet has given
  EventList<> OnPetFed;

  /// Registers for the app's pause event.
  void Initialize();
  /// Reads from the title data what the player gets for tapping and feeding the pets on the island. If this
  /// is missing or unreadable, the last settings stay.
  void SetValues(const PlayFab::GetPlayerCombinedInfoResultPayload& info);

  /// May grant the player some coins or XP.
  void TapPet(const ShowReward& showReward);
  /// Grants a reward if the player is online, and sets the time of the next feeding.
  void FeedPet(const ShowReward& showReward);
  /// Returns a timestamp in local time: the next DooberingSettings::feedingMoment.
  static std::int64_t NextFeedingTimestamp();
  /// Calls the listeners of OnFeedingDue if the time of the next feeding has come.
  void CheckPetFeeding();
  bool ReachedDailyTapLimits() const;
  /// What the last feeding granted.
  const std::vector<Reward>& LatestGrants() const { return latestGrants; }
  void ScheduleFeedPetsNotification();

 private:
  std::optional<Reward> GrantRandomQuantity(ItemType item, int minQuantity, int maxQuantity,
                                            const ShowReward& showReward);
  void OnApplicationPause(bool pause);

  std::vector<Reward> latestGrants;
};

}  // namespace QIV::Backend
