// Rewards: those that the client hands out itself, and those that the backend keeps until they are claimed.
#pragma once
#include <functional>

#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/records/reward_vo.h"

namespace com::kvib::qiv::service {

class RewardService : public Vexo::Singleton<RewardService> {
 public:
  static constexpr const char* PLAYFAB_TITLE_DATA_KEY = "Rewards";
  static constexpr const char* NOT_ALLOWED_ERROR = "NotAllowed";
  /// The argument is null when there was no reward to claim. A callback may be empty.
  using Callback = std::function<void(const vo::RewardVO*)>;

  /// Grants coins, XP and lives, and those power-ups, boosts and pets that the catalog allows. Gems only come
  /// from the backend.
  static QIV::RewardStatusEnum GrantReward(const QIV::Reward& reward);

  EventList<> OnRewardsGotUpdated;

  /// `json` is the backend's whole list. If it is empty or unreadable, the old list stays.
  void UpdateRewards(std::string_view json);
  /// Forgets the rewards. Called when the player changes to another account.
  void Clear() { rewards.reset(); }
  const vo::RewardVO* FirstPending() const;
  bool HasPendingRewards() const { return FirstPending(); }
  bool ContainsReward(std::string_view id) const { return FindReward(id); }
  bool WasRewardAlreadyClaimed(std::string_view id) const;
  static bool IsValidReward(const vo::RewardVO& reward);

  /// Sends the reward to the backend. While the player is offline, the request waits in the queue.
  void AddReward(const vo::RewardVO& reward);
  /// Claims are never queued. If the device is offline, they fail immediately.
  void ClaimReward(const vo::RewardVO& reward, Callback onSuccess, Callback onFail);
  void ClaimReward(std::string_view id, Callback onSuccess, Callback onFail);
  void ClaimNextPendingReward(Callback onSuccess, Callback onFail);

  std::string ToString() const { return rewards ? rewards->ToString() : "none"; }

 private:
  const vo::RewardVO* FindReward(std::string_view id) const;

  std::optional<vo::RewardsVO> rewards;  // empty until a login, as rewards aren't stored on disk
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::RewardService;
}
