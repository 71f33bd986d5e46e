// The interface through which bubbles and their components use the running level.
#pragma once
#include "game/util/fresh.h"

namespace QIV::Gameplay {

class BubbleColorTypeConverter;
class BubbleManager;
class BubbleTemplatesPool;
class IGameplayUI;
class ILauncher;
class ITutorialsInLevel;

class IGameplayServiceForBubbles {
 public:
  virtual ~IGameplayServiceForBubbles() = default;
  virtual BubbleColorTypeConverter& ColorTypeConverter() = 0;  // of the running level
  virtual BubbleTemplatesPool& BubblePool() = 0;
  virtual QIV::Gameplay::BubbleManager& BubbleManager() = 0;
  virtual Vexo::Fresh<int>& CurrentTurn() = 0;  // 0 at level start, advanced by the rack
  virtual ILauncher* Launcher() = 0;
  virtual IGameplayUI* UI() const = 0;
  virtual float MinHeightForDroppingBubbles() const = 0;
  virtual void DrainCharger(float percent) = 0;
  virtual ITutorialsInLevel* Tutorials() const = 0;  // null without tutorials
};

}  // namespace QIV::Gameplay
