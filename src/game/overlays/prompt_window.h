// The window of one Platform::Prompt.
#pragma once
#include "engine/animate/animator.h"
#include "engine/scene/template.h"
#include "engine/ui/control.h"
#include "engine/ui/scroll_view.h"
#include "game/overlays/prompt_item_view.h"
#include "game/overlays/text_field.h"
#include "game/ui/blurred_picture.h"

namespace QIV::Overlays {

/// Blocks all other input while its prompt is open. Each kind of prompt has a template, which sets only the
/// fields that it needs.
class PromptWindow : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PromptWindow>& d);
  void Open(const Platform::Prompts::Shown& shown);

  /// Called by the close button.
  void Back();
  /// Called by the closing animation.
  void OnClosed() { Engine::Destroy(&Object()); }

  void Update() override;
  void Destroyed() override;

 private:
  /// Null after the prompt is closed.
  const Platform::Prompts::Shown* ShownPrompt() const;
  void Show(const Platform::Prompts::Shown& shown);
  void ShowItems(const Platform::Prompt& prompt);
  void ShowButtons(const Platform::Prompt& prompt);
  void UpdateTimeLimit(const Platform::Prompt& prompt);
  void UpdateBackdrop();
  void UpdateBackdropLater() { isBackdropOutdated = true; }
  bool IsComplete(const Platform::Prompt& prompt) const;
  void PickItem(int index);
  void AnswerWithButton(int index);
  void Answer(std::string choice);

  Engine::Ref<Engine::Animator> animator;
  /// A blurred picture of the game behind this window, so that an open popup doesn't distract the player.
  Engine::Ref<Engine::RawImage> backdrop;
  Engine::Ref<Engine::Text> headline;  // shows the prompt's title if the field `title` is null
  Engine::Ref<Engine::Text> title, text, detail;
  Engine::Ref<Engine::Image> picture;
  Engine::Ref<Engine::ScrollView> list;
  Engine::Ref<Engine::Rect> items;
  Engine::Template<PromptItemView> item, ownItem;
  Engine::Ref<Engine::SceneObject> whenNoItems;
  bool showsListEnd = false;
  Engine::Ref<TextField> field;
  Engine::Ref<Engine::Rect> buttons;
  Engine::Template<Engine::Button> firstButton, otherButton;
  Engine::Ref<Engine::SceneObject> closeButton;
  Engine::Ref<Engine::Slider> timeBar;
  float musicVolume = 1;
  Vexo::BlurredPicture blurredGame;
  bool isBackdropOutdated = true;

  Platform::Prompts::Id id = 0;
  int shownRevision = 0;
  double secondsOpen = 0;
  std::vector<Engine::Ref<PromptItemView>> itemViews;
  std::vector<Engine::Ref<Engine::Button>> buttonViews;
};

}  // namespace QIV::Overlays
