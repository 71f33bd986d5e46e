// The interface through which a running level uses the tutorials.
#pragma once
#include <cstdint>

namespace QIV::FTUE {
enum class FTUEStep : std::int32_t;
}

namespace QIV::Gameplay {

class ITutorialsInLevel {
 public:
  virtual ~ITutorialsInLevel() = default;
  virtual bool BlocksTouches() const = 0;
  virtual bool IsAnimatedStepInProgress() const = 0;  // an animated panel is open, or has just closed
  virtual bool MayQuitLevel() const = 0;
  virtual void RackScrolledIn() = 0;  // called once for each level
  virtual bool ContextualStepsAreQueued() const = 0;
  virtual bool ObjectiveBannerIsKnown() const = 0;  // if false, levels don't show the banner
  virtual bool ChargeBarIsKnown() const = 0;        // if false, levels have no charge bar
  virtual void ExplainFullChargeBar() = 0;          // only the first call has an effect
  virtual bool SwappingIsHeldBack() const = 0;      // while the full charge bar is explained
  /// Starts a tutorial step, unless it has been started before.
  virtual void TriggerStep(FTUE::FTUEStep step) = 0;
};

}  // namespace QIV::Gameplay
