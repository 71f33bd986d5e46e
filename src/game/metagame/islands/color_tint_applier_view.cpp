#include "game/metagame/islands/color_tint_applier_view.h"

#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/render/highlight.h"
#include "engine/ui/event_trigger.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/action_delay_progressbar_view.h"
#include "game/metagame/islands/island_upgrade.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"

namespace com::kvib::qiv::view {

using Engine::Listen;
using QIV::ServiceLocator;
using QIV::FTUE::FTUEStep;
using QIV::FTUE::TutorialSteps;

ENGINE_REGISTER(ColorTintApplierView);

namespace {
bool CameraIsAtRest() {
  return ServiceLocator::GetCameraService()->AnimationState() == QIV::CameraService::State::Idle;
}
QIV::Metagame::UI::MetagameUI& IslandScreen() { return *ServiceLocator::GetMetagameService()->UI(); }
/// Whether the player sees the island and its buttons: no camera flight, no popup, no picture mode.
bool IsIslandFree() {
  return CameraIsAtRest() && !IslandScreen().IsCinematicModeActive() &&
         ServiceLocator::GetUIService()->PopupCount() == 0;
}

// Before level 3, the main tutorial waits until the player has recoloured an upgrade. Ends this wait. During
// a camera flight, IslandUpgrade does that later.
void OnColorStepCompleted(FTUEStep step) {
  if (step == FTUEStep::Contextual_CustomizationFirstColorChangeComplete && CameraIsAtRest())
    TutorialSteps::SetAsCompletedIfInProgress(FTUEStep::FTUEPlayLevelThreeWait);
}

/// Called when the player has chosen a colour. Shows the last text of the tutorial about colours, once.
void EndColorTutorial() {
  if (TutorialSteps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChangeComplete)) return;
  ServiceLocator::GetFTUEService()->Progress().OnFTUEStepCompleted.RegisterListener(
      Listen<&OnColorStepCompleted>());
  TutorialSteps::Trigger(FTUEStep::Contextual_CustomizationFirstColorChangeComplete);
}
}  // namespace

void ColorTintApplierView::Describe(Engine::Description<ColorTintApplierView>& d) {
  using Self = ColorTintApplierView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::islandUpgrade, &Self::colliders, &Self::tintableMeshes>()
      .Operations<&Self::CheatApplyRandomTintColor>();
}

void ColorTintApplierView::Created() {
  ServiceLocator::GetMetagameService()->OnIslandInitialized().RegisterListener(
      Listen<&ColorTintApplierView::ApplySavedColor>(this));
}

void ColorTintApplierView::Init() {
  EndPress();
  SetHighlight(false);
  Vexo::Input::IEventInput& input = *ServiceLocator::GetInputService();
  input.OnInputBegan().RegisterListener(Listen<&ColorTintApplierView::OnInputBegan>(this));
  input.OnTapAndHold().RegisterListener(Listen<&ColorTintApplierView::OnTapAndHold>(this));
  // This event comes at the end of every press, even while input is paused.
  input.OnUnpausableTapInputReleased().RegisterListener(
      Listen<&ColorTintApplierView::OnTapAndHoldReleased>(this));
}

void ColorTintApplierView::Reset() {
  EndPress();
  Vexo::Input::IEventInput* input = ServiceLocator::GetInputService();
  if (!input) return;
  input->OnInputBegan().DeregisterListener(Listen<&ColorTintApplierView::OnInputBegan>(this));
  input->OnTapAndHold().DeregisterListener(Listen<&ColorTintApplierView::OnTapAndHold>(this));
  input->OnUnpausableTapInputReleased().DeregisterListener(
      Listen<&ColorTintApplierView::OnTapAndHoldReleased>(this));
}

// ---- Press and hold

void ColorTintApplierView::ActivateColliders(bool on) {
  for (const auto& collider : colliders)
    if (collider) collider->SetEnabled(on);
}

/// Called when a finger touches the screen. A long press on an island's upgrade lets the player recolour it,
/// so this notes when and where a press on the upgrade begins.
void ColorTintApplierView::OnInputBegan(const Press& press) {
  EndPress();
  // The colliders of upgrades are off now, so the press can only hit a screen, a pet or the chest.
  const bool isOnOtherObject = !press.InputRaycastResults().empty();
  if (isOnOtherObject || !IsIslandFree()) return;
  touchStartPosition = press.SingleInputScreenPosition();
  if (!IsUpgradeAt(Engine::Vec2(touchStartPosition))) return;
  FireTriggersOfFirstPress();
  touchStartTime = Vexo::Time::Now();
  pressState = PressState::Pressed;
}

