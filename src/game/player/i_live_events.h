// How the player's record reaches the daily challenge and the collection event, which stand above it.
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
  /// For each of the two title keys that an import holds. What these two throw is reported.
  virtual void ImportTitleData(std::string_view key, const std::string& json) = 0;
  /// The value of dailyChallengeUserKey; empty when the backend has none.
  virtual void ImportPlayerData(const std::string& json) = 0;
  /// The player changes to another account: both forget the old one.
  virtual void Clear() = 0;
  virtual bool IsCollectionEventOpen() const = 0;
};

}  // namespace QIV::Backend
