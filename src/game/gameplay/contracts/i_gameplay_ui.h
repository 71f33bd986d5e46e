// The interfaces through which the launcher, the rack and bubbles use the HUD.
#pragma once
#include "game/gameplay/contracts/i_charger.h"

namespace QIV::Gameplay {

class IGameplayUIForLauncher {
 public:
  virtual ~IGameplayUIForLauncher() = default;
  virtual bool InputPositionMatchesSwappingButton(Engine::Vec2 screenPoint) const = 0;
  virtual bool InputInWorldSpacePositionMatchesSwappingButton(Engine::Vec3 worldPoint) const = 0;
  virtual EventList<>& OnSwappingButtonClicked() = 0;
};

class IGameplayUI : public virtual IGameplayUIForLauncher {
 public:
  virtual ICharger* Charger() const = 0;
  virtual bool IsLerpingTheObjective() const = 0;  // effects are flying to the counter of the level's goal
};

}  // namespace QIV::Gameplay