/// Whether this upgrade is the topmost object at this position. Enables the colliders only for this test.
bool ColorTintApplierView::IsUpgradeAt(Engine::Vec2 screenPosition) {
  ActivateColliders(true);
  Engine::UIEvents::HitsAt(screenPosition, hits);
  ActivateColliders(false);
  return IsTopmostHit(hits);
}

/// An upgrade's scene can have event triggers that react to the first press. Fires them, and then disables
/// them, so that later presses do nothing.
void ColorTintApplierView::FireTriggersOfFirstPress() {
  std::vector<Engine::EventTrigger*> triggers;
  Object().FindAllInSubtree(triggers);
  for (Engine::EventTrigger* trigger : triggers) {
    if (trigger->IsEnabled()) trigger->Send(Engine::EventTrigger::Kind::Enter);
    trigger->SetEnabled(false);
  }
}

/// Whether this upgrade is the topmost object below the finger.
bool ColorTintApplierView::IsTopmostHit(const std::vector<Engine::UIHit>& results) const {
  const Engine::SceneObject* first = results.empty() ? nullptr : results[0].object.Get();
  return first && (first == &Object() || first->Parent() == &Object());
}

/// Called in each frame while the finger rests on the screen. A press on this upgrade must last a little. The
/// next frame's hit test then tells whether another upgrade is in front of it. If not, a progress bar
/// appears.
void ColorTintApplierView::OnTapAndHold(const Press& press) {
  switch (pressState) {
    case PressState::Idle: return;      // the press began elsewhere
    case PressState::BarShown: return;  // the bar calls OnProgressbarDone
    case PressState::Pressed:
      if (IsInterrupted(press)) return EndPress();
      return RequestHitTestAfterWait();
    case PressState::HitTestRequested:
      if (IsInterrupted(press)) return EndPress();
      return ShowProgressBarIfInFront(press);
  }
}

/// Whether the finger has moved, or the player no longer sees the island at rest.
bool ColorTintApplierView::IsInterrupted(const Press& press) const {
  const float movedPixels = glm::distance(press.SingleInputScreenPosition(), touchStartPosition);
  return movedPixels > TOUCH_MOVE_THRESHOLD || !CameraIsAtRest() ||
         ServiceLocator::GetUIService()->PopupCount() > 0;
}

/// `press` has the result of the hit test that was requested in the last frame.
void ColorTintApplierView::ShowProgressBarIfInFront(const Press& press) {
  const bool isInFront = IsTopmostHit(press.InputRaycastResults());
  if (isInFront)
    ShowProgressBar();
  else
    EndPress();
}

/// When the finger has rested long enough, enables the colliders, so that the next frame's hit test finds
/// this upgrade. Other upgrades under the finger do the same, and the test finds the one in front.
void ColorTintApplierView::RequestHitTestAfterWait() {
  const double secondsPressed = Vexo::Time::Now() - touchStartTime;
  if (secondsPressed <= double(PROGRESS_BAR_INITIAL_WAIT_TIME_MS)) return;  // in seconds, despite the name
  ActivateColliders(true);
  pressState = PressState::HitTestRequested;
}

/// Shows a bar that fills while the finger rests on this upgrade. Then, or if the press ends early, the bar
/// calls OnProgressbarDone.
void ColorTintApplierView::ShowProgressBar() {
  pressState = PressState::BarShown;
  ServiceLocator::GetUIService()->GetUIContainer<ActionDelayProgressbarView>().Show(
      {.initialWait = PROGRESS_BAR_INITIAL_WAIT_TIME_MS,
       .chargeDuration = PROGRESS_BAR_ANIMATION_TIME_MS,
       .screenPosition =
           Engine::Vec2(ServiceLocator::GetMainCamera()->WorldToScreen(colliders.front()->Middle())),
       .inputType = ActionDelayInputType::TapAndHold},
      Listen<&ColorTintApplierView::OnProgressbarDone>(this));
}

