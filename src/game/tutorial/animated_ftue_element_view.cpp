#include "game/tutorial/animated_ftue_element_view.h"

#include "game/core/service_locator.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"
#include "game/util/enum_service.h"

namespace com::kvib::qiv::view::ftue {

ENGINE_REGISTER(AnimatedFTUEElementView);

namespace {
constexpr float panelPlaneDistance = 9;  // in front of the screens
}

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

// Hiding only starts the closing animation. OnUIAnimationEnded then disables the object.
void AnimatedFTUEElementView::SetActive(bool active) {
  EventList<>& onBackKey = Vexo::ServiceLocator::GetUIService()->OnBackButtonRedirect;
  const auto tapPanel = Engine::Listen<&AnimatedFTUEElementView::OnPlayerTap>(this);
  if (active) {
    canvas->SetCamera(QIV::ServiceLocator::GetMainCamera());
    canvas->SetDistance(panelPlaneDistance);
    onBackKey.RegisterListener(tapPanel);
    animationHelper->AnimationEnded.RegisterListener(
        Engine::Listen<&AnimatedFTUEElementView::OnUIAnimationEnded>(this));
    Object().SetActive(true);
  } else {
    onBackKey.DeregisterListener(tapPanel);
    animationHelper->SetAnimationParameterValue(false);
  }
  hitTest->SetEnabled(active);
  isShowing = active;
}

void AnimatedFTUEElementView::OnUIAnimationEnded(bool open) {
  if (!open) Object().SetActive(false);
}

void AnimatedFTUEElementView::OnPlayerTap() {
  if (!onClosedCallback || !IsShowing()) return;
  const bool isStepInProgress = QIV::FTUE::DurationExtensions::IsInProgress(ftueStep);
  if (isStepInProgress && dataCortexTrackingEvent != QIV::FTUE::DataCortexFTUEEvent::None)
    QIV::FTUE::DataCortexFlowElementComponent::FireEvent(dataCortexTrackingEvent);
  const auto onClosed = std::exchange(onClosedCallback, nullptr);  // so that a second tap does nothing
  onClosed(/*isStepCompleted=*/MarkStepAsCompleteOnClosingDialog);
}

}  // namespace com::kvib::qiv::view::ftue
