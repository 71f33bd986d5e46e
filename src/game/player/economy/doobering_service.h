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
  /// Shows what was granted at the pet. May be empty.
  using Emitter = std::function<void(ItemType item, int amount)>;

  /// The island's cue to feed its pets.
  EventList<> OnFeedingDue;
  EventList<Reward> OnGranted{1};  // what a tapped or fed pet has given
  EventList<> OnPetFed;

  /// Listens for the pause of the app.
  void Initialize();
  /// Puts the values of the title data, if it has them, into BackendSettings::dooberingSettings.
  void SetValues(const PlayFab::GetPlayerCombinedInfoResultPayload& info);

  void TapPet(const Emitter& emitter);
  /// Offline it grants nothing; the next feeding is due at the next feeding moment either way.
  void FeedPet(const Emitter& emitter);
  /// The next feeding moment, on the player's clock.
  static std::int64_t NextFeedingTimestamp();
  /// Raises OnFeedingDue when it is time.
  void CheckPetFeeding();
  bool ReachedDailyTapLimits() const;
  /// Of the last feeding.
  const std::vector<Reward>& LatestGrants() const { return latestGrants; }
  void ScheduleFeedPetsNotification();

 private:
  /// What was granted, if anything.
  std::optional<Reward> Grant(ItemType item, int minQuantity, int maxQuantity, const Emitter& emitter);
  void OnApplicationPause(bool pause);

  std::vector<Reward> latestGrants;
};

}  // namespace QIV::Backend
