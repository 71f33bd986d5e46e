// Tutorial steps that explain something when the player first meets it.
#pragma once
#include "game/tutorial/ui_flow_element_component.h"

namespace Vexo::FTUE {

/// Lets the next step start as soon as this step's UI has closed, even if this step is only completed at the
/// end of the level.
class ContextualFTUEFlowElement : public UIFlowElementComponent {
 public:
  enum class CompletionOptions { CompleteAsSoonAsUICloses, CompleteOnLevelEnd, CompleteOnLevelWon };
  enum class ContextualState { Inactive, Activated, UIDisabled, Finished };
  static void Describe(Engine::Description<ContextualFTUEFlowElement>& d);

  bool EndsWithTheLevel() const override {
    return completionHandling != CompletionOptions::CompleteAsSoonAsUICloses;
  }

  void Update() override;

 protected:
  void Activated(bool firstStepThisSession) override;
  void Completed() override;
  void Canceled() override;
  void onAnimatedFtueCompleted(bool) override { AllUIElemntsClosed(); }
  void AllUIElemntsClosed() override;

 private:
  void CompleteOrCancelAtLevelEnd(bool won, int levelIndex);
  void CancelAndReset();

  CompletionOptions completionHandling = CompletionOptions::CompleteOnLevelWon;
  FTUEStep nextFTUEStep = FTUEStep::None;  // is started when this one completes
  ContextualState currentState = ContextualState::Inactive;
  DurationGamePlay missingScreenTimeout{3};
};
Engine::Enum<ContextualFTUEFlowElement::CompletionOptions::CompleteAsSoonAsUICloses,
             ContextualFTUEFlowElement::CompletionOptions::CompleteOnLevelWon>
    Names(ContextualFTUEFlowElement::CompletionOptions);

/// Starts a tutorial step when the object with this behaviour is first shown.
class TriggerTutorialOnFirstAppearance : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<TriggerTutorialOnFirstAppearance>& d) {
    d.Base<SceneBehaviour>().Fields<&TriggerTutorialOnFirstAppearance::ftueStepToTrigger>();
  }
  void Enabled() override;

 private:
  FTUEStep ftueStepToTrigger = FTUEStep::None;
};

}  // namespace Vexo::FTUE
