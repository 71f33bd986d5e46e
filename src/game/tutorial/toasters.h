// Toasters: panels in which a character speaks to the player. All callers use the same ImageToaster:
//
//   ui.GetCachedUIContainer<ImageToaster>().Show(TalkingHeadCharacter::HeroCharacter, text,
//                                                {.yPosition = 100, .useCloseButton = true});
//
// Without a close button, the caller must close the toaster.
#pragma once
#include "engine/ui/text.h"
#include "game/collections/dictionary.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/ids/talking_head_character.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_mask.h"
#include "game/ui/widgets/scalable_sprite.h"

namespace Vexo::FTUE {

using QIV::FTUE::FTUEStep;
using QIV::FTUE::TalkingHeadCharacter;

struct ToasterOptions {
  int yPosition = -300;  // 0 is the middle of the screen. The panel appears below this height
  bool showTapToContinue = true;
  bool useCloseButton = false;  // the close button covers the whole screen
};

class SimpleToaster : public UIContainer {
 public:
  static void Describe(Engine::Description<SimpleToaster>& d);

  /// Applies until the toaster is next closed.
  void SetUpMaskedOverlay(bool spawnOverlay, UIOverlayEffect overlayEffect, UIMask* mask);
  void SetYPosition(int yPosition);
  const std::string& Message() const { return textField->Value(); }

  using UIContainer::Show;
  virtual void Show(std::string_view text, const ToasterOptions& options);
  /// Shows the step's term.
  virtual void Show(FTUEStep step, const ToasterOptions& options);
  void Close() override;
  void InstantClose() override;
  void BackButtonPressed() override {}

 private:
  struct Overlay {
    bool wanted = false;
    UIOverlayEffect effect = UIOverlayEffect::BlackFade;
    Engine::Ref<UIMask> mask{};
  };
  void ResetOverlayAndCloseButton();

  Engine::Ref<Engine::Text> textField, tapToContinue;
  Engine::Ref<Engine::Rect> baseTransform;
  Engine::Ref<Engine::SceneObject> closeButton;
  Overlay overlay;
};

class TalkingHeadToaster : public SimpleToaster {
 public:
  static void Describe(Engine::Description<TalkingHeadToaster>& d);

  using UIContainer::Show;
  virtual void Show(TalkingHeadCharacter character, std::string_view text, const ToasterOptions& options);
  virtual void Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options);
  void Show(std::string_view text, const ToasterOptions& options) override {
    Show(TalkingHeadCharacter::None, text, options);
  }
  void Show(FTUEStep step, const ToasterOptions& options) override {
    Show(TalkingHeadCharacter::None, step, options);
  }
  /// Shows the character's picture. If there is none, hides the picture's frame.
  void ShowTalkingHead(TalkingHeadCharacter character);

 private:
  Engine::Ref<Engine::SceneObject> talkingHeadHolder;
  Engine::Ref<Engine::Image> talkingHeadImageComponent;
  GCFree::Dictionary<TalkingHeadCharacter, Engine::Asset<UI::ScalableSprite>> talkingHeadImages;
};

class ImageToaster : public TalkingHeadToaster {
 public:
  static void Describe(Engine::Description<ImageToaster>& d);

  using TalkingHeadToaster::Show;
  void Show(TalkingHeadCharacter character, std::string_view text, const ToasterOptions& options) override;
  /// Also shows the step's picture, if it has one.
  void Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options) override;
  /// Shows a picture beside the current text. Null, or a step without a picture, hides it.
  void ShowImage(const Engine::Asset<Engine::Sprite>& sprite);
  void ShowImage(FTUEStep step);

 private:
  Engine::Ref<Engine::SceneObject> toasterImageHolder;
  Engine::Ref<Engine::Image> toasterImageComponent;
  GCFree::Dictionary<FTUEStep, Engine::Asset<Engine::Sprite>> toasterImages;
};

}  // namespace Vexo::FTUE
