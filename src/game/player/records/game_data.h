// Settings for notifications and the continue offer, stored in content/game/Configurations/GameData.
#pragma once
#include "engine/assets/asset.h"
#include "engine/render/sprite.h"

namespace QIV {

class GameData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<GameData>& d);
  /// Returns the asset Configurations/GameData or, if it is missing, one with the defaults below.
  static const GameData& Instance();

  int ScheduleFullLivesLocalNotificationIfUnderThisAmount() const {
    return scheduleFullLivesLocalNotificationIfUnderThisAmount;
  }
  int RegisterForNotificationsAfterLevel() const { return registerForNotificationsAfterLevel; }
  const Engine::Asset<Engine::Sprite>& DesperateBuyIcon() const { return desperateBuyIcon; }
  /// Seconds between the end of the last shot and the continue offer.
  float DelayDesperateBuy() const { return delayDesperateBuy; }

 private:
  int scheduleFullLivesLocalNotificationIfUnderThisAmount = 2, registerForNotificationsAfterLevel = 6;
  Engine::Asset<Engine::Sprite> desperateBuyIcon;
  float delayDesperateBuy = 0;
};

}  // namespace QIV
