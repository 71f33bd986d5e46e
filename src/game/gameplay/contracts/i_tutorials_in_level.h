// The tutorials as a level sees them.
#pragma once
#include <cstdint>

namespace QIV::FTUE {
enum class FTUEStep : std::int32_t;
}

namespace QIV::Gameplay {

class ITutorialsInLevel {
 public:
  virtual ~ITutorialsInLevel() = default;
  virtual bool IsAnimatedPanelActive() const = 0;     // no touch counts meanwhile
  virtual bool IsAnimatedStepInProgress() const = 0;  // a moment longer: no tap counts meanwhile
  virtual bool MayQuitLevel() const = 0;
  virtual void RackScrolledIn() = 0;  // for the first time in this level
  virtual bool ContextualStepsAreQueued() const = 0;
  virtual bool ObjectiveBannerIsKnown() const = 0;  // before that, it closes unseen
  virtual bool ChargeBarIsKnown() const = 0;        // before that, levels have no charge bar
  virtual void ExplainFullChargeBar() = 0;          // once: later calls do nothing
  virtual bool SwappingIsHeldBack() const = 0;      // while the full charge bar is explained
  /// A step that has started before stays as it is.
  virtual void TriggerStep(FTUE::FTUEStep step) = 0;
};

}  // namespace QIV::Gameplay
