// The dialog in which the player picks the colour of an upgrade.
#pragma once
#include <functional>
#include <span>

#include "engine/animate/animator.h"
#include "engine/scene/template.h"
#include "engine/ui/image.h"
#include "game/tutorial/ui_arrow_holder.h"
#include "game/ui/ui_container.h"

namespace com::kvib::qiv::view {

/// CinemaMode leaves room for the letterbox.
enum class ColorPickerDialogMode { Standard = 0, CinemaMode = 1 };

class ColorPickerButton : public Vexo::SceneBehaviour {
 public:
  using ClickCallback = Engine::Listener<ColorPickerButton&>;
  static void Describe(Engine::Description<ColorPickerButton>& d);

  int ColorIndex() const { return colorIndex; }
  void Setup(int index, Engine::Colour color, bool selected, const ClickCallback& onClick);
  void Select(bool selected);
  void OnClick() { clickCallback(*this); }

 private:
  Engine::Ref<Engine::SceneObject> highlight, scalerTransform;
  Engine::Ref<Engine::Image> colorHolder;
  int colorIndex = 0;
  ClickCallback clickCallback;
};

class ColorPickerDialogView : public QIV::UI::UIContainer {
 public:
  using Callback = std::function<void(int colorIndex)>;
  static constexpr int MAX_AMOUNT_OF_COLORS = 3;
  static void Describe(Engine::Description<ColorPickerDialogView>& d);

  /// `onClosed` is called once, when the dialog closes. It gets the colour that the player has confirmed, or
  /// else the one selected at first. `colors` must not be empty.
  void Show(Callback onColorChanged, Callback onClosed, std::span<const Engine::Colour> colors,
            int selectedIndex, ColorPickerDialogMode mode);
  using UIContainer::Show;
  void ApplyColor();
  void Cancel();
  /// Ignored while another screen lies above.
  void CloseWithCallback(int colorIndex);

  void BackButtonPressed() override { ApplyColor(); }
  void Close() override;

 protected:
  void Closed() override;

 private:
  void OnColorSelected(ColorPickerButton& button);
  void OnFTUEArrowDespawned(QIV::FTUE::ArrowID id);

  Engine::Template<ColorPickerButton> colorButtonTemplate;
  Engine::Ref<Engine::SceneObject> contentRoot;
  Engine::Ref<Engine::Animator> transitionStateMachine;
  Engine::Ref<Vexo::FTUE::UIArrowHolder> selectColorArrowHolder;

  Callback colorChangedCallback, dialogClosedCallback;
  std::vector<Engine::Ref<ColorPickerButton>> allButtons;
  Engine::Ref<ColorPickerButton> selectedButton;
  int defaultColorIndex = 0;
};

}  // namespace com::kvib::qiv::view

namespace QIV {
using com::kvib::qiv::view::ColorPickerDialogMode;
using com::kvib::qiv::view::ColorPickerDialogView;
}  // namespace QIV
