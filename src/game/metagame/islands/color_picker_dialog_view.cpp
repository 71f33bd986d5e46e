/*
 * Offers a few colours as buttons, previews the one clicked and reports the final choice when the
 * dialog closes. Show stores two callbacks and sets up the buttons; OnColorSelected moves the
 * selection and calls the first callback. ApplyColor and Cancel both end in CloseWithCallback,
 * while Closed covers a dialog that is closed in another way. A filled dialogClosedCallback also
 * marks the dialog as open, so whoever calls it empties it first.
 */
#include "game/metagame/islands/color_picker_dialog_view.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"

namespace com::kvib::qiv::view {

using QIV::FTUE::TutorialSteps;

ENGINE_REGISTER(ColorPickerButton, ColorPickerDialogView);

void ColorPickerButton::Describe(Engine::Description<ColorPickerButton>& d) {
  using Self = ColorPickerButton;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::highlight, &Self::scalerTransform, &Self::colorHolder>()
      .Operations<&Self::OnClick>();
}

void ColorPickerButton::Setup(int index, Engine::Colour color, bool selected, const ClickCallback& onClick) {
  if (color.a < 1)
    Engine::Log::Warning("The alpha value of the displayed color is lower then 1 and will be corrected.");
  color.a = 1;
  colorIndex = index;
  colorHolder->SetColour(color);
  Select(selected);
  clickCallback = onClick;
}

void ColorPickerButton::Select(bool selected) {
  const float scale = selected ? 1.04f : 1;
  scalerTransform->GetTransform().SetLocalScale({scale, scale, 1});
  highlight->SetActive(selected);
}

void ColorPickerDialogView::Describe(Engine::Description<ColorPickerDialogView>& d) {
  using Self = ColorPickerDialogView;
  d.Base<UIContainer>()
      .Fields<&Self::colorButtonTemplate, &Self::contentRoot, &Self::transitionStateMachine,
              &Self::selectColorArrowHolder>()
      .Operations<&Self::ApplyColor, &Self::Cancel>();
}

void ColorPickerDialogView::Show(Callback onColorChanged, Callback onClosed,
                                 std::span<const Engine::Colour> colors, int selectedIndex,
                                 ColorPickerDialogMode mode) {
  Engine::Require(!colors.empty(), "the colour picker needs at least one colour");
  Show();
  QIV::Audio::PlaySound(QIV::Audio::AudioActionNames::PlayGenericPopupSound);
  colorChangedCallback = std::move(onColorChanged);
  dialogClosedCallback = std::move(onClosed);
  const int offeredCount = std::min(static_cast<int>(colors.size()), MAX_AMOUNT_OF_COLORS);
  // Keeps the index within the buttons on offer. With five colours, three are offered, so an index
  // of 4 becomes 2; an index of -1, for no stored choice, becomes 0. An empty list would give an
  // upper limit of -1, hence the check at the top.
  defaultColorIndex = std::clamp(selectedIndex, 0, offeredCount - 1);
  transitionStateMachine->SetTrigger(mode == ColorPickerDialogMode::CinemaMode ? "CinemaMode"
                                                                               : "StandardMode");

  // Buttons are created at the first Show and reused later; those without a colour are merely
  // hidden.
  while (static_cast<int>(allButtons.size()) < MAX_AMOUNT_OF_COLORS) {
    ColorPickerButton& button = colorButtonTemplate.Instantiate({.parent = contentRoot.Get()});
    allButtons.push_back(&button);
    button.Object().SetName("Color" + std::to_string(allButtons.size()));
  }
  for (int index = 0; index < MAX_AMOUNT_OF_COLORS; ++index) {
    ColorPickerButton& button = *allButtons[static_cast<std::size_t>(index)];
    button.Object().SetActive(index < offeredCount);
    if (index >= offeredCount) continue;
    button.Setup(index, colors[static_cast<std::size_t>(index)], index == defaultColorIndex,
                 Engine::Listen<&ColorPickerDialogView::OnColorSelected>(this));
    // The clamped index matches one of the offered buttons, so selectedButton is set before the
    // player can click.
    if (index == defaultColorIndex) selectedButton = &button;
  }
  if (auto* tutorials = QIV::ServiceLocator::GetFTUEService())
    tutorials->OnArrowDespawned.RegisterListener(
        Engine::Listen<&ColorPickerDialogView::OnFTUEArrowDespawned>(this));
}

void ColorPickerDialogView::OnColorSelected(ColorPickerButton& button) {
  if (!dialogClosedCallback) return;  // the dialog is already closing
  QIV::Audio::PlaySound(QIV::Audio::AudioActionNames::PlayPaintSound);
  // The old button is deselected first because it may be the one just clicked, which must end up
  // selected.
  selectedButton->Select(false);
  selectedButton = &button;
  button.Select(true);
  if (colorChangedCallback) colorChangedCallback(button.ColorIndex());
}

void ColorPickerDialogView::ApplyColor() {
  if (selectedButton) CloseWithCallback(selectedButton->ColorIndex());
}

// Reports the colour selected at first, so that the receiver can undo a preview.
void ColorPickerDialogView::Cancel() { CloseWithCallback(defaultColorIndex); }

void ColorPickerDialogView::CloseWithCallback(int colorIndex) {
  if (QIV::ServiceLocator::GetUIService()->GetTopUIContainer() != this || !dialogClosedCallback) return;
  QIV::Audio::PlaySound(QIV::Audio::AudioActionNames::PlayUISelectionSound);
  // Emptied before Close, so that Closed finds no callback and can't report the default colour in
  // addition to this one.
  const Callback onClosed = std::exchange(dialogClosedCallback, {});
  Close();
  // Called last and from a local copy, so it may open the dialog again and store new callbacks.
  onClosed(colorIndex);
}

void ColorPickerDialogView::Close() {
  auto* tutorials = QIV::ServiceLocator::GetFTUEService();
  if (tutorials && selectColorArrowHolder->HoldsAnArrow())
    tutorials->SetArrowActivate(QIV::FTUE::ArrowID::CustomColorDialog, false);
  UIContainer::Close();
}

void ColorPickerDialogView::Closed() {
  // Still filled only if CloseWithCallback wasn't the way out; the colour selected at first then
  // counts as the choice.
  const Callback onClosed = std::exchange(dialogClosedCallback, {});
  UIContainer::Closed();
  if (onClosed) onClosed(defaultColorIndex);
}

void ColorPickerDialogView::OnFTUEArrowDespawned(QIV::FTUE::ArrowID id) {
  if (id == QIV::FTUE::ArrowID::CustomColorDialog)
    TutorialSteps::Trigger(QIV::FTUE::FTUEStep::Contextual_CustomizationFirstColorChangeApplyButton);
}

}  // namespace com::kvib::qiv::view