void ColorTintApplierView::OnProgressbarDone(bool success) {
  EndPress();
  if (success && OpenColorPickerDialog(/*onClosed=*/{}, ColorPickerDialogMode::Standard))
    IslandScreen().ToggleColorPickerMode(true);
}

void ColorTintApplierView::EndPress() {
  pressState = PressState::Idle;
  ActivateColliders(false);
}

// ---- The colours

Engine::Colour ColorTintApplierView::ColorAt(int index) const {
  return Object()
      .FindInSelfOrAncestors<QIV::Metagame::IIslandService>()
      ->ColorsForItemCustomisation()[static_cast<std::size_t>(index)];
}

bool ColorTintApplierView::OpenColorPickerDialog(ColorPickerDialogView::Callback onClosed,
                                                 ColorPickerDialogMode mode) {
  const auto colors =
      Object().FindInSelfOrAncestors<QIV::Metagame::IIslandService>()->ColorsForItemCustomisation();
  if (colors.empty()) return false;
  const Engine::Ref<ColorTintApplierView> self(this);  // the dialog outlives the island
  const auto previewColour = [self](int index) {
    if (self) self->ApplyColor(self->ColorAt(index), /*keepAsCurrent=*/false);
  };
  const auto onDialogClosed = [self, onClosed = std::move(onClosed)](int index) {
    IslandScreen().ToggleColorPickerMode(false);
    if (!self) return;
    self->OnColorPickerDialogClosed(index);
    if (onClosed) onClosed(index);
    EndColorTutorial();
  };
  ServiceLocator::GetUIService()->GetUIContainer<ColorPickerDialogView>().Show(
      previewColour, onDialogClosed, colors, currentTintColorIndex, mode);
  // When the dialog opens for the first time, a tutorial explains it.
  const bool isTutorialComplete =
      TutorialSteps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChange);
  SetHighlight(isTutorialComplete);
  if (!isTutorialComplete) TutorialSteps::Trigger(FTUEStep::Contextual_CustomizationFirstColorChange);
  return true;
}

/// Shows the chosen colour, and saves it.
void ColorTintApplierView::OnColorPickerDialogClosed(int index) {
  currentTintColorIndex = index;
  const int island = Object().FindInSelfOrAncestors<QIV::Metagame::IIslandService>()->IslandData()->Index();
  service::IslandUpgradeService::Instance().Model().SetCustomColorForUpgrade(
      island, islandUpgrade->IslandUpgradeId(), index);
  QIV::Backend::UserService::Instance().SaveUserData();
  ApplyColor(ColorAt(index), /*keepAsCurrent=*/true);
  SetHighlight(false);
}

/// Shows the upgrade in the colour that the player has chosen for it, if any.
void ColorTintApplierView::ApplySavedColor(QIV::Metagame::IIslandService& island) {
  if (!islandUpgrade) return Engine::Log::Error("IslandUpgrade not set on " + Object().Name() + "!");
  currentTintColorIndex = service::IslandUpgradeService::Instance().Model().GetCustomColorOfUpgrade(
      island.IslandData()->Index(), islandUpgrade->IslandUpgradeId());
  const auto colors = island.ColorsForItemCustomisation();
  if (currentTintColorIndex < 0 || currentTintColorIndex >= static_cast<int>(colors.size())) return;
  ApplyColor(colors[static_cast<std::size_t>(currentTintColorIndex)], /*keepAsCurrent=*/true);
}

void ColorTintApplierView::ApplyColor(Engine::Colour color, bool keepAsCurrent) {
  static const int tintColor = Engine::Material::Id("_TintColor");
  if (keepAsCurrent) currentTintColor = color;
  for (const auto& mesh : tintableMeshes)
    if (mesh) mesh->Overrides().Set(tintColor, color);
}

void ColorTintApplierView::CheatApplyRandomTintColor() {
  Engine::Random& random = Engine::Random::Visuals();
  ApplyColor({random.Float(), random.Float(), random.Float()}, /*keepAsCurrent=*/false);
}

void ColorTintApplierView::SetHighlight(bool on) {
  for (const auto& mesh : tintableMeshes)
    if (auto* highlight = mesh ? mesh->Get<Engine::Highlight>() : nullptr) highlight->SetEnabled(on);
}

}  // namespace com::kvib::qiv::view
