// How far the player is from the objective of the level.
#pragma once
#include <string_view>

#include "game/gameplay/contracts/game_mode.h"
#include "game/util/fresh.h"

namespace QIV::Gameplay {

class IGameObjectiveTrackerReadOnly {
 public:
  virtual ~IGameObjectiveTrackerReadOnly() = default;
  virtual std::string_view Progress() = 0;  // "2 / 3"
  /// Like Progress(), but shows at most `shownValue`. The counter needs this while effects are flying to it.
  virtual std::string_view Progress(int shownValue) = 0;
  virtual Vexo::ReadOnlyFresh<QIV::Gameplay::GameMode>& GameMode() const = 0;
  virtual Vexo::ReadOnlyFresh<int>& TargetValue() const = 0;
  virtual Vexo::ReadOnlyFresh<int>& CurrentValue() const = 0;
  virtual bool ObjectiveComplete() const = 0;
};

/// Used by the rack, which counts the empty fields of its top row and reports their number.
class IGameObjectiveTracker : public IGameObjectiveTrackerReadOnly {
 public:
  virtual void TopRowClearedValueChanged(int count) = 0;
};

}  // namespace QIV::Gameplay
