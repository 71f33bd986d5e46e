#include "game/tutorial/animated_ftue_element_view.h"

#include "game/core/service_locator.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"
#include "game/util/enum_service.h"

namespace com::kvib::qiv::view::ftue {

ENGINE_REGISTER(AnimatedFTUEElementView);

namespace {
using QIV::FTUE::DataCortexFTUEEvent;
using QIV::FTUE::TutorialSteps;

constexpr float panelPlaneDistance = 9;  // in front of the screens
}  // namespace

void AnimatedFTUEElementView::Describe(Engine::Description<AnimatedFTUEElementView>& d) {
  using T = AnimatedFTUEElementView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&T::Text, &T::FTUEPanelBorder, &T::TalkingHeadCharacter, &T::MarkStepAsCompleteOnClosingDialog,
              &T::dataCortexTrackingEvent>()
      .FieldsFromSameObject<&T::canvas, &T::hitTest, &T::animationHelper>()
      .Operations<&T::OnPlayerTap>();
}

void AnimatedFTUEElementView::Init(std::function<void(bool)> onClosed, QIV::FTUE::FTUEStep step) {
  Object().SetActive(false);
  ftueStep = step;
  onClosedCallback = std::move(onClosed);
  Text->Set(Vexo::EnumService::ToTranslation(step));
  if (!FTUEPanelBorder) return;
  // All panels share one picture of each speaker. So move it here from the panel that has shown it before.
  TemplateConfiguration& templates = Vexo::ServiceLocator::GetUIService()->UITemplates();
  if (Engine::SceneObject* speaker = templates.GetTemplate(Vexo::EnumService::ToName(TalkingHeadCharacter)))
    speaker->SetParent(FTUEPanelBorder.Get(), /*keepWorld=*/false);
}

void AnimatedFTUEElementView::SetActive(bool active) {
  if (active)
    Show();
  else
    FadeOut();
  hitTest->SetEnabled(active);
  isShowing = active;
}

// While the panel is shown, the back key has the same effect as a tap.
void AnimatedFTUEElementView::Show() {
  canvas->SetCamera(QIV::ServiceLocator::GetMainCamera());
  canvas->SetDistance(panelPlaneDistance);
  Vexo::ServiceLocator::GetUIService()->OnBackButtonRedirect.RegisterListener(
      Engine::Listen<&AnimatedFTUEElementView::OnPlayerTap>(this));
  animationHelper->AnimationEnded.RegisterListener(
      Engine::Listen<&AnimatedFTUEElementView::OnUIAnimationEnded>(this));
  Object().SetActive(true);  // also starts the opening animation
}

// Starts the closing animation. At its end, OnUIAnimationEnded disables the object.
void AnimatedFTUEElementView::FadeOut() {
  Vexo::ServiceLocator::GetUIService()->OnBackButtonRedirect.DeregisterListener(
      Engine::Listen<&AnimatedFTUEElementView::OnPlayerTap>(this));
  animationHelper->SetAnimationParameterValue(/*value=*/false);
}

void AnimatedFTUEElementView::OnUIAnimationEnded(bool open) {
  if (!open) Object().SetActive(false);
}

// Reports the tap to the tutorial's step, which then closes this panel.
void AnimatedFTUEElementView::OnPlayerTap() {
  if (!onClosedCallback || !IsShowing()) return;
  const bool hasAnalyticsEvent = dataCortexTrackingEvent != DataCortexFTUEEvent::None;
  if (hasAnalyticsEvent && TutorialSteps::IsInProgress(ftueStep))
    QIV::FTUE::DataCortexFlowElementComponent::FireEvent(dataCortexTrackingEvent);
  const auto onClosed = std::exchange(onClosedCallback, nullptr);   // so that a second tap does nothing
  const bool tapCompletesStep = MarkStepAsCompleteOnClosingDialog;  // set by content
  onClosed(tapCompletesStep);
}

}  // namespace com::kvib::qiv::view::ftue
