// Connects the live events to the player's record and the tutorials.
#pragma once
#include "game/core/singleton.h"
#include "game/player/i_live_events.h"

namespace QIV {

class LiveEvents : public Vexo::Singleton<LiveEvents>, public Backend::ILiveEvents {
 public:
  /// Registers with UserService and the tutorials. Call it before the first login.
  void Register();
  /// Ignores the backend's daily challenges, for instance while a developer tries out a single level.
  void SwitchChallengesOff() { importsChallenges = false; }

  void ImportTitleData(std::string_view key, const std::string& json) override;
  void ImportPlayerData(const std::string& json) override;
  void Clear() override;
  bool IsCollectionEventOpen() const override;
  bool CanUnlockCollectionEventReward() const override;

 private:
  static std::string EventText(std::string_view key);

  bool importsChallenges = true;
};

}  // namespace QIV
