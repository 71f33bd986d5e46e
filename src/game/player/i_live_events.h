// Lets UserService talk to the daily challenge and the collection event, which are in a higher layer.
#pragma once
#include <string>
#include <string_view>

namespace QIV::Backend {

class ILiveEvents {
 public:
  static constexpr std::string_view dailyChallengeTitleKey = "dailyChallenges_clientVersion1007000";
  static constexpr std::string_view collectionEventTitleKey = "collectionEvent_clientVersion1007006";
  static constexpr std::string_view dailyChallengeUserKey = "DailyChallenge";

  virtual ~ILiveEvents() = default;
  /// `key` is dailyChallengeTitleKey or collectionEventTitleKey. This function and ImportPlayerData may throw
  /// exceptions, which the caller reports.
  virtual void ImportTitleData(std::string_view key, const std::string& json) = 0;
  /// `json` is the value of dailyChallengeUserKey, or empty when the backend has none.
  virtual void ImportPlayerData(const std::string& json) = 0;
  /// Forgets the progress in all events. Called when the player changes to another account.
  virtual void Clear() = 0;
  virtual bool IsCollectionEventOpen() const = 0;
  /// Whether the player can unlock another reward of the collection event with more items.
  virtual bool CanUnlockCollectionEventReward() const = 0;
};

}  // namespace QIV::Backend
